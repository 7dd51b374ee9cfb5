/*
 * Ties each market to the processors and templates that build its maneuvers. contextOf turns a
 * country into a row position and data variant, and marketOf turns such a position back into the
 * row. generatorFor then calls the row's generator function, which lists its steps for the current
 * mode and variant, and removes the nulls that stand for steps left out. Positions in the table
 * thus link the two lookups, and the order of the rows must not change.
 */
#include "maneuvers/markets/Markets.h"

#include <algorithm>
#include <span>

#include "maneuvers/names/AmericanNameLogic.h"
#include "maneuvers/names/CHNNameLogic.h"
#include "maneuvers/names/EUNameLogic.h"

namespace ruvadav {
namespace {

// In the lists below, what the mode or the data variant leaves out is null.
template <typename Function>
Function* when(bool wanted, Function* function) {
  // The null only holds a place; generatorFor must remove it before the lists are used.
  return wanted ? function : nullptr;
}

Generator western(const LocalDataLogic& logic, std::vector<Template*> templates,
                  bool plain = false) {
  // A plain run does without NameAssignProcessor and adds UnUsedSegmentProcessor at the end. Only
  // NAGenerator asks for it.
  return {{NameCleanupProcessor, when(!plain, NameAssignProcessor)},
          std::move(templates),
          {ExitNumberProcessor, RotaryExitProcessor, UnNamedRampProcessor, NameSequenceProcessor,
           SameRoadProcessor, when(logic.context.dataVariant == 0, TADataPostProcessor),
           TightTurnProcessor, when(plain, UnUsedSegmentProcessor)},
          {BasicDestProcessor}};
}

Generator NAGenerator(const LocalDataLogic& logic) {
  // The variant comes from the context, not from the market's row. Variant 0 keeps the two TA turn
  // templates, variant 1 the NT right turn and the common left turn.
  const int variant = logic.context.dataVariant;
  return western(logic,
                 {TemplateFerry, TemplateRoundAbout, TemplateUTurn, TemplateHighwayEnter,
                  TemplateHighwayContinue, TemplateHighwayTransition, TemplateHighwayExit,
                  when(variant == 1, TemplateTurnRightNT), when(variant == 0, TemplateTurnRightTA),
                  when(variant == 1, TemplateTurnLeft), when(variant == 0, TemplateTurnLeftTA),
                  TemplateContinueTA, TemplateFork, TemplateComplex},
                 !logic.fullModeC);
}

Generator EUGenerator(const LocalDataLogic& logic) {
  // TemplateContinueEU stands last, behind fork and complex; the other western lists have their
  // continue template before complex.
  return western(logic,
                 {TemplateFerry, TemplateRoundAboutEU, TemplateUTurnEU, TemplateHighwayEnterEU,
                  TemplateHighwayContinueEU, TemplateHighwayTransition, TemplateHighwayExit,
                  TemplateTurnRightEU, TemplateTurnLeftEU, TemplateForkEU, TemplateComplexEU,
                  TemplateContinueEU});
}

Generator SAGenerator(const LocalDataLogic& logic) {
  return western(logic, {TemplateFerry, TemplateRoundAbout, TemplateUTurnSA, TemplateHighwayEnter,
                         TemplateHighwayContinue, TemplateHighwayTransition, TemplateHighwayExit,
                         TemplateTurnRightSA, TemplateTurnLeftSA, TemplateForkSA,
                         TemplateContinueSA, TemplateComplexSA});
}

Generator GCCGenerator(const LocalDataLogic& logic) {
  return western(logic, {TemplateFerry, TemplateRoundAbout, TemplateUTurnGCC, TemplateHighwayEnter,
                         TemplateHighwayContinue, TemplateHighwayTransition, TemplateHighwayExit,
                         TemplateTurnRightGCC, TemplateTurnLeftGCC, TemplateContinueGCC,
                         TemplateForkGCC, TemplateComplex});
}

Generator CHNGenerator(const LocalDataLogic& logic) {
  // The two modes act independently. With fullModeA set and fullModeC not, the post-processing is
  // TightTurn, PostCombine, CHNRotaryExit, UnNamedRamp and UnUsedSegment.
  return {{logic.fullModeC ? CHNNameCleanupProcessor : NameCleanupProcessor, CHNDataProcessor},
          {TemplateCHNFerry, TemplateCHNRoundAbout, TemplateCHNUTurn, TemplateCHNRampTransition,
           TemplateCHNHighwayEnter, TemplateCHNHighwayContinue, TemplateCHNHighwayTransition,
           TemplateCHNHighwayExit, TemplateCHNContinue, TemplateF2Z, TemplateZ2F,
           TemplateCHNTurnRight, TemplateCHNTurnLeft, TemplateCHNFork, TemplateComplex},
          {TightTurnProcessor, PostCombineProcessor, when(logic.fullModeA, CHNRotaryExitProcessor),
           when(!logic.fullModeA, ExitNumberProcessor), when(!logic.fullModeA, RotaryExitProcessor),
           when(!logic.fullModeC, UnNamedRampProcessor),
           when(!logic.fullModeC, UnUsedSegmentProcessor)},
          {BasicDestProcessor, CHNDestProcessor}};
}

// A row's place is the market's region in a RUVADAV_CONTEXT. The first is for every country that
// has no row of its own.
std::span<const Market> markets() {
  // The rows are built once, on first use, and stay until the program ends, so a reference from
  // marketOf remains valid. Add new rows at the end.
  static const Market rows[] = {
      {"", 0, *new USNameLogic, NAGenerator, {.marksSplit = true}},
      {"CN", 11, *new CHNNameLogic, CHNGenerator, {.mergesToBest = true, .sideByNumber = true}},
      {"EU", 1, *new EUNameLogic, EUGenerator, {.exitSignsName = false}},
      {"SA", 0, *new SANameLogic, SAGenerator},
      {"GCC", 0, *new GCCNameLogic, GCCGenerator}};
  return rows;
}
// Must stay the position of the CN row above.
constexpr std::size_t china = 1;

}  // namespace

RUVADAV_CONTEXT contextOf(std::string_view country) {
  const std::span<const Market> all = markets();
  // The match is exact: "EU" gives region 2 and variant 1, while "eu" falls back to region 0 and
  // variant 0.
  auto found = std::ranges::find(all, country, &Market::country);
  if (found == all.end()) found = all.begin();
  return {static_cast<std::int32_t>(found - all.begin()), found->dataVariant};
}

const Market& marketOf(int region) {
  // A negative region becomes a huge unsigned number, so the one bound check catches it too.
  // Unlike an unknown country, a region out of range gets the row for China.
  const auto row = static_cast<std::size_t>(region);
  return markets()[row < markets().size() ? row : china];
}

Generator generatorFor(const LocalDataLogic& logic) {
  Generator generator = logic.market.generator(logic);
  // The destination list is not swept, as no generator here puts an optional entry in it.
  std::erase(generator.preProcess, nullptr);
  std::erase(generator.templates, nullptr);
  std::erase(generator.postProcess, nullptr);
  return generator;
}

}  // namespace ruvadav
