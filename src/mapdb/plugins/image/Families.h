#pragma once

#include <vector>

#include "mapdb/attributes/AttrMgr.h"

namespace Qz::MapDb {

// The plugins of each source file of this folder.
std::vector<RegisterAttrImpl> PoiCodePlugins();
std::vector<RegisterAttrImpl> CameraPlugins();
std::vector<RegisterAttrImpl> LabelTextPlugins();
std::vector<RegisterAttrImpl> FontPlugins();
std::vector<RegisterAttrImpl> CategoryTypePlugins();
std::vector<RegisterAttrImpl> DrawingPlugins();
std::vector<RegisterAttrImpl> ImgRoadNamePlugins();

}  // namespace Qz::MapDb
