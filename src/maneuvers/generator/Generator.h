#pragma once

#include <vector>

#include "maneuvers/processors/Processors.h"

namespace ruvadav {

// How a market is guided: what runs, in which order.
struct Generator {
  std::vector<Processor*> preProcess;
  std::vector<Template*> templates;  // the first that takes a junction decides it
  std::vector<Processor*> postProcess;
  std::vector<Processor*> destProcess;
};

// By the run's region, data variant and mode.
Generator generatorFor(const LocalDataLogic& logic);

const INameLogic& nameLogicOf(int region);

}  // namespace ruvadav
