/*
 * Turns the match of a cycle into what dead reckoning learns from it: a place, whether that place
 * may be used, and a heading difference. The position of the cycle is copied first and the best
 * candidate's place is laid over it, then a close second candidate may withdraw or replace that
 * place. The indicator's record is filled last, from the finished result.
 */
#include "positioning/engine/MatchFeedback.h"

#include "positioning/geometry/QzMath.h"
#include "positioning/matching/MatchQuality.h"

namespace CPNL {

namespace {

void TakePlace(TxLocation& location, const QzSnapCandidate& place) {
  location.m_nLat = place.m_dLat;
  location.m_nLon = place.m_dLon;
  location.m_nHeading = place.m_nHeading;
}

// Two roads close together that hardly diverge leave open which one it is, unless the route tells.
void RateRivals(const QzStepCandidate& first, const QzStepCandidate& second,
                QzMatchFeedback& feedback) {
  const double distance =
      QzMath::distance_DM5(first.m_dLat, first.m_dLon, second.m_dLat, second.m_dLon);
  const int turn = QzMath::CalDeltaHeading(first.m_nHeading, second.m_nHeading);
  // At a distance of 10 and a turn of 20 the place stays usable only if one of the two is on the
  // route; at a distance of 20 it is withdrawn even then.
  if (distance > 1 && distance < 30 && turn > 1 && turn <= 44) {
    const bool routeTells = distance < 15 && (first.IsOnRoute() || second.IsOnRoute());
    feedback.m_bFeedbackUsable = routeTells;
    // When both are on the route, the first one keeps the place.
    if (routeTells) TakePlace(feedback.m_Location, first.IsOnRoute() ? first : second);
  }
  // Wider than the range above and without regard to the distance: a turn of 50 is ambiguous, yet
  // leaves the place usable.
  feedback.m_bFeedbackAmbiguous = turn > 1 && turn <= 59;
}

void Rate(const QzStepCandidate* best, const TxVehicleLocation& fix, QzDRFeedback& record) {
  record.m_bFallback = !best;
  record.m_bRoadClass6 = best && best->m_nRoadType == 6;
  record.m_bOnRoute = best && best->IsOnRoute();
  // The scale runs downwards: a confidence of 1 gives 0 and 0.5 gives 3. No candidate counts like
  // a confidence of 0, which is 6.
  record.m_nConfidence =
      best ? static_cast<int16_t>(6 - 6 * MatchConfidence(fix, best->m_dPositionConfidence))
           : int16_t{6};
  record.m_nProbability = best ? static_cast<int16_t>(MatchProbability(*best) * 30) : int16_t{0};
}

}  // namespace

void UpdateDRFeadbackLocation(const QzStep& step, const TxVehicleLocation& current,
                              const TxNavThreshold& threshold, TxIndicator& indicator,
                              QzMatchFeedback& feedback) {
  const QzStepCandidate* best = step.GetBestCandidate();
  const QzMatIndicator& road = indicator.m_MatIndicator;
  feedback.m_bFeedbackAmbiguous = false;

  // Velocity, time and quality are the position's, the place is the road's.
  TxVehicleLocation& location = feedback.m_Location;
  location = current;
  location.m_nAltitude = indicator.m_RawLocation.m_nAltitude;
  if (best) {
    TakePlace(location, *best);
    // At a large heading difference the candidate gives only its latitude and longitude.
    if (best->m_nDeltaHeading >= threshold.m_nResearchHeadingThresh)
      location.m_nHeading = road.m_Location.m_nHeading;
    feedback.m_nFeedbackHeadingDiff = best->m_nDeltaHeading;
    feedback.m_bFeedbackUsable = true;
    const bool matching = indicator.m_nNeMode & (NE_MODE_TILES | NE_MODE_ROUTES);
    if (matching && step.m_Sorted.size() > 1) RateRivals(*best, *step.m_Sorted[1], feedback);
  } else {
    location.m_nLat = indicator.m_VehicleLocation.m_nLat;
    location.m_nLon = indicator.m_VehicleLocation.m_nLon;
    location.m_nHeading = indicator.m_VehicleLocation.m_nHeading;
    feedback.m_nFeedbackHeadingDiff = 90;
  }
  feedback.m_nDistToBifurcation = road.m_nDistToNextBifurcation;
  feedback.m_nDistFromBifurcation = road.m_nDistFromLastBifurcation;
  feedback.m_nNavStatus = indicator.m_NavStatus;

  QzDRFeedback& record = indicator.m_DRFeedback;
  record.m_dLat = location.m_nLat;
  record.m_dLon = location.m_nLon;
  record.m_nHeading = location.m_nHeading;
  record.m_nSpeed = static_cast<int32_t>(location.m_nSpeed);
  record.m_dDistFromBifurcation = feedback.m_nDistFromBifurcation;
  Rate(best, indicator.m_RawLocation, record);
}

}  // namespace CPNL
