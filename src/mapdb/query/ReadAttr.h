#pragma once

#include <cstdint>

#include "mapdb/files/FeatSetBase.h"
#include "mapdb/query/OrvikReader.h"

namespace Qz::MapDb {

// The value of a feature's attribute; null when the feature has none of this family, and without a
// reader. An attribute of another family is not even decoded: in a damaged database it could ask
// for the attribute that is being decoded, without an end.
template <typename Family>
Family* ReadAttr(OrvikReader* reader, const FeatureId& id, uint32_t attrId) {
  const FeatSetBase* const features = reader ? reader->GetFeatSet(id.featSet) : nullptr;
  const int32_t number = features ? features->GetAttrNumber(attrId) : -1;
  if (number < 0 ||
      !dynamic_cast<Family*>(reader->GetAttrValue(id.featSet, static_cast<uint32_t>(number))))
    return nullptr;
  // The same codec made this one, so it is of the same class.
  return static_cast<Family*>(reader->GetFeatureAttribute(id, attrId));
}

template <typename Family>
Family* ReadAttr(OrvikReader* reader, const FeatureId& id, const char* name) {
  if (!reader) return nullptr;
  return ReadAttr<Family>(reader, id, reader->GetAttrId(reader->GetFeatType(id), name));
}

}  // namespace Qz::MapDb
