#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "mapdb/codecs/FeatureId.h"
#include "mapdb/geometry/BinBandHull.h"
#include "mapdb/geometry/BinRectangle.h"

namespace Qz::MapDb {

class OrvikReaderImpl;

inline constexpr uint32_t noAttrId = 0xFFFFFFFF;
inline constexpr uint32_t maxAttrs = 128;  // attributes of a feature type

enum class QueryKind : int32_t {
  None = -1,
  Rectangle = 0,
  Corridor = 1,
  All = 2,  // every feature of the type
  Contain = 3,
  Nearest = 4,
};

// The settings of a search for the nearest features.
struct NNSearchParam {
  BinPoint point;
  int32_t minScore = 0;        // the relevance that the filter asks for
  uint32_t perRoundCount = 0;  // features that one round of the search may take
  uint64_t maxDistance = 0;    // metres
  bool useFilter = false;      // whether values are checked against the pattern
};

// What a query asks for. A text pattern on an attribute narrows every kind but Contain; Nearest
// needs one. Tags, separated by commas, limit a query to the data files that bear one of them.
struct QueryParam {
  QueryKind kind = QueryKind::None;
  FeatType type;
  bool scanAll = true;      // walk whole feature sets, whatever the geometry
  bool skipPartial = true;  // then pass over the pieces of long features
  BinRectangle rectangle;   // of a corridor: its bounding box
  BinBandHull corridor;
  NNSearchParam nearest;
  BinPoint point;
  uint32_t attrId = noAttrId;
  std::string pattern;
  std::vector<std::string> tags;

  // Each fills a new record and returns 0, or 1 when there is a pattern but no such attribute: the
  // query then runs without the pattern. Texts may be null.
  uint32_t Initialize(const OrvikReaderImpl& reader, const FeatType& type,
                      const BinRectangle& rectangle, const char* attrName, const char* pattern,
                      const char* tags);
  uint32_t Initialize(const OrvikReaderImpl& reader, const FeatType& type,
                      const BinBandHull& corridor, const char* attrName, const char* pattern,
                      const char* tags);
  uint32_t Initialize(const OrvikReaderImpl& reader, const FeatType& type, bool skipPartial,
                      const char* attrName, const char* pattern, const char* tags);
  uint32_t Initialize(const OrvikReaderImpl& reader, const FeatType& type, const BinPoint& point,
                      const char* attrName, const char* pattern, const char* tags);
  uint32_t Initialize(const OrvikReaderImpl& reader, const FeatType& type, const BinPoint& point,
                      int32_t minScore, bool useFilter, uint32_t perRoundCount, double maxDistance,
                      const char* attrName, const char* pattern, const char* tags);

  void SetTagArray(const char* tags);

 private:
  uint32_t Start(QueryKind kind, const OrvikReaderImpl& reader, const FeatType& type,
                 const char* attrName, const char* pattern, const char* tags);
};

// The non-empty pieces between commas; none for a null text.
std::vector<std::string> SplitTags(const char* tags);

}  // namespace Qz::MapDb
