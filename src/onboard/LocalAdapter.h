#pragma once

#include <memory>
#include <mutex>
#include <string>

#include "foundation/tasks/TaskManager.h"
#include "foundation/util/TaggedLog.h"
#include "messages/public/NavigationSDKBase/MISLogData.h"
#include "messages/requests/Request.h"
#include "onboard/UnusableMapRemover.h"

namespace Qz::Common {
class FileCacheHelper;
}

namespace Qz::Onboard {

using namespace Requests;

struct RunningEngine;

// The one entry of requests to the engine on the device. Any thread may call.
//
// A request is answered unless it is cancelled. A plan cancels earlier plans, a reroute earlier
// reroutes, and a stop all that leads to a route; other plans and arrival times that are not done
// by then end with an error.
//
// Callbacks run on a worker of the task manager, or fail on the caller's thread before the call
// returns while the adapter is not available, or on the thread that starts the engine anew. They
// may send requests, but not call Init.
//
// The order of locks: startLock_, then any one of lock_, an executor's and the tile store's. Only
// the first is ever held over a callback.
class LocalAdapter {
 public:
  // Each has an executor of its own.
  enum ServiceType { SERVICE_POI, SERVICE_GEOCODING, SERVICE_MAP, SERVICE_ROUTING };

  // Made at the first call and never destroyed. That call and the first Init subscribe, so neither
  // may come from a handler on the bus.
  static std::shared_ptr<LocalAdapter> GetInstance();

  // Starts the engine on the folder "microdata" below the root, unless it runs on the map as that
  // is open now. An empty task manager leaves the former one, and makes the start synchronous.
  // Whether the engine runs; true when the start was only posted.
  bool Init(const std::string& dataRoot, std::shared_ptr<Foundation::TaskManager> taskManager,
            bool isAsynchronous);
  bool IsAdapterAvailable() const { return Available() != nullptr; }

  std::string GetMicroDataFormatVersion() const;
  // The name that its tiles bear; empty while the engine does not run.
  std::string GetDataSetForTraffic() const;
  std::shared_ptr<Foundation::TaskManager> GetThreadPool() const;
  // Has a task drop the engine's caches.
  void FreeMemory();

  // messages/requests/Request.h tells what answers which event. The event is not changed later.
  template <typename Event>
  void HandleDataServiceAdapterReq(const Event& event, OnOk<Event> onOk = {},
                                   OnErr<Event> onErr = {}) {
    SendRequestToMicro(Request<Event>{event, std::move(onOk), std::move(onErr)});
  }
  // Whatever kind of request has that id.
  void CancelDataServiceAdapterReq(int id);

  void PauseMapService();
  void ResumeMapService();
  void CancelMapServiceReq(int id);
  void CancelAllMapServiceReq();

 private:
  static constexpr Common::TaggedLog log{"LocalAdapter"};

  LocalAdapter() = default;

  bool InitializeImpl();
  // Both are empty before the first start and during each; the second also without a map.
  std::shared_ptr<RunningEngine> Running() const;
  std::shared_ptr<RunningEngine> Available() const;
  static void SendMisLog(Public::MISLogType type);

  // LocalAdapterRequests.cpp
  void SendRequestToMicro(const Request<Internal::GetRoutePlan>& request);
  void SendRequestToMicro(const Request<Internal::StartNavigation>& request);
  void SendRequestToMicro(const Request<Internal::NavigateUsingRoute>& request);
  void SendRequestToMicro(const Request<Internal::Reroute>& request);
  void SendRequestToMicro(const Request<Internal::GetEta>& request);
  void SendRequestToMicro(const Request<Internal::SearchPoi>& request);
  void SendRequestToMicro(const Request<Internal::AutocompleteAddress>& request);
  void SendRequestToMicro(const Request<Internal::ReverseGeocodeRequest>& request);
  void SendRequestToMicro(const Request<Internal::GetMapTile>& request);
  void SendRequestToMicro(const Request<Internal::CancelMapTile>& request);
  void SendRequestToMicro(const Request<Public::StopNavigationRequest>& request);
  void SendRequestToMicro(const Request<Public::CancelRoutePlanRequest>& request);
  void SendRequestToMicro(const Request<Public::CancelStartNavigationRequest>& request);
  void SendRequestToMicro(const Request<Public::CancelNavigateUsingRouteRequest>& request);
  // The engine, or nothing after the request's refusal.
  template <typename Event>
  std::shared_ptr<RunningEngine> Admit(const Request<Event>& request) const;
  template <typename Kind, typename Cancel>
  void CancelRouteRequest(const Cancel& event);

  UnusableMapRemover mapRemover_;
  std::once_flag tileCacheMade_;
  std::shared_ptr<Common::FileCacheHelper> tileCache_;
  std::mutex startLock_;  // held for all of a start

  mutable std::mutex lock_;  // guards all that follows
  std::string dataRoot_;
  std::shared_ptr<Foundation::TaskManager> taskManager_;
  std::shared_ptr<RunningEngine> running_;
};

}  // namespace Qz::Onboard
