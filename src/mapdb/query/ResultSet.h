#pragma once

#include <cstdint>
#include <vector>

#include "mapdb/codecs/FeatureId.h"
#include "mapdb/geometry/BinPolygon.h"
#include "mapdb/geometry/BinPolyline.h"
#include "mapdb/query/QueryParam.h"

namespace Qz::MapDb {

class IIterator;
class OrvikReaderImpl;
struct FeatSetItem;
struct SearchResult;

// The features of one query, walked forwards through all feature sets of the type. Bound by a query
// of a reader, which must outlive it. Geometry is valid until the next move or the next read of the
// same attribute.
class ResultSet {
 public:
  ResultSet() = default;
  ~ResultSet() { Release(); }
  ResultSet(const ResultSet&) = delete;
  ResultSet& operator=(const ResultSet&) = delete;

  void Bind(OrvikReaderImpl* reader, const QueryParam& query);
  void Reset();  // back before the first feature

  // The next feature; false at the end. Exact tests the geometry of each candidate, else those of
  // the spatial index are taken as they come.
  bool Next(bool exact);
  bool NextContain();  // of QueryContain

  const FeatureId& GetFeatureId() const { return current_; }
  const QueryParam& GetQueryParam() const { return query_; }
  // Which of the pattern's keys found the current feature: its position, -1 for none.
  int32_t CurrentAttrKey(uint32_t& key) const;
  // The distance and relevance of the current feature of a search for the nearest ones; null before
  // the first and behind the last one.
  const SearchResult* GetSearchResult() const;

  // The current feature's geometry, by its kind; false or 0 when it is of another kind or missing.
  bool GetGeometry(BinPoint& point);
  // The rings of an area, on request clipped to the query rectangle.
  uint32_t GetGeometry(const BinRing*& rings, bool clip);
  // The runs of a line, on request trimmed to the query rectangle.
  uint32_t GetGeometry(const BinPolyline*& polylines, bool trim);

 private:
  bool NextFeatureSet();
  bool Skips(const FeatSetItem& item) const;
  void Release();

  FeatureId current_;
  uint32_t position_ = 0;          // the feature set to go on with
  IIterator* iterator_ = nullptr;  // borrowed from the reader
  QueryParam query_;
  OrvikReaderImpl* reader_ = nullptr;
  std::vector<BinPoint> points_;
  std::vector<BinPolyline> runs_;
};

}  // namespace Qz::MapDb
