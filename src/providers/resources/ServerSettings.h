#pragma once

#include <string>

#include "foundation/util/Settings.h"

// The keys of the settings file that name the services behind the map's pictures. Nothing is sent
// to a service without an address.
namespace Qz::Maps::ServerSettings {

inline constexpr char imageryAddress[] = "ImageryServer";
inline constexpr char imageryKey[] = "ImageryKey";
inline constexpr char heightmaps[] = "HeightmapServer";
inline constexpr char rasterRoads[] = "RasterRoadServer";  // with its path, such as /raster512.php
inline constexpr char landmarks[] = "LandmarkServer";      // the same, such as /landmark_data_v2

// Empty when it is not set.
inline std::string read(const char* key) {
  std::string value;
  Common::SecretSettingFileHelper::GetInstance()->GetValue(key, value);
  return value;
}

// Servers count levels from the whole world down, the renderer counts zooms from this level up.
inline constexpr int finestLevel = 17;

}  // namespace Qz::Maps::ServerSettings
