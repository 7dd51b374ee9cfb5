#pragma once

#include <cstddef>
#include <mutex>

#include "bus/EventHandler.h"
#include "messages/internal/Navigation.h"
#include "messages/internal/TextToSpeech.h"
#include "prompts/records/AudioData.h"

namespace Qz::Guidance {

class ClipStores;

// Fetches missing clips into the stores, in the order in which they were asked for and one request
// at a time: up to nine recorded clips from the server, or one text from speech synthesis. What an
// answer leaves out may still come later, or be asked for again. Any thread may call it.
class ClipRequests
    : EventManager::EventHandlers<Events::Internal::GetMissingAudioResponse,
                                  Events::Internal::TtsResponse>,
      EventManager::EventSources<Events::Internal::GetMissingAudio, Events::Internal::GetTts,
                                 Events::Internal::CancelTts> {
 public:
  explicit ClipRequests(ClipStores& stores);
  ~ClipRequests() override;

  // Clips that are pending already are skipped.
  void AddAudioRequests(const Clips& clips);
  void CancelAllAudioRequests();

 private:
  void handle(const Events::Internal::GetMissingAudioResponse& answer) override;
  void handle(const Events::Internal::TtsResponse& answer) override;

  void GotAudioResponse(const Clips& answered);
  bool EndsRunningRequest(const Clips& answered) const;
  void FetchPackSendAudioRequests();

  ClipStores& stores_;
  std::mutex requestLock_;  // taken before the stores' locks and the bus's queue
  Clips running_;           // guarded by requestLock_: what the request under way asked for
  Clips waiting_;           // guarded by requestLock_: oldest first
  Clips missed_;            // guarded by requestLock_: what no answer has held yet
};

}  // namespace Qz::Guidance
