#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "bus/EventHandler.h"
#include "messages/internal/DigitalSpeechRecognition.h"
#include "messages/public/NavigationSDKBase/ApplicationLifecycleEvents.h"
#include "messages/public/NavigationSDKBase/AudioPlayerEvents.h"
#include "messages/public/NavigationSDKBase/DigitalSpeechRecognitionEvents.h"
#include "messages/public/NavigationSDKBase/NavigationData.h"
#include "prompts/AudioComposer.h"
#include "prompts/GuidanceListener.h"
#include "prompts/RecognitionCommands.h"
#include "prompts/clips/ClipRequests.h"
#include "prompts/clips/ClipStores.h"
#include "prompts/records/NavAudioComposeParam.h"
#include "prompts/rules/AudioRuleManager.h"
#include "prompts/streets/StreetAudioParser.h"

namespace Qz::Guidance {

// What a request does while the host's player is playing.
enum AudioPlayPriority : std::int32_t {
  PLAY_PRIORITY_LOW = 0,     // it is dropped
  PLAY_PRIORITY_NORMAL = 1,  // it is sent as well
  PLAY_PRIORITY_HIGH = 2,    // the player is stopped first
};

// Which prompts are spoken; a bit for each kind.
enum class AudioGuidance : std::int32_t { None = 0, Traffic = 1, Directions = 2, Both = 3 };

// Spoken guidance: words prompts, finds their clips and hands them to the host's player as
// PlayAudio events, one for each run of recorded clips and one for each synthesized clip. Nothing
// is played during a phone call.
//
// After Init any thread may call it. It is neither made nor destroyed inside a bus handler.
class AudioManager
    : EventManager::EventHandlers<
          DerUvo::Events::PlayErrorRequest, DerUvo::Events::OnPlayerStateChangeRequest,
          DerUvo::Events::ApplicationLifecycletransitionRequest,
          DerUvo::Events::DsrBeginRecordingRequest, Events::Internal::AudioDataVector>,
      EventManager::EventSources<DerUvo::Events::PlayAudio, DerUvo::Events::StopPlaying> {
 public:
  AudioManager();
  ~AudioManager() override;

  // Reads the street tables from the resource path. The listener may be null; it outlives all
  // calls.
  void Init(GuidanceListener* navigationService);

  // ---- The host's settings. At first nothing is spoken, and distances are in feet and miles.
  void SetStoragePath(const std::string& ruleFilePath, const std::string& audioFilePath);
  void SetAudioFormat(const std::string& name) { stores_.SetAudioFormat(name); }
  void SetAudioLevel(AudioGuidance level);
  void SetDistanceUnit(DerUvo::Events::DistanceUnit unit) { composer_.SetDistanceUnit(unit); }

  // ---- Directions. A prompt that the driver asked for interrupts, speaks the distance as it was
  // measured, and is reported to the listener.
  void PlayGuidanceAudio(const NavAudioComposeParam& param, bool userRequested);
  void PlayNavigationAudio(std::int32_t audioId, AudioPlayPriority priority);
  void PlayGettingRoutePlanAudio(const DerUvo::Events::NavigationParameters& parameters);

  // ---- Alerts; distances in metres. Either node may be empty.
  void PlayCameraAhead();
  void PlaySpeedTrap(std::int32_t distance);
  void PlayIncident(std::int32_t distance, std::int32_t incidentType,
                    const std::shared_ptr<AudioDataNode>& streetAudio,
                    const std::shared_ptr<AudioDataNode>& locationAudio, std::int32_t laneClosed);

  // ---- The player, whatever the level.
  void PlayAudio(const Clips& clips, AudioPlayPriority priority);
  void PlayAudio(std::int32_t audioId, AudioPlayPriority priority);
  void StopPlaying();
  // As the host last reported it.
  bool IsPlayingAudio() const { return isPlaying_; }

  // ---- The clips of a route.
  // The street's name as a synthesized clip without bytes, behind the preposition of the turn that
  // leads into it (a RouteTurnType; none at the start of a route). Empty when nothing can be said.
  std::shared_ptr<AudioDataNode> BuildTTSAudioNode(std::optional<std::int32_t> turnType,
                                                   const std::string& streetName) const;
  bool CheckAudioCache(const std::shared_ptr<AudioData>& clip) const {
    return stores_.CheckAudioCache(clip);
  }
  void AddAudioRequests(const Clips& clips) { requests_.AddAudioRequests(clips); }
  void CancelAllAudioRequests() { requests_.CancelAllAudioRequests(); }
  // Deletes all clips that were fetched or synthesized.
  void RemoveTemporaryFiles() { stores_.RemoveTemporaryFiles(); }
  // The same, and forgets requests and loaded rules. The host's folders stay as they are.
  void ClearStatus();

 private:
  void handle(const DerUvo::Events::PlayErrorRequest& report) override;
  void handle(const DerUvo::Events::OnPlayerStateChangeRequest& report) override;
  void handle(const DerUvo::Events::ApplicationLifecycletransitionRequest& change) override;
  void handle(const DerUvo::Events::DsrBeginRecordingRequest& request) override;
  void handle(const Events::Internal::AudioDataVector& prompt) override;

  bool Speaks(AudioGuidance kind) const;
  void StartPlaying(const std::string& bytes);

  GuidanceListener* listener_ = nullptr;
  std::atomic<AudioGuidance> level_ = AudioGuidance::None;
  std::atomic<bool> isPlaying_ = false;
  std::atomic<bool> inPhoneCall_ = false;

  ClipStores stores_;
  ClipRequests requests_{stores_};
  AudioRuleManager rules_;
  AudioComposer composer_{stores_, rules_};
  RecognitionCommands commands_{stores_, rules_};
  StreetAudioParser streets_;
};

}  // namespace Qz::Guidance
