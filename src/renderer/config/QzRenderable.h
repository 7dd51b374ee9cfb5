#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

// The kinds of content that a view draws, in the order that "view.render_order" gives by name.
struct QzRenderable {
  enum eRenderable : int32_t {
    eAerialImage,
    ePolygon,
    eEdge,
    eRoute,
    eTraffic,
    eBreadcrumb,
    eText2D,
    eText3D,
    eRouteArrow,
    eAdiLine,
    eTrafficIncident,
    eLandmark,
    eVehicle,
    eAnnotation2D,
    eAnnotation3D,
    eAnnotationModel,
    eAnnotationScreen,
    eAnnotationBillboardLabel,
    eScaleBar,
    eModel,
    eTerrain,
    eRangeRing,
    eBoundingBox,
  };
};

namespace RenderHelper {
// Nothing for an unknown name.
std::optional<QzRenderable::eRenderable> ToRenderable(std::string_view name);
}  // namespace RenderHelper
