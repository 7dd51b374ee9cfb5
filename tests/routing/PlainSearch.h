/*
 * Builds a directed graph from a made region once, in the constructor, and then answers questions
 * on it without changing it. One method runs a Dijkstra search whose states are short sequences of
 * roads, so that forbidden ways of several roads are respected. Another walks a given leg road by
 * road and compares its joints, turns and length with the same tables. Both number directed roads
 * as twice the road plus the direction and share the tests for joints and forbidden ways, so a
 * rule changed there changes search and check together.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <queue>
#include <set>
#include <string>
#include <vector>

#include "region/Maker.h"
#include "routing/model/RouteTypes.h"

// Judges routes by the region as the maker holds it. It shares no code with routing.
class PlainSearch {
 public:
  using Drive = uint32_t;  // twice the road, plus 1 when it is driven forward
  struct Place {
    uint32_t road;
    double metres;  // from the road's first point
  };

  explicit PlainSearch(const region::MadeRegion& made)
      : map_(made.region()), leaving_(map_.nodes.size()) {
    for (uint32_t i = 0; i < map_.roads.size(); ++i) {
      roadOf_[{made.feature("RF", i).set, made.feature("RF", i).index}] = i;
      lengths_.push_back(map_.length(map_.roads[i]));
      for (const Drive drive : {2 * i, 2 * i + 1})
        if (isOpen(drive)) leaving_[start(drive)].push_back(drive);
    }
    for (const region::Turn& turn : map_.turns) {
      // Turns of these two types and turns bound to a period are left out, so neither the search
      // nor the check minds them.
      if (turn.type == 5 || turn.type == 6 || !turn.period.empty()) continue;
      std::vector<Drive> way;
      for (size_t i = 0; i < turn.roads.size(); ++i) {
        // The proper beginnings of a way go into begun_: roads a, b, c leave {a} and {a, b} there
        // and {a, b, c} in forbidden_.
        if (i > 0) begun_.insert(way);
        way.push_back(2 * turn.roads[i] + turn.forward[i]);
      }
      forbidden_.insert(way);
    }
  }

  Drive drive(const micro::DirectedEdgeId& edge) const {
    return 2 * roadOf_.at({edge.id.featSet, edge.id.index}) + edge.direction;
  }
  uint32_t start(Drive drive) const { return drive & 1 ? road(drive).from : road(drive).to; }
  uint32_t end(Drive drive) const { return start(drive ^ 1); }

  // Metres, without turning round; nothing when there is no way.
  std::optional<double> shortest(const Place& from, const Place& to) const {
    using Way = std::vector<Drive>;  // the last roads, as far as a forbidden way may follow
    std::priority_queue<std::pair<double, Way>, std::vector<std::pair<double, Way>>, std::greater<>>
        open;
    double best = INFINITY;
    for (const Drive drive : {2 * from.road, 2 * from.road + 1}) {
      if (!isOpen(drive)) continue;
      const double ahead = along(to, drive) - along(from, drive);
      // On one road the goal may lie straight ahead. When it lies behind, ahead is negative and
      // the way has to leave the road and come back.
      if (from.road == to.road && ahead >= 0) best = ahead;
      // An entry counts to the far end of its last road: from 100 m along a road of 300 m it
      // starts with 200.
      open.push({lengths_[from.road] - along(from, drive), {drive}});
    }
    // Lengths only add up, so once the nearest entry is no shorter than best, no later one can
    // improve it.
    for (std::set<Way> done; !open.empty() && open.top().first < best;) {
      const auto [metres, way] = open.top();
      open.pop();
      if (!done.insert(way).second) continue;
      for (const Drive next : leaving_[end(way.back())]) {
        Way longer = way;
        longer.push_back(next);
        // This looks at the way before it is shortened. Afterwards roads drop off the front until
        // the rest begins a forbidden way or one road is left, so arrivals that no restriction
        // tells apart share a state.
        if (next == (way.back() ^ 1) || !joins(way.back(), next) || endsForbidden(longer)) continue;
        if (next / 2 == to.road) best = std::min(best, metres + along(to, next));
        while (longer.size() > 1 && !begun_.contains(longer)) longer.erase(longer.begin());
        open.push({metres + lengths_[next / 2], longer});
      }
    }
    return std::isinf(best) ? std::nullopt : std::optional(best);
  }

  // Where a leg of roads begins and ends.
  std::pair<Place, Place> endsOf(const micro::PartialRoute& leg,
                                 const micro::PartialOrigDestPoints& ends) const {
    const Drive first = drive(leg.edges.front()), last = drive(leg.edges.back());
    const bool isOne = leg.edges.size() == 1;
    return {placeOf(first / 2, (isOne ? ends.sameEdgePoints : ends.origPoints).front()),
            placeOf(last / 2, (isOne ? ends.sameEdgePoints : ends.destPoints).back())};
  }

  // What is wrong with a leg of roads; empty when nothing is.
  std::string faults(const micro::PartialRoute& leg,
                     const micro::PartialOrigDestPoints& ends) const {
    std::vector<Drive> way;
    double metres = 0;
    for (const micro::DirectedEdgeId& edge : leg.edges) {
      // This must come before drive(), whose at() throws for an unknown road.
      if (!roadOf_.contains({edge.id.featSet, edge.id.index})) return "no road";
      const Drive next = drive(edge);
      if (!isOpen(next)) return "against a one-way road";
      if (!way.empty() && !joins(way.back(), next)) return "a gap";
      way.push_back(next);
      if (endsForbidden(way)) return "a forbidden turn";
      metres += lengths_[next / 2];
    }
    if (way.size() > 1 && (!isAt(ends.origPoints.back(), end(way.front())) ||
                           !isAt(ends.destPoints.front(), start(way.back()))))
      return "a gap in the shape";
    const auto [from, to] = endsOf(leg, ends);
    // Takes off what lies before the start and after the end: on a single road of 500 m driven
    // from 100 to 400, 500 - (100 + 500 - 400) = 300.
    metres -= along(from, way.front()) + lengths_[to.road] - along(to, way.back());
    return std::abs(metres - leg.length) > 4 ? "a wrong length" : "";
  }

 private:
  const region::Road& road(Drive drive) const { return map_.roads[drive / 2]; }
  bool isOpen(Drive drive) const { return drive & 1 ? road(drive).forward : road(drive).backward; }
  uint16_t levelAtStart(Drive drive) const {
    return drive & 1 ? road(drive).fromLevel : road(drive).toLevel;
  }
  bool joins(Drive a, Drive b) const {
    // Sharing a node is not enough: roads that meet there on different levels, as at a bridge, do
    // not join.
    return end(a) == start(b) && levelAtStart(a ^ 1) == levelAtStart(b);
  }
  bool endsForbidden(const std::vector<Drive>& way) const {
    constexpr size_t longest = 8;
    for (size_t count = 2; count <= std::min(way.size(), longest); ++count)
      if (forbidden_.contains({way.end() - count, way.end()})) return true;
    return false;
  }
  double along(const Place& place, Drive drive) const {
    return drive & 1 ? place.metres : lengths_[place.road] - place.metres;
  }
  bool isAt(const micro::BaseIntLatLon& point, uint32_t node) const {
    return point.lat == map_.nodes[node].y / 10 && point.lon == map_.nodes[node].x / 10;
  }

  // On the segment to which the point adds the least detour.
  Place placeOf(uint32_t number, const micro::BaseIntLatLon& position) const {
    const region::Point point{position.lon * 10, position.lat * 10};
    const std::vector<region::Point> shape = map_.shape(map_.roads[number]);
    Place place{number, 0};
    double before = 0, least = INFINITY;
    for (size_t i = 1; i < shape.size(); ++i) {
      const double whole = region::distance(shape[i - 1], shape[i]);
      const double part = region::distance(shape[i - 1], point);
      // The detour is 0 for a point on the segment and grows with its distance from it. Among
      // equal segments the first one stays.
      if (const double detour = part + region::distance(point, shape[i]) - whole; detour < least) {
        least = detour;
        place.metres = before + part;
      }
      before += whole;
    }
    return place;
  }

  // A reference, so the made region must outlive this object.
  const region::Region& map_;
  std::map<std::pair<uint16_t, uint32_t>, uint32_t> roadOf_;
  std::vector<double> lengths_;
  std::vector<std::vector<Drive>> leaving_;  // by node
  std::set<std::vector<Drive>> forbidden_, begun_;
};
