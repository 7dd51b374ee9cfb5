/*
 * Checks the text of decision trees token by token, without building a tree. Checker reads one
 * stream from front to back: first the questions, whose names it keeps, then one tree for each
 * leaf count, whose nodes may use only those names. The first broken rule ends the check with
 * false, so the reading position and the sets need no repair after a failure.
 */
#include "speech/voice/TreeCheck.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <set>
#include <sstream>

namespace Qz::Tts {
namespace {

constexpr std::size_t longestLine = 1000;  // of a pattern or name: the engine's buffers hold 1024
constexpr int mostNodes = 20'000;          // the engine frees a tree by recursion

// The whole text has to be a number of 32 bits: "", "+3", "12x" and "3000000000" give none. The
// wider result lets a leaf number be compared with an unsigned count without a change of sign.
std::optional<std::int64_t> number(std::string_view text) {
  std::int32_t value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (error != std::errc() || end != text.data() + text.size()) return {};
  return value;
}

// Holds nothing that the engine's reader would take for the end of a token.
bool isPlain(std::string_view text) {
  const auto fits = [](char c) { return c > ' ' && c <= '~' && c != '"' && c != '\'' && c != ','; };
  return !text.empty() && text.size() <= longestLine && std::ranges::all_of(text, fits);
}

// Text without both quotes gives an empty view, which isPlain then refuses, so callers need no
// second test.
std::string_view unquoted(std::string_view text) {
  const bool isQuoted = text.size() >= 2 && text.front() == '"' && text.back() == '"';
  return isQuoted ? text.substr(1, text.size() - 2) : std::string_view();
}

// The digits after the last "_" are the leaf: "mgc_s2_1" is leaf 1. isPlain comes first, as it
// rules out the empty name before name[0] is read. A name that begins like a number is refused,
// which keeps leaves apart from nodes such as -1.
bool isLeaf(std::string_view token, std::uint32_t leafCount) {
  const std::string_view name = token.starts_with('"') ? unquoted(token) : token;
  const std::size_t mark = name.rfind('_');
  if (!isPlain(name) || mark == std::string_view::npos || name[0] == '-' || name[0] <= '9')
    return false;
  const auto leaf = number(name.substr(mark + 1));
  return leaf && *leaf >= 1 && *leaf <= leafCount;
}

bool arePatterns(std::string_view list) {
  // After the last pattern comma is npos, and npos + 1 wraps to 0, so the final step removes
  // nothing. An empty list or a comma at the end leaves an empty piece, which fails.
  for (std::size_t comma = 0; comma != std::string_view::npos; list.remove_prefix(comma + 1)) {
    comma = list.find(',');
    if (!isPlain(unquoted(list.substr(0, comma)))) return false;
  }
  return true;
}

class Checker {
 public:
  explicit Checker(const std::string& text) : text_(text) {}

  bool check(std::span<const std::uint32_t> leafCounts) {
    std::string token = next();
    // The token that ends this loop is already the heading of the first tree.
    for (; token == "QS"; token = next())
      if (!question()) return false;
    // Tree i belongs to state i + 2, so the first heading is "{*}[2]". After the last tree the
    // token must be empty: nothing may follow.
    for (std::size_t i = 0; i < leafCounts.size(); ++i, token = next())
      if (token != "{*}[" + std::to_string(i + 2) + ']' || !tree(leafCounts[i])) return false;
    return token.empty();
  }

 private:
  // Empty at the end of the text. No question or tree accepts an empty token, so a text that
  // breaks off fails instead of looping.
  std::string next() {
    std::string token;
    text_ >> token;
    return token;
  }

  bool question() {
    // Kept before it is checked, which does no harm, since a bad name fails the whole text. A
    // repeated name is accepted.
    const std::string& name = *questions_.insert(next()).first;
    return isPlain(name) && next() == "{" && arePatterns(next()) && next() == "}";
  }

  // Each node is named by its parent, and later defined.
  bool tree(std::uint32_t leafCount) {
    if (const std::string first = next(); first != "{") return isLeaf(first, leafCount);
    // named holds the nodes seen so far, open those still without a definition. The root 0 begins
    // in both. After "0 C-Vowel -1 leaf_1" open holds only -1, and the line for -1 empties it
    // again.
    std::set<std::int64_t> open = {0}, named = {0};
    for (std::string token = next(); token != "}"; token = next()) {
      const auto node = number(token);
      // The erase fails for a node that no parent has named yet and for one defined twice.
      if (!node || open.erase(*node) == 0 || !questions_.contains(next())) return false;
      for (int branch = 0; branch < 2; ++branch) {
        const std::string target = next();
        const auto child = number(target);
        // A node named a second time is refused, the root included, so there can be no loops and
        // no shared branches.
        if (child ? !named.insert(*child).second : !isLeaf(target, leafCount)) return false;
        if (child) open.insert(*child);
      }
    }
    // A node that was named but not defined is still open here; so is the root of an empty "{ }".
    return open.empty() && named.size() <= mostNodes;
  }

  std::istringstream text_;
  std::set<std::string> questions_;
};

}  // namespace

bool areSoundTrees(const std::string& text, std::span<const std::uint32_t> leafCounts) {
  // The engine knows no other white space, and needs some behind the last token.
  const bool isSpacedPlainly = text.find_first_of("\t\r\v\f") == std::string::npos;
  return isSpacedPlainly && text.ends_with('\n') && Checker(text).check(leafCounts);
}

}  // namespace Qz::Tts
