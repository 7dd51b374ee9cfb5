/*
 * Tests the host's entry to the navigation system: its start, stop and restart, its settings, its
 * snapshots and its text escaping. The system and its main bus are shared by the whole process, so
 * each test has to let go of its instance before another can start. Latches make the tests wait
 * for what happens on the bus thread.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <latch>
#include <stdexcept>

#include "foundation/Factory.h"
#include "foundation/tasks/TaskManager.h"
#include "foundation/util/FileSystem.h"
#include "foundation/util/Settings.h"
#include "foundation/util/Time.h"
#include "host/JniCodecsInitializer.h"
#include "host/NavigationSDK.h"
#include "host/NavigationSDKUtil.h"
#include "host/SdkSlot.h"
#include "support/TemporaryFolder.h"

namespace {

using Qz::NavigationSDK;

class HostTest : public testing::Test {
 protected:
  // The folder is a member, so it exists before this body runs, and the system's data goes there
  // from the start.
  HostTest() { Qz::Foundation::SimpleFileSystem::SetDataCachePath(folder.path()); }
  void writeSettings(const std::string& text) {
    support::writeFile(folder.path("config/secretSettings.json"), text);
    // The helper keeps what it has read; releasing it makes the next GetInstance() read the new
    // file.
    Qz::Common::SecretSettingFileHelper::ReleaseInstance();
  }
  const support::TemporaryFolder folder;
};

TEST_F(HostTest, OneSystemRunsAtATimeAndCanBeStartedAgain) {
  std::shared_ptr<NavigationSDK> first = NavigationSDK::CreateHybridInstance();
  ASSERT_TRUE(first);
  // While the first instance lives, a second request yields null rather than a shared instance.
  EXPECT_FALSE(NavigationSDK::CreateHybridInstance());
  std::string log;
  EXPECT_TRUE(Qz::Common::SecretSettingFileHelper::GetInstance()->GetValue("EnableLog", log));
  EXPECT_EQ(log, "0");
  first.reset();
  // The instance is a temporary, so it is gone again at the end of this statement.
  EXPECT_TRUE(NavigationSDK::CreateHybridInstance());
}

TEST_F(HostTest, AStopWaitsForRunningCallsAndIsRefusedOnTheBusThread) {
  Qz::SdkSlot slot;
  slot.start();
  std::latch refused(1);
  auto& bus = *Qz::EventManager::EventBus::getMain();
  bus.subscribe<int>(
      [&](const int&) {
        // This runs on the bus thread, where the stop has to return without stopping; that
        // borrow() still succeeds further down proves it.
        slot.stop();
        refused.count_down();
      },
      &refused);
  bus.broadcast(1);
  refused.wait();
  bus.unsubscribe(&refused);

  // Holding this pointer keeps the system running, so both stops below have to wait until it is
  // reset.
  std::shared_ptr<NavigationSDK> call = slot.borrow();
  ASSERT_TRUE(call);
  const auto stop = [&] {
    slot.stop();
    EXPECT_FALSE(slot.borrow());
  };
  // Two stops at once: both have to return, and neither may leave anything to borrow. Once
  // borrow() yields null, a stop has begun but cannot have finished.
  std::thread first(stop), second(stop);
  while (slot.borrow()) std::this_thread::yield();
  call->HandleTap("map", 1, 2);
  EXPECT_FALSE(NavigationSDK::CreateHybridInstance()) << "it still runs";
  // This has to come before the joins, or the stops would wait for the call and the test for the
  // stops.
  call.reset();
  first.join();
  second.join();
  slot.start();
  EXPECT_TRUE(slot.borrow());
  slot.stop();
}

// Gives the standard objects, but fails the first time that it is asked for the task manager.
class FailingOnce : public Qz::Foundation::FoundationFactoryDelegate {
 public:
  std::shared_ptr<Qz::Foundation::TaskManager> GetTaskManagerObj() override {
    // exchange() returns the old value: false on the first call, which throws, and true from then
    // on.
    if (!std::exchange(hasFailed, true)) throw std::runtime_error("no threads left");
    return FoundationFactoryDelegate::GetTaskManagerObj();
  }
  std::shared_ptr<Qz::Foundation::Logger> GetLoggerObj() override {
    return FoundationFactoryDelegate::GetLoggerObj();
  }
  std::shared_ptr<Qz::Foundation::Time> GetTimeObj() override {
    return FoundationFactoryDelegate::GetTimeObj();
  }
  std::shared_ptr<Qz::Foundation::SimpleFileSystem::Directory> GetDirectoryObj(
      const std::string& path) override {
    return FoundationFactoryDelegate::GetDirectoryObj(path);
  }
  bool hasFailed = false;
};

TEST_F(HostTest, AStartAfterAFailedOneDeliversEvents) {
  // Workers may ask it until the process ends.
  ASSERT_TRUE(Qz::Foundation::FoundationFactory::LoadFactoryDelegate(new FailingOnce));
  // The failed start must leave nothing behind that makes the next one return null or keeps its
  // bus from delivering.
  EXPECT_THROW(NavigationSDK::CreateHybridInstance(), std::runtime_error);
  const std::shared_ptr<NavigationSDK> sdk = NavigationSDK::CreateHybridInstance();
  ASSERT_TRUE(sdk);
  std::latch delivered(1);
  auto& bus = *Qz::EventManager::EventBus::getMain();
  bus.subscribe<int>([&](const int&) { delivered.count_down(); }, &delivered);
  bus.broadcast(1);
  // If the event is not delivered, the test hangs here instead of failing.
  delivered.wait();
  bus.unsubscribe(&delivered);
}

TEST_F(HostTest, TheSettingsChooseTheHostSidesBit) {
  // A missing value, the text "0" and the number 1, which is no text, all give 2. The texts "1"
  // and "" give 8.
  const std::pair<const char*, int> cases[] = {{R"({})", 2},
                                               {R"({"DeviceType":"0"})", 2},
                                               {R"({"DeviceType":1})", 2},
                                               {R"({"DeviceType":"1"})", 8},
                                               {R"({"DeviceType":""})", 8}};
  for (const auto& [settings, id] : cases) {
    writeSettings(settings);
    EXPECT_EQ(JniCodecsInitializer::hostBusIdOfDevice(), id) << settings;
  }
}

// Reports more bytes than fit, as an engine may whose picture is larger than asked for.
class BoastfulMap : public Qz::MapEngine::MapSurface {
 public:
  std::shared_ptr<IQzMapEngine> CreateAndInitMapEngine(const std::string&) override { return {}; }
  std::shared_ptr<IQzMapEngine> GetMapEnginePtr() override { return {}; }
  void UpdateAndRender() override {}
  void StartBuildThread(std::uint32_t) override {}
  void StopBuildThread() override {}
  void HandleTouchEvent(const Qz::MapEngine::TouchEvent&) override {}
  std::int32_t GetOGLEngineState(const std::string&) override { return 0; }
  void GetSnapshot(const std::string&, int, int, int width, int height, void* buffer,
                   int& filledSize) override {
    // Fills just the bytes the picture needs, so only the size reported next is untrue.
    std::memset(buffer, 1, size_t{4} * width * height);
    filledSize = 1'000'000;
  }
};

TEST(Snapshot, HoldsNoMoreThanItsPixelsAndRefusesAbsurdSizes) {
  BoastfulMap map;
  // 3 x 2 pixels of 4 bytes make 24. In 32 bits, 65536 x 65536 would wrap to 0, and 32768 x 32769
  // x 4 to 131072, which would look like a usable size.
  const std::tuple<int, int, size_t> cases[] = {
      {3, 2, 24}, {0, 5, 0}, {5, -1, 0}, {65536, 65536, 0}, {32768, 32769, 0}};
  for (const auto& [width, height, size] : cases)
    EXPECT_EQ(NavigationSDK::TakeSnapshot(map, "view", 0, 0, width, height).size(), size)
        << width << " x " << height;
}

TEST(NavigationSDKUtil, ReplacesWhatMarkupReadsOtherwise) {
  // The apostrophe, tab, quotes and line feed are each replaced, the tab by four spaces; the
  // carriage return stays.
  std::string text = "it's\t\"so\"\r\n";
  Qz::replaceSpecialCharacters(text);
  EXPECT_EQ(text, "it%27s    &quot;so&quot;\r<br>");
}

}  // namespace
