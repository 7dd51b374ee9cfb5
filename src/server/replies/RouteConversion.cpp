#include "server/replies/RouteConversion.h"

#include <algorithm>
#include <optional>
#include <span>

#include "foundation/util/Util.h"
#include "messages/conversions/RouteShapes.h"
#include "messages/conversions/Units.h"
#include "messages/internal/Navigation.pb.h"
#include "messages/server/ProtoMultiRoute.pb.h"

namespace Qz::Offboard {
namespace {

using namespace Messages;
using Common::Util;

// A map section's edges and street names, decoded once for all routes of a reply. Edges are
// written into the generated messages, since a value class would count references for each point.
class EdgeTable {
 public:
  explicit EdgeTable(const protocol::ProtoMapSection& section) : names_(streetNames(section)) {
    EdgeRecordReader reader(section.mapedges());
    for (EdgeRecord record; reader.next(record);) add(record);
    std::ranges::sort(byId_);
  }

  size_t size() const { return edges_.size(); }

  // The first record with that id.
  std::optional<size_t> find(int32_t id) const {
    const auto found = std::ranges::lower_bound(byId_, std::pair(id, size_t{0}));
    if (found == byId_.end() || found->first != id) return std::nullopt;
    return found->second;
  }

  std::optional<std::string> name(int32_t id) const {
    const auto found = names_.find(id);
    if (found == names_.end()) return std::nullopt;
    return std::string(found->second);
  }

  void write(size_t index, Internal::Impl::Edge& edge) const {
    const Edge& known = edges_[index];
    edge.set_edgeid(std::to_string(known.id));
    if (known.name) edge.set_name(known.name->data(), known.name->size());
    edge.set_speedlimitinkmh(known.speedLimitInKMH);
    if (Internal::Impl::NavigationRoadType_IsValid(known.roadType))
      edge.set_roadtype(static_cast<Internal::Impl::NavigationRoadType>(known.roadType));
    edge.set_lengthinmeters(known.lengthInMetres);
    edge.mutable_points()->Reserve(static_cast<int>(known.pointCount));
    for (const Point& point : std::span(points_).subspan(known.firstPoint, known.pointCount)) {
      auto& location = *edge.add_points();
      location.set_latitude(point.latitude);
      location.set_longitude(point.longitude);
    }
  }

 private:
  struct Point {
    double latitude, longitude;
  };
  struct Edge {
    int32_t id;
    const std::string_view* name;
    float speedLimitInKMH;
    int roadType;
    double lengthInMetres;
    size_t firstPoint, pointCount;
  };

  void add(const EdgeRecord& record) {
    const size_t first = points_.size();
    double length = 0;
    for (const RoutePoint& next : record.points) {
      const Point to{Util::ConvertCoordinate(next.latitude),
                     Util::ConvertCoordinate(next.longitude)};
      if (points_.size() > first)
        length += Util::GeoDistance(points_.back().latitude, points_.back().longitude, to.latitude,
                                    to.longitude);
      points_.push_back(to);
    }
    const auto street = names_.find(record.streetNameId);
    // Segments name their edges by unsigned numbers, so never one with a negative id.
    if (record.edgeId >= 0) byId_.emplace_back(record.edgeId, edges_.size());
    edges_.push_back({record.edgeId, street == names_.end() ? nullptr : &street->second,
                      static_cast<float>(record.speedLimitInKMH), record.roadType, length, first,
                      record.points.size()});
  }

  const std::unordered_map<int32_t, std::string_view> names_;
  std::vector<Edge> edges_;
  std::vector<Point> points_;
  std::vector<std::pair<int32_t, size_t>> byId_;
};

void convertTurn(const protocol::ProtoRouteSegment& from, const EdgeTable& table,
                 Public::RouteTurn turn) {
  turn.setTurnType(turnTypeOf(from.turntype()));
  if (from.has_streetname())
    turn.setDisplayStreetName(from.streetname());
  else if (const auto name = table.name(from.streetnameid()); name && from.has_streetnameid())
    turn.setDisplayStreetName(*name);
  if (from.has_streetalias())
    turn.setAlternateDisplayStreetName(from.streetalias());
  else if (const auto name = table.name(from.streetaliasid()); name && from.has_streetaliasid())
    turn.setAlternateDisplayStreetName(*name);
  if (from.has_exitnumber()) turn.setExitNumber(from.exitnumber());
}

// A record serves once in a route: `used` tells which have.
void convertEdges(std::string_view ids, const EdgeTable& table, std::vector<bool>& used,
                  Internal::Impl::Segment& segment) {
  segment.mutable_edges()->Reserve(static_cast<int>(ids.size() / sizeof(int32_t)));
  for (const int32_t id : decodeIds(ids)) {
    const auto index = table.find(id);
    if (index && !used[*index]) {
      used[*index] = true;
      table.write(*index, *segment.add_edges());
    } else {
      segment.add_edges()->set_edgeid(std::to_string(static_cast<uint32_t>(id)));
    }
  }
}

void RouteConvert(const protocol::ProtoRoute& from, const EdgeTable& table, Internal::Route route) {
  route.setRouteId(std::to_string(from.routeid()))
      .setTimestamp(static_cast<double>(from.origintimestamp()))
      .setVelocityEastInMS(metresPerSecondOfRouteSpeed(from.originve()))
      .setVelocityNorthInMS(metresPerSecondOfRouteSpeed(from.originvn()));
  if (from.has_delaytime()) route.setDelayTime(static_cast<int32_t>(from.delaytime()));
  std::vector<bool> used(table.size());
  for (const protocol::ProtoRouteSegment& part : from.segments()) {
    Internal::Segment segment = route.addSegments();
    segment.setLengthInMeters(static_cast<int32_t>(metresOfRouteUnits(part.length())))
        .setDistanceToDestInMeters(exactMetresOfRouteUnits(part.distancetodest()))
        .setSpeedLimitInKMH(kmhOfRouteSpeed(part.speedlimit()))
        .setRoadType(static_cast<Internal::NavigationRoadType>(part.roadtype()))
        .setSegmentType(static_cast<Internal::SegmentType>(part.segmenttype()))
        .setExitName(part.exitname());
    for (const auto& lane : part.laneinfo().lanepattens())
      segment.addLanes()
          .setInRoute(lane.binroute())
          .setLaneType(static_cast<Internal::LaneType>(lane.lanetype()));
    convertEdges(part.edgeid(), table, used, *segment.getHandle());
    convertTurn(part, table, segment.mutableTurn());
  }
}

}  // namespace

Public::RouteTurnType turnTypeOf(int32_t serverType) {
  if (serverType == 20) return Public::ROUTE_TURN_TYPE_ENTER_ROUNDABOUT;
  if (serverType == 21) return Public::ROUTE_TURN_TYPE_LEAVE_ROUNDABOUT;
  return static_cast<Public::RouteTurnType>(serverType);
}

Internal::NavigationResponse responseForRoutes() {
  using google::protobuf::Arena;
  google::protobuf::ArenaOptions options;
  options.max_block_size = 64 << 10;
  const auto arena = std::make_shared<Arena>(options);
  return {{arena, Arena::CreateMessage<Internal::Impl::NavigationResponse>(arena.get())}, false};
}

void SaveMultiRoute(const protocol::ProtoMultiRoute& routes,
                    Internal::NavigationResponse& response) {
  const EdgeTable table(routes.mapsection());
  const auto isSelected = [&](const protocol::ProtoRoute& route) {
    return route.routeid() == routes.selectedroutepathid();
  };
  const auto selected = std::find_if(routes.routes().begin(), routes.routes().end(), isSelected);
  if (selected != routes.routes().end()) RouteConvert(*selected, table, response.addRoutes());
  for (const protocol::ProtoRoute& route : routes.routes())
    if (!isSelected(route)) RouteConvert(route, table, response.addRoutes());
}

void saveEdges(const protocol::ProtoMapSection& section, Internal::GetEdgesResponse& response) {
  const EdgeTable table(section);
  for (size_t i = 0; i < table.size(); ++i) table.write(i, *response.addEdges().getHandle());
}

}  // namespace Qz::Offboard
