/*
 * Turns an area into ranges of spatial keys and walks the features whose keys fall into them. The
 * setters fill ranges_ and end with Reset, which puts the searcher in front of the first range.
 * Features are stored in key order, so each range becomes a run of consecutive indexes that Next
 * counts through. Both searchers move forwards only, which requires the ranges to ascend. With one
 * level the whole key table is at hand; with two, blocks of keys are loaded one by one.
 */
#include "mapdb/query/SpatialSearcher.h"

#include <algorithm>

#include "mapdb/index/SpatialIndex.h"
#include "mapdb/query/OrvikReaderImpl.h"

namespace Qz::MapDb {

void SpatialSearcher::SetBox(const BinRectangle& box) {
  const SpatialKeyGenerator& generator = index_.GetKeyGenerator();
  std::vector<KeyLib::Box> parts;
  generator.GetBox().Overlap({KeyLib::PointLL(box.min), KeyLib::PointLL(box.max)}, parts);
  ranges_.clear();
  // Each call adds to ranges_. A box without any part leaves it empty, and Next then ends at once.
  for (const KeyLib::Box& part : parts) generator.QueryKeys(part, ranges_, index_.GetUsedKeys());
  // Two parts may share cells: join their ranges, so that no feature comes twice.
  if (parts.size() > 1) KeyLib::SortAndJoin(ranges_);
  Reset();
}

void SpatialSearcher::SetPoint(const BinPoint& point) {
  ranges_.clear();
  index_.GetKeyGenerator().QueryKeys(KeyLib::PointLL(point), ranges_, index_.GetUsedKeys());
  Reset();
}

void SpatialSearcher::SetBandHull(const BinBandHull& hull) {
  ranges_.clear();
  index_.GetKeyGenerator().QueryKeys(hull, ranges_, index_.GetUsedKeys());
  Reset();
}

// --- One level

SpatialSearcherOneLevel::SpatialSearcherOneLevel(const SpatialIndexOneLevel& index)
    : SpatialSearcher(index), table_(index) {}

void SpatialSearcherOneLevel::Reset() {
  range_ = 0;
  // Equal ends mean that no run is open, so Next starts by looking up a range.
  next_ = end_ = scanned_ = 0;
}

uint32_t SpatialSearcherOneLevel::Next() {
  while (next_ == end_) {
    if (range_ == ranges_.size()) return noFeatIndex;
    const SpatialKeyRange& range = ranges_[range_++];
    next_ = table_.LowerBound(end_, range.first);
    // The range includes its last key, hence the + 1. With keys 2, 4, 4, 7 and the range 3 to 4,
    // the run is 1 to 3 and hands out features 1 and 2. An empty run makes the loop go on.
    end_ = table_.LowerBound(next_, range.last + 1);
  }
  return Found(next_++);
}

uint32_t SpatialSearcherOneLevel::NextScanAll() {
  // Counts on its own, apart from the run that Next uses.
  return Found(scanned_ < table_.GetFeatureCount() ? scanned_++ : noFeatIndex);
}

// --- Two levels

SpatialSearcherTwoLevel::SpatialSearcherTwoLevel(const SpatialIndexTwoLevel& index,
                                                 OrvikReaderImpl* reader, uint16_t featSetId)
    : SpatialSearcher(index), table_(index), reader_(reader), featSetId_(featSetId) {
  // Fixed for the searcher's life; Found fills in just the index.
  result_.id.featSet = featSetId;
}

void SpatialSearcherTwoLevel::Reset() {
  range_ = run_ = 0;
  runs_.clear();
  blockNumber_ = next_ = end_ = 0;
}

bool SpatialSearcherTwoLevel::Load(uint32_t blockNumber) {
  // False behind the last block and also when the block cannot be read; the callers end the search
  // in both cases.
  return blockNumber < table_.GetBlockCount() &&
         reader_->Get2ndLvSpatialIndexBlock(featSetId_, blockNumber, block_);
}

// Looks all ranges up in the next block that has any of them, while it is there; false at the end.
bool SpatialSearcherTwoLevel::FindRuns() {
  runs_.clear();
  run_ = 0;
  while (runs_.empty() && range_ < ranges_.size()) {
    const uint32_t start = table_.FindBlock(static_cast<uint32_t>(ranges_[range_].first));
    // Never back to a block already done: a range that goes on from the block before would
    // otherwise find its start again.
    blockNumber_ = std::max(blockNumber_, start);
    if (blockNumber_ == table_.GetBlockCount()) return false;
    // The block begins behind this range, so the range has no more features.
    if (table_.GetBlockKey(blockNumber_) > ranges_[range_].last) {
      ++range_;
      continue;
    }
    if (!Load(blockNumber_)) return false;
    for (uint32_t end = 0; range_ < ranges_.size(); ++range_) {
      const uint32_t first = block_.LowerBound(end, block_.GetCount(), ranges_[range_].first);
      end = block_.UpperBound(first, block_.GetCount(), ranges_[range_].last);
      // Kept as feature indexes, so the runs do not depend on block_. Empty ones are left out,
      // which lets Next open a run without checking its length.
      if (first != end) runs_.push_back({table_.GetFeatIndex(blockNumber_, first), end - first});
      if (end == block_.GetCount()) break;  // the range may go on in the next block
    }
    ++blockNumber_;
  }
  return !runs_.empty();
}

uint32_t SpatialSearcherTwoLevel::Next() {
  if (next_ == end_) {
    if (run_ == runs_.size() && !FindRuns()) return noFeatIndex;
    next_ = runs_[run_].first;
    end_ = next_ + runs_[run_++].count;
  }
  return Found(next_++);
}

uint32_t SpatialSearcherTwoLevel::NextScanAll() {
  // Shares blockNumber_, next_ and end_ with Next, so changing from one to the other needs a Reset
  // between them.
  if (next_ == end_) {
    if (!Load(blockNumber_)) return noFeatIndex;
    next_ = table_.GetFeatIndex(blockNumber_++, 0);
    end_ = next_ + block_.GetCount();
  }
  return Found(next_++);
}

}  // namespace Qz::MapDb
