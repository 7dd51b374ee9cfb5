#pragma once

#include <vector>

#include "mapdb/attributes/AttrMgr.h"

namespace Qz::MapDb {

// The plugins of each source file of this folder.
std::vector<RegisterAttrImpl> JunctionPlugins();
std::vector<RegisterAttrImpl> SignpostPlugins();
std::vector<RegisterAttrImpl> LaneConnectivityPlugins();
std::vector<RegisterAttrImpl> RoadCodePlugins();
std::vector<RegisterAttrImpl> RoadPropertyPlugins();
std::vector<RegisterAttrImpl> TmcIdPlugins();

}  // namespace Qz::MapDb
