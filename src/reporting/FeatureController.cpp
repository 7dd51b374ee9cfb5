/*
 * Keeps the last state set for each feature key in a map, with reads and writes going through the
 * same mutex.
 */
#include "reporting/FeatureController.h"

namespace Qz::Misc {

void FeatureController::UpdateFeature(const std::string& key, bool on) {
  const std::lock_guard guard(m_mutex);
  m_features[key] = on;
}

bool FeatureController::IsFeatureAvailable(const std::string& key) const {
  const std::lock_guard guard(m_mutex);
  const auto found = m_features.find(key);
  return found != m_features.end() && found->second;
}

}  // namespace Qz::Misc
