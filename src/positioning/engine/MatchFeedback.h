#pragma once

#include "positioning/deadreckoning/QzMatchFeedback.h"
#include "positioning/indicator/TxIndicator.h"
#include "positioning/matching/QzStep.h"

namespace CPNL {

// Tells dead reckoning, and the indicator's record of it, where the step matched `current`, the
// engine's position of the cycle.
void UpdateDRFeadbackLocation(const QzStep& step, const TxVehicleLocation& current,
                              const TxNavThreshold& threshold, TxIndicator& indicator,
                              QzMatchFeedback& feedback);

}  // namespace CPNL
