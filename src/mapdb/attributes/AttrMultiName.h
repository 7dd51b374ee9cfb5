#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"
#include "mapdb/records/SingleName.h"

namespace Qz::MapDb {

// All names of a road. Each getter gives the number of names of its group and points at the first
// one, or at null; they last until the next decode.
class AttrMultiName : public AttrValue {
 public:
  const char* TypeName() const override { return "Multi Name"; }
  virtual uint32_t GetON(const SingleName** names) const = 0;  // official
  virtual uint32_t GetAN(const SingleName** names) const = 0;  // alternate
  virtual uint32_t GetRN(const SingleName** names) const = 0;  // route numbers
  virtual uint32_t GetEX(const SingleName** names) const = 0;  // exit numbers
};

}  // namespace Qz::MapDb
