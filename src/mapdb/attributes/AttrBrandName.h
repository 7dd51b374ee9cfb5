#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"
#include "mapdb/records/SingleName.h"

namespace Qz::MapDb {

// The names of a place. Each getter gives the number of names of its group and points at the first
// one, or at null; they last until the next decode.
class AttrBrandName : public AttrValue {
 public:
  const char* TypeName() const override { return "BrandName"; }
  virtual uint32_t GetON(const SingleName** names) const = 0;  // official
  virtual uint32_t GetAN(const SingleName** names) const = 0;  // alternate
  virtual uint32_t GetTN(const SingleName** names) const = 0;
};

}  // namespace Qz::MapDb
