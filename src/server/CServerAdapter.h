#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "bus/EventHandler.h"
#include "foundation/tasks/TaskManager.h"
#include "foundation/util/TaggedLog.h"
#include "messages/public/NavigationSDKBase/MISLogEvents.h"
#include "messages/public/NavigationSDKBase/UserManagementEvents.h"
#include "server/common/Request.h"

namespace Qz::Offboard {

// Carries the requests that only a server can answer from the bus to the data reformatter, and
// their answers back to the bus. They wait, in their order, until the host has sent both its
// service locator and its user profile. Everything but the answers runs on the bus thread.
class CServerAdapter : EventManager::EventHandlers<
                           Public::UserProfileUpdateRequest, Public::ServiceLocatorUpdateRequest,
                           Internal::DsrInitializeRecognitionEngine, Public::DsrLongSilence> {
 public:
  // Made at the first call, which must come before the bus thread starts, and never destroyed.
  static std::shared_ptr<CServerAdapter> GetInstance();
  // Ends all traffic with the servers for good.
  static void ReleaseInstance();

  void Init(std::shared_ptr<Foundation::TaskManager> taskManager);
  // Any thread may call.
  static void SendMisLog(const std::shared_ptr<Public::SendMISLog>& record);

 private:
  static constexpr Common::TaggedLog log{"CServerAdapter"};

  CServerAdapter();

  // Subscribes to requests whose answers are published as they come.
  template <typename... Events>
  void Carry();
  template <typename Event>
  void HandleCserverRequest(const Event& event, OnOk<Event> onOk = {}, OnErr<Event> onErr = {});
  void HandlePendingCserverRequest();

  void handle(const Public::UserProfileUpdateRequest& event) override;
  void handle(const Public::ServiceLocatorUpdateRequest& event) override;
  void handle(const Internal::DsrInitializeRecognitionEngine& event) override;
  void handle(const Public::DsrLongSilence& event) override;

  std::vector<std::function<void()>> m_pendingRequests;
  bool m_serviceMappingSet = false;
  bool m_userProfileSet = false;
  std::string m_lastUserProfile;  // serialised
};

}  // namespace Qz::Offboard
