/*
 * Applies the host's debug options to the logger and ignores keys that it does not know.
 */
#include "services/DebugSetting.h"

#include "foundation/util/Util.h"
#include "messages/public/NavigationSDKBase/UserManagementData.h"

namespace Qz::Misc {

std::shared_ptr<DebugSetting> DebugSetting::GetInstance() {
  static const auto* const instance =
      new std::shared_ptr<DebugSetting>(std::make_shared<DebugSetting>());
  return *instance;
}

void DebugSetting::handle(const DerUvo::Events::DebugSettingsRequest& request) {
  for (int i = 0; i < request.settingsCount(); ++i) {
    const DerUvo::Events::DebugOption option = request.getSettings(i);
    // Only "1" switches the log on; another value, even "true", switches it off. If the key is
    // repeated, the last entry wins.
    if (option.getKey() == "EnableLog") Common::Util::SetLogger(option.getValue() == "1");
  }
}

}  // namespace Qz::Misc
