#include "services/MISLogManager.h"

#include <algorithm>
#include <utility>

#include "foundation/tasks/OwnableTask.h"
#include "foundation/util/TaggedLog.h"
#include "foundation/util/Util.h"
#include "messages/Constants.h"

namespace Qz::MISReport {
namespace {

using namespace Public;
using Common::Util;

constexpr uint32_t reportPeriodMs = 5 * 60 * 1000;
constexpr uint32_t saveDelayMs = 1000;  // so that a burst of records costs one write

constexpr Common::TaggedLog log{"MISLogManager"};

bool IsOnboardRelatedMisLog(int type) {
  constexpr int types[] = {MISLogType_OnboardRoutePlan,         MISLogType_OnboardStaticRoutePlan,
                           MISLogType_OnboardReroute,           MISLogType_OnboardMapTile,
                           MISLogType_OnboardAddressCompletion, MISLogType_OnboardAirportSearch};
  return std::ranges::count(types, type) > 0;
}

bool isUrgent(const SendMISLog& record) { return record.getPriority() == MISLogPriority_Immediate; }

void add(SendMISLog& record, MISLogAttr attribute, const std::string& value) {
  record.addLogitems().setAttr(attribute).setValue(value);
}

void addDegrees(SendMISLog& record, MISLogAttr attribute, double degrees) {
  add(record, attribute, std::to_string(Util::ConvertCoordinate(degrees)));
}

std::string describe(const SendMISLog& record) {
  std::string text = " type = " + std::to_string(record.getType()) + " attr = ";
  for (const MISLogItem& item : record.allLogitems())
    text += std::to_string(item.getAttr()) + ", " + item.getValue() + "; ";
  return text + "; ";
}

}  // namespace

std::shared_ptr<MISLogManager> MISLogManager::GetInstance() {
  static const auto* const instance =
      new std::shared_ptr<MISLogManager>(std::make_shared<MISLogManager>());
  return *instance;
}

void MISLogManager::Init(const std::shared_ptr<Foundation::TaskManager>& taskManager) {
  if (!taskManager || taskManager_) return;
  taskManager_ = taskManager;
  taskManager->RunTask(__FILE__, __LINE__,
                       Common::OwnableTask([this] { Report(); }, weak_from_this()), reportPeriodMs,
                       Foundation::TaskPriority::Low, true);
}

// ---- Records

void MISLogManager::handle(const Internal::ReportMISLog& entry) {
  MISLogFile::Records kept;
  Collect(entry, kept);
  if (!kept.empty()) Keep(kept, "Receive SendMISLog");
}

void MISLogManager::handle(const Internal::ReportMISLogArray& entries) {
  MISLogFile::Records kept;
  for (const Internal::ReportMISLog& entry : entries.allReportMISLog()) Collect(entry, kept);
  Keep(kept, "Receive ReportMISLog");
}

void MISLogManager::Collect(const Internal::ReportMISLog& entry, MISLogFile::Records& kept) const {
  const int type = entry.getSendMISLog().getType();
  if (type == MISLogType_OnboardMapTile) {
    if (!isHybrid_ || isConnected_) return;
    log("Get onboard map tile");
  }
  SendMISLog& record = kept.emplace_back();
  record.copyFrom(entry.getSendMISLog());
  if (IsOnboardRelatedMisLog(type)) {
    addDegrees(record, MISLogAttr_Latitude, vehicle_.get().getLatitude());
    addDegrees(record, MISLogAttr_Longitude, vehicle_.get().getLongitude());
  }
  if (type == MISLogType_652 || type == MISLogType_653)
    add(record, MISLogAttr_OnboardRoute,
        type == MISLogType_653 && isNavigatingOnboard_ ? "1" : "0");
}

void MISLogManager::Keep(const MISLogFile::Records& records, std::string logLine) {
  for (const SendMISLog& record : records) logLine += describe(record);
  log(logLine);
  {
    const std::lock_guard lock(lock_);
    pending_.insert(pending_.end(), records.begin(), records.end());
  }
  if (std::ranges::any_of(records, isUrgent))
    Report();
  else if (!records.empty())
    SaveSoon();
}

void MISLogManager::Report() {
  const std::lock_guard lock(lock_);
  if (pending_.empty()) return;
  SendMISLogArray array;
  for (const SendMISLog& record : pending_) {
    array.appendLogarray(record);
    SendMISLog sent = array.mutableLogarray(array.logarrayCount() - 1);
    add(sent, MISLogAttr_LogType, std::to_string(record.getType()));
    add(sent, MISLogAttr_DeviceCarrier, deviceCarrier_);
    add(sent, MISLogAttr_UserId, userId_);
  }
  pending_.clear();
  MISLogFile::save(pending_);
  broadcast(array);
}

void MISLogManager::SaveSoon() {
  const std::lock_guard lock(lock_);
  if (!taskManager_ || std::exchange(isSavePosted_, true)) return;
  taskManager_->RunTask(__FILE__, __LINE__,
                        Common::OwnableTask([this] { Save(); }, weak_from_this()), saveDelayMs,
                        Foundation::TaskPriority::Low, false);
}

void MISLogManager::Save() {
  const std::lock_guard lock(lock_);
  isSavePosted_ = false;
  MISLogFile::save(pending_);
}

// ---- Their circumstances

void MISLogManager::handle(const UserProfileUpdateRequest& profile) {
  const std::lock_guard lock(lock_);
  if (profile.hasDeviceCarrier()) deviceCarrier_ = profile.getDeviceCarrier();
  if (profile.hasUserId()) userId_ = profile.getUserId();
}

// Once on, it counts as on for good.
void MISLogManager::handle(const FeatureListUpdateRequest& list) {
  for (const Feature& feature : list.allFeatures())
    if (feature.getName() == Constants::FE_HYBRID && feature.getStatus() == FeatureStatus_Available)
      isHybrid_ = true;
}

void MISLogManager::handle(const DataConnectionStatusUpdate& update) {
  if (update.hasConnected()) isConnected_ = update.getConnected();
}

void MISLogManager::handle(const Internal::NavigationResponse& response) {
  isNavigatingOnboard_ = response.getDataSource() == DataSource_Onboard;
}

void MISLogManager::handle(const ApplicationLifecycletransitionRequest& change) {
  if (change.getTransition() == ApplicationLifecycleTransition_2 ||
      change.getTransition() == ApplicationLifecycleTransition_ToBackground)
    Save();
}

}  // namespace Qz::MISReport
