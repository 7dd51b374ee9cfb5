#pragma once

#include <string>

#include "messages/map/map.vector.pb.h"

// The names of the renderer's styles for the features of a tile; empty where there is none.
namespace Qz::Maps {

std::string RoadTypeToEdge(com::quilfex::proto::RoadType type);
std::string RoadTypeTo2dLabel(com::quilfex::proto::RoadType type);
std::string RoadTypeTo3dLabel(com::quilfex::proto::RoadType type);
std::string LineTypeToEdge(com::quilfex::proto::LineType type, const std::string& subType);
std::string AreaTypeToPolygon(com::quilfex::proto::AreaType type, const std::string& subType);

// On the flat map, and on the tilted one.
std::string PoiTypeTo2dLabel(const com::quilfex::proto::PointFeature& point);
std::string PoiTypeTo3dLabel(const com::quilfex::proto::PointFeature& point);

}  // namespace Qz::Maps
