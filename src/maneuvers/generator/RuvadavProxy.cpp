/*
 * Runs one guidance request: it picks the generator for the context's region and passes a single
 * shared logic object through its processors and templates in a fixed order.
 */
#include "maneuvers/generator/RuvadavProxy.h"

#include "maneuvers/markets/Markets.h"

namespace ruvadav {

int RuvadavProxy::GenerateGuidance(Edges& edges, Segments& segments, const RUVADAV_ADDRESS* address,
                                   const RUVADAV_CONTEXT* context, int mode) const {
  if (!context) return NoContext;
  LocalDataLogic logic{edges,      segments, *context, marketOf(context->region),
                       abortFlag_, address,  mode};

  const auto run = [&](const std::vector<Processor*>& processors) {
    for (Processor* process : processors) {
      // Both conditions are read anew before each processor, so an abort or an emptied route skips
      // the rest.
      if (!abortFlag_ && !edges.empty()) process(logic);
    }
  };
  const Generator generator = generatorFor(logic);
  run(generator.preProcess);
  if (!abortFlag_) BasicCombineProcessor(logic, generator.templates);
  run(generator.postProcess);
  run(generator.destProcess);
  return abortFlag_ ? Aborted : Done;
}

}  // namespace ruvadav
