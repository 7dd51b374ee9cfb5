/*
 * Turns enumeration values into texts by using each value as an index into a fixed table. The
 * tables of settings keys stand at the top, those of display names inside their functions, and
 * lookUp does the bounds check for them all. Each table must keep the order of its enumeration,
 * since nothing here checks that the two agree. The results are string literals, so a caller may
 * keep the pointer and must not free it.
 */
#include "renderer/config/QzEnumToString.h"

#include <cstddef>

namespace {

// The position is the parameter's value: 0 gives "view.defaults.show_car" and 4 gives
// "map.english_units". An entry put in the middle shifts all later ones, and a parameter would
// then quietly stand for another one's setting.
constexpr const char* boolKeys[] = {
    "view.defaults.show_car",
    "view.defaults.show_adi",
    "view.defaults.show_route",
    "view.defaults.show_map_scale",
    "map.english_units",
    "view.defaults.show_regions",
    "view.defaults.show_roads",
    "view.defaults.show_2d_annotations",
    "view.defaults.show_3d_annotations",
    "view.defaults.show_model_annotations",
    "view.defaults.show_2d_text",
    "view.defaults.show_aerial_photos",
    "view.defaults.show_debug_grid",
    "view.defaults.show_traffic_highlight",
    "view.defaults.show_traffic_incidents",
    "view.defaults.show_breadcrumbs",
    "view.defaults.show_raster_road",
    "view.defaults.show_3d_text",
    "view.defaults.show_landmarks",
    "breadcrumb.record",
    "view.defaults.show_sky",
    "view.defaults.show_screen_annotations",
    "view.defaults.disable_vehicle_smoothing",
    "view.defaults.show_terrain_aerial",
    "view.defaults.show_terrain_raster_road",
    "view.defaults.show_heightmap_as_raster",
    "view.defaults.show_debug_info",
    "view.defaults.show_quilfex_raster_road",
    "view.defaults.show_terrain_quilfex_raster_road",
    "view.defaults.show_only_one_tile_level",
    "view.danger_cone.enabled",
    "vehicle.range_rings.enabled",
    "view.low_detail",
    "traffic_rules.drive_right_side",
    "view.defaults.show_billboard_label_annotations",
};

// Indexed in the same way, from "vehicle.model_scale" at 0 to "view.landmark_alpha" at 13; 14
// already gives the fallback.
constexpr const char* doubleKeys[] = {
    "vehicle.model_scale",
    "view.defaults.adi_latitude",
    "view.defaults.adi_longitude",
    "view.default_vertical_offset",
    "view.defaults.lod_bias",
    "view.default_declination_2d",
    "view.default_declination_3d",
    "view.default_horizontal_offset",
    "view.default_annotation_scale_2d",
    "view.default_annotation_scale_3d",
    "view.danger_cone.angle_degrees",
    "view.danger_cone.radius_meters",
    "view.default_eye_distance",
    "view.landmark_alpha",
};

// The length is deduced from the array, so the bounds follow by themselves when a table grows.
template <size_t count>
const char* lookUp(const char* const (&texts)[count], int64_t index, const char* fallback) {
  // The count is cast so that both sides are signed. Compared as unsigned, a negative index would
  // turn into a huge number.
  return index >= 0 && index < int64_t(count) ? texts[index] : fallback;
}

// For the enumerations that begin with -1.
constexpr int64_t invalid = 1;

}  // namespace

// The fallback is a sentence and not null, so a caller cannot tell a bad value by testing the
// pointer.
const char* QzEnumToString::toJSONLocation(eParameterBool value) {
  return lookUp(boolKeys, value, "Invalid enum specified in toJSONLocation for boolean parameter");
}

const char* QzEnumToString::toJSONLocation(eParameterDouble value) {
  return lookUp(doubleKeys, value, "Invalid enum specified in toJSONLocation for double parameter");
}

// Values count from 0, so 2 gives "Route Data". The last text belongs to the value that ends the
// enumeration, 10, and the error text begins at 11.
const char* QzEnumToString::toString(eTileDataType value) {
  static constexpr const char* texts[] = {"Vector Data",
                                          "Traffic Data",
                                          "Route Data",
                                          "Annotation Data",
                                          "Landmark Data",
                                          "BING Aerial Data",
                                          "BING Aerial w/labels Data",
                                          "BING RRoad Data",
                                          "Terrain Data",
                                          "QZ RRoad Data",
                                          "End tile data enumerations"};
  return lookUp(texts, value, "Error in toString(eTileDataType)");
}

// Here the text for none comes last, at 9, and not at the front, so the value is used without a
// shift.
const char* QzEnumToString::toString(eRasterEnable value) {
  static constexpr const char* texts[] = {"Aerial",
                                          "Aerial w/Labels",
                                          "Road",
                                          "Terrain Aerial",
                                          "Terrain Aerial w/Labels",
                                          "Terrain Raster Road",
                                          "Heightmap As Raster",
                                          "QZ Road",
                                          "Terrain QZ Road",
                                          "NONE"};
  return lookUp(texts, value, "Error in toString(eRasterEnable)");
}

// The shift makes room for -1: that value reads entry 0, "Invalid", while 0 reads "PortraitBottom"
// and 3 reads "LandscapeRight". Both -2 and 4 fall outside and give the fallback.
const char* QzEnumToString::toString(eOrientation value) {
  static constexpr const char* texts[] = {"Invalid", "PortraitBottom", "PortraitTop",
                                          "LandscapeLeft", "LandscapeRight"};
  return lookUp(texts, invalid + value, "Invalid enum specified for Orientation");
}

// Shifted likewise: 0 gives "3D" and 3 gives "2D".
const char* QzEnumToString::toString(eRenderingMode value) {
  static constexpr const char* texts[] = {"Invalid", "3D",        "3DNorthUp",  "3DHeadingUp",
                                          "2D",      "2DNorthUp", "2DHeadingUp"};
  return lookUp(texts, invalid + value, "Invalid enum specified for Rendering Mode");
}

const char* QzEnumToString::toString(eInteractionMode value) {
  static constexpr const char* texts[] = {"Invalid",       "None",           "PanAndZoom",
                                          "FollowVehicle", "RotateAroundPt", "FreeLook"};
  // The sum is made in 64 bits, as the shift has that type, so it cannot overflow for a 32-bit
  // value.
  return lookUp(texts, invalid + value, "Invalid enum specified for Interaction Mode");
}
