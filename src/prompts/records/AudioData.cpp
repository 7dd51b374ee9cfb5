/*
 * Makes clips, copies them from and to internal events, and tells whether two requests want the
 * same clip.
 */
#include "prompts/records/AudioData.h"

#include "messages/internal/Audio.h"

namespace Qz::Guidance {

std::shared_ptr<AudioData> AudioData::Recorded(std::int32_t id) {
  auto clip = std::make_shared<AudioData>();
  clip->audioId = id;
  return clip;
}

std::shared_ptr<AudioData> AudioData::Synthesized(std::string words) {
  auto clip = std::make_shared<AudioData>();
  clip->isTts = true;
  clip->text = std::move(words);
  return clip;
}

void AudioData::FromAudioData(const std::shared_ptr<Events::Internal::AudioData>& event) {
  // An empty event leaves the clip as it was.
  if (event) FromAudioData(*event);
}

void AudioData::FromAudioData(const Events::Internal::AudioData& event) {
  isTts = false;
  audioId = event.getAudioId();
  data = event.getAudioData();
}

void AudioData::ToAudioData(Events::Internal::AudioData& event) const {
  event.setAudioId(audioId).setAudioData(data);
}

bool CompareAudioDataRequest(const std::shared_ptr<AudioData>& a,
                             const std::shared_ptr<AudioData>& b) {
  // Two empty pointers don't match either. The bytes play no part, so a clip that isn't loaded yet
  // equals its loaded copy.
  if (!a || !b || a->isTts != b->isTts) return false;
  return a->isTts ? a->text == b->text : a->audioId == b->audioId;
}

}  // namespace Qz::Guidance
