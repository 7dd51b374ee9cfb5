#pragma once

#include <vector>

#include "mapdb/attributes/AttrMgr.h"

namespace Qz::MapDb {

// The plugins of each source file of this folder.
std::vector<RegisterAttrImpl> PoiAddressPlugins();
std::vector<RegisterAttrImpl> MultiPoiAddressPlugins();
std::vector<RegisterAttrImpl> BrandNamePlugins();
std::vector<RegisterAttrImpl> ChineseBrandNamePlugins();
std::vector<RegisterAttrImpl> MultiBrandNamePlugins();
std::vector<RegisterAttrImpl> CategoryPlugins();
std::vector<RegisterAttrImpl> PhoneNumberPlugins();
std::vector<RegisterAttrImpl> ZipCodePlugins();
std::vector<RegisterAttrImpl> PointAddressPlugins();
std::vector<RegisterAttrImpl> AirportCodePlugins();

}  // namespace Qz::MapDb
