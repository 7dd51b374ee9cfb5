#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"
#include "mapdb/codecs/FeatureId.h"

namespace Qz::MapDb {

// A link to another feature.
class AttrFeatureId : public AttrValue {
 public:
  const char* TypeName() const override { return "feature id"; }
  virtual FeatureId GetFeatureId() const = 0;
};

// Links to other features.
class AttrMultiFeatureIds : public AttrValue {
 public:
  const char* TypeName() const override { return "Multi feature id"; }
  virtual uint32_t GetFeatureIdCount() const = 0;
  virtual const FeatureId* GetFeatureId(uint32_t i) const = 0;  // null when there is none
};

}  // namespace Qz::MapDb
