#pragma once

#include <cstdint>
#include <initializer_list>

#include "mapdb/attributes/AttrMultiName.h"
#include "mapdb/query/ReadAttr.h"
#include "maptiles/elements/MapContext.h"
#include "messages/map/map.vector.pb.h"

// What the element readers share.
namespace micro {

// Of the current feature; null when it has no value of this family.
template <typename Family>
Family* valueOf(const MapContext& context, const Qz::MapDb::ResultSet& features, uint32_t id) {
  return dynamic_cast<Family*>(context.reader.GetFeatureAttribute(features.GetFeatureId(), id));
}

// The first name of the first group that has any; null when there is none or it is empty.
using NameGroup = uint32_t (Qz::MapDb::AttrMultiName::*)(const Qz::MapDb::SingleName**) const;
inline const std::string* firstName(const Qz::MapDb::AttrMultiName* value,
                                    std::initializer_list<NameGroup> groups) {
  const Qz::MapDb::SingleName* names = nullptr;
  for (const NameGroup group : groups)
    if (value && (value->*group)(&names) > 0) return names->name.empty() ? nullptr : &names->name;
  return nullptr;
}

template <typename Message>
void writePoints(const Qz::MapDb::BinPoint* points, uint32_t count, Message& message) {
  auto& numbers = *message.mutable_latlon();
  numbers.Reserve(static_cast<int>(2 * count));
  for (uint32_t i = 0; i < count; ++i) {
    const BaseIntLatLon position = toLatLon(points[i]);
    numbers.AddAlreadyReserved(position.lat);
    numbers.AddAlreadyReserved(position.lon);
  }
}

// Adds a road or a line with the runs of the current feature in the tile; null when there are none.
template <typename Feature>
Feature* addWithLines(Qz::MapDb::ResultSet& features,
                      google::protobuf::RepeatedPtrField<Feature>& list) {
  const Qz::MapDb::BinPolyline* runs = nullptr;
  const uint32_t count = features.GetGeometry(runs, true);
  if (count == 0) return nullptr;
  Feature* const feature = list.Add();
  for (uint32_t i = 0; i < count; ++i)
    if (runs[i].count >= 2) writePoints(runs[i].points, runs[i].count, *feature->add_lines());
  return feature;
}

}  // namespace micro
