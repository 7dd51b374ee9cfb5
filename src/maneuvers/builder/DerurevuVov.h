#pragma once

#include <atomic>
#include <memory>
#include <optional>

#include "maneuvers/route/GuidanceResult.h"
#include "maneuvers/route/NavRoute.h"
#include "mapdb/common/OrvikConfig.h"
#include "routing/model/RouteTypes.h"

namespace micro {

class EdgeBuilder;
class ServiceRouting;

// Cuts a route into pieces and makes the maneuvers of each. ServiceGuidance tells what the calls
// do.
//
// The last maneuver of a piece that ends inside a leg is unfinished. It is left out, and the next
// piece reads its roads again: so junctions, signs and lanes that reach across a cut stay whole.
class DerurevuVov {
 public:
  explicit DerurevuVov(std::atomic<bool>& abortFlag) : abortFlag_(abortFlag) {}

  int Initialize(const Qz::MapDb::OrvikConfigHandle& settings);
  void Reset();

  int GeneratePartialGuidance(OrvikReader& reader, const BaseRouteInfo& info,
                              const RouteOrigDestPoints& odPoints, int budget,
                              std::unique_ptr<NavRoute>& piece, bool& more);
  int GeneratePartialDivisionGuidance(OrvikReader& reader, const ruvadav::Segments& segments,
                                      const ruvadav::Edges& edges, const Location& vehicle,
                                      ServiceRouting* routing, std::unique_ptr<NavRoute>& route,
                                      int& covered);

 private:
  // How far the work on one leg has come.
  struct Leg {
    DirectedEdges roads;                    // so far, with the shortcuts replaced by theirs
    std::size_t expanded = 0;               // how many of the route's edges these stand for
    std::size_t told = 0;                   // the roads before this one are in finished maneuvers
    std::size_t cut = 0;                    // those before this one have been in a piece
    std::optional<ruvadav::Edge> heldOver;  // road `told`, as the piece before has left it
    bool isBroken = false;                  // a road cannot be read
  };

  // Makes the maneuvers up to the next cut, the unfinished one there included.
  bool GeneratePiece(EdgeBuilder& map, const BaseRouteInfo& info,
                     const RouteOrigDestPoints& odPoints, int budget, NavRoute& piece);
  bool TurnsAtOnce(EdgeBuilder& map, const BaseRouteInfo& info,
                   const RouteOrigDestPoints& odPoints) const;
  bool Reach(EdgeBuilder& map, const DirectedEdges& edges, std::size_t road);
  std::size_t FindCut(EdgeBuilder& map, const DirectedEdges& edges, int firstLength, int budget);
  void HandOn(NavRoute& piece, int budget);

  std::atomic<bool>& abortFlag_;
  std::int32_t maxDivisionLength_ = 48280;  // metres: 30 miles
  std::size_t legIndex_ = 0;
  Leg leg_;
  bool isFirstPiece_ = true;
};

}  // namespace micro
