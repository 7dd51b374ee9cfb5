#pragma once

#include <optional>
#include <vector>

#include "follower/FollowerState.h"
#include "follower/route/PromptDecision.h"

namespace Qz::Navigation {

// All that the follower has said, and the clips that it needs for it.
class GuidanceVoice {
 public:
  using Prompt = Guidance::NavAudioComposeParam;
  using ClipEvents = std::vector<Events::Internal::AudioData>;

  explicit GuidanceVoice(FollowerState& state) : state_(state) {}

  // ---- Under the route lock
  // The prompt that is due now, or the instruction of a segment, if the index isn't negative.
  std::optional<Prompt> ChoosePrompt(bool userRequested, int32_t segmentIndex);
  void AddAudio(const Events::Internal::Guidance& guidance);

  // ---- Without it, since clips are read from files
  // False when the prompt isn't spoken.
  bool Play(const Prompt& prompt, bool userRequested);
  void AnnounceReroute();
  void PlayCameraAhead();
  void PlaySpeedTrap(int32_t distance);
  void PlayIncident(int32_t distance, int32_t type, const ClipEvents& street,
                    const ClipEvents& location, int32_t laneClosed);
  // Has the street names of a route spoken that the set doesn't hold yet. `turnInto` leads into its
  // first segment.
  void SynthesizeStreetNames(Route& route, std::optional<int32_t> turnInto);
  void RetrieveTrafficSummaryAudios(const Events::Internal::TrafficSegment& segment);
  void ForgetClips();
  void Silence();

 private:
  std::optional<PromptKind> CheckSegmentAudio(bool repeat);
  bool IsAudioReady(const Segment& segment, PromptKind kind) const;
  Prompt BuildNormalComposeParam(int32_t segmentIndex) const;
  void SendRequestForAudio(const Segment::Audio& node);
  // Empty when there is none; for `Speaker` also when nothing may be said.
  std::shared_ptr<Guidance::AudioManager> Manager() const;
  std::shared_ptr<Guidance::AudioManager> Speaker() const;

  FollowerState& state_;
};

}  // namespace Qz::Navigation
