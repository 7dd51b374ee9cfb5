#include "search/streets/StreetMatch.h"

#include "search/common/Expect.h"
#include "search/common/SearchText.h"

namespace micro {
namespace {

const char* leadingDirection(std::string_view name) {
  return Text::GetDirectionString(name.substr(0, name.find(' ')));
}

const char* trailingDirection(std::string_view name) {
  return Text::GetDirectionString(name.substr(name.rfind(' ') + 1));
}

struct PrefixMatch final : StreetMatch {
  bool Match(const std::string& pattern, const std::string& text) const override {
    return text.starts_with(pattern);
  }
};

struct ExactMatch final : StreetMatch {
  bool Match(const std::string& pattern, const std::string& text) const override {
    return text.find(pattern) != text.npos;
  }
};

using FuzzyMatch = ExactMatch;

}  // namespace

NameMatch MatchStreetName(const std::string& candidate, const std::string& query,
                          const std::string& normalizedQuery) {
  if (candidate.starts_with(query) ||
      Text::SpacedLettersOf(candidate).starts_with(Text::SpacedLettersOf(query)))
    return StrongMatch;
  const std::string name = Text::LettersOf(normalisedStreet(candidate));
  const std::string wanted = Text::LettersOf(Text::SingularStreetName(normalizedQuery));
  if (!name.starts_with(wanted)) return NoMatch;
  const char* const before = leadingDirection(query);
  const char* const behind = trailingDirection(query);
  const char* const first = leadingDirection(candidate);
  const char* const last = trailingDirection(candidate);
  const bool isAlike = before ? before == first && (!behind || !last || behind == last)
                              : behind && (behind == first || (behind == last && name == wanted));
  return isAlike ? StrongMatch : WeakMatch;
}

const StreetMatch* StreetMatchFactory::GetStretMatch(QueryType type) {
  static const ExactMatch exact;
  static const PrefixMatch prefix;
  static const FuzzyMatch fuzzy;
  if (type == QueryType::Exact) return &exact;
  if (type == QueryType::Prefix) return &prefix;
  return SEARCH_EXPECT(type == fuzzyQuery) ? &fuzzy : nullptr;
}

}  // namespace micro
