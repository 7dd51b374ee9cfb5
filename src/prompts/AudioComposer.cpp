#include "prompts/AudioComposer.h"

#include "foundation/util/TaggedLog.h"
#include "prompts/clips/ClipStores.h"
#include "prompts/rules/AudioRuleManager.h"

namespace Qz::Guidance {
namespace {

using Kind = NavAudioComposeParam;

constexpr std::int32_t distancePlaceholder = -2;
constexpr std::int32_t northClip = 43;  // then east, south and west

// Turn types, and the codes under which the rules know them.
constexpr std::int32_t firstArrival = 17, lastArrival = 19, firstArrivalWithClips = 123;
constexpr std::int32_t enterRoundabout = 101, leaveRoundabout = 102, enterRoundaboutCode = 20;

constexpr Common::TaggedLog log{"AudioComposer"};

std::int32_t directionClip(std::int32_t heading) {
  return heading < 46 || heading > 315 ? northClip : northClip + 1 + (heading - 46) / 90;
}

std::int32_t turnCode(std::int32_t turnType) {
  const bool isRoundabout = turnType == enterRoundabout || turnType == leaveRoundabout;
  return isRoundabout ? turnType - enterRoundabout + enterRoundaboutCode : turnType;
}

std::shared_ptr<AudioDataNode> serverPrompt(const NavAudioComposeParam& param) {
  if (param.audioType == Kind::ACTION) return param.actionAudio;
  if (param.audioType == Kind::PREP) return param.prepareAudio;
  return param.audioType == Kind::INFO ? param.infoAudio : nullptr;
}

}  // namespace

void AudioComposer::SetDistanceUnit(std::int32_t unit) {
  if (unit == 0 || unit == 1) distanceUnit_ = unit;
}

Clips AudioComposer::CreatePrompt(const NavAudioComposeParam& param, bool roundDistance) const {
  if (const auto prompt = IfAvailable(serverPrompt(param))) {
    log("CreatePrompt() return pure server driven audios.");
    return CheckDistanceNode(AtDistance(param.distance, roundDistance), prompt);
  }
  if (param.audioType != Kind::ADI) return WordManeuver(param, roundDistance);
  if (!param.dataAudio) {
    log("CreatePrompt() return empty vector for no segment for ADI.");
    return {};
  }
  return CreateAdiPrompt(param.dataAudio, directionClip(param.heading));
}

Clips AudioComposer::CheckDistanceNode(const RuleParameter& rp,
                                       const std::shared_ptr<AudioDataNode>& source) const {
  Clips clips;
  for (const auto& clip : FlattenSequence(source)) {
    const Clips spoken = clip->audioId == distancePlaceholder
                             ? WordByRule(RuleParameter::Distance, rp)
                             : Clips{clip};
    clips.insert(clips.end(), spoken.begin(), spoken.end());
  }
  return clips;
}

Clips AudioComposer::WordManeuver(const NavAudioComposeParam& param, bool roundDistance) const {
  const bool isAction = param.audioType == Kind::ACTION;
  if (!isAction && param.distance <= 1) {
    log("CreatePrompt() return empty vector for distance too small.");
    return {};
  }
  RuleParameter rp = AtDistance(param.distance, roundDistance);
  rp.turnType = turnCode(param.turnType);
  rp.exitNumber = param.exitNumber;
  rp.exitLetter = param.exitLetter;
  rp.tightTurn = param.tightTurn && !isAction && param.audioType != Kind::INFO;
  rp.nextTurnType = turnCode(param.nextTurnType);
  rp.nextExitNumber = param.nextExitNumber;
  rp.nextExitLetter = param.nextExitLetter;
  if (rp.turnType == enterRoundaboutCode) {  // its exit belongs to the segment inside it
    rp.exitNumber = param.nextExitNumber;
    rp.tightTurn = false;
  }
  if (rp.turnType >= firstArrival && rp.turnType <= lastArrival && param.destinationAudio) {
    rp.turnType += firstArrivalWithClips - firstArrival;
    rp.dataAudio = param.destinationAudio;
    rp.destinationPrompt = true;
  } else {
    rp.dataAudio = IfAvailable(param.nextDataAudio);
    rp.nextDataAudio = IfAvailable(param.secondNextDataAudio);
  }
  return WordByRule(isAction ? RuleParameter::NavAction : RuleParameter::NavInfo, rp,
                    "CreatePrompt() return empty vector for no rule.");
}

// Half a name is worse than none.
std::shared_ptr<AudioDataNode> AudioComposer::IfAvailable(
    const std::shared_ptr<AudioDataNode>& name) const {
  if (!name) return nullptr;
  for (const auto& child : name->children)
    if (!child || !stores_.CheckAudioCache(child->audio)) return nullptr;
  return name;
}

Clips AudioComposer::CreateAdiPrompt(const std::shared_ptr<AudioDataNode>& dataAudio,
                                     std::int32_t directionId) const {
  RuleParameter rp;
  rp.dataAudio = IfAvailable(dataAudio);
  rp.directionId = directionId;
  return WordByRule(RuleParameter::NavAdi, rp,
                    "CreatePrompt() return empty vector for no rule for ADI.");
}

Clips AudioComposer::CreateSpeedTrapPrompt(std::int32_t distance) const {
  return WordByRule(RuleParameter::TrafficSpeedTrap, AtDistance(distance, true));
}

Clips AudioComposer::CreateIncidentPrompt(std::int32_t distance, std::int32_t incidentType,
                                          const std::shared_ptr<AudioDataNode>& streetAudio,
                                          const std::shared_ptr<AudioDataNode>& locationAudio,
                                          std::int32_t laneClosed) const {
  RuleParameter rp = AtDistance(distance, true);
  rp.incidentType = incidentType;
  rp.laneClosed = laneClosed;
  rp.dataAudio = IfAvailable(streetAudio);
  rp.locationAudio = IfAvailable(locationAudio);
  return WordByRule(RuleParameter::TrafficInfo, rp);
}

RuleParameter AudioComposer::AtDistance(std::int32_t distance, bool round) const {
  RuleParameter rp;
  rp.distance = distance;
  rp.distanceUnit = distanceUnit_;
  rp.roundDistance = round;
  return rp;
}

Clips AudioComposer::WordByRule(RuleParameter::RuleType type, const RuleParameter& rp,
                                const char* logWithoutRule) const {
  if (const auto rule = rules_.GetAudioRule(type)) return rule->CreateAudioData(rp, rules_);
  if (logWithoutRule) log(logWithoutRule);
  return {};
}

}  // namespace Qz::Guidance
