#include "mapdb/query/AttrSearcher.h"

#include <algorithm>

#include "mapdb/index/SpatialIndex.h"
#include "mapdb/query/OrvikReaderImpl.h"

namespace Qz::MapDb {

AttrSearcher::AttrSearcher(const AttributeIndex& index, OrvikReaderImpl* reader, uint16_t featSetId)
    : SpatialSearcher(index.GetSpatialIndex()),
      attributes_(index),
      reader_(reader),
      featSetId_(featSetId) {
  result_.id.featSet = featSetId;
}

void AttrSearcher::SetPattern(const std::string& pattern) {
  keys_.clear();
  if (!attributes_.GetCodec().KeysForQuery(pattern.c_str(), keys_)) keys_.clear();
  Reset();
}

void AttrSearcher::Reset() {
  nextKey_ = nextRange_ = next_ = end_ = 0;
  firstLevelIndex_ = AttributeIndex::notFound;
  interval_ = intervalEnd_ = element_ = elementEnd_ = 0;
}

AttrIndex2ndLvBlock* AttrSearcher::SecondLevel(uint32_t firstLevelIndex) const {
  return reader_->Get2ndLvAttrIndexBlock(featSetId_, attributes_.GetAttrNumber(), firstLevelIndex);
}

AttrIndex3rdLvBlock* AttrSearcher::ThirdLevel(uint32_t firstLevelIndex,
                                              uint32_t secondLevelIndex) const {
  return reader_->Get3rdLvAttrIndexBlock(featSetId_, attributes_.GetAttrNumber(), firstLevelIndex,
                                         secondLevelIndex);
}

// Each of these steps goes on in its own loop, and where that ends in the one around it.
bool AttrSearcher::NextKey() {
  while (nextKey_ < keys_.size()) {
    firstLevelIndex_ = attributes_.Find(keys_[nextKey_++]);
    nextRange_ = 0;
    if (firstLevelIndex_ != AttributeIndex::notFound) return true;
  }
  firstLevelIndex_ = AttributeIndex::notFound;
  return false;
}

bool AttrSearcher::NextRange() {
  while (firstLevelIndex_ != AttributeIndex::notFound || NextKey()) {
    const AttrIndex2ndLvBlock* const block =
        nextRange_ < ranges_.size() ? SecondLevel(firstLevelIndex_) : nullptr;
    while (block && nextRange_ < ranges_.size()) {
      low_ = ranges_[nextRange_].first;
      high_ = ranges_[nextRange_].last;
      interval_ = block->FirstReaching(static_cast<uint32_t>(low_));
      if (interval_ == block->GetCount()) break;  // and none for the later ranges
      intervalEnd_ = block->FirstBeyond(static_cast<uint32_t>(high_));
      if (interval_ < intervalEnd_) {
        ++nextRange_;
        return true;
      }
      // Passes over all ranges that end before the next features.
      const auto next = std::partition_point(
          ranges_.begin() + static_cast<ptrdiff_t>(nextRange_) + 1, ranges_.end(),
          [key = block->GetItem(interval_).minKey](const SpatialKeyRange& range) {
            return range.last < key;
          });
      nextRange_ = static_cast<size_t>(next - ranges_.begin());
    }
    firstLevelIndex_ = AttributeIndex::notFound;
  }
  return false;
}

bool AttrSearcher::NextInterval() {
  while (interval_ < intervalEnd_ || NextRange()) {
    const AttrIndex2ndLvBlock* const second = SecondLevel(firstLevelIndex_);
    if (!second || interval_ >= second->GetCount()) {
      interval_ = intervalEnd_;
      continue;
    }
    const AttrIndex2ndLvBlock::Item item = second->GetItem(interval_);
    const AttrIndex3rdLvBlock* const block = ThirdLevel(firstLevelIndex_, interval_++);
    if (!block) continue;
    element_ = 0;
    elementEnd_ = block->GetElemNumber();
    if (item.minKey < low_)
      element_ = block->lower_bound(element_, elementEnd_, low_, *reader_, featSetId_);
    if (item.maxKey > high_)
      elementEnd_ = block->upper_bound(element_, elementEnd_, high_, *reader_, featSetId_);
    if (element_ < elementEnd_) return true;
  }
  return false;
}

// Other reads may take the block away, so a run of its elements is decoded at once.
bool AttrSearcher::Fill() {
  while (element_ < elementEnd_ || NextInterval()) {
    const AttrIndex3rdLvBlock* const block = ThirdLevel(firstLevelIndex_, interval_ - 1);
    if (!block) {
      element_ = elementEnd_;
      continue;
    }
    next_ = 0;
    end_ = std::min<size_t>(features_.size(), elementEnd_ - element_);
    for (size_t i = 0; i < end_; ++i) features_[i] = block->GetFeatIndex(element_++);
    return true;
  }
  return false;
}

uint32_t AttrSearcher::Next() {
  return Found(next_ != end_ || Fill() ? features_[next_++] : noFeatIndex);
}

uint32_t AttrSearcher::NextScanAll() {
  if (nextKey_ == 0) ranges_ = {{0, 0xFFFFFFFF}};
  return Next();
}

int32_t AttrSearcher::GetCurrentAttrKey(uint32_t& key) const {
  if (nextKey_ == 0 || nextKey_ > keys_.size()) return -1;
  key = keys_[nextKey_ - 1];
  return static_cast<int32_t>(nextKey_ - 1);
}

}  // namespace Qz::MapDb
