#include "prompts/AudioManager.h"

#include "foundation/util/FileSystem.h"
#include "prompts/Prepositions.h"
#include "prompts/common/AudioLog.h"

namespace Qz::Guidance {

namespace Host = DerUvo::Events;
using Foundation::SimpleFileSystem;

namespace {

constexpr std::int32_t cameraClip = 65, aheadClip = 156, planningClip = 225;

std::int32_t routeStyleClip(Host::RouteComputationMode mode) {
  switch (mode) {
    case Host::ROUTE_COMPUTATION_MODE_SHORTEST:
      return 228;
    case Host::RouteComputationMode_3:
      return 229;
    case Host::ROUTE_COMPUTATION_MODE_PEDESTRIAN:
      return 231;
    default:
      return 227;
  }
}

// Each clip's text, with the separator between two and ";" behind the last.
std::string spell(const Clips& clips, char separator, std::string (*textOf)(const AudioData&)) {
  std::string text;
  for (const auto& clip : clips)
    if (clip) text += textOf(*clip) + separator;
  if (!text.empty()) text.back() = ';';
  return text;
}

std::string forTheDriver(const AudioData& clip) {
  return clip.isTts ? clip.text : ResourceIdToText(clip.audioId);
}

std::string forTheLog(const AudioData& clip) {
  return clip.isTts ? '"' + clip.text + '"' : std::to_string(clip.audioId);
}

}  // namespace

AudioManager::AudioManager() : EventHandlers(EventManager::subscribeLater) { joinBus(); }

AudioManager::~AudioManager() { leaveBus(); }

void AudioManager::Init(GuidanceListener* navigationService) {
  listener_ = navigationService;
  streets_.SetDataPath(SimpleFileSystem::GetResourceFileName("ttsparser/en_US"));
  streets_.LoadConfig();
}

void AudioManager::SetStoragePath(const std::string& ruleFilePath,
                                  const std::string& audioFilePath) {
  stores_.SetAudioFilePath(audioFilePath);
  rules_.SetRuleFilePath(ruleFilePath);
}

void AudioManager::SetAudioLevel(AudioGuidance level) {
  if (level_.exchange(level) != level && level == AudioGuidance::None) StopPlaying();
}

void AudioManager::ClearStatus() {
  requests_.CancelAllAudioRequests();
  stores_.RemoveTemporaryFiles();
  rules_.ClearCache();
}

bool AudioManager::Speaks(AudioGuidance kind) const {
  const AudioGuidance level = level_;
  return level == kind || level == AudioGuidance::Both;
}

void AudioManager::PlayGuidanceAudio(const NavAudioComposeParam& param, bool userRequested) {
  const bool isOn = Speaks(AudioGuidance::Directions);
  Clips clips;
  if (isOn) {
    clips = composer_.CreatePrompt(param, !userRequested);
    PlayAudio(clips, userRequested ? PLAY_PRIORITY_HIGH : PLAY_PRIORITY_NORMAL);
  }
  if (userRequested && listener_)
    listener_->PlayAudioResponse(isOn, spell(clips, ' ', forTheDriver), "");
}

void AudioManager::PlayNavigationAudio(std::int32_t audioId, AudioPlayPriority priority) {
  if (Speaks(AudioGuidance::Directions)) PlayAudio(audioId, priority);
}

void AudioManager::PlayGettingRoutePlanAudio(const Host::NavigationParameters& parameters) {
  if (!Speaks(AudioGuidance::Directions)) return;
  PlayAudio({AudioData::Recorded(planningClip),
             AudioData::Recorded(routeStyleClip(parameters.getComputationMode()))},
            PLAY_PRIORITY_NORMAL);
}

void AudioManager::PlayCameraAhead() {
  if (!Speaks(AudioGuidance::Traffic)) return;
  PlayAudio({AudioData::Recorded(cameraClip), AudioData::Recorded(aheadClip)},
            PLAY_PRIORITY_NORMAL);
}

void AudioManager::PlaySpeedTrap(std::int32_t distance) {
  if (!Speaks(AudioGuidance::Traffic)) return;
  PlayAudio(composer_.CreateSpeedTrapPrompt(distance), PLAY_PRIORITY_NORMAL);
}

void AudioManager::PlayIncident(std::int32_t distance, std::int32_t incidentType,
                                const std::shared_ptr<AudioDataNode>& streetAudio,
                                const std::shared_ptr<AudioDataNode>& locationAudio,
                                std::int32_t laneClosed) {
  if (!Speaks(AudioGuidance::Traffic)) return;
  PlayAudio(composer_.CreateIncidentPrompt(distance, incidentType, streetAudio, locationAudio,
                                           laneClosed),
            PLAY_PRIORITY_NORMAL);
}

void AudioManager::PlayAudio(std::int32_t audioId, AudioPlayPriority priority) {
  PlayAudio(Clips{AudioData::Recorded(audioId)}, priority);
}

void AudioManager::PlayAudio(const Clips& clips, AudioPlayPriority priority) {
  if (inPhoneCall_) return logAudio("block play request because user is in phone call.");
  logAudio("Play audio: " + spell(clips, ',', forTheLog));
  if (isPlaying_) {
    if (priority == PLAY_PRIORITY_LOW) return;
    if (priority == PLAY_PRIORITY_HIGH) StopPlaying();
  }
  for (const auto& buffer : stores_.Playable(clips)) StartPlaying(*buffer);
}

void AudioManager::StartPlaying(const std::string& bytes) {
  broadcast(Host::PlayAudio().setByteStream(bytes));
  logAudio("Send Events::PlayAudio dataSize = " + std::to_string(bytes.size()));
}

void AudioManager::StopPlaying() {
  logAudio("Send Events::StopPlaying");
  broadcast(Host::StopPlaying());
}

std::shared_ptr<AudioDataNode> AudioManager::BuildTTSAudioNode(
    std::optional<std::int32_t> turnType, const std::string& streetName) const {
  std::string words = streets_.ParseStreet(streetName);
  if (words.empty()) return nullptr;
  auto node = std::make_shared<AudioDataNode>();
  const std::int32_t preposition = turnType ? GetPrepId(*turnType) : TextToResourceId("to");
  if (preposition > 0)
    node->children.push_back(AudioDataNode::Leaf(AudioData::Recorded(preposition)));
  node->children.push_back(AudioDataNode::Leaf(AudioData::Synthesized(std::move(words))));
  return node;
}

void AudioManager::handle(const Host::PlayErrorRequest& report) {
  logAudio("Receive Events::PlayResponse " +
           (report.hasError() ? std::to_string(report.getError()) : ""));
}

void AudioManager::handle(const Host::OnPlayerStateChangeRequest& report) {
  logAudio("Receive Internal::OnPlayerStateChange " + std::to_string(report.getState()));
  isPlaying_ = report.getState() == Host::AudioPlayState_Playing;
}

void AudioManager::handle(const Host::ApplicationLifecycletransitionRequest& change) {
  const auto transition = change.getTransition();
  if (transition == Host::ApplicationLifecycleTransition_PhoneCallStarted) inPhoneCall_ = true;
  if (transition == Host::ApplicationLifecycleTransition_PhoneCallEnded) inPhoneCall_ = false;
}

void AudioManager::handle(const Host::DsrBeginRecordingRequest& request) {
  if (request.hasAudioFileFormat()) SetAudioFormat(request.getAudioFileFormat());
  if (request.hasAudioFilePath()) {
    const std::string& path = request.getAudioFilePath();
    if (!SimpleFileSystem::IsDirectory(path))
      logAudio("AudioFilePath " + path + " does not include audios directory.");
    stores_.SetAudioFilePath(path);
  }
  if (request.hasAudioRuleFilePath()) {
    const std::string& path = request.getAudioRuleFilePath();
    if (!SimpleFileSystem::IsDirectory(path))
      logAudio("AudioRuleFilePath " + path + " does not include rules directory.");
    rules_.SetRuleFilePath(path);
  }
}

void AudioManager::handle(const Events::Internal::AudioDataVector& prompt) {
  const auto node = std::make_shared<AudioDataNode>();
  node->FromAudioVector(prompt.allData());
  PlayAudio(FlattenSequence(node), PLAY_PRIORITY_HIGH);
}

}  // namespace Qz::Guidance
