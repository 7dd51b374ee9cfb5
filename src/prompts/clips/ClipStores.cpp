#include "prompts/clips/ClipStores.h"

#include "foundation/util/FileSystem.h"
#include "prompts/common/AudioLog.h"

namespace Qz::Guidance {

using Common::Util;
using Foundation::SimpleFileSystem;

namespace {

void logFailure(const std::string& operation, int result, const std::string& folder) {
  if (result == SimpleFileSystem::Success) return;
  logAudio(operation + " fail  err = " + std::to_string(result) + " path = " + folder);
}

}  // namespace

void ClipStores::SetAudioFilePath(const std::string& folder) {
  const std::lock_guard lock(settingsLock_);
  audioFilePath_ = folder;
}

void ClipStores::SetAudioFormat(const std::string& name) {
  const bool isKnown = name == "mp3" || name == defaultFormat || name == "amr";
  if (!name.empty() && !isKnown) logAudio.error("Audio format not supported: ", name);
  const std::lock_guard lock(settingsLock_);
  audioFormat_ = isKnown ? name : defaultFormat;
}

AudioFormat ClipStores::GetAudioFormat() const {
  const std::lock_guard lock(settingsLock_);
  return audioFormat_ == "amr" ? AudioFormat::Amr : AudioFormat::Mp3;
}

std::string ClipStores::GetCurrentAudioPath(AudioResourceType store) const {
  if (store == RESOURCE_PRELOADED) {
    const std::lock_guard lock(settingsLock_);
    return audioFilePath_;
  }
  if (store != RESOURCE_DYNAMIC && store != RESOURCE_TTS) return {};
  return SimpleFileSystem::ConcatenatePath(
      SimpleFileSystem::GetDataCachePath(),
      store == RESOURCE_TTS ? "navaudio/tts" : "navaudio/dynamic");
}

std::string ClipStores::RecordedPath(std::int32_t audioId) const {
  const std::string folder =
      GetCurrentAudioPath(audioId < firstDynamicAudioId ? RESOURCE_PRELOADED : RESOURCE_DYNAMIC);
  const std::lock_guard lock(settingsLock_);
  return SimpleFileSystem::ConcatenatePath(folder, std::to_string(audioId) + '.' + audioFormat_);
}

std::string ClipStores::TtsPath(std::int32_t fileNumber) const {
  return SimpleFileSystem::ConcatenatePath(GetCurrentAudioPath(RESOURCE_TTS),
                                           std::to_string(fileNumber));
}

bool ClipStores::CheckAudioCache(const std::shared_ptr<AudioData>& clip) const {
  if (!clip) return false;
  if (!clip->data.empty()) return true;
  if (clip->isTts) {
    const std::lock_guard lock(ttsLock_);
    return ttsFiles_.contains(clip->text);
  }
  return clip->audioId < firstDynamicAudioId || Util::GetFileSize(RecordedPath(clip->audioId)) > 0;
}

std::string ClipStores::GetAudioData(const AudioData& clip) const {
  if (!clip.isTts) return Util::ReadFileFromPath(RecordedPath(clip.audioId));
  const std::lock_guard lock(ttsLock_);
  const auto file = ttsFiles_.find(clip.text);
  return file == ttsFiles_.end() ? "" : Util::ReadFileFromPath(TtsPath(file->second));
}

Clips ClipStores::MergeAudioData(const Clips& clips) const {
  Clips filled;
  filled.reserve(clips.size());
  for (const auto& clip : clips) {
    if (!clip) continue;
    AudioData& copy = *filled.emplace_back(std::make_shared<AudioData>(*clip));
    if (copy.data.empty()) copy.data = GetAudioData(copy);
  }
  return filled;
}

Buffers ClipStores::Playable(const Clips& clips) const {
  Buffers buffers = AudioMerger::MultiMerge(MergeAudioData(clips), GetAudioFormat());
  std::erase_if(buffers, [](const auto& buffer) { return !buffer || buffer->empty(); });
  return buffers;
}

void ClipStores::AddAudio(const AudioData& clip) {
  if (clip.data.empty()) return;
  if (clip.isTts) {
    const std::lock_guard lock(ttsLock_);
    CheckAndCreateAudioDirectory(RESOURCE_TTS);
    const auto next = static_cast<std::int32_t>(ttsFiles_.size());
    const auto [file, isNew] = ttsFiles_.try_emplace(clip.text, next);
    if (!Util::ReplaceFileAtPath(TtsPath(file->second), clip.data) && isNew) ttsFiles_.erase(file);
  } else if (clip.audioId >= firstDynamicAudioId) {
    CheckAndCreateAudioDirectory(RESOURCE_DYNAMIC);
    Util::ReplaceFileAtPath(RecordedPath(clip.audioId), clip.data);
  }
}

void ClipStores::CheckAndCreateAudioDirectory(AudioResourceType store) const {
  const std::string folder = GetCurrentAudioPath(store);
  if (SimpleFileSystem::IsDirectory(folder)) return;
  logFailure("CheckAndCreateAudioDirectory()", SimpleFileSystem::MakeDirectory(folder), folder);
}

void ClipStores::RemoveTemporaryFiles() {
  const std::lock_guard lock(ttsLock_);
  for (const AudioResourceType store : {RESOURCE_DYNAMIC, RESOURCE_TTS}) {
    const std::string folder = GetCurrentAudioPath(store);
    logFailure("RemoveTemporaryFiles()", SimpleFileSystem::DeleteDirectory(folder), folder);
  }
  ttsFiles_.clear();
}

}  // namespace Qz::Guidance
