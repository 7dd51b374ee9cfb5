#include <gtest/gtest.h>

#include "engine/QzTokenizer.h"

namespace {

TEST(QzTokenizer, GivesOneTokenMoreThanDelimiters) {
  using Texts = std::vector<std::string>;
  const std::tuple<const char*, Texts, Texts> cases[] = {{"|a||b|", {"|"}, {"", "a", "", "b", ""}},
                                                         {"", {"|"}, {""}},
                                                         {"xaby", {"ab", "a"}, {"x", "y"}},
                                                         {"xaby", {"a", "ab"}, {"x", "by"}},
                                                         {"ab", {""}, {"ab"}}};
  for (const auto& [text, delimiters, expected] : cases) {
    micro::QzTokenizer tokenizer(text, delimiters);
    Texts tokens{"old"};
    tokenizer.GetTokenList(tokens);
    EXPECT_EQ(tokens, expected);
    EXPECT_EQ(tokenizer.NextToken(), expected[0]);
  }
}

}  // namespace
