#include <gmock/gmock.h>

#include "prompts/rules/AudioRuleManager.h"
#include "rules/Assembler.h"
#include "support/Bytes.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace Qz::Guidance;
using Integers = std::vector<std::int32_t>;

std::string fileOf(const Integers& array, std::int32_t variables = 0) {
  Integers all = {static_cast<std::int32_t>(array.size()), variables};
  all.insert(all.end(), array.begin(), array.end());
  std::string bytes;
  for (const std::int32_t value : all)
    for (const int shift : {24, 16, 8, 0}) bytes += static_cast<char>(value >> shift);
  return bytes;
}

std::string assembled(const std::string& text) {
  std::string error;
  const auto file = rules::assemble(text, {{42, "the answer"}}, error);
  EXPECT_EQ(error, "") << text;
  return file.value_or("");
}

Integers ids(const Clips& clips) {
  Integers all;
  for (const auto& clip : clips) all.push_back(clip->audioId);
  return all;
}

std::shared_ptr<AudioDataNode> leaf(int id) { return AudioDataNode::Leaf(AudioData::Recorded(id)); }

// With the integers 5 and 407, and the nodes 900 and none.
Integers said(const std::string& file) {
  return ids(FlattenSequence(RuleNode(file).eval({5, 407}, {leaf(900), nullptr})));
}

TEST(RuleFile, OpcodesLaidByHand) {
  EXPECT_EQ(said(fileOf({0, 0, 1, 4, 15, 0, 1, 8, 24, 42, 0})), Integers{42});
  EXPECT_EQ(said(fileOf({0, 0, 1, 4, 15, 0, 2, 9, 12, 23, 0, 0, 23, 1, 0})), (Integers{5, 407}));
  // say(op(-7, 2)), and if op(a, b) say(a), for a below, at and above b.
  for (const auto& [opcode, result] : {std::pair{16, -5}, {17, -9}, {18, -14}, {19, -3}, {20, -1}})
    EXPECT_EQ(said(fileOf({15, 0, 1, 4, opcode, 0, 2, 9, 12, 24, -7, 0, 24, 2, 0})),
              Integers{result});
  const std::pair<int, Integers> comparisons[] = {{7, {3}},     {8, {1}},     {9, {2}},
                                                  {10, {1, 3}}, {11, {2, 3}}, {12, {1, 2}}};
  for (const auto& [opcode, expected] : comparisons) {
    Integers all;
    for (const int a : {1, 2, 3})
      for (const int id :
           said(fileOf({1, 0, 2, 5, 10, opcode, 0, 2, 14, 17, 15, 0, 1, 14, 24, a, 0, 24, 2, 0})))
        all.push_back(id);
    EXPECT_EQ(all, expected) << opcode;
  }
}

TEST(RuleFile, TheLanguage) {
  const std::pair<const char*, Integers> cases[] = {
      {R"((say "the answer" b x) ; (say 1))", {42, 407, 900}},
      {"(say y z)", {0}},
      {"(say 1) (do (return 2) (say 3)) (say 4)", {1, 2}},
      {"(if (> a b) (say 1)) (if (> a b) (say 2) (say 3))", {3}},
      {"(if (and (exists x) (not (exists y))) (say 1)) (if (or (exists z) (exists c)) (say 2))",
       {1}},
      {"(if (or (exists a) (set v 1)) (say v)) (set v 12) (say v)", {RuleNode::INT_NULL, 12}},
      {"(case a (4 (say 1)) ((6 5) (say 2) (say 3)) (else (say 4)))", {2, 3}},
      {"(say (/ a 0) (% a 0) (/ v -1) (% v -1) (+ 2147483647 2))",
       {0, 0, RuleNode::INT_NULL, 0, -2147483647}},
  };
  for (const auto& [text, expected] : cases)
    EXPECT_EQ(said(assembled("(integers a b c) (nodes x y z) (variables v)" + std::string(text))),
              expected)
        << text;
}

TEST(RuleFile, TheAssemblerRefusesMistakes) {
  for (const char* text :
       {"(say 1", "(say 1))", "(say \"open)", "(say \"unknown\")", "(say name)", "(shout 1)",
        "(+ 1)", "(set 1 2)", "(exists 1)", "(nodes a a)", "(case 1 2)", "()"}) {
    std::string error;
    EXPECT_FALSE(rules::assemble(text, {}, error)) << text;
    EXPECT_NE(error, "");
  }
}

TEST(RuleFile, NoneDoesHarm) {
  const Integers sayOne = {15, 0, 1, 4, 24, 1, 0};
  Integers largest = sayOne, doubling;
  largest.resize(100000);
  EXPECT_EQ(said(fileOf(largest, 100000)), Integers{1});
  largest.push_back(0);
  for (int i = 1; i <= 100; ++i) doubling.insert(doubling.end(), {3, 0, 2, 5 * i, 5 * i});
  const std::string silent[] = {
      fileOf(largest),
      fileOf(sayOne, -1),
      fileOf(sayOne, 2'000'000'000),
      fileOf(doubling),
      fileOf({3, 0, 2, 5, 0, 15, 0, 1, 9, 24, 1, 0}),  // says 1 in a cycle
      fileOf({15, 0, 2, -1, 99}),
      fileOf({15, 0, -1}),
      fileOf({15, 0, 1, 4, 26, 0, 0})};
  for (const std::string& file : silent) EXPECT_EQ(said(file), Integers{});
  support::feedDamaged(assembled("(integers a) (nodes x) (variables v) (set v (/ a 2)) (if (not "
                                 "(exists x)) (return v) (say x))"),
                       said);
}

class RuleKinds : public testing::Test {
 protected:
  RuleKinds() { rules_.SetRuleFilePath(folder_.path()); }

  // The rule says all its arguments.
  Integers arguments(int type, const RuleParameter& rp) {
    support::writeFile(folder_.path(std::to_string(type) + ".rbn"),
                       assembled("(integers a b c) (nodes w x y z) (say a b c w x y z)"));
    const auto rule = rules_.GetAudioRule(RuleParameter::RuleType{type});
    return rule ? ids(rule->CreateAudioData(rp, rules_)) : Integers{-1};
  }

  const support::TemporaryFolder folder_;
  AudioRuleManager rules_;
};

TEST_F(RuleKinds, DistancesComeInTenthsOfTheirUnit) {
  const struct {
    int metres, unit;
    bool round;
    Integers expected;
  } cases[] = {
      {0, 0, false, {0, 411}},       {4, 0, true, {0, 411}},        {30, 0, false, {300, 411}},
      {87, 0, true, {800, 411}},     {456, 0, true, {4000, 411}},   {499, 0, false, {4990, 411}},
      {500, 0, false, {5, 407}},     {1000, 0, false, {10, 407}},   {1234, 0, true, {12, 407}},
      {19990, 0, false, {200, 407}}, {20950, 0, false, {210, 407}}, {25300, 0, false, {250, 407}},
      {100, 1, false, {3280, 409}},  {152, 1, false, {4990, 409}},  {153, 1, false, {1, 405}},
      {160, 1, true, {1, 405}},      {1609, 1, false, {10, 405}},   {400000, 1, false, {2480, 405}},
  };
  for (const auto& c : cases) {
    RuleParameter rp;
    std::tie(rp.distance, rp.distanceUnit, rp.roundDistance) = std::tie(c.metres, c.unit, c.round);
    EXPECT_EQ(arguments(1, rp), c.expected) << c.metres;
  }
}

TEST_F(RuleKinds, OfSpeechRecognitionGetTheirArguments) {
  EXPECT_EQ(rules_.GetAudioRule(RuleParameter::DsrConfirmAddress), nullptr);  // not for good
  RuleParameter rp;
  std::tie(rp.dsrValue1, rp.dsrValue2, rp.dsrValue3, rp.dsrValue4, rp.dsrFlag) =
      std::tuple(11, 12, 13, 14, true);
  std::tie(rp.dsrAudio1, rp.dsrAudio2, rp.dsrAudio3, rp.dataAudio, rp.locationAudio) =
      std::tuple(leaf(21), leaf(22), leaf(23), leaf(24), leaf(25));
  const std::pair<int, Integers> cases[] = {{2, {-1}},
                                            {7, {-1}},
                                            {20, {-1}},
                                            {8, {22}},
                                            {9, {21, 22}},
                                            {10, {21, 22}},
                                            {11, {14}},
                                            {12, {21, 24}},
                                            {13, {13, 12, 1, 21, 24, 25, 23}},
                                            {14, {13, 21, 24, 25, 23}},
                                            {16, {11, 21, 24, 25, 23}},
                                            {17, {11, 21, 24, 25, 23}}};
  for (const auto& [type, expected] : cases) EXPECT_EQ(arguments(type, rp), expected) << type;
}

}  // namespace
