#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "foundation/tasks/TaskManager.h"
#include "foundation/util/TaggedLog.h"
#include "messages/public/NavigationSDKBase/UserManagementEvents.h"
#include "server/OffboardRequest.h"
#include "server/common/Request.h"
#include "server/replies/ReplyHandlers.h"

namespace Qz::Offboard {

// The one entry of requests to the servers: turns an event into its action's message, sends it to
// the address that the host gave for the action, and has the reply turned into an event. Any thread
// may call, but only one at a time feeds a speech recognition.
//
// A request that is sent and not cancelled is answered once, whatever the server does. A start or
// reroute is answered by its routes; their guidance follows in further results. Callbacks run on a
// network worker inside the reply handler's lock, or, where no server is needed, on the caller's
// thread before the call returns. They may send, but should otherwise only broadcast or post.
//
// The order of locks: a reply handler's, m_requestMutex, the sender's, a proxy's, the worker
// pool's. No callback runs under any but the first.
class OffboardDataReformatter : private ReplyObserver {
 public:
  using UsageLog = std::function<void(const std::shared_ptr<Public::SendMISLog>&)>;

  // Made at the first call and never destroyed.
  static std::shared_ptr<OffboardDataReformatter> GetInstance();

  // At each start of the SDK, and never from a handler on the bus. Withdraws what an earlier one
  // has asked for, whose ids are given anew, and starts the tile source.
  void Init(std::shared_ptr<Foundation::TaskManager> taskManager);
  // Drops what waits; nothing is sent afterwards.
  void UnInit() { m_offboardRequest.ShutDown(); }
  // Drops the big tiles in memory.
  void FreeMemory();
  // Forgets the addresses and the profile; requests go on with the last profile.
  void ClearMemory();
  // Takes the record of each round trip, on a network worker.
  void SetUsageLog(UsageLog usageLog);

  // Both add to what earlier events brought.
  void SetServiceMapping(const Public::ServiceLocatorUpdateRequest& event);
  void SetUserProfile(const Public::UserProfileUpdateRequest& event);
  bool IsServiceLocatorEmpty() const;
  bool IsUserProfileEmpty() const;
  // Empty for a key that the host never named.
  std::string GetUrlByKey(const std::string& key) const;

  // messages/requests/Request.h tells what answers which event. The event is only read during the
  // call.
  template <typename Event>
  void HandleDataServiceAdapterReq(const Event& event, OnOk<Event> onOk = {},
                                   OnErr<Event> onErr = {}) {
    SendRequestToOffboard(Request<Event>{event, std::move(onOk), std::move(onErr)});
  }

  // They have no id that a cancel could name.
  void CancelReroutes();
  // Ends the speech recognition without a signal to the server.
  void ClearDsrConnect();

  void SendTrackingData(const Internal::SendTrackingData& event);
  // Empty when there is no address for traffic tiles.
  Proxies::RequestPtr SendTrafficTileRequest(const Proxies::CServerRequest::Message& message,
                                             Proxies::HandlerPtr handler);
  void CancelTrafficTileRequest(const Proxies::RequestPtr& request);

 private:
  static constexpr Common::TaggedLog log{"OffboardDataReformatter"};

  // What a cancel names: hosts may count each kind of request by itself. A route that has begun to
  // come is driven: no cancel names its rest, but a stop ends it.
  struct Entry {
    enum Kind { RoutePlan, Start, UsingRoute, Detour, Reroute, RestOfRoute, Edges, Search };

    Kind kind;
    int32_t id;

    bool operator==(const Entry&) const = default;
  };

  OffboardDataReformatter() = default;

  // requests/RouteRequests.cpp
  void SendRequestToOffboard(const Request<Internal::GetRoutePlan>& request);
  void SendRequestToOffboard(const Request<Internal::StartNavigation>& request);
  void SendRequestToOffboard(const Request<Internal::NavigateUsingRoute>& request);
  void SendRequestToOffboard(const Request<Internal::Reroute>& request);
  void SendRequestToOffboard(const Request<Internal::AvoidIncidentAhead>& request);
  void SendRequestToOffboard(const Request<Internal::GetEdges>& request);
  void SendRequestToOffboard(const Request<Internal::StaticMinimizeDelay>& request);
  void SendRequestToOffboard(const Request<Internal::StaticAvoidSegment>& request);
  void SendRequestToOffboard(const Request<Internal::DynamicMinimizeDelay>& request);
  void SendRequestToOffboard(const Request<Internal::DynamicAvoidSegment>& request);
  void SendRequestToOffboard(const Request<Internal::GetEta>& request);
  void SendRequestToOffboard(const Request<Internal::ClearNavSessionIdRequest>& request);
  void SendRequestToOffboard(const Request<Public::StopNavigationRequest>& request);
  void SendRequestToOffboard(const Request<Public::CancelRoutePlanRequest>& request);
  void SendRequestToOffboard(const Request<Public::CancelStartNavigationRequest>& request);
  void SendRequestToOffboard(const Request<Public::CancelNavigateUsingRouteRequest>& request);
  void SendRequestToOffboard(const Request<Public::CancelAvoidIncidentAheadRequest>& request);
  template <typename Cancel>
  void CancelRouteRequest(const Cancel& event, Entry::Kind kind);
  // requests/SearchRequests.cpp
  void SendRequestToOffboard(const Request<Internal::SearchPoi>& request);
  void SendRequestToOffboard(const Request<Internal::AutocompleteAddress>& request);
  void SendRequestToOffboard(const Request<Internal::ReverseGeocodeRequest>& request);
  void SendRequestToOffboard(const Request<Public::CancelPoiSearchRequest>& request);
  // requests/SpeechRequests.cpp
  void SendRequestToOffboard(const Request<Internal::DsrInitializeRecognitionEngine>& request);
  void SendRequestToOffboard(const Request<Internal::AddEncodedAudio>& request);
  void SendRequestToOffboard(const Request<Internal::EndOfSpeech>& request);
  void SendRequestToOffboard(const Request<Public::DsrCancelRequest>& request);
  ReplyHandlerPtr ExchangeDsrResponse(ReplyHandlerPtr next);
  // requests/ServiceRequests.cpp
  void SendRequestToOffboard(const Request<Internal::GetTrafficAlerts>& request);
  void SendRequestToOffboard(const Request<Internal::GetTrafficSummary>& request);
  void SendRequestToOffboard(const Request<Internal::GetBillBoardAdsRequest>& request);
  void SendRequestToOffboard(const Request<Internal::GetMissingAudio>& request);
  void SendRequestToOffboard(const Request<Internal::CrashLogUploadRequest>& request);
  void SendRequestToOffboard(const Request<Internal::GetTrackingPolicies>& request);
  void SendRequestToOffboard(const Request<Internal::GetMapTile>& request);
  void SendRequestToOffboard(const Request<Internal::CancelMapTile>& request);

  template <typename Event, typename Proxy, typename Message>
  void Send(const Request<Event>& request, const Proxies::ProxyMethod<Proxy, Message>& method,
            const Message& message, Proxies::GpsListPtr positions = nullptr,
            std::optional<Entry> entry = std::nullopt) {
    Send({*Proxy::GetInstance(), method.action, GetUrlByKey(method.action.name), message,
          std::move(positions), makeReplyHandler(request)},
         entry);
  }
  void Send(const OffboardRequest::Sending& sending, std::optional<Entry> entry);
  // False when there is no such request.
  bool WithdrawIf(const std::function<bool(const Entry&)>& isMeant);
  bool Withdraw(Entry entry) {
    return WithdrawIf([&](const Entry& live) { return live == entry; });
  }
  void CancelCServerRequest(const Proxies::RequestPtr& request);

  void ReplyArrives(const Proxies::CServerRequest& request) override;
  void ClearCServerRequest(const Proxies::CServerRequest& request) override;
  void SendMisLog(const std::shared_ptr<Public::SendMISLog>& record) override;

  OffboardRequest m_offboardRequest;

  std::mutex m_requestMutex;
  std::vector<std::pair<Entry, Proxies::RequestPtr>> m_liveRequests;  // guarded by it

  mutable std::mutex m_stateLock;  // guards all that follows; stands where m_requestMutex does
  std::map<std::string, std::string> m_serviceMapping;
  Proxies::ProfilePtr m_userProfile;
  ReplyHandlerPtr m_dsrResponse;
  UsageLog m_usageLog;
};

}  // namespace Qz::Offboard
