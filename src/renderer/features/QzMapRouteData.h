#pragma once

#include <string>

#include "renderer/features/QzMapEdge.h"
#include "renderer/proxies/QzMapDataRequest.h"

class QzMapArrowParams;

// A request for whole routes. A route has segments, one for each turn arrow, and these have edges,
// each a line of one style. One thread fills it and sets its result. Positions are in degrees and
// metres.
class QzMapRouteData : public QzMapDataRequest {
 public:
  virtual void NewRoute(const std::string& name, const std::string& style,
                        const std::string& arrowStyle) = 0;
  virtual void NewRoute(const std::string& name, const std::string& style,
                        const QzMapArrowParams& arrowParams) = 0;
  virtual void NewSegment() = 0;
  virtual void NewSegment(const QzMapArrowParams& arrowParams) = 0;
  // An empty style keeps the one before.
  virtual void NewEdge(const std::string& style) = 0;
  void NewEdge() { NewEdge(std::string()); }
  virtual void AddPoint(double latitude, double longitude, double height) = 0;
  virtual void SetStyle(const std::string& style) = 0;
  virtual void SetStart(double latitude, double longitude, double height) = 0;
  virtual void SetFinish(double latitude, double longitude, double height) = 0;
};

// A request for the pieces of the routes that lie in one tile, relative to its origin.
class QzMapTileRouteData : public QzMapTileDataRequest {
 public:
  virtual void SetEdges(const std::string& routeName, const QzMapEdgesPtr& edges) = 0;
};
