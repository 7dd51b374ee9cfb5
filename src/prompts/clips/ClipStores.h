#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "prompts/joining/AudioMerger.h"
#include "prompts/records/AudioData.h"

namespace Qz::Guidance {

enum AudioResourceType : std::int32_t {
  RESOURCE_PRELOADED = 0,  // "<id>.<format>" in the host's folder, which is only read
  RESOURCE_DYNAMIC = 1,    // the same in "navaudio/dynamic" of the data cache path
  RESOURCE_TTS = 2,        // numbered files in "navaudio/tts"; only memory knows their texts
};

// The three folders that hold the clips' bytes. Any thread may call it, but only one at a time may
// add recorded clips.
class ClipStores {
 public:
  void SetAudioFilePath(const std::string& folder);
  // "mp3", "mp3hi" or "amr"; any other name counts as "mp3hi".
  void SetAudioFormat(const std::string& name);
  AudioFormat GetAudioFormat() const;
  std::string GetCurrentAudioPath(AudioResourceType store) const;

  // Whether the bytes can be had without a request. The host's clips are taken to be there.
  bool CheckAudioCache(const std::shared_ptr<AudioData>& clip) const;
  // What the stores hold for a clip; empty when they hold nothing.
  std::string GetAudioData(const AudioData& clip) const;
  // Copies of the clips, with the bytes that they lack filled in.
  Clips MergeAudioData(const Clips& clips) const;
  // The clips loaded and joined; no buffer is empty.
  Buffers Playable(const Clips& clips) const;

  // Keeps a dynamic or synthesized clip, unless it has no bytes or can't be written.
  void AddAudio(const AudioData& clip);
  void RemoveTemporaryFiles();

 private:
  static constexpr char defaultFormat[] = "mp3hi";

  void CheckAndCreateAudioDirectory(AudioResourceType store) const;
  std::string RecordedPath(std::int32_t audioId) const;
  std::string TtsPath(std::int32_t fileNumber) const;

  mutable std::mutex settingsLock_;          // nothing is taken under it
  std::string audioFilePath_;                // guarded by settingsLock_
  std::string audioFormat_ = defaultFormat;  // guarded by settingsLock_

  mutable std::mutex ttsLock_;                    // taken after the requests' lock
  std::map<std::string, std::int32_t> ttsFiles_;  // guarded by ttsLock_, as the files are
};

}  // namespace Qz::Guidance
