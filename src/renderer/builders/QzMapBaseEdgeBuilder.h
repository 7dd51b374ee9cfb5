#pragma once

#include <map>
#include <string>

#include "renderer/builders/QzMapTilePackage.h"
#include "renderer/features/QzMapEdge.h"
#include "renderer/styles/QzMapEdgeParams.h"

class QzMapStyleParamsFactory;

// Decides by their styles which strips the lines of a tile need; a derived class makes them.
class QzMapBaseEdgeBuilder : public QzMapTilePackage {
 public:
  enum eDestination : int32_t { eDestinationRoads, eDestinationRoute };

 protected:
  struct Style {
    QzMapEdgeParams params;
    QzMapCRC drawGroup1, drawGroup2;
  };
  using Styles = std::map<std::string, Style>;

  struct Strip {
    eEdgeType type;
    const QzMapCRC* drawGroup;
    const QzMapCRC* outlineGroup;  // null without an outline
    const QzMapEdgeParams* params;
    const Qz::math::Polyline* points;
  };

  using QzMapTilePackage::QzMapTilePackage;

  // Leaves out lines of fewer than two points, and those with a point that is no number. What the
  // strips point to lives as long as the edges and the returned styles.
  [[nodiscard]] Styles ProcessEdges(const QzMapEdges& edges, const QzMapStyleParamsFactory& factory,
                                    uint32_t level);

 private:
  virtual void BuildEdge(const Strip& strip) = 0;
  virtual void BuildTraffic(const QzMapEdgeParams& params, const QzMapEdge& edge) = 0;
};
