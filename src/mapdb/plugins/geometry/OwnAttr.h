#pragma once

#include <cstdint>
#include <map>

#include "mapdb/attributes/AttrImplBase.h"
#include "mapdb/files/FeatSetBase.h"
#include "mapdb/query/OrvikReader.h"

namespace Qz::MapDb {

// Reads one attribute of any feature into values of its own, so that the values which the reader
// has handed out stay as they are. Lives no longer than the reader.
template <typename Family>
class OwnAttr {
 public:
  // Each new value passes through prepare before its first decode.
  OwnAttr(OrvikReader* reader, const char* name, void (*prepare)(Family&) = nullptr)
      : reader_(reader), name_(name), prepare_(prepare) {}

  // Null when the feature has none of this family. The next read overwrites it.
  Family* Read(const FeatureId& id) {
    Set& set = SetOf(id);
    if (!set.family) return nullptr;
    if (set.held != id) {
      const bool isRead = reader_->Decode(id, set.attr, set.value.get()) >= 0;
      set.held = isRead ? id : FeatureId();
      if (!isRead) return nullptr;
    }
    return set.family;
  }

 private:
  struct Set {
    uint32_t attr = noAttrId;
    AttrValuePtr value;
    Family* family = nullptr;
    FeatureId held;  // the feature that the value was decoded for
  };

  Set& SetOf(const FeatureId& id) {
    const auto [place, isNew] = sets_.try_emplace(id.featSet);
    Set& set = place->second;
    const FeatSetBase* const features = isNew ? reader_->GetFeatSet(id.featSet) : nullptr;
    if (!features) return set;
    set.attr = reader_->GetAttrId(reader_->GetFeatType(id), name_);
    const int32_t number = features->GetAttrNumber(set.attr);
    if (number < 0) return set;
    set.value = MakeAttrValue(features->GetCodec(static_cast<uint32_t>(number)), reader_);
    set.family = dynamic_cast<Family*>(set.value.get());
    if (set.family && prepare_) prepare_(*set.family);
    return set;
  }

  OrvikReader* reader_;
  const char* name_;
  void (*prepare_)(Family&);
  std::map<uint16_t, Set> sets_;
};

}  // namespace Qz::MapDb
