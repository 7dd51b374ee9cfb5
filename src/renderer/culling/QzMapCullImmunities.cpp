/*
 * Gives immunity group names small ids and remembers for each pair of groups whether their objects
 * may overlap. A new name is checked against the groups already there; after that, SetCanCoexist
 * alone changes the answer. A pair is stored once, in the group with the higher id, so reader and
 * writer both sort the two ids first.
 */
#include "renderer/culling/QzMapCullImmunities.h"

#include <algorithm>

#include "foundation/log/TopicLog.h"
#include "renderer/config/QzMapConf.h"

namespace {

const Qz::Foundation::Topic topic("QzMapCullImmunities");

bool lists(const QzMapConf& conf, const std::string& key, const std::string& name) {
  // Without a count the array is not read, and nothing counts as listed.
  return conf.GetParamOpt<double>(QzMapValueCountAddress(key)) &&
         std::ranges::any_of(conf.GetArray<std::string>(key),
                             [&](const auto& item) { return *item == name; });
}

}  // namespace

int QzMapCullImmunities::GetGroupId(const std::string& name, const QzMapConf& conf) {
  // For an unknown name this is the size of the list, which is the very id that the new group gets
  // below.
  const auto id = int(std::ranges::find(groups_, name, &Group::name) - groups_.begin());
  if (Known(id)) return id;
  Group& added = groups_.emplace_back();
  added.name = name;
  // The new group is already in the list, so the one with id 2 gets three entries, the last for
  // itself.
  for (const Group& other : groups_)
    added.coexists.push_back(GetInitialCanCoexist(name, other.name, conf));
  return id;
}

void QzMapCullImmunities::SetEnabled(int id, bool enabled) {
  // noGroup is never known, so objects without a group cannot be switched off here.
  if (Known(id)) groups_[id].enabled = enabled;
}

void QzMapCullImmunities::SetCanCoexist(int a, int b, bool can) {
  if (Known(a) && Known(b)) groups_[std::max(a, b)].coexists[std::min(a, b)] = can;
}

bool QzMapCullImmunities::GetInitialCanCoexist(const std::string& a, const std::string& b,
                                               const QzMapConf& conf) {
  const bool can = GetConfigCanCoexist(a, b, conf) || GetConfigCanCoexist(b, a, conf) ||
                   (GetConfigCanCoexist(a, conf) && GetConfigCanCoexist(b, conf));
  QZ_LOG(topic, Info) << "coexist: " << a << ", " << b << ": " << (can ? "TRUE" : "FALSE");
  return can;
}

bool QzMapCullImmunities::GetConfigCanCoexist(const std::string& a, const std::string& b,
                                              const QzMapConf& conf) {
  return lists(conf, "cull.coexist." + a, b);
}

bool QzMapCullImmunities::GetConfigCanCoexist(const std::string& a, const QzMapConf& conf) {
  const auto byDefault = conf.GetParamOpt<bool>("cull.coexists_by_default." + a);
  return byDefault && **byDefault;
}

bool QzMapCullImmunities::GetConfigCulls(const std::string& a, const std::string& b,
                                         const QzMapConf& conf) {
  return lists(conf, "cull.culls." + a, b);
}
