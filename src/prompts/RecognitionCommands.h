#pragma once

#include "bus/EventHandler.h"
#include "messages/internal/DigitalSpeechRecognition.h"
#include "messages/public/NavigationSDKBase/DigitalSpeechRecognitionEvents.h"
#include "prompts/joining/AudioMerger.h"

namespace Qz::Guidance {

class AudioRuleManager;
class ClipStores;

// Publishes each command that the server has recognised in the driver's speech as its public event,
// with its prompts attached and ready to play. It plays nothing itself. Runs on the bus thread.
class RecognitionCommands : EventManager::EventHandlers<Events::Internal::DsrCommand>,
                            EventManager::EventSources<DerUvo::Events::DsrCommandSearch,
                                                       DerUvo::Events::DsrCommandDriveTo,
                                                       DerUvo::Events::DsrCommandShowMap> {
 public:
  RecognitionCommands(const ClipStores& stores, AudioRuleManager& rules);
  ~RecognitionCommands() override;

 private:
  void handle(const Events::Internal::DsrCommand& command) override;

  Buffers convert(const Events::Internal::DsrPrompt& prompt) const;
  template <typename Event>
  void publish(Event event, int publicType, const Events::Internal::DsrCommand& command) const;

  const ClipStores& stores_;
  AudioRuleManager& rules_;
};

}  // namespace Qz::Guidance
