#pragma once

#include <cstdint>
#include <limits>
#include <memory>
#include <string_view>
#include <vector>

#include "prompts/records/AudioDataNode.h"

namespace Qz::Guidance {

enum class RuleOpcode : std::int32_t {
  Root = 0,
  If = 1,
  Block = 3,
  And = 4,
  Or = 5,
  Not = 6,
  Greater = 7,
  Less = 8,
  Equal = 9,
  NotEqual = 10,
  GreaterOrEqual = 11,
  LessOrEqual = 12,
  Exists = 13,
  SayAndReturn = 14,
  Say = 15,
  Add = 16,
  Subtract = 17,
  Multiply = 18,
  Divide = 19,
  Remainder = 20,
  Assign = 21,
  AudioArgument = 22,
  IntegerArgument = 23,
  Constant = 24,
  Variable = 26,
};

// The program of one rule file. The file holds big-endian 32-bit integers: the size of the array,
// the number of variables, and the array. A node is its opcode, a value, the number of its children
// and their indices; the root is at index 0.
//
// No file does harm: what lies outside its list gives nothing, a division by zero gives 0, and a
// tree that is cut short, too deep or endless says nothing. Any number of threads may evaluate it.
class RuleNode {
 public:
  // The value of a variable before it is assigned.
  static constexpr std::int32_t INT_NULL = std::numeric_limits<std::int32_t>::min();

  explicit RuleNode(std::string_view file);

  // A node whose children are the terms that the rule said. Entries of `nodeArgs` may be empty.
  std::shared_ptr<AudioDataNode> eval(const std::vector<std::int32_t>& intArgs,
                                      const Nodes& nodeArgs) const;

 private:
  std::int32_t variableCount_ = 0;
  std::vector<std::int32_t> ruleArray_;
};

}  // namespace Qz::Guidance
