#pragma once

#include <cstdint>
#include <memory>

#include "prompts/records/AudioDataNode.h"

namespace Qz::Guidance {

// All that one guidance prompt is made from: the segment being driven, the two behind it and the
// route's destination. Copies share the nodes.
struct NavAudioComposeParam {
  enum AudioType : std::int32_t {
    PREP = 0,    // some way before the maneuver
    ACTION = 1,  // at the maneuver
    INFO = 2,    // long before it
    ADI = 3,     // at the start: where the present road leads
  };

  // The server's ready-made prompts for the present segment.
  std::shared_ptr<AudioDataNode> actionAudio;
  std::shared_ptr<AudioDataNode> prepareAudio;
  std::shared_ptr<AudioDataNode> infoAudio;

  std::shared_ptr<AudioDataNode> dataAudio;  // the name of the present road
  bool tightTurn = false;                    // the turn after this one follows closely
  std::int32_t turnType = 0;                 // a RouteTurnType
  std::int32_t exitNumber = 0;               // -1: none
  std::int32_t exitLetter = 0;               // 2 for "1B"; 0: none

  std::shared_ptr<AudioDataNode> nextDataAudio;
  bool nextTightTurn = false;
  std::int32_t nextTurnType = 0;
  std::int32_t nextExitNumber = 0;
  std::int32_t nextExitLetter = 0;

  std::shared_ptr<AudioDataNode> secondNextDataAudio;
  std::shared_ptr<AudioDataNode> destinationAudio;

  std::int32_t distance = 0;  // metres to the maneuver
  AudioType audioType = PREP;
  std::int32_t heading = 0;  // of the present road, degrees from north; -1: unknown
};

}  // namespace Qz::Guidance
