/*
 * Turns points, boxes, lines and areas into the keys that a spatial index files them under, and
 * query areas into ranges of such keys. Coordinates are first moved to a plane that begins at the
 * west edge of the key box and runs on across the 180th meridian, so that the quadtree over it
 * needs to know nothing of the wrap. Cells that come back from the tree pass through ToCorners to
 * become longitudes again. The settings must have passed IsValid before construction, and the
 * reference latitude must be set before the tree that is built from it.
 */
#include "mapdb/index/SpatialKeyGenerator.h"

#include <algorithm>
#include <cmath>

#include "mapdb/index/NearestKey.h"
#include "mapdb/index/PolygonSplit.h"

namespace Qz::MapDb {
namespace {

using KeyLib::Box;
using KeyLib::Key;
using KeyLib::noKey;
using KeyLib::PointLL;

constexpr float largestMargin = 2;       // against the height of a cell
constexpr int32_t largestX = 400000000;  // keeps all sums of the key plane in 32 bits

int32_t referenceLatitude(const Box& box) {
  // A valid box may lie one unit beyond a pole. Without these limits a box with both edges there
  // would get a reference past the pole, where the cosine used as scale is negative.
  const int32_t south = std::min(box.sw.lat, BinPoint::maxY);
  const int32_t north = std::max(box.ne.lat, -BinPoint::maxY);
  // Across the equator the side that reaches farther counts, halved: 20 south to 50 north gives 25
  // north, 40 south to 10 north gives 20 south. Other boxes take their middle.
  if (north > 0 && south < 0) return north <= -south ? south / 2 : north / 2;
  return (north + south) / 2;
}

// The key plane's root box: square on the ground at the reference latitude, it may reach beyond the
// key box to the north or east.
BinRectangle rootBox(const Box& box, double scale) {
  // A box from 170 east to 170 west starts at -190 degrees here, so its width comes out as 20
  // degrees and not as -340.
  const int32_t west = box.sw.lon - (box.sw.lon > box.ne.lon ? KeyLib::fullTurn : 0);
  // The scale turns longitude into units of latitude. At 60 degrees it is 0.5: a box 20 degrees
  // wide and 5 high has width 10, so the side is 10, and the root becomes 20 degrees wide and 10
  // high.
  const int32_t width = toInt32(std::floor(0.5 + (static_cast<double>(box.ne.lon) - west) * scale));
  const int32_t side = std::max(width, box.ne.lat - box.sw.lat);
  // Close to a pole the scale is nearly zero and the quotient huge, so it is limited before it
  // becomes an integer.
  const double x = std::floor(side / scale + 0.5);
  return {0, box.sw.lat, toInt32(std::min<double>(x, largestX)), box.sw.lat + side};
}

KeyLib::QuadTree makeTree(const Box& box, int32_t reference, int firstLevel, int deepestLevel,
                          float marginFactor) {
  const BinRectangle root = rootBox(box, std::cos(reference * 3.141592653589793 / 180000000.0));
  // The factor is relative to the height of the root: 0.1 with a root 10 degrees high makes a
  // margin of 1 degree.
  const float margin = marginFactor * static_cast<float>(root.max.y - root.min.y);
  return {root, toInt32(margin), firstLevel, deepestLevel};
}

// Limited while still a double, so that the conversion stays within 32 bits. A full turn already
// takes in every longitude.
int32_t clampWidth(double millionths) {
  return toInt32(std::clamp<double>(millionths, 0, KeyLib::fullTurn));
}

}  // namespace

bool SpatialKeyGenerator::IsValid(const Box& box, int32_t firstLevel, int32_t deepestLevel,
                                  float marginFactor) {
  // One unit beyond the world is what an unset place holds.
  const auto isPlace = [](const PointLL& p) {
    // The smallest 32-bit value has no positive counterpart in 32 bits, so the absolute value is
    // taken in 64.
    return std::abs(int64_t{p.lat}) <= BinPoint::maxY + 1 &&
           std::abs(int64_t{p.lon}) <= BinPoint::maxX + 1;
  };
  // The longitudes are not compared, since a west edge greater than the east one means a box
  // across the 180th meridian. A margin factor that is not a number fails the comparisons.
  return isPlace(box.sw) && isPlace(box.ne) && box.sw.lat <= box.ne.lat && firstLevel >= 0 &&
         firstLevel <= deepestLevel && deepestLevel <= KeyLib::QuadTree::levelLimit &&
         marginFactor >= 0 && marginFactor <= largestMargin;
}

SpatialKeyGenerator::SpatialKeyGenerator(const Box& box, int32_t firstLevel, int32_t deepestLevel,
                                         float marginFactor, float ratio)
    : box_(box),
      referenceLatitude_(referenceLatitude(box)),
      ratio_(ratio),
      tree_(makeTree(box, referenceLatitude_, firstLevel, deepestLevel, marginFactor)) {}

BinPoint SpatialKeyGenerator::ToPlane(const PointLL& point) const {
  // In a box from 170 east to 170 west, 175 east becomes x = 5 degrees, and 175 west becomes -175
  // - 170 + 360 = 15.
  const bool wraps = box_.ne.lon < box_.sw.lon && point.lon < box_.sw.lon;
  return {point.lon - box_.sw.lon + (wraps ? KeyLib::fullTurn : 0), point.lat};
}

int32_t SpatialKeyGenerator::ToLongitude(int32_t x) const {
  // The way back from ToPlane in the same box: x = 15 gives 15 + 170 - 360 = -175, and x = 5 gives
  // -185, which the next line turns into 175.
  const int32_t lon = x + box_.sw.lon - (box_.ne.lon < box_.sw.lon ? KeyLib::fullTurn : 0);
  return lon < -BinPoint::maxX ? lon + KeyLib::fullTurn : lon;
}

void SpatialKeyGenerator::ToCorners(const BinRectangle& cell, BinPoint& southWest,
                                    BinPoint& northEast) const {
  southWest = BinPoint::FromLatLon(cell.min.y, ToLongitude(cell.min.x));
  northEast = BinPoint::FromLatLon(cell.max.y, ToLongitude(cell.max.x));
  // -180 and 180 are the same meridian. As an east edge it must be 180, or the cell would seem to
  // end west of its start.
  if (northEast.x == -BinPoint::maxX) northEast.x = BinPoint::maxX;
}

Key SpatialKeyGenerator::IndexKey(const BinPoint& point) const {
  const PointLL place(point);
  return box_.Contains(place) ? tree_.KeyForObject(ToPlane(place)) : noKey;
}

Key SpatialKeyGenerator::IndexKey(const BinRectangle& box) const {
  const Box places{PointLL(box.min), PointLL(box.max)};
  if (!box_.Contains(places)) return noKey;
  return tree_.KeyForObject(BinRectangle(ToPlane(places.sw), ToPlane(places.ne)));
}

void SpatialKeyGenerator::IndexKey(const BinPolyline& line, std::vector<PartialPolyline>& pieces,
                                   uint32_t maxPoints) const {
  pieces.clear();
  // Steps share their end points, so five points make four segments: a line of 12 points is cut
  // into 0 to 4, 4 to 8 and 8 to 11. The minimum of 2 keeps the step above zero, without which the
  // loop would not advance.
  const uint32_t step = std::max(maxPoints, 2u) - 1;
  for (uint32_t at = 0; at + 1 < line.count;) {
    const uint32_t segments = std::min(line.count - 1 - at, step);
    BinRectangle box;
    box.Union(line.points + at, size_t{segments} + 1);
    const Key key = IndexKey(box);
    if (key == noKey) return;
    // Steps in a row with the same key grow into one piece, which may thus have more than
    // maxPoints points.
    if (pieces.empty() || pieces.back().key != key) pieces.push_back({key, at, at});
    at += segments;
    pieces.back().last = at;
  }
}

bool SpatialKeyGenerator::IndexKey(const BinPolygon& polygon, std::vector<PartialPolygon>& parts,
                                   uint32_t vertexLimit) const {
  parts.clear();
  // The last ring end is also the number of points in all rings, so it sizes the loop below.
  if (polygon.ends.empty() || polygon.ends.back() == 0) return false;
  std::vector<BinPoint> points;
  points.reserve(polygon.ends.back());
  for (uint32_t i = 0; i < polygon.ends.back(); ++i) {
    const PointLL place(polygon.points[i]);
    if (!box_.Contains(place)) return false;
    points.push_back(ToPlane(place));
  }
  // An area lies on one side of the 180th meridian, so a cell across it ends there.
  const bool isBeyond = box_.ne.lon < box_.sw.lon && polygon.points[0].x < box_.sw.lon;
  for (KeyLib::PolygonCell& cell :
       KeyLib::SplitPolygon(tree_, {points.data(), polygon.ends}, vertexLimit)) {
    PartialPolygon& part = parts.emplace_back();
    part.key = cell.key;
    part.wholeRings = std::move(cell.wholeRings);
    part.pairs = std::move(cell.pairs);
    // A cell across the 180th meridian comes back as, say, 175 to -175, with west greater than
    // east. It is cut at the meridian on the side of the area: 175 to 180, or -180 to -175 for an
    // area beyond it.
    ToCorners(cell.box, part.southWest, part.northEast);
    if (part.southWest.x > part.northEast.x)
      (isBeyond ? part.southWest.x : part.northEast.x) =
          isBeyond ? -BinPoint::maxX : BinPoint::maxX;
  }
  return !parts.empty();
}

void SpatialKeyGenerator::QueryKeys(const PointLL& point, std::vector<SpatialKeyRange>& ranges,
                                    const KeyLib::UsedKeys* used) const {
  if (box_.Contains(point)) tree_.KeysForQuery(ToPlane(point), ratio_, used, ranges);
}

void SpatialKeyGenerator::QueryKeys(const Box& box, std::vector<SpatialKeyRange>& ranges,
                                    const KeyLib::UsedKeys* used) const {
  if (box_.Contains(box))
    tree_.KeysForQuery(BinRectangle(ToPlane(box.sw), ToPlane(box.ne)), ratio_, used, ranges);
}

void SpatialKeyGenerator::QueryKeys(const BinRectangle& box, std::vector<SpatialKeyRange>& ranges,
                                    const KeyLib::UsedKeys* used) const {
  if (box.min == box.max)
    QueryKeys(PointLL(box.min), ranges, used);
  else
    QueryKeys(Box{PointLL(box.min), PointLL(box.max)}, ranges, used);
}

void SpatialKeyGenerator::QueryKeys(const BinBandHull& hull, std::vector<SpatialKeyRange>& ranges,
                                    const KeyLib::UsedKeys* used) const {
  if (hull.points.empty()) return;
  KeyLib::KeyBandHull band;
  double farthest = 0;
  for (const BinPoint& point : hull.points) {
    // A metre spans the most degrees of longitude at the point farthest from the equator, so a
    // margin taken there is wide enough for the whole band.
    farthest = std::max(farthest, std::abs(static_cast<double>(point.y)));
    band.points.push_back(ToPlane(PointLL(BinPoint::FromLatLon(point.y, point.x))));
  }
  band.halfHeight = clampWidth(latitudeMargin(hull.width));
  band.halfWidth = clampWidth(longitudeMargin(hull.width, farthest));
  // The box starts from the first point, which is why an empty hull returns early. It encloses the
  // points alone; the half widths go along separately.
  band.box = {band.points[0], band.points[0]};
  for (const BinPoint& point : band.points) {
    band.box.min = {std::min(band.box.min.x, point.x), std::min(band.box.min.y, point.y)};
    band.box.max = {std::max(band.box.max.x, point.x), std::max(band.box.max.y, point.y)};
  }
  tree_.KeysForQuery(band, ratio_, used, ranges);
}

Key SpatialKeyGenerator::NextNearestKey(const BinPoint& point,
                                        const std::vector<SpatialKeyRange>& used,
                                        uint64_t& distance) const {
  const PointLL onEarth(std::clamp(point.y, -BinPoint::maxY, BinPoint::maxY),
                        std::clamp(point.x, -BinPoint::maxX, BinPoint::maxX));
  return KeyLib::FindNearestKey(tree_, ToPlane(onEarth), used, distance);
}

bool SpatialKeyGenerator::QueryQuadcell(Key key, BinPoint& southWest, BinPoint& northEast,
                                        unsigned& level, bool exact, int depth) const {
  KeyLib::Cell cell;
  if (!tree_.FindCell(key & 0xFFFFFFFF, depth, cell)) return false;
  // The corners and the level are written only when a cell was found, so a caller must not read
  // them after false.
  ToCorners(exact ? cell.box : cell.loose(), southWest, northEast);
  level = static_cast<unsigned>(cell.level);
  return true;
}

}  // namespace Qz::MapDb
