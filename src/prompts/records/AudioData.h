#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace Qz::Events::Internal {
class AudioData;
}

namespace Qz::Guidance {

// Recorded clips below this id are in the host's audio folder; the others come from the server.
inline constexpr std::int32_t firstDynamicAudioId = 65536;

// One clip of a prompt: a recording, named by its id, or synthesized speech, named by its text.
// Nobody changes a clip once it is shared.
struct AudioData {
  static std::shared_ptr<AudioData> Recorded(std::int32_t id);
  static std::shared_ptr<AudioData> Synthesized(std::string words);

  // Makes this the event's recorded clip; the text stays.
  void FromAudioData(const std::shared_ptr<Events::Internal::AudioData>& event);
  void FromAudioData(const Events::Internal::AudioData& event);
  void ToAudioData(Events::Internal::AudioData& event) const;

  bool isTts = false;
  std::string text;
  std::int32_t audioId = -1;
  std::string data;  // MP3 or AMR when recorded, else a WAVE file; empty until it is loaded
};

// In speaking order.
using Clips = std::vector<std::shared_ptr<AudioData>>;

// Whether both exist and name the same clip.
bool CompareAudioDataRequest(const std::shared_ptr<AudioData>& a,
                             const std::shared_ptr<AudioData>& b);

}  // namespace Qz::Guidance
