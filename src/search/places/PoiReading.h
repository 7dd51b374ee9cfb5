/*
 * Turns attributes of a map feature into the fields of a PoiItem. A feature without a point gives
 * no position, which callers must check, while describe leaves a field as it was when its list is
 * empty.
 */
#pragma once

#include <span>

#include "mapdb/attributes/AttrBrandName.h"
#include "mapdb/attributes/AttrPhoneNumber.h"
#include "mapdb/records/ActualAddress.h"
#include "search/common/AdminNames.h"
#include "search/common/FeatureAttr.h"
#include "search/records/PoiItem.h"

// What places and airports have in common.
namespace micro {

inline std::optional<BaseDoubleLatLon> positionOf(Db::AttrPoint* value) {
  if (!value) return std::nullopt;
  return BaseDoubleLatLon{value->GetLatitude(), value->GetLongitude()};
}

// Gives an item the first of each, where there is one.
inline void describe(PoiItem& item, const Db::AttrBrandName* name, const Db::AttrPhoneNumber* phone,
                     std::span<const Db::ActualAddress> addresses, AdminAreas areas) {
  const auto names = listOf(name, &Db::AttrBrandName::GetON);
  const auto numbers = listOf(phone, &Db::AttrPhoneNumber::GetPhoneNumber);
  if (!names.empty()) item.name = names[0].name;
  // The list may hold a null pointer, which must not be assigned to a string.
  if (!numbers.empty() && numbers[0]) item.phone = numbers[0];
  if (!areas.empty()) setAdminNames(item, areas[0]);
  // Only the street and the door number depend on an address, so they come last.
  if (addresses.empty()) return;
  item.streetName = addresses[0].street;
  item.doorNumber = addresses[0].houseNumber;
}

}  // namespace micro
