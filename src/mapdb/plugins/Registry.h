#pragma once

#include <vector>

#include "mapdb/attributes/AttrMgr.h"
#include "mapdb/files/OrvikEnv.h"

namespace Qz::MapDb {

// Every attribute plugin that is linked into the library, each (name, version) once.
std::vector<RegisterAttrImpl> AllAttrPlugins();

// An environment that has them; the caller owns its one reference.
OrvikEnv* CreateEnvWithStaticPlugins();

// The plugins of one folder each.
std::vector<RegisterAttrImpl> RegisterRoutingAttrs();
std::vector<RegisterAttrImpl> RegisterGeometryAttrs();
std::vector<RegisterAttrImpl> RegisterRelationsAttrs();
std::vector<RegisterAttrImpl> RegisterNamesAttrs();
std::vector<RegisterAttrImpl> RegisterPlacesAttrs();
std::vector<RegisterAttrImpl> RegisterImageAttrs();

}  // namespace Qz::MapDb
