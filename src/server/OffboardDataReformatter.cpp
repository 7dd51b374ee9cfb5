#include "server/OffboardDataReformatter.h"

#include "http/HttpHeaders.h"
#include "messages/server/ProtoUserProfile.pb.h"
#include "server/common/CopyIfPresent.h"
#include "server/tiles/OffboardMapProxy.h"

namespace Qz::Offboard {
namespace {

void update(protocol::ProtoUserProfile& message, const Public::UserProfileUpdateRequest& event) {
  TO_MESSAGE_IF_PRESENT(Min, min);
  TO_MESSAGE_IF_PRESENT(UserId, userid);
  TO_MESSAGE_IF_PRESENT(Password, password);
  TO_MESSAGE_IF_PRESENT(Eqpin, eqpin);
  TO_MESSAGE_IF_PRESENT(Locale, locale);
  TO_MESSAGE_IF_PRESENT(Region, region);
  TO_MESSAGE_IF_PRESENT(SsoToken, ssotoken);
  TO_MESSAGE_IF_PRESENT(GuideTone, guidetone);
  TO_MESSAGE_IF_PRESENT(ProgramCode, programcode);
  TO_MESSAGE_IF_PRESENT(Product, product);
  TO_MESSAGE_IF_PRESENT(Platform, platform);
  TO_MESSAGE_IF_PRESENT(Device, device);
  TO_MESSAGE_IF_PRESENT(Version, version);
  TO_MESSAGE_IF_PRESENT(BuildNumber, buildnumber);
  TO_MESSAGE_IF_PRESENT(GpsType, gpstype);
  TO_MESSAGE_IF_PRESENT(AudioFormat, audioformat);
  TO_MESSAGE_IF_PRESENT(ImageType, imagetype);
  TO_MESSAGE_IF_PRESENT(AudioLevel, audiolevel);
  TO_MESSAGE_IF_PRESENT(DataProcessType, dataprocesstype);
  TO_MESSAGE_IF_PRESENT(ScreenWidth, screenwidth);
  TO_MESSAGE_IF_PRESENT(ScreenHeight, screenheight);
  TO_MESSAGE_IF_PRESENT(PtnSource, ptnsource);
  TO_MESSAGE_IF_PRESENT(DeviceCarrier, devicecarrier);
  TO_MESSAGE_IF_PRESENT(DeviceId, deviceid);
  TO_MESSAGE_IF_PRESENT(MacID, macid);
  TO_MESSAGE_IF_PRESENT(OpenUdid, openudid);
}

}  // namespace

std::shared_ptr<OffboardDataReformatter> OffboardDataReformatter::GetInstance() {
  static const auto* const instance =
      new std::shared_ptr<OffboardDataReformatter>(new OffboardDataReformatter);
  return *instance;
}

void OffboardDataReformatter::Init(std::shared_ptr<Foundation::TaskManager> taskManager) {
  WithdrawIf([](const Entry&) { return true; });
  OffboardMapProxy::GetInstance()->Init(std::move(taskManager));
}

void OffboardDataReformatter::FreeMemory() { OffboardMapProxy::GetInstance()->FreeMemory(); }

void OffboardDataReformatter::ClearMemory() {
  const std::lock_guard guard(m_stateLock);
  m_userProfile.reset();
  m_serviceMapping.clear();
}

void OffboardDataReformatter::SetUsageLog(UsageLog usageLog) {
  const std::lock_guard guard(m_stateLock);
  m_usageLog = std::move(usageLog);
}

void OffboardDataReformatter::SendMisLog(const std::shared_ptr<Public::SendMISLog>& record) {
  std::unique_lock guard(m_stateLock);
  const UsageLog usageLog = m_usageLog;
  guard.unlock();
  if (usageLog) usageLog(record);
}

void OffboardDataReformatter::SetServiceMapping(const Public::ServiceLocatorUpdateRequest& event) {
  for (const auto& service : event.allServices()) {
    std::unique_lock guard(m_stateLock);
    std::string& url = m_serviceMapping.emplace(service.getName(), service.getUrl()).first->second;
    if (url == service.getUrl()) continue;
    url = service.getUrl();
    guard.unlock();
    log("Update Service Locator key = " + service.getName() +
        "; value = " + Url::urlForLog(service.getUrl()));
  }
  OffboardMapProxy::GetInstance()->SetBaseURL(GetUrlByKey(Constants::SERVICE_VECTOR_MAP));
}

// Workers may be reading the former profile, so the new one is a message of its own.
void OffboardDataReformatter::SetUserProfile(const Public::UserProfileUpdateRequest& event) {
  const std::lock_guard guard(m_stateLock);
  const auto profile = std::make_shared<protocol::ProtoUserProfile>();
  if (m_userProfile) *profile = *m_userProfile;
  update(*profile, event);
  m_userProfile = profile;
  m_offboardRequest.SetUserProfile(profile);
}

bool OffboardDataReformatter::IsServiceLocatorEmpty() const {
  const std::lock_guard guard(m_stateLock);
  return m_serviceMapping.empty();
}

bool OffboardDataReformatter::IsUserProfileEmpty() const {
  const std::lock_guard guard(m_stateLock);
  return !m_userProfile;
}

std::string OffboardDataReformatter::GetUrlByKey(const std::string& key) const {
  const std::lock_guard guard(m_stateLock);
  const auto found = m_serviceMapping.find(key);
  if (found == m_serviceMapping.end()) return {};
  return found->second.empty() ? Constants::URL_PREFIX_HTTP : found->second;
}

// The lock is held from before the sending, or a quick reply would find no entry to take out.
void OffboardDataReformatter::Send(const OffboardRequest::Sending& sending,
                                   std::optional<Entry> entry) {
  sending.handler->ReportTo(*this);
  const std::lock_guard guard(m_requestMutex);
  Proxies::RequestPtr sent = m_offboardRequest.SendRequestToCServer(sending);
  if (entry) m_liveRequests.emplace_back(*entry, std::move(sent));
}

bool OffboardDataReformatter::WithdrawIf(const std::function<bool(const Entry&)>& isMeant) {
  std::vector<Proxies::RequestPtr> cancelled;  // their callbacks end outside the lock
  const std::lock_guard guard(m_requestMutex);
  std::erase_if(m_liveRequests, [&](const auto& live) {
    if (!isMeant(live.first)) return false;
    CancelCServerRequest(cancelled.emplace_back(live.second));
    return true;
  });
  return !cancelled.empty();
}

void OffboardDataReformatter::CancelReroutes() {
  WithdrawIf([](const Entry& live) { return live.kind == Entry::Reroute; });
}

void OffboardDataReformatter::CancelCServerRequest(const Proxies::RequestPtr& request) {
  log("Cancel cserver request");
  m_offboardRequest.CancelRequest(request);
}

void OffboardDataReformatter::ReplyArrives(const Proxies::CServerRequest& request) {
  if (!request.m_bChunkResponse) return ClearCServerRequest(request);  // all of it is there
  const std::lock_guard guard(m_requestMutex);
  for (auto& [entry, live] : m_liveRequests)
    if (live.get() == &request) entry.kind = Entry::RestOfRoute;
}

void OffboardDataReformatter::ClearCServerRequest(const Proxies::CServerRequest& request) {
  const std::lock_guard guard(m_requestMutex);
  std::erase_if(m_liveRequests, [&](const auto& live) { return live.second.get() == &request; });
}

}  // namespace Qz::Offboard
