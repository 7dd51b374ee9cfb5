/*
 * Answers the route requests of a test with small routes built from lists of points. The
 * constructor registers one handler per action; each takes the lock, reads the request, picks or
 * creates the current route and builds the reply from it. A route keeps its id and points after it
 * is answered, so later requests can select it or fetch its next edge. Coordinates travel as whole
 * units of 1/100000 degree.
 */
#pragma once

#include <map>
#include <mutex>

#include "messages/server/ProtoCheckSelectedDeviationReq.pb.h"
#include "messages/server/ProtoDecimatedMultiRouteWithSegmentReq.pb.h"
#include "messages/server/ProtoDecimatedMultiRouteWithSegmentResp.pb.h"
#include "messages/server/ProtoDynamicRouteReq.pb.h"
#include "messages/server/ProtoExtraEdgeReq.pb.h"
#include "messages/server/ProtoExtraEdgeResp.pb.h"
#include "messages/server/ProtoMultiRouteResp.pb.h"
#include "messages/server/ProtoSelectionRouteReq.pb.h"
#include "support/Bytes.h"
#include "support/Driver.h"
#include "support/StandInServer.h"

namespace whole_system {

// Lets a stand-in server guide along ways whose every leg is a segment of one edge, the last one to
// the place that is asked for. A route comes with the shape of its first leg, and each request for
// more brings one more.
class RouteServer {
 public:
  RouteServer(support::StandInServer& server, support::Way planned) : planned_(std::move(planned)) {
    using namespace com::quilfex::framework::protocol;
    const auto serve = [&](const char* action, auto reply) {
      // The handler keeps this, so the object has to stay in place as long as the server may call
      // it. The lock is held for the whole reply, so the private methods take none; setKnowsWay()
      // and setDetour() may be called meanwhile.
      server.serve(action, [this, reply](const support::HttpRequest& request) {
        const std::lock_guard lock(lock_);
        return reply(request.packages().at(0));
      });
    };
    serve("Decimated_MultiRouteWithSegment", [this](const Package& package) {
      lead(planned_, read<ProtoDecimatedMultiRouteWithSegmentReq>(package).deststop());
      return plan();
    });
    serve("Chunked_Dynamic_Route", [this](const Package& package) {
      lead(planned_, read<ProtoDynamicRouteReq>(package).dest());
      return route();
    });
    serve("Chunk_Selection_Route", [this](const Package& package) {
      // Selects a route offered earlier instead of making one; an id that was never given gets the
      // answer without a route.
      routeId_ = read<ProtoSelectionRouteReq>(package).routepathid();
      return route();
    });
    serve("Chunk_CheckSelected_Deviation", [this](const Package& package) {
      // The detour is empty at first, so setDetour() has to come before such a request if a way is
      // known.
      lead(detour_, read<ProtoCheckSelectedDeviationReq>(package).dest());
      return route();
    });
    serve("Get_Extra_Edge", [this](const Package& package) { return nextEdge(package); });
  }

  // Without a way it still answers with success, but names no route.
  void setKnowsWay(bool knowsWay) {
    const std::lock_guard lock(lock_);
    knowsWay_ = knowsWay;
  }

  // The answer to a request for a new route.
  void setDetour(support::Way way) {
    const std::lock_guard lock(lock_);
    detour_ = std::move(way);
  }

 private:
  using Package = support::Package;
  using Reply = support::HttpReply;
  static constexpr double unitsPerDegree = 1e5;

  template <typename Message>
  static Message read(const Package& package) {
    Message message;
    message.ParseFromString(package.data);
    return message;
  }

  // On a new route.
  void lead(support::Way way, const com::quilfex::framework::protocol::ProtoStop& place) {
    if (!knowsWay_) return;
    // The way is a copy, so only this route ends at the requested place and the planned points
    // stay as they are.
    way.back() = {place.lat() / unitsPerDegree, place.lon() / unitsPerDegree};
    ways_[routeId_ = ++lastRouteId_] = std::move(way);
  }
  // Throws if the current id has no route, so callers make sure of it first.
  const support::Way& way() const { return ways_.at(routeId_); }

  static int32_t unitsOf(double degrees) {
    // Rounds, so that a product just below 29000 does not become 28999.
    return static_cast<int32_t>(std::lround(degrees * unitsPerDegree));
  }
  static std::string packed(int32_t value) {
    return support::littleEndian32(static_cast<uint32_t>(value));
  }
  static std::string packed(const support::Point& point) {
    return packed(unitsOf(point.latitude)) + packed(unitsOf(point.longitude));
  }
  // Packs the difference times 4, plus 3, into three bytes: 10 units give 43, or 2B 00 00, and -10
  // give -37, or DB FF FF. It has to stay within 2^21 units, about 20 degrees. Rounding both ends
  // first makes the steps meet the packed points exactly.
  static std::string step(double from, double to) {
    return packed((unitsOf(to) - unitsOf(from)) * 4 + 3).substr(0, 3);
  }

  int legs() const { return static_cast<int>(way().size()) - 1; }
  // The end leg is excluded: lengthOf(1, 3) measures legs 1 and 2, which join points 1, 2 and 3.
  // Metres become degrees and then units.
  int32_t lengthOf(int firstLeg, int endLeg) const {
    return unitsOf(support::lengthOf({way().begin() + firstLeg, way().begin() + endLeg + 1}) /
                   support::metresPerDegree);
  }

  int turnAfter(int leg) const {
    constexpr int straightOn = 0, right = 2, left = 6, destinationAhead = 19;
    // The last leg has no point after its end, so it has to be handled before way()[leg + 2] is
    // read.
    if (leg + 1 == legs()) return destinationAhead;
    // remainder() brings the difference into -180 to 180: from heading 350 to 80 it is -270, which
    // becomes 90, a right turn.
    const double turned = std::remainder(support::headingBetween(way()[leg + 1], way()[leg + 2]) -
                                             support::headingBetween(way()[leg], way()[leg + 1]),
                                         360);
    return turned > 45 ? right : turned < -45 ? left : straightOn;
  }

  // Its id is one more than the leg's number; 150 km/h, two points.
  std::string edgeOf(int leg) const {
    // at() throws for a leg beyond the way. The first point is written in full and the second as
    // steps from it. The id is a single byte, which limits a way to 255 legs.
    const support::Point &from = way().at(leg), &to = way().at(leg + 1);
    return support::bytes("00") + static_cast<char>(leg + 1) +
           support::bytes("01 00 00 96000000 00000000 03 01") + packed(from) +
           step(from.latitude, to.latitude) + step(from.longitude, to.longitude);
  }

  Reply plan() const {
    com::quilfex::framework::protocol::ProtoDecimatedMultiRouteWithSegmentResp reply;
    reply.set_navsessionid("S1");
    // Offers only the id, length and start of the route; its segments come when it is selected.
    if (knowsWay_) {
      auto& offer = *reply.add_decimateroutes();
      offer.set_routepathid(routeId_);
      offer.set_totaldistance(lengthOf(0, legs()));
      offer.set_routebin(packed(way()[0]) + support::bytes("0a00 0001"));
    }
    return Reply::plain({{"Decimated_MultiRouteWithSegment", reply.SerializeAsString()}});
  }

  Reply route() const {
    com::quilfex::framework::protocol::ProtoMultiRouteResp reply;
    reply.set_navsessionid("S1");
    // Success with no route in it, also when a selected id is unknown; way() would throw for that.
    if (!knowsWay_ || !ways_.contains(routeId_))
      return Reply::units({{"Proto_Multi_Route", reply.SerializeAsString()}});
    auto& routes = *reply.mutable_multiroute();
    routes.set_selectedroutepathid(routeId_);
    // Only the first leg's shape goes along; the others are fetched one by one through nextEdge().
    routes.mutable_mapsection()->set_mapedges(edgeOf(0));
    auto& only = *routes.add_routes();
    only.set_routeid(routeId_);
    for (int leg = 0; leg < legs(); ++leg) {
      auto& segment = *only.add_segments();
      segment.set_length(lengthOf(leg, leg + 1));
      // Counts from the start of the leg, so legs of 100, 200 and 300 units give 600, 500 and 300.
      segment.set_distancetodest(lengthOf(leg, legs()));
      segment.set_turntype(turnAfter(leg));
      segment.set_speedlimit(375);
      segment.set_roadtype(3);
      // The same number as the id in edgeOf(), which ties the segment to its shape.
      segment.set_edgeid(packed(leg + 1));
    }
    return Reply::units({{"Proto_Multi_Route", reply.SerializeAsString()},
                         {"Proto_Route_Audio", ""},
                         {"Proto_MapTile", ""}});
  }

  Reply nextEdge(const Package& package) {
    const auto request = read<com::quilfex::framework::protocol::ProtoExtraEdgeReq>(package);
    // Makes the requested route the current one, since edgeOf() reads its points through way().
    routeId_ = request.routepathid();
    com::quilfex::framework::protocol::ProtoExtraEdgeResp reply;
    reply.set_routepathid(request.routepathid());
    reply.set_startsegmentid(request.startsegmentid());
    // Start and end are the same, as the reply brings one edge; the segment's id serves as the
    // number of the leg.
    reply.set_endsegmentid(request.startsegmentid());
    reply.mutable_mapsection()->set_mapedges(edgeOf(request.startsegmentid()));
    return Reply::plain({{package.name, reply.SerializeAsString()}});
  }

  std::mutex lock_;  // guards the rest
  support::Way planned_, detour_;
  std::map<int, support::Way> ways_;  // by the ids of their routes
  int lastRouteId_ = 1'000'000;       // far from those of the device
  int routeId_ = 0;                   // of the one that is being answered
  bool knowsWay_ = true;
};

}  // namespace whole_system
