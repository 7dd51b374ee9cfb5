#pragma once

#include <vector>

#include "mapdb/attributes/AttrMgr.h"

namespace Qz::MapDb {

// The plugins of each source file of this folder.
std::vector<RegisterAttrImpl> PointPlugins();
std::vector<RegisterAttrImpl> PolylinePlugins();
std::vector<RegisterAttrImpl> SharedNodePolylinePlugins();
std::vector<RegisterAttrImpl> PolygonPlugins();
std::vector<RegisterAttrImpl> PartialPlugins();

}  // namespace Qz::MapDb
