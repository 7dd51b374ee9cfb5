#pragma once

#include <string>

#include "renderer/features/QzMapAnnotationData.h"
#include "renderer/features/QzMapShapes.h"

// A request for the roads, areas, arrows, labels and icons of one tile. Each "Add" extends what the
// last "New" of its kind began. Positions are in degrees and metres.
class QzMapVectorData : public QzMapAnnotationData {
 public:
  QzMapVectorData(bool showRegions, bool showRoads, bool showText, bool lowDetail,
                  uint32_t zoomLevel)
      : QzMapAnnotationData(lowDetail),
        showRegions_(showRegions),
        showRoads_(showRoads),
        showText_(showText),
        zoomLevel_(zoomLevel) {}

  bool ShowRegions() const { return showRegions_; }
  bool ShowRoads() const { return showRoads_; }
  bool ShowText() const { return showText_; }
  uint32_t GetZoomLevel() const { return zoomLevel_; }

  virtual void NewEdge(const std::string& name, const std::string& type) = 0;
  virtual void AddEdgePoint(double latitude, double longitude, double height) = 0;
  // Over the edge's point `first` and the `count` that follow it.
  virtual void AddLeftTraffic(const std::string& trafficId, uint32_t first, uint32_t count) = 0;
  virtual void AddRightTraffic(const std::string& trafficId, uint32_t first, uint32_t count) = 0;

  virtual void NewPolygon(const std::string& name, const std::string& type) = 0;
  virtual void NewContour() = 0;
  virtual void AddPolygonPoint(double latitude, double longitude, double height) = 0;

  virtual void NewArrow(double lat1, double lon1, double height1, double lat2, double lon2,
                        double height2, eQzMapArrowStyle style) = 0;

  virtual void NewLabel(const std::string& text, const std::string& style2D,
                        const std::string& style3D) = 0;
  void NewLabel(const std::string& text, const std::string& style) { NewLabel(text, style, style); }
  virtual void AddLabelPoint(double latitude, double longitude, double height) = 0;

 private:
  const bool showRegions_;
  const bool showRoads_;
  const bool showText_;
  const uint32_t zoomLevel_;
};
