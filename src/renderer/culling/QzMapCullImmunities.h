#pragma once

#include <algorithm>
#include <string>
#include <vector>

class QzMapConf;

// The immunity groups of one view: which are switched on, and whose objects may overlap. A group's
// pairs are read from the settings when its name is first seen. For the drawing thread only.
class QzMapCullImmunities {
 public:
  // Of an object without a group: always enabled, and it may overlap nothing.
  static constexpr int noGroup = -1;

  // Ids count from 0.
  int GetGroupId(const std::string& name, const QzMapConf& conf);

  void SetEnabled(int id, bool enabled);
  bool IsEnabled(int id) const { return !Known(id) || groups_[id].enabled; }
  bool CanCoexist(int a, int b) const {
    return Known(a) && Known(b) && groups_[std::max(a, b)].coexists[std::min(a, b)];
  }
  void SetCanCoexist(int a, int b, bool can);

  // What the settings say of two groups: one lists the other, or both coexist by default.
  static bool GetInitialCanCoexist(const std::string& a, const std::string& b,
                                   const QzMapConf& conf);
  static bool GetConfigCanCoexist(const std::string& a, const std::string& b,
                                  const QzMapConf& conf);
  static bool GetConfigCanCoexist(const std::string& a, const QzMapConf& conf);
  static bool GetConfigCulls(const std::string& a, const std::string& b, const QzMapConf& conf);

 private:
  struct Group {
    std::string name;
    bool enabled = true;
    std::vector<bool> coexists;  // with the groups up to itself
  };

  bool Known(int id) const { return id >= 0 && size_t(id) < groups_.size(); }

  std::vector<Group> groups_;
};
