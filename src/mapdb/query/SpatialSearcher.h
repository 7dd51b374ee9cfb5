#pragma once

#include <cstdint>
#include <vector>

#include "mapdb/codecs/FeatureId.h"
#include "mapdb/geometry/BinBandHull.h"
#include "mapdb/geometry/BinRectangle.h"
#include "mapdb/index/KeyLib.h"
#include "mapdb/index/SecondLevelBlock.h"
#include "mapdb/query/CalcRelevance.h"

namespace Qz::MapDb {

class OrvikReaderImpl;
class SpatialIndex;
class SpatialIndexOneLevel;
class SpatialIndexTwoLevel;

// What a searcher found last. Only a search for the nearest features tells distance and relevance.
struct SearchResult {
  FeatureId id;
  double distance = 0x1p64;  // metres
  Relevance relevance;

  uint32_t GetFeatIndex() const { return id.index; }
  double GetFeatDistance() const { return distance; }
  const Relevance& GetFeatRelevance() const { return relevance; }
};

// Hands out the features of one feature set that may lie in an area, one by one. They are
// candidates: all features in the area and some around it. Set at most one area, then call Next
// until it answers noFeatIndex; or no area, and NextScanAll. Belongs to its reader's thread.
class SpatialSearcher {
 public:
  virtual ~SpatialSearcher() = default;
  SpatialSearcher(const SpatialSearcher&) = delete;
  SpatialSearcher& operator=(const SpatialSearcher&) = delete;

  void SetBox(const BinRectangle& box);
  void SetPoint(const BinPoint& point);
  void SetBandHull(const BinBandHull& hull);
  virtual void Reset() = 0;  // back to the first feature

  virtual uint32_t Next() = 0;
  virtual uint32_t NextScanAll() = 0;  // whatever the area

  const SpatialIndex& GetSpatialIndex() const { return index_; }
  // Which of a text pattern's keys the current feature was found by: its position; -1 for none.
  virtual int32_t GetCurrentAttrKey(uint32_t& /*key*/) const { return -1; }
  const SearchResult& GetSearchResult() const { return result_; }

 protected:
  explicit SpatialSearcher(const SpatialIndex& index) : index_(index) {}

  uint32_t Found(uint32_t featureIndex) {
    if (featureIndex != noFeatIndex) result_.id.index = featureIndex;
    return featureIndex;
  }

  const SpatialIndex& index_;
  std::vector<SpatialKeyRange> ranges_;  // of the area
  SearchResult result_;
};

// Consecutive features have consecutive numbers, so these searchers find the ends of each run and
// count through it.
class SpatialSearcherOneLevel : public SpatialSearcher {
 public:
  explicit SpatialSearcherOneLevel(const SpatialIndexOneLevel& index);

  void Reset() override;
  uint32_t Next() override;
  uint32_t NextScanAll() override;

 private:
  const SpatialIndexOneLevel& table_;
  size_t range_ = 0;             // the next one
  uint32_t next_ = 0, end_ = 0;  // the run
  uint32_t scanned_ = 0;
};

class SpatialSearcherTwoLevel : public SpatialSearcher {
 public:
  SpatialSearcherTwoLevel(const SpatialIndexTwoLevel& index, OrvikReaderImpl* reader,
                          uint16_t featSetId);

  void Reset() override;
  uint32_t Next() override;
  uint32_t NextScanAll() override;

 private:
  // Consecutive features of one block.
  struct Run {
    uint32_t first, count;
  };

  bool FindRuns();
  bool Load(uint32_t blockNumber);

  const SpatialIndexTwoLevel& table_;
  OrvikReaderImpl* reader_;
  uint16_t featSetId_;
  SecondLevelBlock block_;
  size_t range_ = 0;
  uint32_t blockNumber_ = 0;  // the next one to look into
  std::vector<Run> runs_;
  size_t run_ = 0;               // the next one
  uint32_t next_ = 0, end_ = 0;  // the current one, as feature indexes
};

}  // namespace Qz::MapDb
