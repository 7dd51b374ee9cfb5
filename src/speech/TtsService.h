#pragma once

#include <functional>
#include <list>
#include <memory>
#include <mutex>
#include <string>

#include "bus/EventHandler.h"
#include "messages/internal/TextToSpeech.h"
#include "messages/internal/TtsDownload.h"
#include "speech/TtsEngine.h"

namespace Qz::Foundation {
class TaskManager;
}

namespace Qz::Tts {

// Answers each GetTts that is not cancelled with one TtsResponse, in the order of their coming,
// from the task manager's threads. Texts wait while a voice that TtsDataReady announced is loaded;
// without a voice they are answered with a failure, so that no asker waits for a download.
//
// Any thread may call it. It is neither made nor let go inside a bus handler.
class TtsService
    : public std::enable_shared_from_this<TtsService>,
      EventManager::EventHandlers<Events::Internal::GetTts, Events::Internal::CancelTts,
                                  Events::Internal::TtsDataReady>,
      EventManager::EventSources<Events::Internal::TtsResponse> {
 public:
  static std::shared_ptr<TtsService> CreateInstance();
  ~TtsService() override;

  // Nothing is done before it; call it before the bus thread starts.
  void Init(std::shared_ptr<Foundation::TaskManager> taskManager);

  // Loads the voice of a folder in the background. If that fails, the present voice stays.
  void InitEngine(const std::string& path);
  // Drops the waiting texts and the voice; the latter in the background unless `synchronous`.
  void ReleaseEngine(bool synchronous);
  void CancelRequests();

 private:
  TtsService();

  void handle(const Events::Internal::GetTts& request) override;
  void handle(const Events::Internal::CancelTts& request) override;
  void handle(const Events::Internal::TtsDataReady& news) override;

  bool Post(std::function<void()> work);
  void StartNext();
  void ThreadTask(const std::string& text);
  void InitTask(const std::string& path);
  void ReleaseTask();

  // No thread holds both locks.
  std::mutex engineLock_;
  std::unique_ptr<TtsEngine> engine_;  // guarded by engineLock_; null unless it is ready

  std::mutex queueLock_;  // guards all below
  std::shared_ptr<Foundation::TaskManager> taskManager_;
  std::list<std::string> queue_;
  bool isSpeaking_ = false;  // a ThreadTask is posted or running
  int voicesLoading_ = 0;
};

}  // namespace Qz::Tts
