#pragma once

#include <memory>
#include <string_view>

#include "prompts/rules/RuleNode.h"
#include "prompts/rules/RuleParameter.h"

namespace Qz::Guidance {

class AudioRuleManager;
struct RuleKind;

// A rule file's tree, with the knowledge of which values a tree of its type takes as arguments.
// Any number of threads may use it.
class AbstractRule {
 public:
  // Empty for a number that is no rule type.
  static std::shared_ptr<const AbstractRule> Make(RuleParameter::RuleType type,
                                                  std::string_view file);
  AbstractRule(const RuleKind& kind, std::string_view file) : kind_(kind), ruleTree_(file) {}

  // Parts that other rules word are left out when those are missing. The node is empty only for an
  // arrival without its rule.
  std::shared_ptr<AudioDataNode> CreateAudioNode(const RuleParameter& rp,
                                                 AudioRuleManager& rules) const;
  Clips CreateAudioData(const RuleParameter& rp, AudioRuleManager& rules) const {
    return FlattenSequence(CreateAudioNode(rp, rules));
  }
  // For arguments that come from the server.
  Clips CreateAudioData(const std::vector<std::int32_t>& intArgs, const Nodes& nodeArgs) const {
    return FlattenSequence(ruleTree_.eval(intArgs, nodeArgs));
  }

 private:
  const RuleKind& kind_;
  const RuleNode ruleTree_;
};

}  // namespace Qz::Guidance
