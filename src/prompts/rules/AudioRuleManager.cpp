/*
 * Loads rules on demand, type 3 from "3.rbn" in the rule folder, and keeps those that could be
 * made. Clearing drops the manager's share alone, so a rule still in use elsewhere stays alive.
 */
#include "prompts/rules/AudioRuleManager.h"

#include "foundation/util/FileSystem.h"
#include "foundation/util/Util.h"

namespace Qz::Guidance {

void AudioRuleManager::SetRuleFilePath(const std::string& path) {
  const std::lock_guard lock(lock_);
  ruleFilePath_ = path;
  ruleCache_.clear();
}

void AudioRuleManager::ClearCache() {
  const std::lock_guard lock(lock_);
  ruleCache_.clear();
}

std::shared_ptr<const AbstractRule> AudioRuleManager::GetAudioRule(RuleParameter::RuleType type) {
  const std::lock_guard lock(lock_);
  if (const auto known = ruleCache_.find(type); known != ruleCache_.end()) return known->second;
  // Read under the lock, so that two threads don't load the same rule twice.
  const std::string file = Common::Util::ReadFileFromPath(
      Foundation::SimpleFileSystem::ConcatenatePath(ruleFilePath_, std::to_string(type) + ".rbn"));
  auto rule = file.empty() ? nullptr : AbstractRule::Make(type, file);
  if (rule) ruleCache_[type] = rule;
  return rule;
}

}  // namespace Qz::Guidance
