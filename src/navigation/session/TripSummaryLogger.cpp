#include "navigation/session/TripSummaryLogger.h"

#include <utility>

namespace Qz::Navigation {

using namespace DerUvo::Events;
using Common::Util;

void TripSummaryLogger::Losses::begin() {
  if (openSinceMs > 0) return;
  ++count;
  openSinceMs = Util::GetTimestampInMs();
}

void TripSummaryLogger::Losses::end() {
  if (openSinceMs > 0) totalMs += Util::GetTimestampInMs() - std::exchange(openSinceMs, 0);
}

void TripSummaryLogger::StartTrip(const Point& start, const Point& destination) {
  const std::lock_guard lock(mutex_);
  trip_ = {};
  trip_.isStarted = true;
  trip_.startMs = Util::GetTimestampInMs();
  trip_.destination = destination;
  m_recorder.RecordMISLog(MISLogAttr_Latitude, Util::ConvertCoordinate(start.latitude));
  m_recorder.RecordMISLog(MISLogAttr_Longitude, Util::ConvertCoordinate(start.longitude));
}

void TripSummaryLogger::EndTrip(const Point& end, bool hasArrived, bool isAutomatic,
                                int32_t remaining, int32_t travelled) {
  const std::lock_guard lock(mutex_);
  trip_.isStarted = false;
  trip_.gps.end();
  trip_.network.end();
  const auto record = [&](MISLogAttr attr, const auto& value) {
    m_recorder.RecordMISLog(attr, value);
  };
  record(MISLogAttr_EndLatitude, Util::ConvertCoordinate(end.latitude));
  record(MISLogAttr_EndLongitude, Util::ConvertCoordinate(end.longitude));
  record(MISLogAttr_TripDuration, Util::GetTimestampInMs() - trip_.startMs);
  record(MISLogAttr_SearchCount, trip_.searches);
  record(MISLogAttr_GpsLossCount, trip_.gps.count);
  record(MISLogAttr_GpsLossDuration, trip_.gps.totalMs);
  record(MISLogAttr_NetworkLossCount, trip_.network.count);
  record(MISLogAttr_NetworkLossDuration, trip_.network.totalMs);
  record(MISLogAttr_NewRouteDeviationCount, trip_.newRoutes);
  record(MISLogAttr_EndReason, trip_.endsByDetour ? 2 : 1);
  record(MISLogAttr_Arrived, hasArrived ? 1 : 0);
  record(MISLogAttr_EndMode, isAutomatic ? "Auto" : "Manual");
  record(MISLogAttr_EndDistanceFromDestination,
         Util::GeoDistance(end.latitude, end.longitude, trip_.destination.latitude,
                           trip_.destination.longitude));
  record(MISLogAttr_EndDistanceToDestination, remaining);
  record(MISLogAttr_DistanceTravelled, travelled);
}

bool TripSummaryLogger::TripStarted() const {
  const std::lock_guard lock(mutex_);
  return trip_.isStarted;
}

void TripSummaryLogger::GpsLoss() {
  const std::lock_guard lock(mutex_);
  trip_.gps.begin();
}

void TripSummaryLogger::GpsRecover() {
  const std::lock_guard lock(mutex_);
  trip_.gps.end();
}

void TripSummaryLogger::NetworkLoss() {
  const std::lock_guard lock(mutex_);
  trip_.network.begin();
}

void TripSummaryLogger::NetworkRecover() {
  const std::lock_guard lock(mutex_);
  trip_.network.end();
}

void TripSummaryLogger::IncreaseSearchCount() {
  const std::lock_guard lock(mutex_);
  ++trip_.searches;
}

void TripSummaryLogger::IncreaseNewRouteDeviationCount() {
  const std::lock_guard lock(mutex_);
  ++trip_.newRoutes;
}

void TripSummaryLogger::EndByDetour() {
  const std::lock_guard lock(mutex_);
  trip_.endsByDetour = true;
}

}  // namespace Qz::Navigation
