#pragma once

#include <string>

#include "mapdb/attributes/AttrBrandName.h"
#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/Stored.h"
#include "mapdb/plugins/places/PFAttrHelper.h"

namespace Qz::MapDb {

// The first official name that the feature's "Name" attribute gives; false without one.
inline bool FindOfficialName(OrvikReader* reader, const FeatureId& id, SingleName& name) {
  AttrBrandName* value = nullptr;
  FindAttribute(reader, id, PlombSymbol::ATTRNAME_BRAND_NAME, value);
  const SingleName* names = nullptr;
  if (!value || value->GetON(&names) == 0) return false;
  name = names[0];
  return true;
}

// A place's only name, "name:tag" or the name alone as it is stored.
template <typename Value, typename Tables>
class OneBrandName : public AttrValueOf<Value, AttrBrandName, Tables> {
 public:
  void Clear() { SetText({}); }

  uint32_t GetON(const SingleName** names) const override { return *names = &name_, 1; }
  uint32_t GetAN(const SingleName** names) const override { return *names = nullptr, 0; }
  uint32_t GetTN(const SingleName** names) const override { return *names = nullptr, 0; }

  uint32_t FromFeature(const FeatureId& id) override {
    SingleName name;
    if (!PFAttrHelper::GetBrandName(this->Reader(), id, name)) return 1;
    SetText(name.ToString());
    return 0;
  }

 protected:
  using Context = AttrContext<Tables>;

  const std::string& Text() const { return text_; }
  void SetText(std::string text) {
    text_ = std::move(text);
    name_.FromString(text_);
  }

 private:
  std::string text_;
  SingleName name_;
};

}  // namespace Qz::MapDb
