#pragma once

#include <cstdint>
#include <memory>

#include "prompts/records/AudioDataNode.h"

namespace Qz::Guidance {

// The values that one prompt words. Copies share the nodes.
struct RuleParameter {
  // The rule of type n is in the file "<n>.rbn".
  enum RuleType : std::int32_t {
    Distance = 1,
    NavAction = 3,
    NavInfo = 4,
    NavTightTurn = 5,
    NavAdi = 6,
    DsrConfirmAddress = 8,
    DsrConfirmPoi = 9,
    DsrConfirmOtherPoi = 10,
    DsrGetRoute = 11,
    DsrSelectPoi = 12,
    DsrPoiPlayback = 13,
    DsrMultiMatches = 14,
    TrafficInfo = 15,
    DsrPrompt = 16,
    DsrSecondPrompt = 17,
    NavDestination = 18,
    TrafficSpeedTrap = 19,
  };
  using Node = std::shared_ptr<AudioDataNode>;

  std::int32_t distance = 0;      // metres
  std::int32_t distanceUnit = 0;  // 0: metric; 1: imperial
  bool roundDistance = false;

  std::int32_t turnType = 0;
  std::int32_t exitNumber = 0;
  std::int32_t exitLetter = 0;
  Node dataAudio;  // the road, the destination or the incident's street
  Node firstTurnAudio;
  std::int32_t nextTurnType = 0;
  std::int32_t nextExitNumber = 0;
  std::int32_t nextExitLetter = 0;
  Node nextDataAudio;
  Node secondTurnAudio;
  bool tightTurn = false;
  bool destinationPrompt = false;
  std::int32_t directionId = 0;  // the clip of a compass direction

  std::int32_t incidentType = 0;
  Node locationAudio;
  std::int32_t laneClosed = 0;

  // Of speech recognition; only the rule files know what they mean.
  Node dsrAudio1, dsrAudio2, dsrAudio3;
  std::int32_t dsrValue1 = 0, dsrValue2 = 0, dsrValue3 = 0;
  bool dsrFlag = false;
  std::int32_t dsrValue4 = 0;
};

}  // namespace Qz::Guidance
