/*
 * Translates the text of a rule into the bytes of a rule file. parse turns the text into nested
 * forms, and Emitter flattens them into one array of 32-bit numbers, in which a node refers to its
 * children by their index. assemble joins the two and writes a header and the array in big-endian
 * order. After an error the emitter keeps going with a placeholder index, and assemble drops the
 * bytes at the end.
 */
#include "rules/Assembler.h"

#include <algorithm>
#include <charconv>
#include <span>
#include <vector>

#include "prompts/common/BigEndian.h"
#include "prompts/rules/RuleNode.h"

namespace rules {
namespace {

using Qz::Guidance::RuleOpcode;
using enum RuleOpcode;

// A word, a quoted text with its quotes, or a list.
struct Form {
  // A view into the rule's text, which must outlive the forms. It is empty for a list.
  std::string_view word;
  std::vector<Form> list;
};
using Forms = std::span<const Form>;

// The operand limits are checked before a node is made. Operators that name no limits take exactly
// two.
struct Operator {
  std::string_view name;
  RuleOpcode opcode;
  std::size_t fewest = 2, most = 2;  // operands
};
constexpr std::size_t any = SIZE_MAX;

constexpr Operator operators[] = {
    {"if", If, 2, 3},
    {"do", Block, 0, any},
    {"say", Say, 0, any},
    {"return", SayAndReturn, 0, any},
    {"not", Not, 1, 1},
    {"exists", Exists, 1, 1},
    {"and", And},
    {"or", Or},
    {">", Greater},
    {"<", Less},
    {"=", Equal},
    {"!=", NotEqual},
    {">=", GreaterOrEqual},
    {"<=", LessOrEqual},
    {"+", Add},
    {"-", Subtract},
    {"*", Multiply},
    {"/", Divide},
    {"%", Remainder},
    {"set", Assign},
};

constexpr std::pair<std::string_view, RuleOpcode> declarations[] = {
    {"integers", IntegerArgument}, {"nodes", AudioArgument}, {"variables", Variable}};

// The last element of `open` is the list being read and the first is the whole text. A closing
// bracket moves the last into the one before it. The text is complete only if a single list is
// left at the end.
std::optional<Form> parse(std::string_view text) {
  std::vector<Form> open(1);
  // The minimum is for searches that find nothing: a comment or a word at the very end gives npos,
  // and this cuts it to what is left.
  for (std::size_t size = 1; !text.empty(); text.remove_prefix(std::min(size, text.size()))) {
    size = 1;
    if (text[0] == ';') {
      size = text.find('\n');
    } else if (text[0] == '(') {
      open.emplace_back();
    } else if (text[0] == ')') {
      if (open.size() == 1) return {};
      open.end()[-2].list.push_back(std::move(open.back()));
      open.pop_back();
    } else if (text[0] != ' ' && text[0] != '\n') {
      // An unclosed quote makes find return npos, and adding 1 wraps that to 0, which the next
      // line refuses. A word that ends with the text keeps npos, which substr accepts.
      size = text[0] == '"' ? text.find('"', 1) + 1 : text.find_first_of(" \n();");
      if (size == 0) return {};
      open.back().list.push_back({text.substr(0, size), {}});
    }
  }
  return open.size() == 1 ? std::optional(std::move(open[0])) : std::nullopt;
}

// Lays children before their parents. Only the root stands first.
class Emitter {
 public:
  Emitter(const Wordings& wordings, std::string& error) : wordings_(wordings), error_(error) {}

  std::string file(Forms forms) {
    while (!forms.empty() && declare(forms.front().list)) forms = forms.subspan(1);
    const Index body = node(Block, emitAll(forms));
    // The root's only child. Its place was reserved in array_, since the body's index is known
    // only after everything in it has been laid out.
    array_[3] = body;
    // The header is the length of the array and the number of variables. An empty rule has 7
    // numbers: 4 for the root and 3 for a block without children.
    std::string bytes = Qz::Guidance::bigEndian(static_cast<std::uint32_t>(array_.size())) +
                        Qz::Guidance::bigEndian(counts_[Variable]);
    for (const std::int32_t value : array_) bytes += Qz::Guidance::bigEndian(value);
    return bytes;
  }

 private:
  using Index = std::int32_t;

  // Only the first reason is kept, as later ones may just follow from it. The 0 is the root's
  // index, so callers can still look it up in the array without leaving its bounds.
  Index fail(const std::string& reason, std::string_view word) {
    if (error_.empty()) error_ = reason + ": " + std::string(word);
    return 0;
  }

  // A node is its opcode, its value, the number of its children and their indices. With one
  // declared integer at index 4 and the constant 5 at 7, comparing them adds a node at 10 that
  // ends in 2, 4, 7.
  Index node(RuleOpcode opcode, const std::vector<Index>& children, std::int32_t value = 0) {
    const auto index = static_cast<Index>(array_.size());
    array_.insert(array_.end(),
                  {static_cast<std::int32_t>(opcode), value, static_cast<Index>(children.size())});
    array_.insert(array_.end(), children.begin(), children.end());
    return index;
  }

  // The value of a declared node is its number within its kind: (integers turn exit) makes turn 0
  // and exit 1, and the nodes start at 0 again. The names of all kinds share one map, so a name
  // can't be used for two kinds.
  bool declare(Forms list) {
    for (const auto& [keyword, opcode] : declarations) {
      if (list.empty() || list[0].word != keyword) continue;
      for (const Form& name : list.subspan(1))
        if (!names_.emplace(name.word, node(opcode, {}, counts_[opcode]++)).second)
          fail("declared twice", name.word);
      return true;
    }
    return false;
  }

  bool holds(Index index, RuleOpcode opcode) const { return RuleOpcode{array_[index]} == opcode; }

  std::vector<Index> emitAll(Forms forms) {
    std::vector<Index> indices;
    for (const Form& form : forms) indices.push_back(emit(form));
    return indices;
  }

  Index emit(const Form& form) {
    if (form.list.empty()) return atom(form.word);
    const std::string_view name = form.list[0].word;
    const Forms operands = Forms(form.list).subspan(1);
    // Handled before the table because it has no opcode of its own: cases builds it from others.
    // The compared value is emitted once, and all comparisons refer to that node.
    if (name == "case" && !operands.empty()) return cases(emit(operands[0]), operands.subspan(1));
    const auto* const known = std::ranges::find(operators, name, &Operator::name);
    if (known == std::end(operators)) return fail("unknown operator", name);
    // This also guarantees that children[0] exists in the checks for Assign and Exists below.
    if (operands.size() < known->fewest || operands.size() > known->most)
      return fail("wrong number of operands", name);
    const std::vector<Index> children = emitAll(operands);
    if (known->opcode == Assign && !holds(children[0], Variable))
      return fail("not a variable", operands[0].word);
    if (known->opcode == Exists && !holds(children[0], AudioArgument) &&
        !holds(children[0], IntegerArgument))
      return fail("not an argument", operands[0].word);
    return node(known->opcode, children);
  }

  Index atom(std::string_view word) {
    if (word.starts_with('"')) {
      // The map is ordered by id, so if several clips have the same wording, the one with the
      // lowest id is taken.
      for (const auto& [id, wording] : wordings_)
        if (wording == word.substr(1, word.size() - 2)) return node(Constant, {}, id);
      return fail("no clip says", word);
    }
    // Each use of a name refers to the one node made by its declaration.
    if (const auto name = names_.find(word); name != names_.end()) return name->second;
    std::int32_t value = 0;
    const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value);
    // The number must fill the whole word and fit 32 bits: 12a fails, and so does 3000000000.
    if (error != std::errc() || end != word.data() + word.size()) return fail("unknown name", word);
    return node(Constant, {}, value);
  }

  // Builds a chain of Ifs, with the remaining branches as the third operand of each. The chain
  // ends at "else" or, without one, in an empty block that does nothing.
  Index cases(Index value, Forms branches) {
    if (branches.empty()) return node(Block, {});
    const Forms branch = branches[0].list;
    if (branch.empty()) return fail("not a branch", branches[0].word);
    const Index body = node(Block, emitAll(branch.subspan(1)));
    if (branch[0].word == "else") return body;
    std::optional<Index> matches;
    // A key is a single word or a list of them: (12 14) becomes an Or of two Equals. An empty list
    // is treated like a word, so there is at least one key and `matches` is set after the loop.
    for (const Index key : emitAll(branch[0].list.empty() ? branch.first(1) : branch[0].list)) {
      const Index equal = node(Equal, {value, key});
      matches = matches ? node(Or, {*matches, equal}) : equal;
    }
    return node(If, {*matches, body, cases(value, branches.subspan(1))});
  }

  const Wordings& wordings_;
  std::string& error_;
  std::vector<std::int32_t> array_ = {static_cast<std::int32_t>(Root), 0, 1, 0};
  // The keys are views into the rule's text, like the words of the forms.
  std::map<std::string_view, Index> names_;
  std::map<RuleOpcode, std::int32_t> counts_;
};

}  // namespace

std::optional<std::string> assemble(std::string_view text, const Wordings& wordings,
                                    std::string& error) {
  const auto forms = parse(text);
  // Must be empty before the emitter starts: fail writes only into an empty error, and the result
  // below depends on it.
  error = forms ? "" : "brackets or quotes don't match";
  if (!forms) return {};
  std::string file = Emitter(wordings, error).file(forms->list);
  return error.empty() ? std::optional(std::move(file)) : std::nullopt;
}

}  // namespace rules
