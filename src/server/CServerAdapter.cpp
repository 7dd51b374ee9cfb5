#include "server/CServerAdapter.h"

#include "http/HttpHeaders.h"
#include "messages/internal/MISLog.h"
#include "server/OffboardDataReformatter.h"

namespace Qz::Offboard {
namespace {

using EventManager::EventBus;

OffboardDataReformatter& reformatter() { return *OffboardDataReformatter::GetInstance(); }

// Nothing that tells who the user is, or which device it is, reaches the log.
std::string describe(const Public::UserProfileUpdateRequest& profile) {
  using Profile = Public::UserProfileUpdateRequest;
  static constexpr struct {
    const char* label;
    bool (Profile::*has)() const;
    const std::string& (Profile::*get)() const;
  } fields[] = {
      {"region:", &Profile::hasRegion, &Profile::getRegion},
      {"guideTone:", &Profile::hasGuideTone, &Profile::getGuideTone},
      {"programCode:", &Profile::hasProgramCode, &Profile::getProgramCode},
      {"product:", &Profile::hasProduct, &Profile::getProduct},
      {"platform:", &Profile::hasPlatform, &Profile::getPlatform},
      {"device:", &Profile::hasDevice, &Profile::getDevice},
      {"version:", &Profile::hasVersion, &Profile::getVersion},
      {"buildnumber:", &Profile::hasBuildNumber, &Profile::getBuildNumber},
      {"gpsType:", &Profile::hasGpsType, &Profile::getGpsType},
      {"audioFormat:", &Profile::hasAudioFormat, &Profile::getAudioFormat},
      {"imageType:", &Profile::hasImageType, &Profile::getImageType},
      {"audioLevel:", &Profile::hasAudioLevel, &Profile::getAudioLevel},
      {"dataProcessType:", &Profile::hasDataProcessType, &Profile::getDataProcessType},
      {"screenWidth:", &Profile::hasScreenWidth, &Profile::getScreenWidth},
      {"screenHeight:", &Profile::hasScreenHeight, &Profile::getScreenHeight},
      {"deviceCarrier:", &Profile::hasDeviceCarrier, &Profile::getDeviceCarrier},
  };
  std::string text;
  for (const auto& field : fields)
    text += field.label + ((profile.*field.has)() ? (profile.*field.get)() : " ") + "; ";
  return text;
}

template <typename Event>
void publish(const Event& event) {
  EventBus::getMain()->broadcast(event);
}

// Serves as either callback of a request.
constexpr auto publishAnswer = []<typename Answer>(const std::shared_ptr<Answer>& answer,
                                                   const auto&... /*request*/) {
  if constexpr (!std::is_same_v<Answer, None>)
    if (answer) publish(*answer);
};

void handleDsrResponse(const std::shared_ptr<Internal::DsrCommand>& command) {
  if (!command) return;
  if (command->hasError()) {
    Public::DsrError error;
    error.setCode(command->getError());
    if (command->hasErrorString()) error.setErrorString(command->getErrorString());
    return publish(error);
  }
  // First, or it might end the next recognition, which the command's subscribers may start.
  reformatter().ClearDsrConnect();
  publish(*command);
  publish(Public::DsrReady());
}

void handleDsrError(const std::shared_ptr<Public::DsrError>& error,
                    const std::shared_ptr<Internal::DsrInitializeRecognitionEngine>&) {
  reformatter().ClearDsrConnect();
  publishAnswer(error);
}

}  // namespace

template <typename Event>
void CServerAdapter::HandleCserverRequest(const Event& event, OnOk<Event> onOk,
                                          OnErr<Event> onErr) {
  auto send = [=] { reformatter().HandleDataServiceAdapterReq(event, onOk, onErr); };
  if (reformatter().IsServiceLocatorEmpty() || reformatter().IsUserProfileEmpty())
    m_pendingRequests.emplace_back(std::move(send));
  else
    send();
}

template <typename... Events>
void CServerAdapter::Carry() {
  (EventBus::getMain()->subscribe<Events>(
       [this](const Events& event) { HandleCserverRequest(event, publishAnswer, publishAnswer); },
       this),
   ...);
}

CServerAdapter::CServerAdapter() {
  Carry<Public::CancelPoiSearchRequest, Internal::GetEdges, Internal::GetMissingAudio,
        Internal::GetTrackingPolicies, Internal::GetTrafficSummary, Internal::GetTrafficAlerts,
        Internal::AvoidIncidentAhead, Public::CancelAvoidIncidentAheadRequest,
        Internal::CrashLogUploadRequest, Internal::ClearNavSessionIdRequest,
        Internal::GetBillBoardAdsRequest, Internal::AddEncodedAudio, Internal::EndOfSpeech,
        Public::DsrCancelRequest>();
  reformatter().SetUsageLog(SendMisLog);
}

std::shared_ptr<CServerAdapter> CServerAdapter::GetInstance() {
  static const auto* const instance = new std::shared_ptr<CServerAdapter>(new CServerAdapter);
  return *instance;
}

void CServerAdapter::ReleaseInstance() { reformatter().UnInit(); }

void CServerAdapter::Init(std::shared_ptr<Foundation::TaskManager> taskManager) {
  reformatter().Init(std::move(taskManager));
}

void CServerAdapter::SendMisLog(const std::shared_ptr<Public::SendMISLog>& record) {
  if (!record) return;
  log("Send Events::ReportMISLog");
  publish(Internal::ReportMISLog().setSendMISLog(*record));
}

void CServerAdapter::HandlePendingCserverRequest() {
  if (!m_serviceMappingSet || !m_userProfileSet) return;
  log("service mapping and user profile set, handle pending cserver request.");
  for (const auto& send : std::exchange(m_pendingRequests, {})) send();
}

void CServerAdapter::handle(const Public::ServiceLocatorUpdateRequest& event) {
  std::string text = "[ServiceLocatorUpdateRequest]";
  for (const auto& service : event.allServices())
    text += service.getName() + ":" + Url::urlForLog(service.getUrl()) + "\n";
  log(text);
  reformatter().SetServiceMapping(event);
  m_serviceMappingSet = true;
  HandlePendingCserverRequest();
}

void CServerAdapter::handle(const Public::UserProfileUpdateRequest& event) {
  log("[UserProfileUpdateRequest]" + describe(event));
  reformatter().SetUserProfile(event);
  std::string profile;
  event.serializeToString(&profile);
  if (std::exchange(m_lastUserProfile, profile) != profile) publish(Internal::UserProfileChanged());
  m_userProfileSet = true;
  HandlePendingCserverRequest();
}

void CServerAdapter::handle(const Internal::DsrInitializeRecognitionEngine& event) {
  HandleCserverRequest(event, handleDsrResponse, handleDsrError);
}

void CServerAdapter::handle(const Public::DsrLongSilence&) {
  HandleCserverRequest(Public::DsrCancelRequest());
}

}  // namespace Qz::Offboard
