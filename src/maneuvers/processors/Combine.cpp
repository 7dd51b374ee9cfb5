// Making the segments, and moving their borders afterwards.
#include "maneuvers/processors/Processors.h"

namespace ruvadav {
namespace {

// Gives the straight start of a link that bends to the edge before it.
void MoveShapepoint(Edge& to, Edge& from) {
  // A link of three points or fewer keeps its shape. Otherwise the loop leaves it at least two
  // points, enough for a line.
  if (from.points.size() <= 3) return;
  auto point = from.points.begin();
  for (int limit = 49; point + 2 < from.points.end(); limit = 29, ++point) {
    // Every piece is measured against the same endHeading, which the loop does not change. The
    // first may deviate by 49, later ones by 29.
    if (fold(to.endHeading - bearing(point[0], point[1])) > limit) break;
    to.points.push_back(point[1]);
  }
  // The last point handed over stays as the link's first, so that both edges still meet there.
  from.points.erase(from.points.begin(), point);
}

// Whether the link is a turning lane: it leaves just left of a road, and only joins another.
bool isTurningLane(const LocalDataLogic& logic, int index) {
  const Fan* road = nearestUsable(logic.edges[index]);
  const Edge* behind = logic.GetEdge(logic.SkipLinks(index));
  return road && road->angle <= 45 && !road->isLink() && behind && onlyFan(*behind) &&
         !nearestUsable(*behind);
}

// Compares the first piece with the last, so an S-shape that returns to its old heading counts as
// straight.
int bendOfShape(const Edge& edge) {
  const auto& points = edge.points;
  if (points.size() < 2) return 0;
  return fold(bearing(points[0], points[1]) - bearing(points.end()[-2], points.back()));
}

void takeStraightLinks(LocalDataLogic& logic, Segment& segment, Segment& next) {
  for (bool first = true; next.edgeCount > 1; first = false) {
    // Looked up anew in each round, since the borders of both segments have moved by one edge.
    Edge &link = logic.edges[next.firstEdge], &before = logic.edges[segment.lastEdge()];
    if (!link.isLink() || !(first ? isTurningLane(logic, next.firstEdge) : link.fans.empty()) ||
        turnOf(before, link) > 25) {
      return;
    }
    // Too bent to be taken whole: the edge before gets its straight start, and the border between
    // the segments stays.
    if (bendOfShape(link) > 34) return MoveShapepoint(before, link);
    // These three change together, so that the segments go on adjoining. With edges 0 to 2 and 3
    // to 6, the border moves to 0 to 3 and 4 to 6.
    ++segment.edgeCount;
    ++next.firstEdge;
    --next.edgeCount;
  }
}

// Whether a driver who is told to continue there does so anyway: he already drives that road, and
// no other lies ahead. Where a highway begins, he is told.
bool staysOnRoad(const LocalDataLogic& logic, const Segment& segment, const Segment& next) {
  const auto isNext = [&](const RUVADAV_NAME& name) {
    return name.text == next.names.front().text;
  };
  return segment.turnType == TURN_CONTINUE && !logic.IsPoor(next.names) &&
         !segment.isRoundaboutOrFerry() && !next.isRoundaboutOrFerry() &&
         (segment.isHighwayOrRamp() || !next.isHighwayOrRamp()) &&
         (std::ranges::any_of(segment.names, isNext) ||
          std::ranges::any_of(logic.LastEdgeOf(segment).names, isNext)) &&
         std::ranges::none_of(logic.FirstEdgeOf(next).fans,
                              [](const Fan& fan) { return fan.isAllowed() && spread(fan) <= 44; });
}

// The road is called as where it was entered; the exit's number is that of its new end.
void joinRoad(const LocalDataLogic& logic, Segment& segment, Segment& next) {
  if (!logic.IsPoor(segment.names)) {
    const Names ending = std::exchange(next.names, std::move(segment.names));
    // The names taken over may bring an exit number from the old start. It is removed, and those
    // in ending are put in its place.
    if (segment.segmentFlags.hasExitNumber || next.segmentFlags.hasExitNumber) {
      std::erase_if(next.names, INameLogic::IsExitName);
      appendExitNames(next.names, ending);
    }
  }
  MergeTwoSegments(segment, next);
}

}  // namespace

// The segment from must lie directly before into: edges 3 to 5 and 6 to 7 become first edge 3 with
// count 5. The turn type of into remains. A caller that has moved the names out of from must not
// ask for attributes, or they would overwrite those of into.
void MergeTwoSegments(const Segment& from, Segment& into, bool copyAttributes) {
  into.length += from.length;
  into.edgeCount += from.edgeCount;
  into.firstEdge = from.firstEdge;
  if (!copyAttributes) return;
  into.names = from.names;
  into.roadClass = from.roadClass;
  into.speedLimit = from.speedLimit;
  into.functionClass = from.functionClass;
  into.segmentFlags = from.segmentFlags;
}

void BasicCombineProcessor(LocalDataLogic& logic, std::span<Template* const> templates) {
  AddNewSegment(logic, 1);
  while (!logic.AtEnd() && !logic.abortFlag) {
    const Junction j(logic);
    // A template claims the junction by moving NextEdge away from j.n. The search stops at the
    // first that does, so the order of the templates is their priority.
    const bool claimed = std::ranges::any_of(templates, [&](Template* evaluate) {
      evaluate(j);
      return logic.NextEdge() != j.n;
    });
    // Without a claim, the turn follows from the fans alone.
    if (!claimed) start(j, j.say(turnByFans(j.E, j.N)));
  }
}

void SameRoadProcessor(LocalDataLogic& logic) {
  Segments& segments = logic.segments;
  for (std::size_t i = 0; i + 1 < segments.size();) {
    if (staysOnRoad(logic, segments[i], segments[i + 1])) {
      // The index stays, so the merged segment is tested against its new follower, and a whole run
      // of such segments shrinks to one.
      joinRoad(logic, segments[i], segments[i + 1]);
      segments.erase(segments.begin() + static_cast<std::ptrdiff_t>(i));
    } else {
      ++i;
    }
  }
}

void TADataPostProcessor(LocalDataLogic& logic) {
  for (std::size_t i = 0; i + 1 < logic.segments.size(); ++i) {
    Segment& segment = logic.segments[i];
    if (segment.isHighway() || isOneOf(segment.turnType, {TURN_KEEP_LEFT, TURN_KEEP_RIGHT}))
      continue;
    takeStraightLinks(logic, segment, logic.segments[i + 1]);
  }
}

void UnUsedSegmentProcessor(LocalDataLogic& logic) {
  Segments& segments = logic.segments;
  if (segments.size() <= 2) return;
  Segments kept;
  for (std::size_t i = 0; i < segments.size(); ++i) {
    Segment& straight = segments[i];
    if (straight.turnType == TURN_CONTINUE && i + 1 < segments.size() && segments[i + 1].isRamp()) {
      // The ramp is skipped as a start of its own: a second ramp behind it is not merged into the
      // same segment.
      Segment& ramp = segments[++i];
      MergeTwoSegments(straight, ramp);
      ramp.names = std::move(straight.names);
      ramp.speedLimit = straight.speedLimit;
      ramp.functionClass = straight.functionClass;
    }
    kept.push_back(std::move(segments[i]));
  }
  // Built separately, so that the references into segments hold throughout the loop.
  segments = std::move(kept);
}

}  // namespace ruvadav
