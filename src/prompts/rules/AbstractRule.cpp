/*
 * Turns the values of a prompt into the argument lists that the rule trees expect. CreateAudioNode
 * bundles the parameters with its tree and the rule manager and calls the function that the table
 * names for its type. That function evaluates its own tree with say, and gets parts that another
 * rule words through by, which passes on the same parameters. These calls must not form a circle:
 * NavInfo uses NavAction, which uses NavDestination or NavTightTurn, and those two use no other
 * rule.
 */
#include "prompts/rules/AbstractRule.h"

#include <algorithm>
#include <cmath>

#include "prompts/rules/AudioRuleManager.h"

namespace Qz::Guidance {
namespace {

using enum RuleParameter::RuleType;
using Node = RuleParameter::Node;

// What a kind works with.
struct Wording : RuleParameter {
  const RuleNode& tree;
  AudioRuleManager& rules;

  Node say(const std::vector<std::int32_t>& integers, const Nodes& nodes) const {
    return tree.eval(integers, nodes);
  }
  Node by(RuleType type) const {
    const auto rule = rules.GetAudioRule(type);
    return rule ? rule->CreateAudioNode(*this, rules) : nullptr;
  }
};

// By distance unit. The short units are metres and feet, the long ones kilometres and miles.
constexpr float METER2SHORT[] = {1.0f, 3.28084f};
constexpr std::int64_t ROUND[] = {50, 264};       // half a tenth of the long unit, in short units
// 164 / 16384 is about 1 / 100 and 31 / 16384 about 1 / 528, as a tenth of a kilometre has 100
// metres and a tenth of a mile 528 feet.
constexpr std::int64_t SHORT2LONG[] = {164, 31};  // to tenths, with 14 fraction bits
constexpr std::int32_t SHORT_UNIT_AUDIO[] = {411, 409};
constexpr std::int32_t LONG_UNIT_AUDIO[] = {407, 405};
constexpr std::int64_t longFormFrom = 500;    // short units
constexpr std::int64_t wholeUnitsOver = 200;  // tenths

// The tree gets tenths of a unit, and the unit's clip.
Node distance(const Wording& w) {
  const std::size_t unit = w.distanceUnit == 0 ? 0 : 1;
  const float product = static_cast<float>(w.distance) * METER2SHORT[unit];
  // Takes 64 bits because a large distance can exceed 32 bits once it is in feet.
  auto length = static_cast<std::int64_t>(std::floor(static_cast<double>(product) + 0.5));
  // Rounds down: 87 becomes 80, and 437 becomes 400.
  if (w.roundDistance) length -= length % (length <= 100 ? 10 : 100);
  if (length < longFormFrom)
    return w.say({static_cast<std::int32_t>(length * 10), SHORT_UNIT_AUDIO[unit]}, {});
  // 1240 metres give (1240 + 50) * 164 >> 14 = 12, spoken as 1.2 kilometres.
  auto tenths = std::max<std::int64_t>(1, ((length + ROUND[unit]) * SHORT2LONG[unit]) >> 14);
  // From 20 units on the tenths are dropped: 237 becomes 230.
  if (tenths > wholeUnitsOver) tenths -= tenths % 10;
  return w.say({static_cast<std::int32_t>(tenths), LONG_UNIT_AUDIO[unit]}, {});
}

Node action(const Wording& w) {
  if (w.destinationPrompt) return w.by(NavDestination);
  RuleParameter turns;
  turns.firstTurnAudio = w.say({w.turnType, w.exitNumber, w.exitLetter}, {w.dataAudio});
  // Looked up before the second turn is worded; without this rule the first turn is spoken alone.
  const auto both = w.tightTurn ? w.rules.GetAudioRule(NavTightTurn) : nullptr;
  if (!both) return turns.firstTurnAudio;
  turns.secondTurnAudio =
      w.say({w.nextTurnType, w.nextExitNumber, w.nextExitLetter}, {w.nextDataAudio});
  // The joining rule gets just the two finished turns, not the other parameters.
  return both->CreateAudioNode(turns, w.rules);
}

Node confirmPoi(const Wording& w) { return w.say({}, {w.dsrAudio1, w.dsrAudio2}); }

Node match(const Wording& w, const std::vector<std::int32_t>& integers) {
  return w.say(integers, {w.dsrAudio1, w.dataAudio, w.locationAudio, w.dsrAudio3});
}

}  // namespace

struct RuleKind {
  RuleParameter::RuleType type;
  Node (*word)(const Wording&);
};

namespace {

using W = const Wording&;

// clang-format off
constexpr RuleKind kinds[] = {
    {Distance,           distance},
    {NavAction,          action},
    {NavInfo,            [](W w) { return w.say({}, {w.by(Distance), w.by(NavAction)}); }},
    {NavTightTurn,       [](W w) { return w.say({}, {w.firstTurnAudio, w.secondTurnAudio}); }},
    {NavAdi,             [](W w) { return w.say({w.directionId}, {w.dataAudio}); }},
    {NavDestination,     [](W w) { return w.say({w.turnType}, {w.dataAudio}); }},
    {TrafficInfo,        [](W w) { return w.say({w.incidentType, w.laneClosed},
                                                {w.by(Distance), w.dataAudio, w.locationAudio}); }},
    {TrafficSpeedTrap,   [](W w) { return w.say({}, {w.by(Distance)}); }},
    {DsrConfirmAddress,  [](W w) { return w.say({}, {w.dsrAudio2}); }},
    {DsrConfirmPoi,      confirmPoi},
    {DsrConfirmOtherPoi, confirmPoi},
    {DsrGetRoute,        [](W w) { return w.say({w.dsrValue4}, {}); }},
    {DsrSelectPoi,       [](W w) { return w.say({}, {w.dsrAudio1, w.dataAudio}); }},
    {DsrPoiPlayback,     [](W w) { return match(w, {w.dsrValue3, w.dsrValue2, w.dsrFlag}); }},
    {DsrMultiMatches,    [](W w) { return match(w, {w.dsrValue3}); }},
    {DsrPrompt,          [](W w) { return match(w, {w.dsrValue1}); }},
    {DsrSecondPrompt,    [](W w) { return match(w, {w.dsrValue1}); }},
};
// clang-format on

}  // namespace

std::shared_ptr<const AbstractRule> AbstractRule::Make(RuleParameter::RuleType type,
                                                       std::string_view file) {
  // The rule keeps a reference to the entry found here, which is valid because the table lives as
  // long as the program.
  const auto* const kind = std::ranges::find(kinds, type, &RuleKind::type);
  return kind == std::end(kinds) ? nullptr : std::make_shared<AbstractRule>(*kind, file);
}

Node AbstractRule::CreateAudioNode(const RuleParameter& rp, AudioRuleManager& rules) const {
  return kind_.word({rp, ruleTree_, rules});
}

}  // namespace Qz::Guidance
