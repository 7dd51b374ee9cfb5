#include "navigation/NavigationService.h"

#include <filesystem>

#include "foundation/tasks/OwnableTask.h"
#include "foundation/tasks/TaskManager.h"
#include "messages/Constants.h"
#include "navigation/session/ServiceLog.h"
#include "navigation/traffic/TrafficSummary.h"
#include "prompts/AudioManager.h"

namespace Qz::Navigation {
namespace {

using Guidance::AudioGuidance;
using ServiceLog::debug;

AudioGuidance audioLevelOf(const Public::NavigationParameters& parameters) {
  if (!parameters.hasVoicePromptsForTrafficEnabled() ||
      !parameters.hasVoicePromptsForDirectionsEnabled())
    return AudioGuidance::None;
  const bool traffic = parameters.getVoicePromptsForTrafficEnabled();
  if (parameters.getVoicePromptsForDirectionsEnabled())
    return traffic ? AudioGuidance::Both : AudioGuidance::Directions;
  return traffic ? AudioGuidance::Traffic : AudioGuidance::None;
}

bool isFolder(const std::string& path) {
  std::error_code ignored;
  return std::filesystem::is_directory(path, ignored);
}

void logSettings(const Public::NavigationParameters& p) {
  debug("UpdateSettingsFromNavParam() params:  getVoicePromptsForTrafficEnabled=",
        p.getVoicePromptsForTrafficEnabled(),
        ", getVoicePromptsForDirectionsEnabled=", p.getVoicePromptsForDirectionsEnabled(),
        ", getLaneAssistEnabled=", p.getLaneAssistEnabled(),
        ", getSpeedLimitAlertEnabled=", p.getSpeedLimitAlertEnabled(),
        ", getBacklightOption=", p.getBacklightOption(),
        ", getTrafficCameraAlertEnabled=", p.getTrafficCameraAlertEnabled(),
        ", getSpeedTrapAlertEnabled=", p.getSpeedTrapAlertEnabled(),
        ", getDistanceUnit=", p.getDistanceUnit(), ", getAudioFilePath=", p.getAudioFilePath(),
        ", getAudioRuleFilePath=", p.getAudioRuleFilePath(),
        ", getAudioFileFormat=", p.getAudioFileFormat(), ";");
}

}  // namespace

std::shared_ptr<NavigationService> NavigationService::CreateInstance(
    std::shared_ptr<NavEngineAdapter> adapter) {
  return std::shared_ptr<NavigationService>(new NavigationService(std::move(adapter)));
}

NavigationService::NavigationService(std::shared_ptr<NavEngineAdapter> adapter)
    : EventHandlers(EventManager::subscribeLater),
      m_audioManager(std::make_shared<Guidance::AudioManager>()),
      m_navAgent(NavAgent::CreateInstance(std::move(adapter))) {}

void NavigationService::Init(std::shared_ptr<Foundation::TaskManager> threadPool,
                             bool navLogEnabled) {
  m_threadPool = std::move(threadPool);
  m_audioManager->Init(this);
  m_navAgent->Init(*this, navLogEnabled);
  m_locationProvider.Init([this](const NavLocation& fix) { m_navAgent->OnLocationUpdated(fix); });
  m_trafficAlerts = std::make_unique<TrafficAlerts>(
      *m_navAgent, std::bind_front(&NavigationService::RunTask, this));
  m_trafficSummary = std::make_unique<TrafficSummary>(*m_navAgent, *m_audioManager,
                                                      *m_trafficAlerts, m_session.followedTrip());
  joinBus();
  HearCancels();
  debug("Send Events::RegisterNetworkStatusUpdate true");
  broadcast(Public::RegisterNetworkStatusUpdate().setRegisterForUpdates(true));
}

// First all who call the follower, then the follower, which calls the rest. The data layer stays:
// to the next service, whose host counts from 1 again, an answer of today would look like its own.
NavigationService::~NavigationService() {
  leaveBus();
  EventManager::EventBus::getMain()->unsubscribe(this);
  for (const OpenRequest& request : m_session.stop()) GiveUp(request);
  broadcast(Internal::RoutesTaken());
  m_locationProvider.Release();
  m_trafficSummary.reset();
  m_trafficAlerts.reset();
  m_navAgent->Release();
}

void NavigationService::RunTask(std::function<void()> function, uint32_t delayMs) {
  m_threadPool->RunTask(__FILE__, __LINE__,
                        Common::OwnableTask(std::move(function), weak_from_this()), delayMs,
                        Foundation::TaskPriority::Medium, false);
}

void NavigationService::UpdateSettingsFromNavParam(const Public::NavigationParameters& parameters) {
  ApplyAudioSettings(parameters);
  const bool isPedestrian =
      parameters.getComputationMode() == Public::ROUTE_COMPUTATION_MODE_PEDESTRIAN;
  m_navAgent->SetIsPedestrian(isPedestrian);
  m_navAgent->SetLaneAssistPreference(parameters.getLaneAssistEnabled());
  m_navAgent->SetBacklightPreference(parameters.hasBacklightOption()
                                         ? parameters.getBacklightOption()
                                         : Public::BACK_LIGHT_OPTION_NOT_CONTROLLED);
  m_speedLimitAlerter.SetIsPedestrian(isPedestrian);
  m_speedLimitAlerter.SetAlertSetting(parameters.getSpeedLimitAlertEnabled());

  const auto isOn = [&](const char* key) { return m_featureController.IsFeatureAvailable(key); };
  TrafficAlertsEngine& alerts = m_trafficAlerts->Engine();
  alerts.m_trafficCameraEnabled =
      parameters.getTrafficCameraAlertEnabled() && isOn(Constants::FE_NAV_TRAFFIC_CAMERA);
  alerts.m_speedTrapEnabled =
      parameters.getSpeedTrapAlertEnabled() && isOn(Constants::FE_NAV_SPEED_TRAP);
  alerts.m_trafficEnabled =
      parameters.getTrafficIncidentAlertEnabled() && isOn(Constants::FE_NAV_TRAFFIC);
  logSettings(parameters);
}

void NavigationService::ApplyAudioSettings(const Public::NavigationParameters& parameters) {
  const std::string& clips = parameters.getAudioFilePath();
  const std::string& rules = parameters.getAudioRuleFilePath();
  if (parameters.hasAudioFilePath() && !isFolder(clips))
    debug("AudioFilePath ", clips, " does not include audios directory.");
  if (parameters.hasAudioRuleFilePath() && !isFolder(rules))
    debug("AudioRuleFilePath ", rules, " does not include rules directory.");
  m_audioManager->SetAudioLevel(audioLevelOf(parameters));
  m_audioManager->SetDistanceUnit(parameters.hasDistanceUnit() ? parameters.getDistanceUnit()
                                                               : Public::DistanceUnit_1);
  m_audioManager->SetStoragePath(rules, clips);
  m_audioManager->SetAudioFormat(parameters.getAudioFileFormat());
}

void NavigationService::StartTrafficEngine(bool isStatic) {
  TrafficAlertsEngine& alerts = m_trafficAlerts->Engine();
  const bool isAvailable = m_featureController.IsFeatureAvailable(Constants::FE_TRAFFIC);
  const bool speaksTraffic = alerts.m_trafficEnabled;
  if (isAvailable && !isStatic &&
      (speaksTraffic || alerts.m_trafficCameraEnabled || alerts.m_speedTrapEnabled))
    alerts.Start();
  else
    debug("TrafficEngine Won't start because ", isAvailable, ", ", !isStatic, ",0,", speaksTraffic);
}

void NavigationService::handle(const Public::FeatureListUpdateRequest& update) {
  for (const Public::Feature& feature : update.allFeatures())
    m_featureController.UpdateFeature(feature.getName(),
                                      feature.getStatus() == Public::FeatureStatus_Available);
  const auto isOn = [&](const char* key) { return m_featureController.IsFeatureAvailable(key); };
  m_navAgent->SetEnableDynamicGuidance(isOn(Constants::FE_VISUAL_NAVIGATION_DYNAMIC_GUIDANCE));
  m_navAgent->SetEnableAudio(isOn(Constants::FE_VISUAL_NAVIGATION_AUDIO));
  m_navAgent->SetEnableAutoReroute(isOn(Constants::FE_VISUAL_NAVIGATION_AUTO_REROUTE));
  m_navAgent->SetEnableJunctionView(isOn(Constants::FE_NAV_JUNCTION_VIEW));
  m_navAgent->SetEnableLaneAssist(isOn(Constants::FE_NAV_LANE_ASSIST));
  m_speedLimitAlerter.SetEnableAlertFeature(isOn(Constants::FE_NAV_SPEED_LIMIT));
}

void NavigationService::handle(const Public::DebugSettingsRequest& update) {
  std::string changes;
  for (const Public::DebugOption& option : update.allSettings()) {
    if (option.getKey() != Constants::DEBUG_SIMULATE_NAV) continue;
    m_navAgent->SetEnableSimulation(option.getValue() == "1");
    changes += " simulate nav = " + option.getValue();
  }
  debug("Receive Events::DebugSettingsRequest ", changes);
}

void NavigationService::handle(const Public::ServiceLocatorUpdateRequest& update) {
  for (const Public::Service& service : update.allServices()) {
    if (service.getName() != Constants::SERVICE_VECTOR_MAP || service.getUrl().empty()) continue;
    debug("Got Map Url, let's start follow me map");
    m_navAgent->StartFollowMeMap();
  }
}

void NavigationService::handle(const Public::OnNetworkStatusChangedRequest& change) {
  debug("Receive Events::OnNetworkStatusChangedRequest ", change.getStatus());
  const bool isLost = change.getStatus() != Public::NetworkStatus_Connected;
  if (std::exchange(m_networkLost, isLost) == isLost) return;
  if (isLost)
    m_tripSummaryLogger.NetworkLoss();
  else
    m_tripSummaryLogger.NetworkRecover();
}

void NavigationService::handle(const Public::ApplicationLifecycletransitionRequest& change) {
  debug("Receive Events::ApplicationLifecycletransitionRequest ", change.getTransition());
  switch (change.getTransition()) {
    case Public::ApplicationLifecycleTransition_ToBackground:
      m_isInBackground = true;
      // The worker may come to it only after the return to the foreground.
      return RunTask(
          [this] {
            const std::lock_guard lock(m_routeResponseMutex);
            if (m_isInBackground) m_navAgent->GoBackground();
          },
          0);
    case Public::ApplicationLifecycleTransition_ToForeground: {
      const std::lock_guard lock(m_routeResponseMutex);
      m_isInBackground = false;
      return m_navAgent->GoForeground();
    }
    case Public::ApplicationLifecycleTransition_LowMemory:
      return m_trafficAlerts->Engine().ReduceMemoryUsage();
    default:
      return;
  }
}

}  // namespace Qz::Navigation
