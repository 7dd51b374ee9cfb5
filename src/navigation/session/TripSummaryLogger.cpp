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
  const std::lock_guard lock(m_mutex);
  m_trip = {};
  m_trip.isStarted = true;
  m_trip.startMs = Util::GetTimestampInMs();
  m_trip.destination = destination;
  m_recorder.RecordMISLog(MISLogAttr_Latitude, Util::ConvertCoordinate(start.latitude));
  m_recorder.RecordMISLog(MISLogAttr_Longitude, Util::ConvertCoordinate(start.longitude));
}

void TripSummaryLogger::EndTrip(const Point& end, bool hasArrived, bool isAutomatic,
                                int32_t remaining, int32_t travelled) {
  const std::lock_guard lock(m_mutex);
  m_trip.isStarted = false;
  m_trip.gps.end();
  m_trip.network.end();
  const auto record = [&](MISLogAttr attr, const auto& value) {
    m_recorder.RecordMISLog(attr, value);
  };
  record(MISLogAttr_EndLatitude, Util::ConvertCoordinate(end.latitude));
  record(MISLogAttr_EndLongitude, Util::ConvertCoordinate(end.longitude));
  record(MISLogAttr_TripDuration, Util::GetTimestampInMs() - m_trip.startMs);
  record(MISLogAttr_SearchCount, m_trip.searches);
  record(MISLogAttr_GpsLossCount, m_trip.gps.count);
  record(MISLogAttr_GpsLossDuration, m_trip.gps.totalMs);
  record(MISLogAttr_NetworkLossCount, m_trip.network.count);
  record(MISLogAttr_NetworkLossDuration, m_trip.network.totalMs);
  record(MISLogAttr_NewRouteDeviationCount, m_trip.newRoutes);
  record(MISLogAttr_EndReason, m_trip.endsByDetour ? 2 : 1);
  record(MISLogAttr_Arrived, hasArrived ? 1 : 0);
  record(MISLogAttr_EndMode, isAutomatic ? "Auto" : "Manual");
  record(MISLogAttr_EndDistanceFromDestination,
         Util::GeoDistance(end.latitude, end.longitude, m_trip.destination.latitude,
                           m_trip.destination.longitude));
  record(MISLogAttr_EndDistanceToDestination, remaining);
  record(MISLogAttr_DistanceTravelled, travelled);
}

bool TripSummaryLogger::TripStarted() const {
  const std::lock_guard lock(m_mutex);
  return m_trip.isStarted;
}

void TripSummaryLogger::GpsLoss() {
  const std::lock_guard lock(m_mutex);
  m_trip.gps.begin();
}

void TripSummaryLogger::GpsRecover() {
  const std::lock_guard lock(m_mutex);
  m_trip.gps.end();
}

void TripSummaryLogger::NetworkLoss() {
  const std::lock_guard lock(m_mutex);
  m_trip.network.begin();
}

void TripSummaryLogger::NetworkRecover() {
  const std::lock_guard lock(m_mutex);
  m_trip.network.end();
}

void TripSummaryLogger::IncreaseSearchCount() {
  const std::lock_guard lock(m_mutex);
  ++m_trip.searches;
}

void TripSummaryLogger::IncreaseNewRouteDeviationCount() {
  const std::lock_guard lock(m_mutex);
  ++m_trip.newRoutes;
}

void TripSummaryLogger::EndByDetour() {
  const std::lock_guard lock(m_mutex);
  m_trip.endsByDetour = true;
}

}  // namespace Qz::Navigation
