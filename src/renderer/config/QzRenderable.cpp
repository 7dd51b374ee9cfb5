/*
 * Finds the number of a kind of content from its name by a linear search through a fixed table. A
 * name's place in the table is the enumerator's value, so the table and the enum must keep the
 * same order.
 */
#include "renderer/config/QzRenderable.h"

#include <algorithm>

std::optional<QzRenderable::eRenderable> RenderHelper::ToRenderable(std::string_view name) {
  // "polygon" stands at index 1, the value of ePolygon. Swapping two names would still compile,
  // but each would then give the other's kind.
  static constexpr std::string_view names[] = {"aerial_image",
                                               "polygon",
                                               "edge",
                                               "route",
                                               "traffic",
                                               "breadcrumb",
                                               "text_2d",
                                               "text_3d",
                                               "route_arrow",
                                               "adi_line",
                                               "traffic_incident",
                                               "landmark",
                                               "vehicle",
                                               "annotation_2d",
                                               "annotation_3d",
                                               "annotation_model",
                                               "annotation_screen",
                                               "annotation_billboard_label",
                                               "scale_bar",
                                               "model",
                                               "terrain",
                                               "range_ring",
                                               "bounding_box"};
  // Compares lengths only: eBoundingBox is 22, so 23 names are needed. It relies on eBoundingBox
  // staying the last enumerator.
  static_assert(std::size(names) == QzRenderable::eBoundingBox + 1);
  const auto found = std::ranges::find(names, name);
  // The match is exact and case-sensitive, so "Route" or an empty name gives nothing.
  if (found == std::end(names)) return std::nullopt;
  return QzRenderable::eRenderable(found - names);
}
