/*
 * Ties the navigation events to a codec. The constructor passes the bus and the host's bus id to
 * the Codec base, then makes one carry call whose template arguments name the event types.
 * Requests, cancellations, responses, errors and notices such as VehiclePosition stand in one
 * list; the call itself doesn't mark their direction.
 */
#include "host/codecs/Codecs.h"
#include "messages/public/NavigationSDKBase/NavigationEvents.h"

namespace Qz::DerUvo::Services {

using namespace Events;
using EventManager::EventBus;

NavigationCodec::NavigationCodec(EventBus& bus, std::int32_t hostBusId) : Codec(bus, hostBusId) {
  // The types are fixed at compile time, so a new navigation event has to be named in this list.
  carry<StartNavigationRequest, CancelStartNavigationRequest, AvoidIncidentAheadRequest,
        CancelAvoidIncidentAheadRequest, RoutePlanRequest, CancelRoutePlanRequest, EtaRequest,
        NavigateUsingRouteRequest, CancelNavigateUsingRouteRequest, StopNavigationRequest,
        RouteSummaryRequest, CheckForBetterRouteRequest, CancelBetterRouteRequest,
        TrafficDetailRequest, GuidanceRequest, TrafficInfoRequest, GetBillBoardAdsRequest,
        StartNavigationResponse, StartNavigationError, AvoidIncidentAheadResponse,
        AvoidIncidentAheadError, EtaResponse, EtaError, NavigateUsingRouteResponse,
        NavigateUsingRouteError, NavigationDeviation, NavigationDeviationError,
        StopNavigationResponse, StopNavigationError, RouteSummaryError, RouteSummaryResponse,
        RoutePlanResponse, RoutePlanError, CheckForBetterRouteResponse, CheckForBetterRouteError,
        TrafficIncidentsAhead, TrafficDetailResponse, TrafficDetailError, NavigationStatus,
        Guidance, SpeedLimitExceeded, CancelLimitExceeded, VehiclePosition, VehicleDataUpdate,
        VoiceGuidancePlayNotification, GetBillBoardAdsResponse, GetBillBoardAdsError>(bus);
}

}  // namespace Qz::DerUvo::Services
