/*
 * Loads a rule file into a flat array of integers and interprets that array as a tree. A node is
 * an opcode, a value, a child count and the indices of its children; the root is at index 0.
 * Evaluation walks from there, and the terms that the say nodes collect travel up through blocks
 * and branches to become the children of the prompt node. Each call of eval has its own variables
 * and counters, so the loaded array is never changed. Malformed nodes yield nothing instead of an
 * error.
 */
#include "prompts/rules/RuleNode.h"

#include <optional>
#include <span>

#include "prompts/common/BigEndian.h"

namespace Qz::Guidance {
namespace {

using enum RuleOpcode;
using Integers = std::span<const std::int32_t>;

// Also keeps 4 * size in the constructor within 32 bits.
constexpr std::uint32_t mostIntegers = 100'000;  // in the array, and as variables
constexpr int deepest = 256;
constexpr int mostSteps = 200'000;  // several times the nodes of the largest file

template <typename List>
bool isInside(std::int32_t index, const List& list) {
  return index >= 0 && static_cast<std::size_t>(index) < list.size();
}

// What a node yields. A truth leaves the number at 0 and a number leaves the truth at false, so
// neither stands in for the other. An empty Result means that there is no value at all.
struct EvalResult {
  bool boolValue = false;
  std::int32_t intValue = 0;
  std::shared_ptr<AudioDataNode> audioNode;
  bool returned = false;
  Nodes terms;
};
using Result = std::optional<EvalResult>;

Result truth(bool value) {
  Result result(std::in_place);
  result->boolValue = value;
  return result;
}

// Wraps around.
Result integer(std::int64_t value) {
  Result result(std::in_place);
  result->intValue = static_cast<std::int32_t>(value);
  return result;
}

// The operands are 32-bit values widened to 64, so no step overflows: -2147483648 / -1 is computed
// as 2147483648 and wraps to -2147483648 only in integer().
Result calculate(RuleOpcode opcode, std::int64_t a, std::int64_t b) {
  switch (opcode) {
    case Greater:
      return truth(a > b);
    case Less:
      return truth(a < b);
    case Equal:
      return truth(a == b);
    case NotEqual:
      return truth(a != b);
    case GreaterOrEqual:
      return truth(a >= b);
    case LessOrEqual:
      return truth(a <= b);
    case Add:
      return integer(a + b);
    case Subtract:
      return integer(a - b);
    case Multiply:
      return integer(a * b);
    case Divide:
      return integer(b == 0 ? 0 : a / b);
    // Remainder, as binary lets no other opcode through.
    default:
      return integer(b == 0 ? 0 : a % b);
  }
}

// One walk over a tree.
class Evaluation {
 public:
  Evaluation(Integers array, std::int32_t variableCount, Integers integers, const Nodes& nodes)
      : array_(array),
        integers_(integers),
        nodes_(nodes),
        variables_(static_cast<std::size_t>(variableCount), RuleNode::INT_NULL) {}

  Nodes terms() {
    Result result = traverse(0);
    // A walk that ran away says nothing, rather than half a prompt.
    return result && !ranAway_ ? std::move(result->terms) : Nodes();
  }

 private:
  struct Node {
    RuleOpcode opcode;
    std::int32_t value;
    Integers children;

    // For a missing child it gives -1, which nodeAt refuses.
    std::int32_t child(std::size_t i) const { return i < children.size() ? children[i] : -1; }
  };

  std::optional<Node> nodeAt(std::int32_t index) const {
    if (!isInside(index, array_)) return {};
    const Integers rest = array_.subspan(static_cast<std::size_t>(index));
    // Cast to unsigned, a negative count becomes huge and fails the same test. The length test
    // comes first because the subtraction would wrap for fewer than three integers.
    if (rest.size() < 3 || static_cast<std::uint32_t>(rest[2]) > rest.size() - 3) return {};
    return Node{RuleOpcode{rest[0]}, rest[1], rest.subspan(3, static_cast<std::size_t>(rest[2]))};
  }

  Result traverse(std::int32_t index) {
    // Child indices may point anywhere, even back to the node itself; the depth limit ends such a
    // circle, and the step limit ends walks that branch too often. The flag stays set, so that all
    // open calls return quickly.
    if (ranAway_ || ++steps_ > mostSteps || depth_ == deepest) {
      ranAway_ = true;
      return {};
    }
    const auto node = nodeAt(index);
    if (!node) return {};
    ++depth_;
    Result result = evaluate(*node);
    --depth_;
    return result;
  }

  bool isTrue(std::int32_t index) {
    const Result result = traverse(index);
    return result && result->boolValue;
  }

  std::int32_t integerOf(std::int32_t index) {
    const Result result = traverse(index);
    // No value counts as 0, so a missing integer argument equals Constant 0 in a comparison.
    // Exists can tell them apart.
    return result ? result->intValue : 0;
  }

  Result evaluate(const Node& node) {
    switch (node.opcode) {
      case Root:
        return node.children.size() == 1 ? traverse(node.child(0)) : Result();
      case If:
        if (isTrue(node.child(0))) return traverse(node.child(1));
        // The third child is the else branch. Passing the branch's result on unchanged keeps its
        // terms and its wish to return.
        return node.children.size() == 3 ? traverse(node.child(2)) : Result();
      case Block:
        return block(node);
      case And:
        return truth(isTrue(node.child(0)) && isTrue(node.child(1)));
      case Or:
        return truth(isTrue(node.child(0)) || isTrue(node.child(1)));
      case Not:
        return inverted(traverse(node.child(0)));
      case Exists:
        // Looks at the argument node without evaluating it, because the question is whether the
        // caller supplied that argument.
        return exists(nodeAt(node.child(0)));
      case Say:
      case SayAndReturn:
        return addTerms(node);
      case Assign:
        return assign(node);
      case AudioArgument:
        return audioArgument(node.value);
      case IntegerArgument:
        return isInside(node.value, integers_) ? integer(integers_[node.value]) : Result();
      case Constant:
        return integer(node.value);
      case Variable:
        return isInside(node.value, variables_) ? integer(variables_[node.value]) : Result();
      default:
        return binary(node);
    }
  }

  Result binary(const Node& node) {
    // The range tests depend on the order of the opcodes: comparisons and arithmetic must each
    // stay one unbroken run.
    const bool compares = node.opcode >= Greater && node.opcode <= LessOrEqual;
    if (!compares && (node.opcode < Add || node.opcode > Remainder)) return {};
    // Evaluated in a statement of its own, because function arguments have no fixed order and an
    // operand may contain an assignment.
    const std::int32_t first = integerOf(node.child(0));
    return calculate(node.opcode, first, integerOf(node.child(1)));
  }

  static Result inverted(Result result) {
    // No value counts as false, so its opposite is true.
    if (!result) return truth(true);
    result->boolValue = !result->boolValue;
    return result;
  }

  Result block(const Node& node) {
    if (node.children.empty()) return {};
    EvalResult all;
    for (const std::int32_t child : node.children) {
      const Result one = traverse(child);
      if (ranAway_) return {};
      if (!one) continue;
      all.terms.insert(all.terms.end(), one->terms.begin(), one->terms.end());
      // Handed up as well, so that enclosing blocks stop too. With Say 5, a branch holding
      // SayAndReturn 6, and Say 7, the clips are 5 and 6.
      all.returned = one->returned;
      if (all.returned) break;
    }
    return all;
  }

  Result addTerms(const Node& node) {
    EvalResult said;
    said.returned = node.opcode == SayAndReturn;
    for (const std::int32_t child : node.children) {
      const Result term = traverse(child);
      if (ranAway_) return {};
      if (!term) continue;
      // A term without a node is the id of a recording: Constant 411 becomes a leaf for clip 411.
      said.terms.push_back(term->audioNode
                               ? term->audioNode
                               : AudioDataNode::Leaf(AudioData::Recorded(term->intValue)));
    }
    return said;
  }

  Result exists(const std::optional<Node>& argument) const {
    if (argument && argument->opcode == AudioArgument)
      return truth(isInside(argument->value, nodes_) && nodes_[argument->value]);
    if (argument && argument->opcode == IntegerArgument)
      return truth(isInside(argument->value, integers_));
    return {};
  }

  Result assign(const Node& node) {
    // The first child isn't evaluated; its value is the number of the variable to set.
    const auto variable = nodeAt(node.child(0));
    // Computed before the store, so a variable can be increased by its own old value.
    const std::int32_t value = integerOf(node.child(1));
    if (variable && isInside(variable->value, variables_)) variables_[variable->value] = value;
    // Yields nothing, so a block goes on without a new term.
    return {};
  }

  Result audioArgument(std::int32_t index) const {
    if (!isInside(index, nodes_)) return {};
    Result result(std::in_place);
    result->audioNode = nodes_[index];
    return result;
  }

  // Views and references to what eval was given; they are valid because the walk ends before eval
  // returns.
  const Integers array_;
  const Integers integers_;
  const Nodes& nodes_;
  std::vector<std::int32_t> variables_;
  int steps_ = 0;
  int depth_ = 0;
  bool ranAway_ = false;
};

}  // namespace

RuleNode::RuleNode(std::string_view file) {
  if (file.size() < 8) return;
  const std::uint32_t size = readBigEndian(file, 0), variables = readBigEndian(file, 4);
  // A refused file leaves the array empty, and eval then gives a prompt without children. Bytes
  // after the array are ignored.
  if (size > mostIntegers || variables > mostIntegers || file.size() - 8 < 4 * size) return;
  variableCount_ = static_cast<std::int32_t>(variables);
  ruleArray_.reserve(size);
  for (std::size_t i = 0; i < size; ++i)
    ruleArray_.push_back(static_cast<std::int32_t>(readBigEndian(file, 8 + 4 * i)));
}

std::shared_ptr<AudioDataNode> RuleNode::eval(const std::vector<std::int32_t>& intArgs,
                                              const Nodes& nodeArgs) const {
  auto prompt = std::make_shared<AudioDataNode>();
  prompt->children = Evaluation(ruleArray_, variableCount_, intArgs, nodeArgs).terms();
  return prompt;
}

}  // namespace Qz::Guidance
