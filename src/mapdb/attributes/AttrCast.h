#pragma once

#include "mapdb/attributes/AttrValue.h"

namespace Qz::MapDb {

// Files say which plugin reads an attribute, so a value of a known attribute may still be of
// another family: null then. Readers decode feature after feature into the same object; for loops
// the last answer is kept. One cast serves one reader.
template <typename Family>
class AttrCast {
 public:
  Family* operator()(AttrValue* value) {
    if (value != seen_) {
      seen_ = value;
      family_ = dynamic_cast<Family*>(value);
    }
    return value ? family_ : nullptr;
  }
  void forget() { seen_ = nullptr; }

 private:
  AttrValue* seen_ = nullptr;
  Family* family_ = nullptr;
};

}  // namespace Qz::MapDb
