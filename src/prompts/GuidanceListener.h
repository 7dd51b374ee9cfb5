#pragma once

#include <string>

namespace Qz::Guidance {

// Who hears how a driver's request for a prompt ended: the navigation service, which hands it to
// its route follower when it has one.
class GuidanceListener {
 public:
  virtual ~GuidanceListener() = default;

  // Called inside AudioManager::PlayGuidanceAudio, on its thread and under none of its locks.
  // `text` is what can be spelled of the prompt; `detail` is empty.
  virtual void PlayAudioResponse(bool success, const std::string& text,
                                 const std::string& detail) = 0;
};

}  // namespace Qz::Guidance
