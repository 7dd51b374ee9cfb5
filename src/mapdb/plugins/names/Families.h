#pragma once

#include <vector>

#include "mapdb/attributes/AttrMgr.h"

namespace Qz::MapDb {

// The plugins of each source file of this folder.
std::vector<RegisterAttrImpl> SingleNamePlugins();
std::vector<RegisterAttrImpl> MultiNamePlugins();
std::vector<RegisterAttrImpl> StreetNamePlugins();
std::vector<RegisterAttrImpl> SimpleValuePlugins();
std::vector<RegisterAttrImpl> FeatureIdPlugins();
std::vector<RegisterAttrImpl> AdminInfoPlugins();
std::vector<RegisterAttrImpl> AdminAreaPlugins();
std::vector<RegisterAttrImpl> StreetAddressPlugins();

}  // namespace Qz::MapDb
