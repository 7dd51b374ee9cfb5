#include <gtest/gtest.h>

#include "foundation/util/FileSystem.h"
#include "foundation/util/Util.h"
#include "messages/public/NavigationSDKBase/UserManagementData.h"
#include "services/DebugSetting.h"
#include "support/MainBus.h"
#include "support/TemporaryFolder.h"

namespace {

TEST(DebugSetting, SwitchesTheLog) {
  const support::TemporaryFolder folder;
  Qz::Foundation::SimpleFileSystem::SetDataCachePath(folder.path());
  const auto service = Qz::Misc::DebugSetting::GetInstance();
  const struct {
    const char* key;
    const char* value;
    bool isOn;
  } cases[] = {{"EnableLog", "1", true},
               {"enablelog", "0", true},
               {"EnableLog", "true", false},
               {"Other", "1", false}};
  for (const auto& [key, value, isOn] : cases) {
    Qz::DerUvo::Events::DebugSettingsRequest request;
    request.addSettings().setKey(key).setValue(value);
    support::publish(request);
    const int before = Qz::Common::Util::GetLogFileSize();
    Qz::Common::Util::log_error("Test", "line", false);
    EXPECT_EQ(Qz::Common::Util::GetLogFileSize() > before, isOn) << key << "=" << value;
  }
}

}  // namespace
