#pragma once

#include <map>
#include <mutex>
#include <string>

namespace Qz::Misc {

// The features that the host has switched on and off, by their exact keys (messages/Constants.h).
// Any thread may call.
class FeatureController {
 public:
  void UpdateFeature(const std::string& key, bool on);
  // A feature that the host never named is off.
  bool IsFeatureAvailable(const std::string& key) const;

 private:
  mutable std::mutex m_mutex;
  std::map<std::string, bool> m_features;  // guarded by m_mutex
};

}  // namespace Qz::Misc
