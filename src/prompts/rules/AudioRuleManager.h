#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "prompts/rules/AbstractRule.h"

namespace Qz::Guidance {

// Reads each rule file of the host's rule folder once, when it is first needed. Any thread may
// call it.
class AudioRuleManager {
 public:
  // Forgets the loaded rules, also when the folder is the same.
  void SetRuleFilePath(const std::string& path);
  void ClearCache();

  // Empty when the number is no rule type or its file is missing; the next call looks again.
  std::shared_ptr<const AbstractRule> GetAudioRule(RuleParameter::RuleType type);

 private:
  std::mutex lock_;  // guards both; nothing is taken under it
  std::map<RuleParameter::RuleType, std::shared_ptr<const AbstractRule>> ruleCache_;
  std::string ruleFilePath_;
};

}  // namespace Qz::Guidance
