/*
 * Answers the host's questions about travel times from a short-lived cache and turns to the data
 * layer where that falls short. Each trip is cut down to origin, destination and mode and looked
 * up; the request is then either answered at once or sent on as a GetEta. The later answer is
 * stored trip by trip and broadcast to the host. Location updates supply the origin for trips that
 * lack one, and the cache is emptied when the app goes to the background or memory runs low.
 */
#include "services/Eta.h"

#include <algorithm>
#include <cmath>

#include "foundation/util/CoordinateOffset.h"
#include "messages/public/NavigationSDKBase/LocationData.h"
#include "messages/public/NavigationSDKBase/NavigationData.h"
#include "messages/public/NavigationSDKBase/PointOfInterestData.h"

namespace Qz::Misc {

using namespace DerUvo::Events;
using Common::Util;
using DerUvo::Events::EtaResponse;
using ::Qz::Events::Internal::GetEta;

namespace {

constexpr std::int32_t keptForMs = 5 * 60 * 1000;
constexpr double sameOriginMetres = 100;
constexpr ProviderType shiftedProvider = ProviderType_7;  // gives positions in the maps' own frame

double distance(const PointOfInterest& a, const PointOfInterest& b) {
  const Location from = a.getLocation(), to = b.getLocation();
  return Util::GeoDistance(from.getLatitude(), from.getLongitude(), to.getLatitude(),
                           to.getLongitude());
}

EtaResult resultOf(const EtaStruct& entry) {
  EtaResult result;
  result.setEtaParameters(entry.parameters)
      .setStaticEta(entry.staticEta)
      .setDynamicEta(entry.dynamicEta)
      .setDistance(entry.distance);
  return result;
}

}  // namespace

std::shared_ptr<Eta> Eta::GetInstance() {
  static const auto* const instance = new std::shared_ptr<Eta>(std::make_shared<Eta>());
  return *instance;
}

// The origin may be up to 100 m off, so a vehicle that has moved a little still finds its entry;
// the other waypoints must match exactly. An origin 80 m away is a hit, a destination 1 m away is
// not.
bool Eta::IsParamEqual(const NavigationParameters& cached, const NavigationParameters& wanted) {
  if (cached.getComputationMode() != wanted.getComputationMode()) return false;
  if (cached.waypointsCount() != wanted.waypointsCount()) return false;
  for (int i = 0; i < cached.waypointsCount(); ++i) {
    const double apart = distance(cached.getWaypoints(i), wanted.getWaypoints(i));
    // NaN compares false with any number, so without the first test an unusable distance would
    // pass as equal.
    if (std::isnan(apart) || apart > (i == 0 ? sameOriginMetres : 0)) return false;
  }
  return true;
}

// Only origin, destination and mode count; a trip without an origin starts at the vehicle.
NavigationParameters Eta::Reduce(const NavigationParameters& trip) const {
  NavigationParameters reduced;
  // Needs at least one waypoint, which the request handler has checked. Of four waypoints, 0 and 3
  // are kept. With one, last is 0, so vehicle_ becomes the origin and that waypoint the
  // destination.
  const int last = trip.waypointsCount() - 1;
  if (last > 0)
    reduced.appendWaypoints(trip.getWaypoints(0));
  else
    reduced.addWaypoints().setLocation(vehicle_);
  reduced.appendWaypoints(trip.getWaypoints(last));
  if (trip.hasComputationMode()) reduced.setComputationMode(trip.getComputationMode());
  return reduced;
}

std::list<EtaStruct>::iterator Eta::Find(const NavigationParameters& trip) {
  // Several entries can lie within the tolerance of the origin; the first, which was stored
  // earliest, is taken.
  return std::find_if(cache_.begin(), cache_.end(),
                      [&](const EtaStruct& entry) { return IsParamEqual(entry.parameters, trip); });
}

void Eta::handle(const EtaRequest& request) {
  log("DerUvo::Events::EtaRequest");
  // One trip without waypoints fails the whole request before anything is looked up.
  for (int i = 0; i < request.navCount(); ++i)
    if (request.getNav(i).waypointsCount() == 0) {  // a trip to nowhere
      EtaError error;
      error.setError(NAVIGATION_ERROR_CODE_FAILED).setRequestId(request.getRequestId());
      EventSources::broadcast(error);
      return;
    }
  if (const auto question = GetEtaByRequest(request)) EventSources::broadcast(*question);
}

// What to ask the data layer; nothing when the cache has answered the host.
std::optional<GetEta> Eta::GetEtaByRequest(const EtaRequest& request) {
  // Question and response are filled side by side: each trip goes into the question, but only a
  // fresh hit into the response.
  GetEta question;
  question.setRequestId(request.getRequestId());
  EtaResponse response;
  response.setRequestId(request.getRequestId()).setStatus(NAVIGATION_STATUS_CODE_SUCCESS);
  for (int i = 0; i < request.navCount(); ++i) {
    const NavigationParameters trip = Reduce(request.getNav(i));
    question.appendNav(trip);
    const auto entry = Find(trip);
    if (entry == cache_.end()) continue;
    // Unsigned subtraction survives a wrap of the 32-bit count: stored at 4294967196 and read at
    // 100, the age is 200 ms. An age of exactly 300000 ms is already too old.
    const auto age =
        static_cast<std::uint32_t>(clock_()) - static_cast<std::uint32_t>(entry->storedAt);
    if (static_cast<std::int32_t>(age) >= keptForMs)
      cache_.erase(entry);
    else
      response.appendEtaResults(resultOf(*entry));
  }
  // A single miss sends the whole question: with three trips and two hits, all three are asked,
  // and the partial response is dropped. A request without trips compares 0 with 0 and gets an
  // empty success.
  if (question.navCount() != response.etaResultsCount()) {
    log("Dispatch etaRequest");
    return question;
  }
  log("Broadcast DerUvo::Events::EtaResponse from cache");
  EventSources::broadcast(response);
  return std::nullopt;
}

void Eta::handle(const ::Qz::Events::Internal::EtaResponse& answer) {
  log("Events::Internal::EtaResponse ");
  if (!answer.hasEtaResp()) return;
  const EtaResponse response = answer.getEtaResp();
  // An answer without success is not stored, but still reaches the host below.
  if (response.getStatus() == NAVIGATION_STATUS_CODE_SUCCESS)
    for (int i = 0; i < response.etaResultsCount(); ++i) {
      const EtaResult result = response.getEtaResults(i);
      const auto former = Find(result.getEtaParameters());
      // The former entry must go first, because Find would otherwise return it ahead of the new
      // one at the back.
      if (former != cache_.end()) cache_.erase(former);
      log("Save to cache");
      EtaStruct& entry = cache_.emplace_back();
      entry.parameters.copyFrom(result.getEtaParameters());  // does not keep the whole answer alive
      entry.staticEta = result.getStaticEta();
      entry.dynamicEta = result.getDynamicEta();
      entry.distance = result.getDistance();
      entry.storedAt = clock_();
    }
  EventSources::broadcast(response);
}

void Eta::handle(const LocationUpdatedRequest& update) {
  if (!update.hasLocation()) return;
  const Position position = update.getLocation();
  double latitude = position.getLatitude(), longitude = position.getLongitude();
  // Positions from other providers are converted first, so that vehicle_ is in the maps' frame
  // whatever the source.
  if (update.getProvider() != shiftedProvider)
    Navigation::EncryptGPS(latitude, longitude,
                           static_cast<std::int32_t>(position.getTimestamp() / 1000));
  // A zero in either coordinate leaves vehicle_ at its former place, which Reduce goes on using.
  if (latitude == 0 || longitude == 0) return;
  vehicle_.setLatitude(latitude).setLongitude(longitude).setAltitude(
      static_cast<float>(position.getAltitude()));
}

void Eta::handle(const ApplicationLifecycletransitionRequest& change) {
  if (!change.hasTransition()) return;
  const auto transition = change.getTransition();
  if (transition == ApplicationLifecycleTransition_ToBackground ||
      transition == ApplicationLifecycleTransition_LowMemory)
    cache_.clear();
}

}  // namespace Qz::Misc
