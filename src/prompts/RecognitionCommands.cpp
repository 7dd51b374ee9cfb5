#include "prompts/RecognitionCommands.h"

#include "messages/internal/Audio.h"
#include "messages/public/NavigationSDKBase/PointOfInterestEvents.h"
#include "prompts/clips/ClipStores.h"
#include "prompts/rules/AudioRuleManager.h"

namespace Qz::Guidance {

namespace Host = DerUvo::Events;
namespace Internal = Events::Internal;

namespace {

constexpr int silentPromptId = 14;

struct Translation {
  Internal::DsrCommandType from;
  Host::DsrCommandType to;
};

constexpr Translation drives[] = {
    {Internal::DsrCommandType_Drive, Host::DsrCommandType_DriveTo},
    {Internal::DsrCommandType_DriveHome, Host::DsrCommandType_DriveHome},
    {Internal::DsrCommandType_DriveWork, Host::DsrCommandType_DriveWork},
    {Internal::DsrCommandType_Resume, Host::DsrCommandType_Resume},
};
constexpr Translation maps[] = {
    {Internal::DsrCommandType_Map, Host::DsrCommandType_ShowMap},
    {Internal::DsrCommandType_MapHome, Host::DsrCommandType_ShowMapHome},
    {Internal::DsrCommandType_MapWork, Host::DsrCommandType_ShowMapWork},
    {Internal::DsrCommandType_MapCurrentLocation, Host::DsrCommandType_ShowMapCurrentLocation},
};

}  // namespace

RecognitionCommands::RecognitionCommands(const ClipStores& stores, AudioRuleManager& rules)
    : EventHandlers(EventManager::subscribeLater), stores_(stores), rules_(rules) {
  joinBus();
}

RecognitionCommands::~RecognitionCommands() { leaveBus(); }

template <typename Event>
void RecognitionCommands::publish(Event event, int publicType,
                                  const Internal::DsrCommand& command) const {
  // A search's type is its category, which may be any number.
  if (publicType >= Host::DsrCommandType_DriveTo && publicType <= Host::DsrCommandType_Resume)
    event.setCommandType(static_cast<Host::DsrCommandType>(publicType));
  for (const auto& prompt : command.allPrompts())
    for (const auto& buffer : convert(prompt)) event.addAudios().setData(*buffer);
  broadcast(event);
}

void RecognitionCommands::handle(const Internal::DsrCommand& command) {
  // An absent type would read as Drive, and start a trip that nobody asked for.
  if (!command.hasCommandType()) return;
  const auto type = command.getCommandType();
  for (const auto& [from, to] : drives) {
    if (type != from) continue;
    Host::DsrCommandDriveTo event;
    if (command.hasNavPoi()) event.setDestPoint(command.getNavPoi());
    publish(event, to, command);
  }
  for (const auto& [from, to] : maps) {
    if (type != from) continue;
    Host::DsrCommandShowMap event;
    if (command.hasPoi()) event.setAnchorPoint(command.getPoi());
    publish(event, to, command);
  }
  if (type == Internal::DsrCommandType_Search) {
    Host::DsrCommandSearch event;
    if (command.hasSearch()) event.setRequest(command.getSearch());
    publish(event, command.getSearch().getCategoryToSearch(), command);
  }
}

Buffers RecognitionCommands::convert(const Internal::DsrPrompt& prompt) const {
  if (prompt.getId() == silentPromptId) return {};
  const auto rule = rules_.GetAudioRule(static_cast<RuleParameter::RuleType>(prompt.getId()));
  if (!rule) return {};
  std::vector<std::int32_t> integers;
  for (int i = 0; i < prompt.intArgsCount(); ++i) integers.push_back(prompt.getIntArgs(i));
  Nodes nodes;
  for (const auto& argument : prompt.allNodeArgs())
    nodes.emplace_back(std::make_shared<AudioDataNode>())->FromAudioVector(argument.allData());
  return stores_.Playable(rule->CreateAudioData(integers, nodes));
}

}  // namespace Qz::Guidance
