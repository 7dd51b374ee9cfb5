#pragma once

#include <map>

#include "follower/Owner.h"
#include "region/Region.h"
#include "support/DriveJudge.h"

// Drives through a region, along routes that a plain search finds, under the eyes of the judge.
namespace follower_test {

class Streets {
 public:
  explicit Streets(const region::Region& region) : leaving_(region.nodes.size()) {
    for (const region::Road& road : region.roads) {
      Way& shape = roads.emplace_back();
      for (const region::Point& point : region.shape(road))
        if (const Point next{point.y / 1e6, point.x / 1e6}; shape.empty() || shape.back() != next)
          shape.push_back(next);
      if (shape.size() < 2) continue;
      const auto street = road.mainStreet();
      const std::string name = street ? region.streets[*street].name : "";
      if (road.forward) leaving_[road.from].push_back({road.from, road.to, name, shape});
      if (road.backward)
        leaving_[road.to].push_back({road.to, road.from, name, {shape.rbegin(), shape.rend()}});
    }
  }

  struct Link {
    uint32_t from, to;
    std::string street;
    Way shape;
  };
  using Path = std::vector<const Link*>;

  // The shortest; empty when there is none.
  Path path(uint32_t from, uint32_t to) const {
    std::map<uint32_t, const Link*> reachedBy;
    std::multimap<double, const Link*> open;
    for (const Link& link : leaving_[from]) open.emplace(support::lengthOf(link.shape), &link);
    while (!open.empty() && !reachedBy.contains(to)) {
      const auto next = open.extract(open.begin());
      if (!reachedBy.emplace(next.mapped()->to, next.mapped()).second) continue;
      for (const Link& link : leaving_[next.mapped()->to])
        open.emplace(next.key() + support::lengthOf(link.shape), &link);
    }
    Path path;
    for (uint32_t node = to; node != from && reachedBy.contains(node); node = path[0]->from)
      path.insert(path.begin(), reachedBy[node]);
    return path;
  }

  // Leaves a path at the first junction behind its middle that allows it, for 400 m on roads that
  // stay clear of it. Gives how many links of the path come before; 0 when there is no such way.
  size_t stray(Path& path) const {
    std::set<uint32_t> taken{path[0]->from};
    for (const Link* link : path) taken.insert(link->to);
    for (size_t kept = path.size() / 2; kept + 5 < path.size(); ++kept) {
      Path astray(path.begin(), path.begin() + kept);
      for (double metres = 0; const Link* next = untaken(astray.back()->to, taken);) {
        astray.push_back(next);
        taken.insert(next->to);
        if ((metres += support::lengthOf(next->shape)) < 400) continue;
        path = astray;
        return kept;
      }
    }
    return 0;
  }

  static MadeRoute routeAlong(const Path& path) {
    MadeRoute route;
    for (const Link* link : path) {
      if (route.legs.empty() || route.legs.back().street != link->street ||
          std::abs(MadeRoute::turnAngle(route.legs.back().edges.back(), link->shape)) > 45)
        route.legs.push_back({link->street, {}});
      route.legs.back().edges.push_back(link->shape);
    }
    return route;
  }

  std::vector<Way> roads;

 private:
  const Link* untaken(uint32_t node, const std::set<uint32_t>& taken) const {
    for (const Link& link : leaving_[node])
      if (!taken.contains(link.to)) return &link;
    return nullptr;
  }

  std::vector<std::vector<Link>> leaving_;
};

enum class Delivery {
  Whole,
  InChunks,     // as the device sends long routes
  ShapesLater,  // as the server does; the shapes of the segments come in any order
};

// Starts the route, and gives the deliveries that are to follow.
inline std::vector<std::function<void()>> start(NavAgent& agent, const MadeRoute& route,
                                                Delivery delivery, unsigned seed) {
  const int legs = route.legCount();
  int atOnce = 1;  // enough to drive on until the last delivery
  while (atOnce < legs && route.maneuvers()[atOnce - 1] < 100 + 15 * (legs - atOnce)) ++atOnce;
  std::vector<std::function<void()>> later;
  if (delivery == Delivery::InChunks) {
    agent.StartNewRouteNormal({route.event(0, atOnce)}, false, true, atOnce == legs);
    for (int i = atOnce; i < legs; ++i)
      later.push_back([=, &agent, &route] {
        agent.AppendSegments({route.event(i, i + 1)}, true, i + 1 == legs);
      });
    return later;
  }
  const int firstBare = delivery == Delivery::Whole ? legs : atOnce;
  agent.StartNewRouteNormal({route.event(0, legs, firstBare)}, false, false, true);
  agent.AddAudio({});
  std::mt19937 random(seed);
  for (int i = firstBare; i < legs; ++i)
    later.insert(later.begin() + random() % (later.size() + 1),
                 [=, &agent, &route] { agent.AppendEdges(route.edges(i, i), route.id, i, i); });
  return later;
}

// The judge of a whole drive along the path, or off it from some junction on.
inline support::DriveJudge drive(Owner& owner, const Streets& streets, Streets::Path path,
                                 const support::Manner& manner, Delivery delivery, bool strays) {
  const MadeRoute route = Streets::routeAlong(path);
  // Without heading or speed the engine is a second behind.
  const bool lags = !manner.hasHeading || !manner.hasSpeed;
  support::DriveJudge judge(route.maneuvers(), 10 + 3 * manner.noise + (lags ? manner.speed : 0));
  if (const size_t kept = strays ? streets.stray(path) : 0)
    judge.wrongTurnAt(Streets::routeAlong({path.begin(), path.begin() + kept}).maneuvers().back());

  const Point end = route.way().back();
  owner.destination.mutableLocation().setLatitude(end.latitude).setLongitude(end.longitude);
  support::Driver driver(Streets::routeAlong(path).way(), manner);
  const auto now = [] { return support::QuickClock::get().nowMs(); };
  support::QuickClock::get().pass(600'000);  // since the drive before, which ended elsewhere
  // He rolls up first: the engine holds a standing vehicle where it last stood.
  for (const float speed : {1, 0, 0, 0, 0}) owner.second(driver.fix(now())->setSpeedInMS(speed));

  const auto later = start(*owner.agent, route, delivery, manner.seed);
  for (size_t second = 0; !driver.isOver(); ++second) {
    if (second < later.size()) later[second]();
    driver.driveASecond();
    const auto fix = driver.fix(now());
    judge.driverAt(driver.driven(), fix.has_value());
    const Heard heard = owner.second(fix);
    for (const auto& summary : heard.summaries) judge.see(summary.first);
    for (const auto type : heard.prompts)
      judge.see(VoiceGuidancePlayNotification().setGuidanceType(type));
    if (!heard.reroutes.empty()) judge.seeReroute();
    for (const NavAgentStatus& status : heard.statuses) judge.see(*status.navigationStatus);
  }
  owner.agent->StopNavigation();
  return judge;
}

// In turn, as receivers are.
inline support::Manner mannerOf(unsigned number) {
  const support::Manner manners[] = {
      {.speed = 12, .noise = 5},
      {.speed = 10, .noise = 8, .stopEvery = 70},
      {.speed = 14, .noise = 4, .outageEvery = 60},
      {.speed = 10, .noise = 3, .hasHeading = false},
      {.speed = 12, .noise = 3, .stopEvery = 90, .hasSpeed = false},
      {.speed = 8, .noise = 5, .stopEvery = 100, .outageEvery = 75, .hasAccuracy = false},
      {.speed = 12, .noise = 3, .hasHeading = false, .hasSpeed = false, .hasAccuracy = false},
  };
  support::Manner manner = manners[number % std::size(manners)];
  manner.seed = number;
  return manner;
}

}  // namespace follower_test
