#include "mapdb/query/IteratorPolygon.h"

#include <algorithm>

#include "mapdb/files/FeatSetBase.h"
#include "mapdb/files/OrvikFile.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/query/OrvikReaderImpl.h"
#include "mapdb/query/QueryParam.h"

namespace Qz::MapDb {

namespace {
const BinRectangle world(-BinPoint::maxX, -BinPoint::maxY, BinPoint::maxX, BinPoint::maxY);
}

void IteratorPolygon::Initialize() {
  shapeRing_ = attrId(PlombSymbol::SHAPE_RING);
  partialPolygon_ = attrId(OrvikSymbol::PARTIAL_POLYGON);
  if (featSet().GetAttrNumber(partialPolygon_) < 0) partialPolygon_ = noAttrId;
  asPart_.forget();
  makeValue(shapeRing_, value_);
  polygon_ = dynamic_cast<AttrPolygon*>(value_.get());
  decoded_ = {};
}

void IteratorPolygon::Reset() {
  parts_.clear();
  rawParts_.clear();
  merged_.clear();
  cursor_ = reported_ = 0;
  merging_ = false;
  decoded_ = {};
  setCurrent({}, nullptr);
}

void IteratorPolygon::setCurrent(const FeatureId& id, const Merged* merged) {
  current_ = id;
  currentMerged_ = merged;
}

FeatureId IteratorPolygon::whole(uint32_t reference) const {
  return {featSet().GetId(), reference};
}

bool IteratorPolygon::isPartial(const FeatureId& id) {
  return partialPolygon_ != noAttrId && reader().IsAttrExist(id, partialPolygon_);
}

bool IteratorPolygon::readPart(const FeatureId& id, PolygonPart& part) {
  AttrPartialPolygon* const value = asPart_(reader().GetFeatureAttribute(id, partialPolygon_));
  if (!value) return false;
  part.reference = value->GetReferenceId();
  part.cellType = value->GetQuadCellType();
  part.cell = {value->GetLowerBoundary(), value->GetUpperBoundary()};
  const uint32_t* holes = nullptr;
  const uint32_t holeCount = value->GetHoleIndexes(&holes);
  if (holes) part.holes.assign(holes, holes + holeCount);
  const EntryExitPair* pairs = nullptr;
  const uint32_t pairCount = value->GetEntryExitPairs(&pairs);
  if (pairs) part.pairs.assign(pairs, pairs + pairCount);
  return pairs || pairCount == 0;
}

AttrPolygon* IteratorPolygon::polygon(const FeatureId& id, const BinRectangle& box, Rings& rings) {
  if (!polygon_) return nullptr;
  if (decoded_ != id) {
    decoded_ = {};
    // The check stays armed until a decode: only features with the attribute may arm it.
    if (!reader().IsAttrExist(id, shapeRing_)) return nullptr;
    polygon_->PreCheck(box);
    if (reader().Decode(id, shapeRing_, polygon_) <= 0) return nullptr;
    decoded_ = id;
  }
  // The simplest encoding has no check of its own.
  if (box.GetRelationship(*polygon_->GetBoundary()) == BinRectangle::Disjoint) return nullptr;
  rings.count = polygon_->GetRings(&rings.ends);
  return polygon_;
}

bool IteratorPolygon::NextScanAll(FeatureId& id) {
  do {
    if (!nextOfAll(id)) return false;
  } while (skipsPartial() && isPartial(id));
  setCurrent(id, nullptr);
  return true;
}

bool IteratorPolygon::NextScan(FeatureId& id, bool exact) {
  while (!merging_ && nextCandidate(id)) {
    if (isPartial(id)) {
      PolygonPart part;
      if (readPart(id, part)) parts_.push_back(std::move(part));
      continue;
    }
    Rings rings;
    if (exact && !polygon(id, rectangle(), rings)) continue;
    setCurrent(id, nullptr);
    return true;
  }
  return nextMerged(id);
}

bool IteratorPolygon::nextMerged(FeatureId& id) {
  if (!merging_)
    std::stable_sort(parts_.begin(), parts_.end(), [](const PolygonPart& a, const PolygonPart& b) {
      return a.reference < b.reference;
    });
  merging_ = true;
  while (cursor_ < parts_.size()) {
    const size_t first = cursor_;
    PolygonPart joined = parts_[cursor_++];
    while (cursor_ < parts_.size() && joined.Group(parts_[cursor_])) ++cursor_;
    id = whole(joined.reference);
    if (joined.pairs.empty() && joined.holes.empty() &&
        joined.cellType == AttrPartialPolygon::Full) {
      merged_.push_back({std::move(joined), 0, 0});
      continue;
    }
    Rings rings;
    if (!polygon(id, rectangle(), rings) || !joined.ConnectEntryExitPairs(rings.ends, rings.count))
      continue;
    if (!joined.partial) {
      setCurrent(id, nullptr);
      return true;
    }
    merged_.push_back({std::move(joined), rawParts_.size(), cursor_ - first});
    rawParts_.insert(rawParts_.end(), parts_.begin() + static_cast<ptrdiff_t>(first),
                     parts_.begin() + static_cast<ptrdiff_t>(cursor_));
  }
  if (reported_ == merged_.size()) return false;
  const Merged& next = merged_[reported_++];
  id = whole(next.whole.reference);
  setCurrent(id, &next);
  return true;
}

bool IteratorPolygon::NextContain(const BinPoint& point, FeatureId& id) {
  while (nextCandidate(id)) {
    if (isPartial(id)) {
      PolygonPart part;
      if (!readPart(id, part) || !part.cell.Contains(point)) continue;
      id = whole(part.reference);
      if (part.cellType == AttrPartialPolygon::Full ||
          (clipPart(part, part.cell) > 0 && areaContains(point.x, point.y)))
        return true;
      continue;
    }
    Rings rings;
    AttrPolygon* const area = polygon(id, world, rings);
    if (!area) continue;
    bool inside = true;
    for (uint32_t i = 0; inside && i < rings.count; ++i) {
      if (i > 0 && rings.ends[i] == rings.ends[i - 1]) continue;  // a hole without points
      BinRing ring;
      ring.count = area->GetPointsInRing(i, &ring.points);
      inside = ring.points && ring.Contains(point) == (i == 0);
    }
    if (inside) return true;
  }
  return false;
}

uint32_t IteratorPolygon::GetFeaturePoints(const BinRing*& rings, bool clip) {
  const uint32_t count = clip ? clippedRings() : wholeRings();
  rings = rings_.data();
  return count;
}

uint32_t IteratorPolygon::wholeRings() {
  Rings rings;
  AttrPolygon* const area = polygon(current_, world, rings);
  return area ? useOwnRings(*area, rings) : 0;
}

uint32_t IteratorPolygon::clippedRings() {
  return currentMerged_ ? clipMerged(*currentMerged_) : clipWhole();
}

uint32_t IteratorPolygon::clipWhole() {
  Rings rings;
  AttrPolygon* const area = polygon(current_, rectangle(), rings);
  if (!area) return 0;
  if (rectangle().GetRelationship(*area->GetBoundary()) == BinRectangle::Inside)
    return useOwnRings(*area, rings);
  const BinPoint* points = nullptr;
  if (area->GetPoints(&points) == 0) return 0;
  const BinPolygonComplete complete{points, reinterpret_cast<const int32_t*>(rings.ends),
                                    rings.count};
  return rectangle().Clip(complete, results_) > 0 ? useResults() : 0;
}

uint32_t IteratorPolygon::clipMerged(const Merged& merged) {
  if (merged.whole.cellType == AttrPartialPolygon::Empty) return 0;
  if (merged.partCount == 0) return useQueryBox();
  const int count = clipPart(merged.whole, rectangle());
  if (count >= 0) return count > 0 ? useResults() : 0;
  if (count != -1) return 0;

  // No stretch comes into the query rectangle: it lies wholly inside or outside the area. A cell
  // that both share tells which.
  for (size_t i = merged.firstPart; i < merged.firstPart + merged.partCount; ++i) {
    const PolygonPart& part = rawParts_[i];
    BinRectangle common;
    if (!part.cell.Overlap(rectangle(), common)) continue;
    if (part.cellType == AttrPartialPolygon::Full) return useQueryBox();
    if (part.cellType == AttrPartialPolygon::Empty || clipPart(part, part.cell) <= 0) return 0;
    const double x = (1.0 * common.min.x + common.max.x) / 2;
    const double y = (1.0 * common.min.y + common.max.y) / 2;
    return areaContains(x, y) ? useQueryBox() : 0;
  }
  return 0;
}

// As BinRectangle::Clip answers: the number of rings in results_, -1 when no stretch comes into the
// box, -2 when the area cannot be read.
int IteratorPolygon::clipPart(const PolygonPart& part, const BinRectangle& box) {
  Rings rings;
  AttrPolygon* const area = polygon(whole(part.reference), box, rings);
  if (!area) return -2;

  struct Stretch {
    uint32_t from, to;
    bool isRing;
    uint32_t count;
  };
  std::vector<Stretch> stretches;
  const uint32_t end = rings.ends[rings.count - 1];
  for (const EntryExitPair& pair : part.pairs) {
    if (pair.entry >= end || pair.exit >= end) return -2;
    stretches.push_back({pair.entry, pair.exit, false, 0});
  }
  for (const uint32_t hole : part.holes) {
    if (hole == 0 || hole >= rings.count || rings.ends[hole - 1] == rings.ends[hole]) return -2;
    stretches.push_back({rings.ends[hole - 1], rings.ends[hole] - 1, true, 0});
  }
  size_t total = 0;
  for (Stretch& stretch : stretches) {
    stretch.count = area->GetRangePoints(stretch.from, stretch.to, nullptr);
    // No stretch is longer than its ring with one point repeated.
    if (stretch.count == 0 || stretch.count > end + 1) return -2;
    total += stretch.count;
  }
  points_.resize(total);
  BinPolygonPartial partial;
  BinPoint* at = points_.data();
  for (const Stretch& stretch : stretches) {
    if (area->GetRangePoints(stretch.from, stretch.to, at) != stretch.count) return -2;
    partial.Add({stretch.count, at}, stretch.isRing);
    at += stretch.count;
  }
  return box.Clip(partial, results_);
}

bool IteratorPolygon::areaContains(double x, double y) const {
  bool inside = false;
  for (size_t i = 0; i < results_.rings.size(); ++i) {
    if (results_.outer[i] && inside) continue;
    const BinRing ring{results_.rings[i].data(), static_cast<uint32_t>(results_.rings[i].size())};
    if (!ring.Contains(x, y)) continue;
    if (!results_.outer[i]) return false;
    inside = true;
  }
  return inside;
}

uint32_t IteratorPolygon::useResults() {
  rings_.clear();
  for (size_t i = 0; i < results_.rings.size(); ++i)
    rings_.push_back({results_.rings[i].data(), static_cast<uint32_t>(results_.rings[i].size()),
                      results_.outer[i]});
  return static_cast<uint32_t>(rings_.size());
}

uint32_t IteratorPolygon::useQueryBox() {
  const BinRectangle& box = rectangle();
  results_.Clear();
  results_.rings.push_back({box.corner(0), box.corner(1), box.corner(2), box.corner(3)});
  results_.outer.push_back(true);
  return useResults();
}

uint32_t IteratorPolygon::useOwnRings(AttrPolygon& area, const Rings& rings) {
  rings_.clear();
  const BinPoint* points = nullptr;
  if (area.GetPoints(&points) == 0) return 0;
  for (uint32_t i = 0, first = 0; i < rings.count; first = rings.ends[i++])
    rings_.push_back({points + first, rings.ends[i] - first, i == 0});
  return rings.count;
}

}  // namespace Qz::MapDb
