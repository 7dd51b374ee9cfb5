#include "prompts/clips/ClipRequests.h"

#include <algorithm>

#include "messages/internal/Audio.h"
#include "prompts/clips/ClipStores.h"
#include "prompts/common/AudioLog.h"

namespace Qz::Guidance {

namespace Internal = Events::Internal;

namespace {

constexpr std::size_t clipsPerServerRequest = 9;

auto sameAs(const std::shared_ptr<AudioData>& clip) {
  return [&clip](const auto& other) { return CompareAudioDataRequest(clip, other); };
}

bool holds(const Clips& clips, const std::shared_ptr<AudioData>& clip) {
  return std::ranges::any_of(clips, sameAs(clip));
}

// Whether it was there.
bool take(Clips& clips, const std::shared_ptr<AudioData>& clip) {
  return std::erase_if(clips, sameAs(clip)) > 0;
}

}  // namespace

ClipRequests::ClipRequests(ClipStores& stores)
    : EventHandlers(EventManager::subscribeLater), stores_(stores) {
  joinBus();
}

ClipRequests::~ClipRequests() { leaveBus(); }

void ClipRequests::AddAudioRequests(const Clips& clips) {
  const std::lock_guard lock(requestLock_);
  for (const auto& clip : clips) {
    if (!clip || holds(running_, clip) || holds(waiting_, clip)) continue;
    take(missed_, clip);  // a clip is in one list only
    waiting_.push_back(std::make_shared<AudioData>(*clip));
  }
  FetchPackSendAudioRequests();
}

void ClipRequests::CancelAllAudioRequests() {
  const std::lock_guard lock(requestLock_);
  for (Clips* const pending : {&running_, &waiting_}) {
    for (const auto& clip : *pending) {
      if (!clip->isTts) continue;
      logAudio("Send Internal::CancelTts \"" + clip->text + '"');
      broadcast(Internal::CancelTts().setText(clip->text));
    }
    pending->clear();
  }
  missed_.clear();
}

// Sends the next request, unless one is under way.
void ClipRequests::FetchPackSendAudioRequests() {
  if (!running_.empty() || waiting_.empty()) return;
  Internal::GetMissingAudio request;
  std::string ids;
  for (const auto& clip : waiting_) {
    if (clip->isTts || running_.size() == clipsPerServerRequest) break;
    running_.push_back(clip);
    request.addMissingAudio().setAudioId(clip->audioId);
    ids.append(ids.empty() ? "" : ",").append(std::to_string(clip->audioId));
  }
  if (running_.empty()) {
    const std::string& text = running_.emplace_back(waiting_.front())->text;
    logAudio("Send Internal::GetTts \"" + text + '"');
    broadcast(Internal::GetTts().setText(text));
  } else {
    logAudio("Send Internal::GetMissingAudio " + ids);
    broadcast(request);
  }
  waiting_.erase(waiting_.begin(), waiting_.begin() + std::ssize(running_));
}

void ClipRequests::handle(const Internal::GetMissingAudioResponse& answer) {
  std::string line = "Receive Internal::GetMissingAudioResponse ";
  Clips clips;
  for (const auto& element : answer.allAudioData()) {
    const auto& clip = clips.emplace_back(std::make_shared<AudioData>());
    clip->FromAudioData(element);
    line += "id = " + std::to_string(clip->audioId) +
            " dataSize = " + std::to_string(clip->data.size()) + ", ";
  }
  logAudio(line);
  std::erase_if(clips, [](const auto& clip) { return clip->data.empty(); });
  GotAudioResponse(clips);
}

void ClipRequests::handle(const Internal::TtsResponse& answer) {
  logAudio("Receive Internal::TtsResponse text = " + answer.getText() +
           " dataSize = " + std::to_string(answer.getData().size()));
  const auto clip = AudioData::Synthesized(answer.getText());
  clip->data = answer.getData();
  GotAudioResponse({clip});
}

void ClipRequests::GotAudioResponse(const Clips& answered) {
  const std::lock_guard lock(requestLock_);
  const bool endsRequest = EndsRunningRequest(answered);
  for (const auto& clip : answered)
    if (take(running_, clip) || take(waiting_, clip) || take(missed_, clip))
      stores_.AddAudio(*clip);
  if (endsRequest) {
    // It may have answered a request that was cancelled, and the answer to ours is still to come.
    missed_.insert(missed_.end(), running_.begin(), running_.end());
    running_.clear();
  }
  FetchPackSendAudioRequests();
}

// Answers don't name their request. One without clips is the server's failure; one that holds only
// other clips belongs to a request that was cancelled, and ours is still to come.
bool ClipRequests::EndsRunningRequest(const Clips& answered) const {
  if (answered.empty()) return !running_.empty() && !running_.front()->isTts;
  return std::ranges::any_of(answered, [this](const auto& clip) { return holds(running_, clip); });
}

}  // namespace Qz::Guidance
