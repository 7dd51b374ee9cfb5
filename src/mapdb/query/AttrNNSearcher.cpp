#include "mapdb/query/AttrNNSearcher.h"

#include <algorithm>

#include "mapdb/geometry/BinSegment.h"
#include "mapdb/index/SpatialIndex.h"
#include "mapdb/query/OrvikReaderImpl.h"

namespace Qz::MapDb {
namespace {

constexpr uint64_t noDistance = ~uint64_t{0};

}  // namespace

AttrNNSearcher::AttrNNSearcher(const AttributeIndex& index, OrvikReaderImpl* reader,
                               uint16_t featSetId)
    : AttrSearcher(index, reader, featSetId) {}

void AttrNNSearcher::Init(uint32_t attrId, const FeatType& type, const std::string& pattern,
                          const NNSearchParam& param) {
  attrId_ = attrId;
  param_ = param;
  pointAttrId_ = type == "PF" || type == "CC" ? reader_->GetAttrId(type, "ShapePoint") : noAttrId;
  relevance_.SetPattern(pattern);
  SetPattern(pattern);
}

void AttrNNSearcher::Reset() {
  AttrSearcher::Reset();
  bound_ = 0;
  results_ = {};
  explored_.clear();
  measured_.clear();
}

uint32_t AttrNNSearcher::Next() {
  for (;;) {
    while (results_.empty() || results_.top().distance > bound_) {
      const uint64_t key = index_.GetKeyGenerator().NextNearestKey(param_.point, explored_, bound_);
      if (key == KeyLib::noKey || bound_ > param_.maxDistance) {
        bound_ = noDistance;
        break;
      }
      Explore(key);
    }
    if (results_.empty()) return noFeatIndex;
    const PQNode nearest = results_.top();
    results_.pop();
    // Only now, since most features that are measured are never asked for.
    Relevance relevance;
    if (param_.useFilter && !IsRelevant({featSetId_, nearest.index}, relevance)) continue;
    result_.distance = static_cast<double>(nearest.distance);
    result_.relevance = relevance;
    return Found(nearest.index);
  }
}

// The unexplored keys around an unexplored one.
SpatialKeyRange AttrNNSearcher::GapAround(uint64_t key) const {
  const auto above =
      std::partition_point(explored_.begin(), explored_.end(),
                           [key](const SpatialKeyRange& range) { return range.last < key; });
  return {above == explored_.begin() ? 0 : std::prev(above)->last + 1,
          above == explored_.end() ? ~uint64_t{0} : above->first - 1};
}

// Measures features in the order of their keys' distance from the cell's key: those of the cell
// itself come first, and what lies near on the curve mostly lies near on the ground. It stops
// behind a cell once it has found enough, or one too far away; all keys passed are explored.
void AttrNNSearcher::Explore(uint64_t cellKey) {
  SpatialKeyRange gap = GapAround(cellKey);
  SearchQueue queue;
  for (const uint32_t attributeKey : keys_) {
    const uint32_t firstLevelIndex = attributes_.Find(attributeKey);
    if (firstLevelIndex != AttributeIndex::notFound) Seed(firstLevelIndex, gap, cellKey, queue);
  }
  uint32_t added = 0;
  bool enough = false;
  for (uint64_t last = cellKey; !queue.empty();) {
    SearchPQNode node = queue.top();
    if (node.key != last && enough) break;
    queue.pop();
    last = node.key;
    bool more = true;
    for (; more && node.key == last; more = Step(node)) {
      const Measured result = Measure(node.feature);
      if (result == Measured::Added) ++added;
      if (result == Measured::TooFar || added >= param_.perRoundCount) enough = true;
    }
    if (more) Push(node, gap, cellKey, queue);
  }
  for (; !queue.empty(); queue.pop()) {
    const SearchPQNode& left = queue.top();
    if (left.forward)
      gap.last = std::min(gap.last, left.key - 1);
    else
      gap.first = std::max(gap.first, left.key + 1);
  }
  explored_.push_back({std::min(gap.first, cellKey), std::max(gap.last, cellKey)});
  KeyLib::SortAndJoin(explored_);
}

// Starts on both sides of the cell's key.
void AttrNNSearcher::Seed(uint32_t firstLevelIndex, const SpatialKeyRange& gap, uint64_t cellKey,
                          SearchQueue& queue) const {
  const AttrIndex2ndLvBlock* const second = SecondLevel(firstLevelIndex);
  if (!second) return;
  SearchPQNode node;
  node.firstLevelIndex = firstLevelIndex;
  node.secondLevelIndex = second->FirstReaching(static_cast<uint32_t>(cellKey));
  if (node.secondLevelIndex < second->GetCount()) {
    const AttrIndex3rdLvBlock* const block = ThirdLevel(firstLevelIndex, node.secondLevelIndex);
    if (!block) return;
    node.element = block->lower_bound(0, block->GetElemNumber(), cellKey, *reader_, featSetId_);
    if (Load(node)) Push(node, gap, cellKey, queue);
  }
  node.forward = false;
  if (Step(node)) Push(node, gap, cellKey, queue);
}

void AttrNNSearcher::Push(SearchPQNode node, const SpatialKeyRange& gap, uint64_t cellKey,
                          SearchQueue& queue) {
  if (node.key < gap.first || node.key > gap.last) return;
  node.priority = node.key > cellKey ? node.key - cellKey : cellKey - node.key;
  queue.push(node);
}

bool AttrNNSearcher::Load(SearchPQNode& node) const {
  const AttrIndex3rdLvBlock* const block = ThirdLevel(node.firstLevelIndex, node.secondLevelIndex);
  if (!block || node.element >= block->GetElemNumber()) return false;
  node.feature = block->GetFeatIndex(node.element);
  node.key = reader_->GetFeatKey({featSetId_, node.feature});
  return true;
}

bool AttrNNSearcher::Step(SearchPQNode& node) const {
  if (node.forward) {
    ++node.element;
    if (Load(node)) return true;
    ++node.secondLevelIndex;
    node.element = 0;
  } else if (node.element > 0) {
    --node.element;
  } else {
    if (node.secondLevelIndex == 0) return false;
    const AttrIndex3rdLvBlock* const block =
        ThirdLevel(node.firstLevelIndex, --node.secondLevelIndex);
    if (!block) return false;
    node.element = block->GetElemNumber() - 1;
  }
  return Load(node);
}

AttrNNSearcher::Measured AttrNNSearcher::Measure(uint32_t featureIndex) {
  if (!measured_.insert(featureIndex).second) return Measured::Known;
  const uint64_t distance = DistanceTo({featSetId_, featureIndex});
  if (distance > param_.maxDistance) return Measured::TooFar;
  results_.push({distance, featureIndex});
  return Measured::Added;
}

uint64_t AttrNNSearcher::DistanceTo(const FeatureId& id) {
  if (pointAttrId_ == noAttrId) return noDistance;
  AttrPoint* const place = asPoint_(reader_->GetFeatureAttribute(id, pointAttrId_));
  if (!place) return noDistance;
  const BinPoint point = BinPoint::FromLatLon(place->GetLatitude(), place->GetLongitude());
  return static_cast<uint64_t>(BinSegment(param_.point, point).EarthDist());
}

bool AttrNNSearcher::IsRelevant(const FeatureId& id, Relevance& relevance) {
  AttrBrandName* const name = asName_(reader_->GetFeatureAttribute(id, attrId_));
  return relevance_.Calc(relevance, name, param_.minScore) && relevance.level != Relevance::None;
}

}  // namespace Qz::MapDb
