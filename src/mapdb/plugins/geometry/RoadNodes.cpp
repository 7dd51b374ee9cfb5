/*
 * Works out where a road ends from bits that may be stored with another road. Find tries the cache
 * and the next road first; failing that, Descend goes from owner to owner, each found by GoRound,
 * until a point is known, and Ascend adds the distances on the way back. ReadEnds decodes the ends
 * a road stores itself and needs Find for a first point stored elsewhere. The searches share
 * passed_ and chain_, so Ascend must directly follow its Descend.
 */
#include "mapdb/plugins/geometry/RoadNodes.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "mapdb/geometry/BinRectangle.h"
#include "mapdb/index/SpatialIndex.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/geometry/PolylineV5.h"
#include "mapdb/query/OrvikDataset.h"

namespace Qz::MapDb {
namespace {

constexpr size_t cacheShare = 4;  // a quarter of the dataset's feature cache
constexpr DirectedEdgeId noEnd = RoadEndCache::noEnd;
constexpr int64_t fullTurn = 360000000;
constexpr int64_t unit = 10;  // in which distances are stored

int64_t roundToUnit(int64_t coordinate) { return coordinate / unit * unit; }

// The bits of a distance up to this one, with its sign.
unsigned bitsOf(uint64_t distance) {
  // At least two, so that even a distance of 0 has a bit for its size and one for its sign; 5
  // takes three bits and the sign, so 4.
  return std::max(2u, static_cast<unsigned>(std::bit_width(distance)) + 1);
}

int64_t readDistance(BitSpan& in, unsigned bits) {
  const uint32_t size = in.read(bits - 1);
  return unit * (in.read(1) != 0 ? -int64_t{size} : int64_t{size});
}

}  // namespace

RoadNodes::RoadNodes(OrvikReader* reader)
    : reader_(reader),
      records_(reader, PlombSymbol::ATTRNAME_RA),
      shapes_(reader, PlombSymbol::SHAPE_LINE, [](PolylineV5& shape) { shape.KeepHeadOnly(); }),
      cache_(reader->GetDataset()->featureCacheBytes / cacheShare) {}

const RoadNodes::Road* RoadNodes::RecordOf(const FeatureId& id) {
  // The result points into a slot of the cache, so it must be used before another road is looked
  // up.
  Road& road = cache_.roadOf(id);
  if (road.hasRecord) return &road;
  const RouteAttrsValue* const record = records_.Read(id);
  if (!record) return nullptr;
  road.hasRecord = true;
  road.length = record->GetLength();
  for (const bool last : {false, true}) {
    DirectedEdgeId edge;
    if (record->GetConnectedDirEdge(edge, last)) road.next[last] = {edge.id, edge.direction != 0};
  }
  return &road;
}

// Spares the next road its way round the node.
void RoadNodes::RememberWithNext(const DirectedEdgeId& end, const BinPoint& point) {
  cache_.remember(end, point);
  const Road* const road = RecordOf(end.id);
  // The direction of noEnd is 2, for which a Road has no place, so it must not reach remember.
  const DirectedEdgeId next = road ? road->next[end.direction] : noEnd;
  if (next != noEnd) cache_.remember(next, point);
}

bool RoadNodes::ReadEnds(const FeatureId& id, uint32_t stored, BitSpan& in, Ends& ends) {
  // The bits are counted when the ends are first decoded, so that a later call can skip them
  // without working out the cell or the first point again; 0 stands for not yet counted.
  size_t bits = cache_.roadOf(id).storedBits;
  if (bits != 0) {
    in.skip(bits);
  } else {
    const size_t start = in.position();
    BinPoint first, last;
    if (stored & 1) {
      if (!ReadFirst(id, in, first)) return false;
      RememberWithNext({id, 0}, first);
    }
    if (stored & 2) {
      // The last point counts from the first, which another road may store. Find reads through
      // shapes_ and leaves in where it is.
      if (!Find({id, 0}, first)) return false;
      const Road* const road = RecordOf(id);
      if (!road || !ReadLast(in, first, road->length, last)) return false;
      RememberWithNext({id, 1}, last);
      ends[1] = last;
    }
    ends[0] = first;
    bits = in.position() - start;
  }

  Road& road = cache_.roadOf(id);  // which other roads may have driven out meanwhile
  road.storedBits = static_cast<uint16_t>(bits);
  for (const int end : {0, 1}) {
    if (ends[end]) cache_.remember({id, static_cast<uint8_t>(end)}, *ends[end]);
    // Fills ends when the bits were only skipped, and adds an end stored elsewhere if an earlier
    // search has found it.
    if (road.known >> end & 1) ends[end] = road.ends[end];
  }
  return !in.failed();
}

bool RoadNodes::Find(const DirectedEdgeId& end, BinPoint& point) {
  if (cache_.find(end, point)) return true;
  const Road* const road = RecordOf(end.id);
  if (road && cache_.find(road->next[end.direction], point)) {
    cache_.remember(end, point);
    return true;
  }
  if (!Descend(end, point) || !Ascend(point)) return false;
  // The ends in passed_ all lie at the wanted node; the rounds of the nodes further down went into
  // passedLater_.
  for (const DirectedEdgeId& passed : passed_) cache_.remember(passed, point);
  return true;
}

bool RoadNodes::Descend(const DirectedEdgeId& end, BinPoint& point) {
  chain_.clear();
  DirectedEdgeId at = end;
  Owner owner;
  while (!GoRound(at, chain_.empty() ? passed_ : passedLater_, owner, point)) {
    const PolylineV5* const shape = shapes_.Read(owner.end.id);
    const bool isLast = owner.end.direction != 0;
    if (!shape || !shape->Stores(isLast)) return false;
    if (isLast) {
      // It counts from the first point, which may lie with a still shorter road, and so on.
      const bool isShorter = chain_.empty() || owner < chain_.back();
      // Each owner must come before the previous one by length and id. Without that, records that
      // contradict each other could lead the loop in a circle.
      if (!isShorter) return false;
      chain_.push_back(owner);
    }
    at = {owner.end.id, 0};
    if (!shape->Stores(false)) continue;
    BitSpan in = shape->StoredEnds();
    if (!ReadFirst(at.id, in, point)) return false;
    cache_.remember(at, point);
    break;
  }
  return true;
}

bool RoadNodes::Ascend(BinPoint& point) {
  for (; !chain_.empty(); chain_.pop_back()) {
    const Owner owner = chain_.back();
    const PolylineV5* const shape = shapes_.Read(owner.end.id);
    if (!shape) return false;
    BitSpan in = shape->StoredEnds();
    const BinPoint first = point;
    // Read only to move in past it: first already holds this point, and ReadLast overwrites the
    // one read here.
    if (shape->Stores(false)) ReadFirst(owner.end.id, in, point);
    if (!ReadLast(in, first, owner.length, point)) return false;
    cache_.remember(owner.end, point);
  }
  return true;
}

// Finds the node's owner. True when the node's point is known from one of the roads.
bool RoadNodes::GoRound(const DirectedEdgeId& start, std::vector<DirectedEdgeId>& passed,
                        Owner& owner, BinPoint& point) {
  passed.clear();
  owner = {INT32_MAX, start};
  DirectedEdgeId at = start;
  do {
    if (cache_.find(at, point)) return true;
    passed.push_back(at);
    const Road* const road = RecordOf(at.id);
    if (!road) return false;
    owner = std::min(owner, Owner{road->length, at});
    at = road->next[at.direction];
  } while (at != noEnd && at != start && passed.size() < maxRoadsOfNode);
  return false;
}

bool RoadNodes::ReadFirst(const FeatureId& id, BitSpan& in, BinPoint& point) {
  const Cell& cell = CellOf(id);
  // A statement of its own, because x is stored before y and the arguments of a call may be
  // evaluated in either order.
  const int64_t x = cell.x + readDistance(in, cell.xBits);
  point = cell.plane.toWorld(x, cell.y + readDistance(in, cell.yBits));
  return !in.failed();
}

bool RoadNodes::ReadLast(BitSpan& in, const BinPoint& first, uint32_t roadLength, BinPoint& point) {
  constexpr double degree = 0.017453292300884833;  // as the writers of the files have it
  // The numbers of bits are not stored but follow from the road's length, stretched for x because
  // meridians draw together away from the equator. A length of 100 at 60 degrees gives a width of
  // 200, so x takes 9 bits and y takes 8. The rounding has to match the writers': 255 takes 9 bits
  // but 256 takes 10, and whatever follows would be read from the wrong bit.
  const double width = std::floor(roadLength / std::cos(first.GetLatitude() * degree) + 0.9);
  const auto move = [](int32_t from, int64_t by) { return static_cast<int32_t>(from + by); };
  const int32_t x = move(first.x, readDistance(in, bitsOf(std::max(0, toInt32(width)))));
  point = {x, move(first.y, readDistance(in, bitsOf(roadLength)))};
  return !in.failed();
}

const RoadNodes::Cell& RoadNodes::CellOf(const FeatureId& id) {
  const uint64_t key = reader_->GetFeatKey(id);
  if (cell_.featSet == id.featSet && cell_.key == key) return cell_;

  BinRectangle box, cell;
  reader_->GetSpatialKeyGeneratorBox(id.featSet, box.min, box.max);
  cell_ = {id.featSet, key, Plane(box.min, box.max)};
  const FeatSetBase* const set = reader_->GetFeatSet(id.featSet);
  unsigned level = 0;
  constexpr int deepest = 8;
  const bool isFiled = set && key <= UINT32_MAX &&
                       set->GetSpatialIndex()->GetKeyGenerator().QueryQuadcell(
                           key, cell.min, cell.max, level, false, deepest);
  if (!isFiled) {
    reader_->Coverage(id.featSet, cell);
    if (cell.min.x < box.min.x && cell.max.x > box.max.x) {
      cell.min.x = box.min.x;
      cell.max.x = box.max.x;
    }
  }
  const int64_t west = cell_.plane.x(cell.min.x) - isFiled;
  const int64_t east = cell_.plane.x(cell.max.x) + isFiled;
  const int64_t south = cell.min.y - cell_.plane.south, north = cell.max.y - cell_.plane.south;
  // Say west is 101 and east is 230: half their sum is 165, cut to 160. The farther side is 70
  // away, which makes 7 units, so a distance in x takes 4 bits.
  cell_.x = roundToUnit((west + east) >> 1);
  cell_.y = roundToUnit((south + north) >> 1);
  const auto bits = [](int64_t low, int64_t middle, int64_t high) {
    const int64_t reach = std::max(std::abs(middle - low), std::abs(high - middle));
    return bitsOf(static_cast<uint64_t>((reach + unit - 1) / unit));
  };
  cell_.xBits = bits(west, cell_.x, east);
  cell_.yBits = bits(south, cell_.y, north);
  return cell_;
}

RoadNodes::Plane::Plane(const BinPoint& southWest, const BinPoint& northEast)
    : west(roundToUnit(southWest.x)),
      south(roundToUnit(southWest.y)),
      isCrossing(roundToUnit(northEast.x) < west) {}

int64_t RoadNodes::Plane::x(int64_t longitude) const {
  // With west at 170000000 in a box across the 180th meridian, a longitude of -179000000 gives
  // 11000000 rather than a negative number.
  return longitude - west + (isCrossing && longitude < west ? fullTurn : 0);
}

BinPoint RoadNodes::Plane::toWorld(int64_t x, int64_t y) const {
  // On the way back, 11000000 from that west gives -179000000 at once, whereas 5000000 gives
  // -185000000, which the turn added below brings to 175000000.
  int64_t longitude = x + west - (isCrossing ? fullTurn : 0);
  if (longitude < -BinPoint::maxX)
    longitude += fullTurn;
  else if (longitude > BinPoint::maxX)
    longitude -= fullTurn;
  return {static_cast<int32_t>(longitude), static_cast<int32_t>(y + south)};
}

}  // namespace Qz::MapDb
