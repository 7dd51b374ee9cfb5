#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "bus/EventHandler.h"
#include "foundation/tasks/TaskManager.h"
#include "messages/internal/MISLog.h"
#include "messages/internal/Navigation.h"
#include "messages/public/NavigationSDKBase/ApplicationLifecycleEvents.h"
#include "messages/public/NavigationSDKBase/SystemEvents.h"
#include "messages/public/NavigationSDKBase/UserManagementEvents.h"
#include "services/LastLocation.h"
#include "services/MISLogFile.h"

namespace Qz::MISReport {

namespace Internal = ::Qz::Events::Internal;
namespace Public = ::Qz::DerUvo::Events;

// Collects the services' usage records, adds their circumstances, and hands all to the host: every
// five minutes, and at once for a record that is urgent. What waits is saved within a second, or at
// once when the application leaves the foreground, and stays in the file until it is reported.
// Owned by a shared pointer.
class MISLogManager : public std::enable_shared_from_this<MISLogManager>,
                      EventManager::EventHandlers<
                          Public::UserProfileUpdateRequest, Public::FeatureListUpdateRequest,
                          Public::ApplicationLifecycletransitionRequest, Internal::ReportMISLog,
                          Internal::ReportMISLogArray, Internal::NavigationResponse,
                          Public::VehiclePosition, Public::DataConnectionStatusUpdate>,
                      EventManager::EventSource<Public::SendMISLogArray> {
 public:
  MISLogManager() : pending_(MISLogFile::load()) {}

  // The one of the process, made at the first call and never destroyed.
  static std::shared_ptr<MISLogManager> GetInstance();

  // Starts the periodic reports, unless they run. While no bus thread runs.
  void Init(const std::shared_ptr<Foundation::TaskManager>& taskManager);
  // For any thread.
  void Save();

 private:
  void handle(const Internal::ReportMISLog& entry) override;
  void handle(const Internal::ReportMISLogArray& entries) override;
  void handle(const Public::VehiclePosition& position) override { vehicle_.update(position); }
  void handle(const Public::UserProfileUpdateRequest& profile) override;
  void handle(const Public::FeatureListUpdateRequest& list) override;
  void handle(const Public::DataConnectionStatusUpdate& update) override;
  void handle(const Internal::NavigationResponse& response) override;
  void handle(const Public::ApplicationLifecycletransitionRequest& change) override;

  // Appends the entry's record with its circumstances, if it is one to keep.
  void Collect(const Internal::ReportMISLog& entry, MISLogFile::Records& kept) const;
  void Keep(const MISLogFile::Records& records, std::string logLine);
  void Report();
  void SaveSoon();

  std::shared_ptr<Foundation::TaskManager> taskManager_;

  // The bus thread's.
  Misc::LastLocation vehicle_;
  bool isHybrid_ = false;
  bool isConnected_ = false;
  bool isNavigatingOnboard_ = false;

  std::mutex lock_;  // guards the file and all that follows
  MISLogFile::Records pending_;
  bool isSavePosted_ = false;
  std::string deviceCarrier_, userId_;
};

}  // namespace Qz::MISReport
