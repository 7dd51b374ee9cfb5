/*
 * Walks the areas that a query finds and hands out their rings, whole or cut to the query
 * rectangle. NextScan reports undivided areas as they come and saves the pieces of divided ones in
 * parts_; when the candidates run out, NextMerged sorts and joins the pieces and reports the areas
 * they make. SetCurrent records what was reported, and GetFeaturePoints works from that record.
 * The rings it returns point into the decoded attribute object or into results_, so both must stay
 * untouched while a caller reads them.
 */
#include "mapdb/query/IteratorPolygon.h"

#include <algorithm>

#include "mapdb/files/FeatSetBase.h"
#include "mapdb/files/OrvikFile.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/query/OrvikReaderImpl.h"
#include "mapdb/query/QueryParam.h"

namespace Qz::MapDb {

namespace {
// Serves as the box when an area is wanted wherever it lies, since ReadPolygon needs a box to test
// against.
const BinRectangle world(-BinPoint::maxX, -BinPoint::maxY, BinPoint::maxX, BinPoint::maxY);
}

void IteratorPolygon::Initialize() {
  shapeRing_ = AttrId(PlombSymbol::SHAPE_RING);
  partialPolygon_ = AttrId(OrvikSymbol::PARTIAL_POLYGON);
  // Without the attribute in this feature set, IsPartial can answer false at once and never asks
  // the reader.
  if (FeatSet().GetAttrNumber(partialPolygon_) < 0) partialPolygon_ = noAttrId;
  asPart_.forget();
  MakeValue(shapeRing_, value_);
  polygon_ = dynamic_cast<AttrPolygon*>(value_.get());
  // The id must not outlast the object it describes, or ReadPolygon would skip the decode and use
  // a value that was never filled.
  decoded_ = {};
}

void IteratorPolygon::Reset() {
  parts_.clear();
  rawParts_.clear();
  merged_.clear();
  cursor_ = reported_ = 0;
  merging_ = false;
  decoded_ = {};
  // currentMerged_ points into merged_, which has just been emptied.
  SetCurrent({}, nullptr);
}

void IteratorPolygon::SetCurrent(const FeatureId& id, const Merged* merged) {
  current_ = id;
  currentMerged_ = merged;
}

FeatureId IteratorPolygon::Whole(uint32_t reference) const {
  return {FeatSet().GetId(), reference};
}

bool IteratorPolygon::IsPartial(const FeatureId& id) {
  return partialPolygon_ != noAttrId && Reader().IsAttrExist(id, partialPolygon_);
}

// Fails when the attribute cannot be read, or when pairs are counted but no array comes with them.
// A piece with no pairs is valid, as in a cell that lies wholly inside the area.
bool IteratorPolygon::ReadPart(const FeatureId& id, PolygonPart& part) {
  AttrPartialPolygon* const value = asPart_(Reader().GetFeatureAttribute(id, partialPolygon_));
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

// Keeps the last decoded area, so repeated calls for one id cost a single decode and only the
// boundary test runs again. An area whose decode was refused for one box leaves no id behind and
// is decoded afresh when asked for with another.
AttrPolygon* IteratorPolygon::ReadPolygon(const FeatureId& id, const BinRectangle& box,
                                          Rings& rings) {
  if (!polygon_) return nullptr;
  if (decoded_ != id) {
    // Cleared before the attempt, so that the id is set only after a decode has succeeded.
    decoded_ = {};
    // The check stays armed until a decode: only features with the attribute may arm it.
    if (!Reader().IsAttrExist(id, shapeRing_)) return nullptr;
    polygon_->PreCheck(box);
    if (Reader().Decode(id, shapeRing_, polygon_) <= 0) return nullptr;
    decoded_ = id;
  }
  // The simplest encoding has no check of its own.
  if (box.GetRelationship(*polygon_->GetBoundary()) == BinRectangle::Disjoint) return nullptr;
  rings.count = polygon_->GetRings(&rings.ends);
  return polygon_;
}

bool IteratorPolygon::NextScanAll(FeatureId& id) {
  do {
    if (!NextOfAll(id)) return false;
  } while (SkipsPartial() && IsPartial(id));
  SetCurrent(id, nullptr);
  return true;
}

bool IteratorPolygon::NextScan(FeatureId& id, bool exact) {
  // Once merging_ is set the candidates are used up, and later calls go straight to the joined
  // areas.
  while (!merging_ && NextCandidate(id)) {
    if (IsPartial(id)) {
      PolygonPart part;
      if (ReadPart(id, part)) parts_.push_back(std::move(part));
      continue;
    }
    Rings rings;
    // An exact scan drops an area whose boundary lies apart from the query rectangle; otherwise
    // the candidate is taken as it is.
    if (exact && !ReadPolygon(id, Rectangle(), rings)) continue;
    SetCurrent(id, nullptr);
    return true;
  }
  return NextMerged(id);
}

// Brings the pieces of each area together and sorts the outcomes. An area that joins up completely
// is reported at once like an undivided one. The others wait in merged_ until all the pieces are
// used up, and are then reported one per call.
bool IteratorPolygon::NextMerged(FeatureId& id) {
  if (!merging_)
    std::stable_sort(parts_.begin(), parts_.end(), [](const PolygonPart& a, const PolygonPart& b) {
      return a.reference < b.reference;
    });
  merging_ = true;
  while (cursor_ < parts_.size()) {
    const size_t first = cursor_;
    PolygonPart joined = parts_[cursor_++];
    while (cursor_ < parts_.size() && joined.Group(parts_[cursor_])) ++cursor_;
    id = Whole(joined.reference);
    // No boundary runs through the cells found and they are full. A partCount of 0 tells
    // ClipMerged that the area covers the whole query rectangle.
    if (joined.pairs.empty() && joined.holes.empty() &&
        joined.cellType == AttrPartialPolygon::Full) {
      merged_.push_back({std::move(joined), 0, 0});
      continue;
    }
    Rings rings;
    // Read with the query rectangle, so an area that lies apart from it is dropped here with those
    // whose stretches do not connect.
    if (!ReadPolygon(id, Rectangle(), rings) ||
        !joined.ConnectEntryExitPairs(rings.ends, rings.count))
      continue;
    if (!joined.partial) {
      SetCurrent(id, nullptr);
      return true;
    }
    // The unjoined pieces are kept too, for ClipMerged to look at single cells. With first 3,
    // cursor_ 6 and two pieces already in rawParts_, the entry gets firstPart 2 and partCount 3,
    // and the insertion fills places 2 to 4.
    merged_.push_back({std::move(joined), rawParts_.size(), cursor_ - first});
    rawParts_.insert(rawParts_.end(), parts_.begin() + static_cast<ptrdiff_t>(first),
                     parts_.begin() + static_cast<ptrdiff_t>(cursor_));
  }
  if (reported_ == merged_.size()) return false;
  // merged_ grows no more once cursor_ has reached the end, so this address holds until Reset.
  const Merged& next = merged_[reported_++];
  id = Whole(next.whole.reference);
  SetCurrent(id, &next);
  return true;
}

bool IteratorPolygon::NextContain(const BinPoint& point, FeatureId& id) {
  while (NextCandidate(id)) {
    if (IsPartial(id)) {
      PolygonPart part;
      // Only the cell that holds the point can decide, so pieces are tested singly and never
      // joined here.
      if (!ReadPart(id, part) || !part.cell.Contains(point)) continue;
      id = Whole(part.reference);
      if (part.cellType == AttrPartialPolygon::Full ||
          (ClipPart(part, part.cell) > 0 && AreaContains(point.x, point.y)))
        return true;
      continue;
    }
    Rings rings;
    AttrPolygon* const area = ReadPolygon(id, world, rings);
    if (!area) continue;
    bool inside = true;
    for (uint32_t i = 0; inside && i < rings.count; ++i) {
      if (i > 0 && rings.ends[i] == rings.ends[i - 1]) continue;  // a hole without points
      BinRing ring;
      ring.count = area->GetPointsInRing(i, &ring.points);
      // The point must lie in ring 0 and outside each later ring. For a point in a hole, Contains
      // gives true where i == 0 is false, so inside turns false and the loop ends.
      inside = ring.points && ring.Contains(point) == (i == 0);
    }
    if (inside) return true;
  }
  return false;
}

uint32_t IteratorPolygon::GetFeaturePoints(const BinRing*& rings, bool clip) {
  const uint32_t count = clip ? ClippedRings() : WholeRings();
  // Taken after the rings are built, because filling rings_ may move its storage. When the count
  // is 0, rings_ may still hold an earlier answer, so callers must go by the count.
  rings = rings_.data();
  return count;
}

uint32_t IteratorPolygon::WholeRings() {
  Rings rings;
  // For a joined area current_ names the whole one, so this reads its complete boundary and not
  // just the pieces found.
  AttrPolygon* const area = ReadPolygon(current_, world, rings);
  return area ? UseOwnRings(*area, rings) : 0;
}

uint32_t IteratorPolygon::ClippedRings() {
  return currentMerged_ ? ClipMerged(*currentMerged_) : ClipWhole();
}

uint32_t IteratorPolygon::ClipWhole() {
  Rings rings;
  AttrPolygon* const area = ReadPolygon(current_, Rectangle(), rings);
  if (!area) return 0;
  // An area wholly within the rectangle needs no cutting, so its decoded points are used directly.
  if (Rectangle().GetRelationship(*area->GetBoundary()) == BinRectangle::Inside)
    return UseOwnRings(*area, rings);
  const BinPoint* points = nullptr;
  if (area->GetPoints(&points) == 0) return 0;
  // The clipper takes signed ring ends; the language allows unsigned values to be read through the
  // signed type of the same width.
  const BinPolygonComplete complete{points, reinterpret_cast<const int32_t*>(rings.ends),
                                    rings.count};
  return Rectangle().Clip(complete, results_) > 0 ? UseResults() : 0;
}

uint32_t IteratorPolygon::ClipMerged(const Merged& merged) {
  if (merged.whole.cellType == AttrPartialPolygon::Empty) return 0;
  if (merged.partCount == 0) return UseQueryBox();
  const int count = ClipPart(merged.whole, Rectangle());
  if (count >= 0) return count > 0 ? UseResults() : 0;
  // Only -1 leaves the question open; an area that cannot be read gives no rings.
  if (count != -1) return 0;

  // No stretch comes into the query rectangle: it lies wholly inside or outside the area. A cell
  // that both share tells which.
  for (size_t i = merged.firstPart; i < merged.firstPart + merged.partCount; ++i) {
    const PolygonPart& part = rawParts_[i];
    BinRectangle common;
    // The first cell that meets the rectangle settles it, since no boundary separates one point of
    // the rectangle from another.
    if (!part.cell.Overlap(Rectangle(), common)) continue;
    if (part.cellType == AttrPartialPolygon::Full) return UseQueryBox();
    if (part.cellType == AttrPartialPolygon::Empty || ClipPart(part, part.cell) <= 0) return 0;
    // The factor 1.0 makes the sum a double, so 3 and 4 give 3.5, and large coordinates do not
    // overflow on being added.
    const double x = (1.0 * common.min.x + common.max.x) / 2;
    const double y = (1.0 * common.min.y + common.max.y) / 2;
    return AreaContains(x, y) ? UseQueryBox() : 0;
  }
  return 0;
}

// As BinRectangle::Clip answers: the number of rings in results_, -1 when no stretch comes into the
// box, -2 when the area cannot be read.
int IteratorPolygon::ClipPart(const PolygonPart& part, const BinRectangle& box) {
  Rings rings;
  AttrPolygon* const area = ReadPolygon(Whole(part.reference), box, rings);
  if (!area) return -2;

  struct Stretch {
    uint32_t from, to;
    bool isRing;
    uint32_t count;
  };
  std::vector<Stretch> stretches;
  // All rings share one numbering of points, so the end of the last ring is the number of points
  // in the area.
  const uint32_t end = rings.ends[rings.count - 1];
  for (const EntryExitPair& pair : part.pairs) {
    if (pair.entry >= end || pair.exit >= end) return -2;
    stretches.push_back({pair.entry, pair.exit, false, 0});
  }
  for (const uint32_t hole : part.holes) {
    if (hole == 0 || hole >= rings.count || rings.ends[hole - 1] == rings.ends[hole]) return -2;
    // With ends of 4 and 9, hole 1 runs from point 4 to point 8. Ring 0 is the outer one and has
    // no ring before it, hence the refusal of hole 0 above.
    stretches.push_back({rings.ends[hole - 1], rings.ends[hole] - 1, true, 0});
  }
  size_t total = 0;
  for (Stretch& stretch : stretches) {
    // The first pass only counts, so that points_ can be sized once. It must not grow during the
    // second pass, where at walks through it.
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

// Works on results_, so it must follow the ClipPart call it asks about. After one outer ring holds
// the point the other outer rings are skipped, but holes are still tested, and a hole around the
// point settles the answer as false.
bool IteratorPolygon::AreaContains(double x, double y) const {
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

uint32_t IteratorPolygon::UseResults() {
  rings_.clear();
  for (size_t i = 0; i < results_.rings.size(); ++i)
    rings_.push_back({results_.rings[i].data(), static_cast<uint32_t>(results_.rings[i].size()),
                      results_.outer[i]});
  return static_cast<uint32_t>(rings_.size());
}

// Puts the corners in results_, replacing the last clip, so that the rings have storage that
// outlives this call.
uint32_t IteratorPolygon::UseQueryBox() {
  const BinRectangle& box = Rectangle();
  results_.Clear();
  results_.rings.push_back({box.Corner(0), box.Corner(1), box.Corner(2), box.Corner(3)});
  results_.outer.push_back(true);
  return UseResults();
}

uint32_t IteratorPolygon::UseOwnRings(AttrPolygon& area, const Rings& rings) {
  rings_.clear();
  const BinPoint* points = nullptr;
  if (area.GetPoints(&points) == 0) return 0;
  // Each ring starts where the one before ended: ends of 4 and 9 give 4 points from 0, then 5
  // points from 4.
  for (uint32_t i = 0, first = 0; i < rings.count; first = rings.ends[i++])
    rings_.push_back({points + first, rings.ends[i] - first, i == 0});
  return rings.count;
}

}  // namespace Qz::MapDb
