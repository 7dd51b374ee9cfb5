#pragma once

#include "positioning/matching/QzStep.h"

namespace CPNL {

// How good a match is. Any thread may call these.

// How well a candidate fits the fix and the shape of the vehicle's way, 0 to 1.
double MatchProbability(const QzStepCandidate& candidate);
// The fix's own quality and the candidate's lead over the others, about 0 to 1.
double MatchConfidence(const TxTrack& fix, double positionConfidence);

}  // namespace CPNL
