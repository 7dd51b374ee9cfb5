#pragma once

#include <memory>
#include <vector>

#include "positioning/model/TxVehicleLocation.h"
#include "positioning/route/TxRoute.h"
#include "positioning/snapping/QzSnapCandidate.h"

namespace CPNL {

class TxOnRoute;

// The edges of all routes in their order, so that nobody has to look at each of them. It refers to
// the edges until the next Build or Clear.
class RouteEdgeIndex {
  struct Area {
    QzBoundingBox box;
    double cosLat = 1;  // the smallest within the box

    explicit Area(const QzBoundingBox& of);
    void Add(const Area& other);
    // No place in the area is nearer.
    double DistanceTo(const TxLocation& location) const;
  };

 public:
  using Routes = std::vector<std::unique_ptr<TxRoute>>;
  struct Entry {
    TxEdge* m_pEdge;
    RIndex m_Place;
    double m_dStart;  // the distance from the route's start
    Area m_Area;
    size_t m_nOtherUse;  // the entries of one edge in one route form a ring
  };

  void Build(const Routes& routes);
  void Clear() { *this = RouteEdgeIndex(); }

  // Looks at each route up to its next waypoint. Of equally near edges the first one counts.
  bool FindNearest(const Routes& routes, TxVehicleLocation fix, RIndex& place,
                   QzSnapCandidate& nearest) const;
  // Every edge whose box holds the position when it is grown by the margin.
  std::vector<const Entry*> FindAround(const TxLocation& location, int margin) const;
  // The edges with alert points of the same route, from the place on.
  std::vector<const Entry*> FindSpotsAhead(const RIndex& place) const;
  // Both are null if the edge isn't there. The second one looks at all.
  const Entry* Find(const RIndex& place) const;
  const Entry* Find(const TxEdge& edge) const;
  // From the start of its route to the position; 0 when it has no place there.
  double Driven(const TxOnRoute& position) const;
  // Of two places on a route, so far ahead of the vehicle, whether it comes to the first one first:
  // to the nearest one, but to one that lies behind it only when all do.
  static bool ComesFirst(double ahead, double otherAhead);
  // A route may use an edge more than once. Of the uses of the edge at `place`: the one that comes
  // next for a vehicle that was `driven` from the route's start and is now `offset` along the edge.
  RIndex NextUse(const RIndex& place, double offset, double driven) const;

 private:
  size_t LowerBound(const RIndex& place) const;

  std::vector<Entry> m_vEntries;
  // Edges that follow each other lie near each other: the common area of each block of them spares
  // most of the looks.
  std::vector<Area> m_vBlocks;
  std::vector<size_t> m_vWithSpots;  // entries
};

}  // namespace CPNL
