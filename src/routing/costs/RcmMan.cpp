/*
 * Keeps one shared model for each route style; a model is fully read before it enters the map, and
 * its holders keep it alive after a reset or replacement.
 */
#include "routing/costs/RcmMan.h"

namespace micro {

RcmMan* RcmMan::GetInstance() {
  // Created once, even when threads race to the first call, and never destroyed.
  static auto* const instance = new RcmMan;
  return instance;
}

void RcmMan::Reset() {
  const std::lock_guard lock(lock_);
  models_.clear();
}

bool RcmMan::OpenRcm(const std::string& path) {
  Qz::MapDb::OrvikConfigFile file;
  if (!file.Load(path)) return false;
  const auto root = file.GetConfigHandle("RCMS");
  for (auto style = root.GetChildHandle("RouteStyle"); !style.IsEmpty();
       style = style.GetSiblingHandle("RouteStyle")) {
    const auto model = std::make_shared<RcmItem>();
    if (!model->FromFile(style)) return false;
    const std::lock_guard lock(lock_);
    models_[model->styleValue] = model;
  }
  // A root without styles still counts as success.
  return !root.IsEmpty();
}

std::shared_ptr<const RcmItem> RcmMan::GetRcm(int32_t style) const {
  const std::lock_guard lock(lock_);
  const auto found = models_.find(style);
  return found == models_.end() ? nullptr : found->second;
}

bool RcmMan::IsEmpty() const {
  const std::lock_guard lock(lock_);
  return models_.empty();
}

}  // namespace micro
