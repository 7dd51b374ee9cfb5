/*
 * Cuts segments, polylines and areas at a box. Segments have their outer ends moved to the
 * boundary, and the polyline form of Trim strings such pieces together into runs. Areas go through
 * AreaClipper: addChain is called for each chain and stores the points left inside together with
 * the crossings of the boundary, then a single join sorts the crossings clockwise and walks from
 * entry to exit along the chain and from exit to the next entry along the box. The Clip overloads
 * for polygons finally mark the rings as outer or hole, adding the box itself where it is needed
 * as a ring.
 */
#include "mapdb/geometry/Clipping.h"

#include <algorithm>
#include <cmath>

namespace Qz::MapDb {
namespace {

// The largest ratio that still lies before a segment's end.
constexpr float beforeEnd = 0.99999994f;

float ratioOf(const BinPoint& point, const BinPoint& from, const BinPoint& to) {
  double ratio = 0;
  BinSegment(from, to).GetRatio(point, ratio);
  // The cast to float can round a ratio just below 1 up to 1, which GetTrimPoint would refuse,
  // hence the clamp.
  return std::clamp(static_cast<float>(ratio), 0.0f, beforeEnd);
}

// One point of what a chain leaves inside the box.
struct TempPoint {
  BinPoint point;
  int32_t crossing = -1;  // its place among the crossings, where the chain enters or leaves
};

// Where a chain enters or leaves the box. The places are those of the exact crossings, not of their
// rounded points: chains that run close together keep their order on the boundary.
struct IntersectPoint {
  int edge = 0;       // of the box's boundary
  double offset = 0;  // along that edge, clockwise
  double slope = 0;   // how the offset grows on the way inwards; it orders chains through one point
  bool exit = false;
  bool visited = false;
  uint32_t position = 0;  // of its TempPoint

  // The exit flag takes no part, so an entry and an exit at one place compare as equal;
  // alternateEquals puts those in order.
  bool operator<(const IntersectPoint& other) const {
    if (edge != other.edge) return edge < other.edge;
    return offset != other.offset ? offset < other.offset : slope < other.slope;
  }
};

// Cuts the chains at the box and joins what is left along the box's boundary, clockwise from each
// exit to the next entry.
class AreaClipper {
 public:
  AreaClipper(const BinRectangle& box, std::vector<std::vector<BinPoint>>& rings)
      : box_(box), rings_(rings) {}

  void addChain(const BinPoint* points, uint32_t count, bool closed);

  // As BinRectangle::Clip answers.
  int join(int& firstHole);

  // After join: whether the first chain came out as a whole ring.
  bool isFirstWhole() const {
    return !chains_.empty() && chains_[0].input == 0 && !chains_[0].used;
  }

 private:
  // The ranges follow one another in points_ without overlap, and chainOf relies on that order for
  // its binary search.
  struct Chain {
    uint32_t input, first, end;  // the first of its TempPoints and one past the last
    bool used;
  };

  void addPiece(const BinSegment& segment, const BinSegment& piece, bool before, bool after);
  void addCrossing(const BinPoint& point, const BinPoint& inner, const BinPoint& outer, bool exit);
  Chain& chainOf(uint32_t position);
  void alternateEquals();
  bool walk(size_t entry);
  void passCorners(size_t exit, size_t entry, std::vector<BinPoint>& ring) const;

  const BinRectangle box_;
  std::vector<std::vector<BinPoint>>& rings_;
  // Counts the chains that leave nothing in the box too, so Chain::input tells which of the given
  // chains a stored one was.
  uint32_t inputs_ = 0;
  std::vector<Chain> chains_;
  std::vector<TempPoint> points_;
  std::vector<IntersectPoint> crossings_;
};

void AreaClipper::addChain(const BinPoint* points, uint32_t count, bool closed) {
  const uint32_t input = inputs_++;
  if (count < 2) return;
  struct Part {
    BinSegment segment, piece;
    bool found = false;
  };
  // The segment after the last point leads back to point 0, which only closed chains ask for: 4
  // points make 4 segments when closed and 3 when open.
  const auto part = [&](uint32_t i) {
    Part result{{points[i], points[i + 1 == count ? 0 : i + 1]}, {}, false};
    result.found = box_.TrimEx(result.segment, result.piece);
    return result;
  };
  const uint32_t segments = closed ? count : count - 1;
  const uint32_t first = static_cast<uint32_t>(points_.size());
  const Part start = part(0);
  Part current = start;
  // A ring has no real beginning: its first segment looks back at the closing one, and in the loop
  // the closing one looks ahead to the first. Otherwise a ring whose point 0 lies on the boundary
  // could get a crossing there although it goes on inside.
  bool before = closed && part(segments - 1).found;
  for (uint32_t i = 0; i < segments; ++i) {
    const Part next = i + 1 < segments ? part(i + 1) : closed ? start : Part{};
    if (current.found) addPiece(current.segment, current.piece, before, next.found);
    before = current.found;
    current = next;
  }
  const uint32_t end = static_cast<uint32_t>(points_.size());
  if (end > first) chains_.push_back({input, first, end, false});
}

// A piece's end is recorded only where the chain leaves; else it is the next piece's start.
void AreaClipper::addPiece(const BinSegment& segment, const BinSegment& piece, bool before,
                           bool after) {
  // The chain enters where clipping moved the start, or where the start stands on the boundary and
  // the segment before left no piece, for instance because it ran along the edge. An unmoved start
  // in the interior is a plain point.
  if (piece.start != segment.start || (!before && box_.OnBoxEdge2(piece.start)))
    addCrossing(piece.start, segment.end, segment.start, false);
  else
    points_.push_back({piece.start});
  if (piece.end != segment.end || (!after && box_.OnBoxEdge2(piece.end)))
    addCrossing(piece.end, segment.start, segment.end, true);
}

void AreaClipper::addCrossing(const BinPoint& point, const BinPoint& inner, const BinPoint& outer,
                              bool exit) {
  const double dx = static_cast<double>(outer.x) - inner.x;
  const double dy = static_cast<double>(outer.y) - inner.y;
  // Of the boundary lines that outer lies beyond, the first one met from inner is where the chain
  // passes. The fractions of the way tell which; 2 stands for a line not passed, as real fractions
  // don't exceed 1. In a box from 0 to 10, the way from (5, 5) to (20, 10) meets the east side at
  // 5 / 15, so y is about 6.67.
  const int side = box_.GetPositionCode(outer);
  const double toVertical = side & BinRectangle::West   ? (box_.min.x - 1.0 * inner.x) / dx
                            : side & BinRectangle::East ? (box_.max.x - 1.0 * inner.x) / dx
                                                        : 2;
  const double toHorizontal = side & BinRectangle::South   ? (box_.min.y - 1.0 * inner.y) / dy
                              : side & BinRectangle::North ? (box_.max.y - 1.0 * inner.y) / dy
                                                           : 2;
  IntersectPoint crossing;
  double x = point.x, y = point.y;
  // The outer end isn't beyond the box, so the point itself is on the boundary and its own
  // coordinates are exact.
  if (side == 0) {
    crossing.edge = box_.OnBoxEdge(point);
  } else if (toVertical <= toHorizontal) {
    crossing.edge = side & BinRectangle::West ? 0 : 2;
    y = inner.y + toVertical * dy;
  } else {
    crossing.edge = side & BinRectangle::North ? 1 : 3;
    x = inner.x + toHorizontal * dx;
  }
  // Clockwise, y grows on edge 0 and x on edge 1, while y falls on edge 2 and x on edge 3, so the
  // last two take the negative coordinate to make offsets ascend. On edges 1 and 2 the way inwards
  // runs against the axis, which turns the slope's sign once more. In the example above the offset
  // is about -6.67 and the slope 1 / 3.
  const bool upright = crossing.edge % 2 == 0, backwards = crossing.edge >= 2;
  crossing.offset = upright ? y : x;
  crossing.slope = upright ? dy / dx : dx / dy;
  if (crossing.edge == 1 || crossing.edge == 2) crossing.slope = -crossing.slope;
  if (backwards) {
    crossing.offset = -crossing.offset;
    crossing.slope = -crossing.slope;
  }
  crossing.exit = exit;
  crossing.position = static_cast<uint32_t>(points_.size());
  crossings_.push_back(crossing);
  // The 0 just marks the point as a crossing; join replaces it with the place after sorting.
  points_.push_back({point, 0});
}

AreaClipper::Chain& AreaClipper::chainOf(uint32_t position) {
  return *std::upper_bound(chains_.begin(), chains_.end(), position,
                           [](uint32_t at, const Chain& chain) { return at < chain.end; });
}

int AreaClipper::join(int& firstHole) {
  firstHole = -1;
  if (chains_.empty()) return -1;
  std::sort(crossings_.begin(), crossings_.end());
  // The places are written into the points after sorting and swapping, because walk uses them to
  // get from a point to its crossing and on to the neighbour.
  alternateEquals();
  for (size_t i = 0; i < crossings_.size(); ++i)
    points_[crossings_[i].position].crossing = static_cast<int32_t>(i);

  bool joined = false;
  for (size_t i = 0; i < crossings_.size(); ++i) {
    // Rings are begun at entries; an entry already visited belongs to a ring made earlier.
    if (crossings_[i].exit || crossings_[i].visited) continue;
    if (!walk(i)) return -2;
    joined = true;
  }
  for (const Chain& chain : chains_) {
    // Chains that no walk has used are copied as they are, behind the joined rings, so firstHole
    // parts the two groups.
    if (chain.used) continue;
    if (firstHole < 0) firstHole = static_cast<int>(rings_.size());
    std::vector<BinPoint>& ring = rings_.emplace_back();
    ring.reserve(chain.end - chain.first);
    for (uint32_t i = chain.first; i < chain.end; ++i) ring.push_back(points_[i].point);
  }
  return joined ? 1 : 0;
}

// A chain that goes back the way it came crosses twice at one place. Of two such crossings the one
// that keeps entries and exits in turn comes first.
void AreaClipper::alternateEquals() {
  for (size_t i = 0; i + 1 < crossings_.size(); ++i) {
    // The boundary is a circle, so the crossing before the first is the last. After the sort,
    // !(current < next) means an equal place: exit, exit, entry with the last two equal becomes
    // exit, entry, exit.
    const IntersectPoint& before = crossings_[i == 0 ? crossings_.size() - 1 : i - 1];
    IntersectPoint &current = crossings_[i], &next = crossings_[i + 1];
    if (current.exit == before.exit && next.exit != before.exit && !(current < next))
      std::swap(current, next);
  }
}

// Makes the ring that enters at the given crossing.
bool AreaClipper::walk(size_t entry) {
  std::vector<BinPoint> ring;
  const auto add = [&ring](const BinPoint& point) {
    if (ring.empty() || ring.back() != point) ring.push_back(point);
  };
  while (!crossings_[entry].visited) {
    crossings_[entry].visited = true;
    uint32_t at = crossings_[entry].position;
    Chain& chain = chainOf(at);
    chain.used = true;
    do {
      add(points_[at].point);
      // Going past the chain's end leads to its first point, since a ring's stored points may
      // begin in the middle of a run. The loop ends at the latest at the entry it came from.
      at = at + 1 == chain.end ? chain.first : at + 1;
    } while (points_[at].crossing < 0);
    add(points_[at].point);

    const size_t exit = static_cast<size_t>(points_[at].crossing);
    entry = (exit + 1) % crossings_.size();
    // Entries and exits must alternate. An open chain that enters and then ends inside comes round
    // to its own entry here and makes the whole join fail.
    if (!crossings_[exit].exit || crossings_[entry].exit) return false;
    passCorners(exit, entry, ring);
  }
  // The walk ends where it began, and the rings don't repeat their first point.
  if (ring.size() > 1 && ring.back() == ring.front()) ring.pop_back();
  rings_.push_back(std::move(ring));
  return true;
}

void AreaClipper::passCorners(size_t exit, size_t entry, std::vector<BinPoint>& ring) const {
  const int from = crossings_[exit].edge, to = crossings_[entry].edge;
  // Corner n is where edge n begins, so from edge 3 to edge 1 there are (1 - 3 + 4) % 4 = 2
  // corners, 0 and 1. When the next entry is on the same edge but sorted before the exit, the way
  // leads round the whole box, past 4 corners.
  const int passed = from == to && entry < exit ? 4 : (to - from + 4) % 4;
  for (int i = 1; i <= passed; ++i) {
    const BinPoint corner = box_.Corner((from + i) % 4);
    if (ring.back() != corner) ring.push_back(corner);
  }
}

}  // namespace

bool TrimPolylineResult::CopyResult(const BinPoint* points, uint32_t count,
                                    std::vector<BinPoint>& buffer, PointBufInfo& info) const {
  if (!points || from < 0 || from >= to || static_cast<uint32_t>(to) >= count) return false;
  BinPoint first, last;
  if (!BinSegment(points[from], points[from + 1]).GetTrimPoint(startRatio, first) ||
      !BinSegment(points[to], points[to - 1]).GetTrimPoint(-endRatio, last))
    return false;
  info = {static_cast<uint32_t>(buffer.size()), static_cast<uint32_t>(to - from) + 1};
  buffer.push_back(first);
  // The points must not lie in the buffer itself, which may move as it grows. A run from 2 to 5
  // takes vertices 3 and 4 here, 4 points with its two ends.
  buffer.insert(buffer.end(), points + from + 1, points + to);
  buffer.push_back(last);
  return true;
}

// Moves the ends that lie outside to the boundary, one side at a time.
bool BinRectangle::Trim(const BinSegment& segment, BinSegment& piece) const {
  int from = GetPositionCode(segment.start), to = GetPositionCode(segment.end);
  if ((from & to) || (from | to) == 0) return false;
  piece = segment;
  while (from | to) {
    // Moving an end can show that the segment misses the box: with a box from 0 to 10, (-10, 5) to
    // (5, 20) first becomes (0, 15) to (5, 20), and both ends are north.
    if (from & to) return false;
    const int code = from ? from : to;
    BinPoint& end = from ? piece.start : piece.end;
    const double dx = static_cast<double>(piece.end.x) - piece.start.x;
    const double dy = static_cast<double>(piece.end.y) - piece.start.y;
    if (code & (West | East)) {
      const int32_t x = code & West ? min.x : max.x;
      end = {x, toInt32(end.y + (static_cast<double>(x) - end.x) * (dy / dx))};
    } else {
      const int32_t y = code & South ? min.y : max.y;
      end = {toInt32(end.x + (static_cast<double>(y) - end.y) * (dx / dy)), y};
    }
    (from ? from : to) = GetPositionCode(end);
  }
  // A segment that grazes a corner shrinks to one point, as (-5, 5) to (5, 15) does to (0, 10) in
  // that box. The piece has been written to even when the answer is false.
  return piece != segment && piece.start != piece.end;
}

bool BinRectangle::LB_Clip_One(int64_t p, int64_t q, double& t0, double& t1) {
  // Here p is the step towards one side and q the distance from the start to it. Without a step
  // the start alone decides. A negative p comes in over that side and raises t0, a positive one
  // goes out and lowers t1: from x = -5 with dx = 10 to a west side at 0, -5 / -10 sets t0 to 0.5.
  if (p == 0) return q >= 0;
  const double ratio = static_cast<double>(q) / static_cast<double>(p);
  if (p < 0) {
    if (ratio > t1) return false;
    t0 = std::max(t0, ratio);
  } else {
    if (ratio < t0) return false;
    t1 = std::min(t1, ratio);
  }
  return true;
}

bool BinRectangle::LB_Clip(const BinSegment& segment, BinSegment& piece) const {
  const int64_t x = segment.start.x, y = segment.start.y;
  const int64_t dx = segment.end.x - x, dy = segment.end.y - y;
  double t0 = 0, t1 = 1;
  if (!LB_Clip_One(-dx, x - min.x, t0, t1) || !LB_Clip_One(dx, max.x - x, t0, t1) ||
      !LB_Clip_One(-dy, y - min.y, t0, t1) || !LB_Clip_One(dy, max.y - y, t0, t1))
    return false;
  const auto at = [&](double t) {
    return BinPoint(toInt32(static_cast<double>(x) + static_cast<double>(dx) * t),
                    toInt32(static_cast<double>(y) + static_cast<double>(dy) * t));
  };
  const BinSegment found(at(t0), at(t1));
  // Unlike Trim, this leaves the piece untouched when it answers false.
  if (found == segment || found.start == found.end) return false;
  piece = found;
  return true;
}

bool BinRectangle::TrimEx(const BinSegment& segment, BinSegment& piece) const {
  const Relation relation = GetRelationship(segment);
  if (relation == Disjoint || (relation == Partial && !Trim(segment, piece))) return false;
  if (relation == Inside) piece = segment;
  // A common bit means that both ends lie on the same boundary line, so the piece runs along it.
  return (OnBoxEdge2(piece.start) & OnBoxEdge2(piece.end)) == 0;
}

bool BinRectangle::Trim(const BinPolyline& line, std::vector<TrimPolylineResult>& runs) const {
  const size_t before = runs.size();
  BinPoint end;  // of the last run
  const auto close = [&] {
    if (runs.size() == before) return;
    TrimPolylineResult& run = runs.back();
    const float ratio = ratioOf(end, line.points[run.to], line.points[run.to - 1]);
    run.endRatio = ratio == 0 ? 0 : -ratio;
  };
  for (uint32_t i = 0; i + 1 < line.count; ++i) {
    const BinSegment segment(line.points[i], line.points[i + 1]);
    BinSegment piece = segment;
    const Relation relation = GetRelationship(segment);
    if (relation == Disjoint || (relation == Partial && !Trim(segment, piece))) continue;
    // A piece that starts where the last one ended continues the run. Otherwise the old run is
    // closed first, as close works on the last element.
    if (runs.size() == before || piece.start != end) {
      close();
      const float ratio = ratioOf(piece.start, segment.start, segment.end);
      runs.push_back({static_cast<int32_t>(i), 0, ratio, 0});
    }
    runs.back().to = static_cast<int32_t>(i) + 1;
    end = piece.end;
  }
  close();
  return runs.size() > before;
}

int BinRectangle::Clip(const std::vector<const BinPoint*>& points,
                       const std::vector<uint32_t>& counts, const std::vector<bool>& closed,
                       std::vector<std::vector<BinPoint>>& rings, int& firstHole) const {
  firstHole = -1;
  if (points.empty() || counts.size() < points.size() || closed.size() < points.size()) return -2;
  AreaClipper clipper(*this, rings);
  for (size_t i = 0; i < points.size(); ++i) clipper.addChain(points[i], counts[i], closed[i]);
  return clipper.join(firstHole);
}

int BinRectangle::Clip(const BinPolygonPartial& polygon, ClipPolygonResults& results) const {
  results.Clear();
  if (polygon.pieces.empty() || polygon.closed.empty()) return -1;
  AreaClipper clipper(*this, results.rings);
  for (size_t i = 0; i < polygon.pieces.size(); ++i)
    clipper.addChain(polygon.pieces[i].points, polygon.pieces[i].count, polygon.closed[i]);
  int firstHole = -1;
  const int code = clipper.join(firstHole);
  if (code < 0) return code;
  if (code == 0) {  // only holes: the box is their outer ring
    results.rings.push_back({Corner(0), Corner(1), Corner(2), Corner(3)});
    // The swap brings the box to the front, so one index parts outer rings from holes: two holes a
    // and b become box, b, a.
    std::swap(results.rings.front(), results.rings.back());
    firstHole = 1;
  }
  const int count = static_cast<int>(results.rings.size());
  for (int i = 0; i < count; ++i) results.outer.push_back(firstHole < 0 || i < firstHole);
  return count;
}

int BinRectangle::Clip(const BinPolygonComplete& polygon, ClipPolygonResults& results) const {
  results.Clear();
  const auto ring = [&](uint32_t i) {
    // An end is one past the ring's last point: ends of 4 and 7 give ring 1 the 3 points from 4
    // on.
    const int32_t first = i == 0 ? 0 : polygon.ends[i - 1];
    return BinRing{polygon.points + first, static_cast<uint32_t>(polygon.ends[i] - first), i == 0};
  };
  AreaClipper clipper(*this, results.rings);
  for (uint32_t i = 0; i < polygon.ringCount; ++i)
    clipper.addChain(ring(i).points, ring(i).count, true);
  int firstHole = -1;
  const int code = polygon.ringCount == 0 ? -2 : clipper.join(firstHole);
  if (code == -2) return code;

  const std::vector<BinPoint> whole{Corner(0), Corner(1), Corner(2), Corner(3)};
  if (code == -1) {  // no ring comes in: the box lies wholly inside or outside the area
    // With no chain inside, one point speaks for the whole box: it must lie in ring 0 and in none
    // of the holes. The sum is taken in double because two int32_t could overflow.
    const BinPoint centre(toInt32((1.0 * min.x + max.x) / 2), toInt32((1.0 * min.y + max.y) / 2));
    for (uint32_t i = 0; i < polygon.ringCount; ++i)
      if (ring(i).Contains(centre) != (i == 0)) return 0;
    results.rings.push_back(whole);
    results.outer.push_back(true);
    return 1;
  }
  size_t count = results.rings.size();
  if (code == 1) {
    for (size_t i = 0; i < count; ++i)
      results.outer.push_back(firstHole < 0 || i < static_cast<size_t>(firstHole));
  } else {
    results.outer.assign(count, false);
    // Nothing was joined, so the rings stand in the order of their chains and ring 0 is the outer
    // one if the first chain left points.
    if (clipper.isFirstWhole()) {
      results.outer[0] = true;
    } else {  // holes in the box, and the outer ring around it
      results.rings.push_back(whole);
      results.outer.push_back(true);
      ++count;
    }
  }
  return static_cast<int>(count);
}

}  // namespace Qz::MapDb
