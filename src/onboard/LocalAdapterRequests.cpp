/*
 * Turns events into request objects and queues them on the engine's executor for that kind of
 * work. An overload that starts work calls Admit, which yields the running engine or answers with
 * a refusal, and then DispatchRequest, which builds the request and hands it over; the answer
 * comes later, when the executor runs it. The overloads that stop or cancel use Running() in place
 * of Admit and send no answer of their own. Where older route work must yield, MakeWay has to come
 * before the dispatch.
 */
#include "onboard/LocalAdapter.h"
#include "onboard/RunningEngine.h"
#include "onboard/places/PlaceRequests.h"
#include "onboard/routes/RouteRequests.h"

namespace Qz::Onboard {
namespace {

using namespace Internal;

// The engine may have been retired since the request was admitted.
template <typename Kind, typename... Arguments>
void DispatchRequest(RunningEngine& engine, LocalAdapter::ServiceType type,
                     Arguments&... arguments) {
  const auto request = std::make_shared<Kind>(arguments...);
  // HandleRequest returns false once the executor is retired and leaves the request untouched, so
  // it is refused here, on the caller's thread. Otherwise it would end without an answer.
  if (!engine.executors[type]->HandleRequest(request)) request->Refuse();
}

// Route requests share one executor and one RouteMaker, so they run one after another.
template <typename Kind, typename Event>
void dispatchRoute(RunningEngine& engine, const Request<Event>& request) {
  DispatchRequest<Kind>(engine, LocalAdapter::SERVICE_ROUTING, request, engine.routeMaker);
}

// Serves as the test for MakeWay. The cast also accepts types derived from Kind.
template <typename Kind>
bool isA(const AbstractRequest& request) {
  return dynamic_cast<const Kind*>(&request) != nullptr;
}

}  // namespace

// Null means that the request has already been answered with its refusal, so the caller must
// return without answering again.
template <typename Event>
std::shared_ptr<RunningEngine> LocalAdapter::Admit(const Request<Event>& request) const {
  auto engine = Available();
  if (!engine) request.fail(refusalOf(request.event));
  return engine;
}

// ---- Routes

void LocalAdapter::SendRequestToMicro(const Request<GetRoutePlan>& request) {
  const auto engine = Admit(request);
  if (!engine) return;
  // Earlier route plans, waiting or running, are cancelled without an answer, and other route work
  // is asked to give way. After the dispatch this test would match the new request and cancel it
  // too.
  engine->executors[SERVICE_ROUTING]->MakeWay(isA<MicroRoutePlanRequest>);
  // Only the log entry depends on the trip; the request is dispatched with or without one. A
  // static trip with no waypoints is logged as an ordinary route plan.
  if (const auto trip = request.event.getNav(); request.event.hasNav())
    SendMisLog(trip.getIsStaticNavigation() && trip.waypointsCount() > 0
                   ? Public::MISLogType_OnboardStaticRoutePlan
                   : Public::MISLogType_OnboardRoutePlan);
  dispatchRoute<MicroRoutePlanRequest>(*engine, request);
}

void LocalAdapter::SendRequestToMicro(const Request<StartNavigation>& request) {
  if (const auto engine = Admit(request)) dispatchRoute<MicroRoutingRequest>(*engine, request);
}

void LocalAdapter::SendRequestToMicro(const Request<NavigateUsingRoute>& request) {
  if (const auto engine = Admit(request)) dispatchRoute<MicroUsingRouteRequest>(*engine, request);
}

void LocalAdapter::SendRequestToMicro(const Request<Reroute>& request) {
  const auto engine = Admit(request);
  if (!engine) return;
  SendMisLog(Public::MISLogType_OnboardReroute);
  // Only the latest reroute is kept. Requests of other kinds stay queued and are merely asked to
  // give way.
  engine->executors[SERVICE_ROUTING]->MakeWay(isA<MicroRerouteRequest>);
  dispatchRoute<MicroRerouteRequest>(*engine, request);
}

void LocalAdapter::SendRequestToMicro(const Request<GetEta>& request) {
  if (const auto engine = Admit(request)) dispatchRoute<MicroEtaRequest>(*engine, request);
}

void LocalAdapter::SendRequestToMicro(const Request<Public::StopNavigationRequest>&) {
  // Cancels all route work except ETA requests, which are only asked to give way.
  if (const auto engine = Running())
    engine->executors[SERVICE_ROUTING]->MakeWay(std::not_fn(isA<MicroEtaRequest>));
}

// A host may count each kind by itself. A route whose first piece is out is driven: the cancel came
// too late for it.
template <typename Kind, typename Cancel>
void LocalAdapter::CancelRouteRequest(const Cancel& event) {
  const auto engine = Running();
  // requestIdOf gives 0 for an event without an id, so 0 cannot single out a request and cancels
  // nothing.
  if (!engine || event.getRequestId() == 0) return;
  // CancelIf runs the test at once, under the executor's lock, so capturing the event by reference
  // is enough. Type and id must both match: cancelling route plan 7 leaves a start of navigation
  // with id 7 alone.
  engine->executors[SERVICE_ROUTING]->CancelIf([&](const AbstractRequest& request, bool) {
    const auto* const candidate = dynamic_cast<const Kind*>(&request);
    return candidate && candidate->id == event.getRequestId() && !candidate->HasBegunToAnswer();
  });
}

void LocalAdapter::SendRequestToMicro(const Request<Public::CancelRoutePlanRequest>& request) {
  CancelRouteRequest<MicroRoutePlanRequest>(request.event);
}

void LocalAdapter::SendRequestToMicro(
    const Request<Public::CancelStartNavigationRequest>& request) {
  CancelRouteRequest<MicroRoutingRequest>(request.event);
}

void LocalAdapter::SendRequestToMicro(
    const Request<Public::CancelNavigateUsingRouteRequest>& request) {
  CancelRouteRequest<MicroUsingRouteRequest>(request.event);
}

// ---- Places

void LocalAdapter::SendRequestToMicro(const Request<SearchPoi>& request) {
  const auto engine = Admit(request);
  if (!engine) return;
  MicroServicePoiQuery& service = engine->services.poiQuery;
  const Public::PoiSearchRequest search = request.event.getPoiSearch();
  // An absent type is refused before the switch, so that a default value is not taken for the
  // host's choice.
  if (!search.hasSearchType()) return request.fail(refusalOf(request.event));
  switch (search.getSearchType()) {
    case Public::SearchType_OneBox:
      return DispatchRequest<MicroOneBoxSearchRequest>(*engine, SERVICE_POI, request, service);
    case Public::SearchType_Poi:
      return DispatchRequest<MicroPoiSearchRequest>(*engine, SERVICE_POI, request, service);
    // Airports use the POI service but wait in the geocoding queue, behind address requests and
    // not behind POI searches.
    case Public::SearchType_Airport:
      SendMisLog(Public::MISLogType_OnboardAirportSearch);
      return DispatchRequest<MicroValidateAirportRequest>(*engine, SERVICE_GEOCODING, request,
                                                          service);
    default:
      return request.fail(refusalOf(request.event));
  }
}

void LocalAdapter::SendRequestToMicro(const Request<AutocompleteAddress>& request) {
  // An event without its inner request ends here with no answer, whether or not an engine runs,
  // because Admit is not called.
  const auto engine = request.event.hasReq() ? Admit(request) : nullptr;
  if (!engine) return;
  SendMisLog(Public::MISLogType_OnboardAddressCompletion);
  DispatchRequest<MicroValidateAddressRequest>(*engine, SERVICE_GEOCODING, request,
                                               engine->services.geoCoding);
}

void LocalAdapter::SendRequestToMicro(const Request<ReverseGeocodeRequest>& request) {
  if (const auto engine = Admit(request))
    DispatchRequest<MicroRGCRequest>(*engine, SERVICE_GEOCODING, request, engine->services.rgc);
}

// ---- Tiles

void LocalAdapter::SendRequestToMicro(const Request<GetMapTile>& request) {
  log("SendRequestToMicro: GetMapTile.");
  // Admit comes first, so without an engine even an empty list of tiles gets its refusal. With an
  // engine, an empty list ends here without an answer.
  if (const auto engine = Admit(request); engine && !request.event.tileIds.empty())
    DispatchRequest<MicroV20MapRequest>(*engine, SERVICE_MAP, request, engine->services.vectorMap,
                                        *engine->tileStore);
}

void LocalAdapter::SendRequestToMicro(const Request<CancelMapTile>& request) {
  MicroV20MapRequest::TileKeys keys;
  // Cancelling goes by tile and not by request id: each tile id is joined with the event's one
  // zoom to form its key.
  for (const long long tileId : request.event.tileIds)
    keys.insert(tileKey(tileId, request.event.zoom));
  if (const auto engine = Running()) engine->mapExecutor->CancelMapTileRequests(keys);
}

}  // namespace Qz::Onboard
