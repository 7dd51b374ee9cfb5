#include "maneuvers/generator/Generator.h"

#include "maneuvers/markets/Markets.h"
#include "maneuvers/names/AmericanNameLogic.h"
#include "maneuvers/names/CHNNameLogic.h"
#include "maneuvers/names/EUNameLogic.h"

namespace ruvadav {
namespace {

// In the lists below, what the mode or the data variant leaves out is null.
template <typename Function>
Function* when(bool wanted, Function* function) {
  return wanted ? function : nullptr;
}

Generator western(const LocalDataLogic& logic, std::vector<Template*> templates,
                  bool plain = false) {
  return {{NameCleanupProcessor, when(!plain, NameAssignProcessor)},
          std::move(templates),
          {ExitNumberProcessor, RotaryExitProcessor, UnNamedRampProcessor, NameSequenceProcessor,
           when(logic.context.dataVariant == 0, TADataPostProcessor), TightTurnProcessor,
           when(plain, UnUsedSegmentProcessor)},
          {BasicDestProcessor}};
}

Generator NAGenerator(const LocalDataLogic& logic) {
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

struct Market {
  Generator (*generator)(const LocalDataLogic&);
  const INameLogic* names;
};

const Market& marketOf(int region) {
  static const Market markets[] = {{NAGenerator, new USNameLogic},  // in the order of their numbers
                                   {CHNGenerator, new CHNNameLogic},
                                   {EUGenerator, new EUNameLogic},
                                   {SAGenerator, new SANameLogic},
                                   {GCCGenerator, new GCCNameLogic}};
  return markets[within(region, 0, RUVADAV_CONTEXT::Gulf) ? region : RUVADAV_CONTEXT::China];
}

}  // namespace

Generator generatorFor(const LocalDataLogic& logic) {
  Generator generator = marketOf(logic.context.region).generator(logic);
  std::erase(generator.preProcess, nullptr);
  std::erase(generator.templates, nullptr);
  std::erase(generator.postProcess, nullptr);
  return generator;
}

const INameLogic& nameLogicOf(int region) { return *marketOf(region).names; }

}  // namespace ruvadav
