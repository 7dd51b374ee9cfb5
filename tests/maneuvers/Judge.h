#pragma once

#include <algorithm>
#include <cmath>
#include <map>
#include <string>

#include "Trip.h"
#include "region/Maker.h"

// Holds maneuvers against the geometry from which the map was made. It shares nothing with the
// generator but the numbers of the turn types.
class Judge {
 public:
  struct Count {
    int judged = 0;
    std::vector<std::string> faults;

    void add(bool holds, const std::string& what) {
      ++judged;
      if (!holds) faults.push_back(what);
    }
  };
  Count edges, lengths, sides, silences, exits;

  explicit Judge(const region::MadeRegion& map)
      : region_(map.region()), leaving_(region_.nodes.size()) {
    for (uint32_t i = 0; i < region_.roads.size(); ++i) {
      const region::Road& road = region_.roads[i];
      const region::Feature feature = map.feature("RF", i);
      roadOf_[{feature.set, feature.index}] = i;
      if (road.forward) leaving_[road.from].push_back({i, true});
      if (road.backward) leaving_[road.to].push_back({i, false});
    }
  }

  // Of a trip without waypoints.
  void judge(const Trip& trip, const Trip::Pieces& pieces, const std::string& label) {
    const micro::PartialRoute& leg = trip.info.legs.at(0);
    micro::DirectedEdges guided;
    std::map<size_t, const ruvadav::Segment*> before;  // by the edge in front of which it is told
    double metres = 0;
    for (const auto& piece : pieces) {
      for (int i = 0; const ruvadav::Segment* maneuver = piece->GetSegmentAt(i); ++i) {
        for (int k = 0; k < maneuver->edgeCount; ++k) {
          guided.push_back(piece->GetQzFeatIdAt(maneuver->firstEdge + k)->id);
        }
        before[guided.size()] = maneuver;
        metres += maneuver->length;
      }
    }
    edges.add(guided == leg.edges, label);
    if (guided != leg.edges) return;
    // Either end is cut to whole metres, and its points to about one.
    lengths.add(std::abs(metres - leg.length) <= std::max(leg.length / 100.0, 3.0),
                label + ": " + std::to_string(metres) + " for " + std::to_string(leg.length));

    ways_.clear();
    for (const auto& edge : leg.edges) ways_.push_back({roadOf_.at(edge.id), edge.direction != 0});
    double sinceTurn = 1e9;
    for (size_t i = 1; i < ways_.size(); ++i) {
      const auto told = before.find(i);
      const int type = told == before.end() ? 0 : told->second->turnType;
      const std::string where =
          label + " edge " + std::to_string(i) + " type " + std::to_string(type);
      sinceTurn = type != 0 ? 0 : sinceTurn + region_.length(road(ways_[i - 1]));
      if (const int side = sideOf(type)) sides.add(goesTo(side, i), where);
      // A turn over a link, as across a median, is told once, at its start.
      if (isTurnWithChoice(i)) silences.add(sinceTurn <= 50, where);
      if (type == 21) judgeExit(*told->second, i, where);
    }
  }

 private:
  struct Way {
    uint32_t road;
    bool forward;
  };

  const region::Road& road(Way way) const { return region_.roads[way.road]; }
  uint32_t startOf(Way way) const { return way.forward ? road(way).from : road(way).to; }
  bool isRing(Way way) const { return road(way).subType == 0; }

  // From its start to the first point that is so far away.
  double heading(Way way, double metres = 15) const {
    std::vector<region::Point> shape = region_.shape(road(way));
    if (!way.forward) std::ranges::reverse(shape);
    size_t far = 1;
    while (far + 1 < shape.size() && region::distance(shape[0], shape[far]) < metres) ++far;
    return region::bearing(shape[0], shape[far]);
  }
  // Positive to the right.
  double turn(Way from, Way to, double metres = 15) const {
    return std::remainder(heading(to, metres) - heading({from.road, !from.forward}) - 180, 360);
  }

  static int sideOf(int type) {
    for (const int left : {5, 6, 7, 12, 14, 26, 62, 63, 67, 76}) {
      if (type == left) return -1;
    }
    for (const int right : {1, 2, 3, 13, 15, 27, 70, 77, 113, 114}) {
      if (type == right) return 1;
    }
    return 0;
  }

  std::vector<Way> choices(size_t i) const {
    std::vector<Way> found = leaving_[startOf(ways_[i])];
    std::erase_if(
        found, [&](Way way) { return way.road == ways_[i].road || way.road == ways_[i - 1].road; });
    return found;
  }

  // The way turns to that side, or is the outermost there of those ahead.
  bool goesTo(int side, size_t i) const {
    const double own = side * turn(ways_[i - 1], ways_[i]);
    bool beside = false, beyond = false;
    for (const Way other : choices(i)) {
      const double theirs = side * turn(ways_[i - 1], other);
      if (std::abs(theirs - own) <= 75) (theirs < own ? beside : beyond) = true;
    }
    return own > 0 || (beside && !beyond);
  }

  bool isTurnWithChoice(size_t i) const {
    const Way from = ways_[i - 1], to = ways_[i];
    const auto name = [&](Way way) {
      return road(way).names.empty() ? "" : region_.streets[road(way).names[0]].name;
    };
    return std::abs(turn(from, to)) > 60 && !choices(i).empty() && !(isRing(from) && isRing(to)) &&
           (name(from) != name(to) || name(to).empty());
  }

  void judgeExit(const ruvadav::Segment& ring, size_t exit, const std::string& where) {
    int number = 1;
    size_t i = exit - 1;
    for (; i > 0 && isRing(ways_[i - 1]); --i) number += !choices(i).empty();
    if (i == 0) return;  // the trip began in it
    const auto told = std::ranges::find_if(ring.names, [](auto& name) { return name.kind >= 3; });
    exits.add(told != ring.names.end() && told->text == std::to_string(number), where);
  }

  const region::Region& region_;
  std::map<Qz::MapDb::FeatureId, uint32_t> roadOf_;
  std::vector<std::vector<Way>> leaving_;  // by node
  std::vector<Way> ways_;                  // of the trip that is being judged
};
