#pragma once

#include <optional>
#include <span>

#include "mapdb/attributes/AttrCast.h"
#include "mapdb/attributes/AttrGeometry.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/query/OrvikReader.h"
#include "mapdb/query/ResultSet.h"

namespace micro {

namespace Db = Qz::MapDb;
namespace Symbol = Qz::MapDb::PlombSymbol;
using Db::BinPoint;
using Db::FeatureId;
using Db::OrvikReader;

// One attribute of a feature type, for as long as a reader is borrowed.
template <typename Family>
class FeatureAttr {
 public:
  FeatureAttr(OrvikReader& reader, const char* type, const char* name)
      : reader_(&reader), id_(reader.GetAttrId(type, name)) {}

  bool exists() const { return id_ != Db::noAttrId; }
  // Null when the feature has none. Valid until the reader reads this attribute again, as it may
  // while it decodes another one.
  Family* operator()(const FeatureId& feature) const {
    return exists() ? cast_(reader_->GetFeatureAttribute(feature, id_)) : nullptr;
  }

 private:
  OrvikReader* reader_;
  uint32_t id_;
  mutable Db::AttrCast<Family> cast_;
};

// What one of a value's list getters gives; nothing without a value.
template <typename Value, typename Owner, typename Count, typename Item>
std::span<const Item> listOf(const Value* value, Count (Owner::*getter)(const Item**) const) {
  const Item* first = nullptr;
  const size_t count = value ? (value->*getter)(&first) : 0;
  return {first, count};
}

inline std::optional<BinPoint> pointOf(Db::AttrPoint* value) {
  if (!value) return std::nullopt;
  return BinPoint::FromLatLon(value->GetLatitude(), value->GetLongitude());
}

// Gives a record with a latitude and a longitude in 1e-5 degree the point's.
template <typename Record>
void place(Record& record, const BinPoint& point) {
  record.latitude = point.y / 10;
  record.longitude = point.x / 10;
}

// Tells the keys of a query's rows apart: the rows of one key follow each other, and a search that
// has enough still takes the rest of them.
class KeyGroups {
 public:
  bool beginsAt(const Db::ResultSet& rows) {
    uint32_t key = 0;
    rows.CurrentAttrKey(key);
    const bool isNew = last_ != key;
    last_ = key;
    return isNew;
  }

 private:
  int64_t last_ = -1;
};

template <typename List>
void cutTo(List& list, size_t most) {
  if (list.size() > most) list.resize(most);
}

}  // namespace micro
