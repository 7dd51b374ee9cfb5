#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "prompts/records/NavAudioComposeParam.h"
#include "prompts/rules/RuleParameter.h"

namespace Qz::Guidance {

class AudioRuleManager;
class ClipStores;

// Chooses the clips of a prompt: the server's own with the distance filled in, or what the rules
// say. A prompt that can't be worded is an empty list. Any thread may call it.
class AudioComposer {
 public:
  AudioComposer(const ClipStores& stores, AudioRuleManager& rules)
      : stores_(stores), rules_(rules) {}

  // 0: metres and kilometres; 1, as at first: feet and miles. Other values are ignored.
  void SetDistanceUnit(std::int32_t unit);
  std::int32_t GetDistanceUnit() const { return distanceUnit_; }

  Clips CreatePrompt(const NavAudioComposeParam& param, bool roundDistance) const;
  Clips CreateAdiPrompt(const std::shared_ptr<AudioDataNode>& dataAudio,
                        std::int32_t directionId) const;
  Clips CreateSpeedTrapPrompt(std::int32_t distance) const;
  Clips CreateIncidentPrompt(std::int32_t distance, std::int32_t incidentType,
                             const std::shared_ptr<AudioDataNode>& streetAudio,
                             const std::shared_ptr<AudioDataNode>& locationAudio,
                             std::int32_t laneClosed) const;
  Clips CreateIncidentPrompt(const std::shared_ptr<AudioDataNode>& streetAudio,
                             std::int32_t distance, std::int32_t laneClosed) const {
    return CreateIncidentPrompt(distance, 1, streetAudio, nullptr, laneClosed);
  }

 private:
  RuleParameter AtDistance(std::int32_t distance, bool round) const;
  Clips CheckDistanceNode(const RuleParameter& rp,
                          const std::shared_ptr<AudioDataNode>& source) const;
  Clips WordManeuver(const NavAudioComposeParam& param, bool roundDistance) const;
  std::shared_ptr<AudioDataNode> IfAvailable(const std::shared_ptr<AudioDataNode>& name) const;
  Clips WordByRule(RuleParameter::RuleType type, const RuleParameter& rp,
                   const char* logWithoutRule = nullptr) const;

  const ClipStores& stores_;
  AudioRuleManager& rules_;
  std::atomic<std::int32_t> distanceUnit_ = 1;
};

}  // namespace Qz::Guidance
