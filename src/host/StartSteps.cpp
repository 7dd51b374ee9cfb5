#include "host/StartSteps.h"

#include "foundation/Factory.h"
#include "foundation/util/Settings.h"
#include "foundation/util/Util.h"
#include "services/DayNight.h"
#include "services/DebugSetting.h"
#include "services/Eta.h"

namespace Qz {
namespace {

using Common::SecretSettingFileHelper;
using Common::Util;

void setUpLogging(StartContext& context) {
  const auto settings = SecretSettingFileHelper::GetInstance();
  std::string value;
  if (!settings->GetValue("EnableLog", value)) settings->SetValue("EnableLog", "0");
  context.isLoggingOn = value == "1";
  Util::SetLogger(context.isLoggingOn);
}

void setUpTaskManager(StartContext& context) {
  context.taskManager = Foundation::FoundationFactory::GetTaskManagerObj();
  Util::AttachLogger([&](const auto& logger) { context.taskManager->SetLogger(logger); });
  context.taskManager->Resize(12);
}

void findDataFolder(StartContext& context) {
  context.dataFolder = "/sdcard/quilfex/";
  SecretSettingFileHelper::GetInstance()->GetValue("MapDownloadDataPath", context.dataFolder);
}

// For a service that subscribes as it is made and needs nothing more.
template <typename Service>
void bringUp(StartContext&) {
  Service::GetInstance();
}

// The order numbers leave gaps for the services that are still to come.
struct StartStep {
  int order;
  void (*run)(StartContext&);
};

constexpr StartStep startSteps[] = {
    {60, setUpLogging},        {70, setUpTaskManager},         {90, findDataFolder},
    {202, bringUp<Misc::Eta>}, {203, bringUp<Misc::DayNight>}, {204, bringUp<Misc::DebugSetting>},
};

constexpr bool areInOrder() {
  for (size_t i = 1; i < std::size(startSteps); ++i)
    if (startSteps[i - 1].order >= startSteps[i].order) return false;
  return true;
}
static_assert(areInOrder());

}  // namespace

void runStartSteps(StartContext& context) {
  for (const StartStep& step : startSteps) step.run(context);
}

}  // namespace Qz
