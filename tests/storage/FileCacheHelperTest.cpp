/*
 * Checks that a helper opens a file cache with the size from the settings, and changes it when a
 * debug request brings a new value. Opening and resizing are posted to a task manager, here one
 * that holds them until run() is called, so a test can look at the state before and after. The
 * cache file "tiles" lies in a temporary folder that the fixture makes the data cache path.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "foundation/util/FileSystem.h"
#include "foundation/util/Settings.h"
#include "storage/FileCacheHelper.h"
#include "support/TemporaryFolder.h"

namespace {

using Qz::Common::FileCache;
using Qz::Common::FileCacheHelper;
using Qz::DerUvo::Events::DebugSettingsRequest;
using Qz::EventManager::EventBus;
using namespace Qz::Foundation;

// Keeps what is posted until the test runs it.
class Tasks : public TaskManager {
 public:
  using Function = std::function<void()>;

  std::shared_ptr<Task> RunTask(std::string, uint32_t, Function function, uint32_t delay,
                                TaskPriority priority, bool periodic) override {
    EXPECT_TRUE(delay == 0 && priority == TaskPriority::Medium && !periodic);
    posted_.push_back(std::move(function));
    return nullptr;
  }
  std::shared_ptr<Task> RunTask(std::string, uint32_t, const std::shared_ptr<Task>&,
                                uint32_t) override {
    return nullptr;
  }
  void Remove(const std::shared_ptr<Task>&) override {}
  void Resize(uint32_t) override {}
  void SetLogger(std::shared_ptr<Logger>) override {}
  void ShutDown() override {}

  // How many there were.
  size_t run() {
    // Takes the list out first, so that work posted by a running function waits for the next run()
    // and does not disturb this loop.
    const std::vector<Function> functions = std::exchange(posted_, {});
    for (const Function& function : functions) function();
    return functions.size();
  }

 private:
  std::vector<Function> posted_;
};

class FileCacheHelperTest : public testing::Test {
 protected:
  FileCacheHelperTest() { SimpleFileSystem::SetDataCachePath(folder_.path()); }

  std::shared_ptr<FileCacheHelper> start(const std::string& setting) {
    // The setting must be stored before Init(), which decides by it whether to post any work.
    Qz::Common::SecretSettingFileHelper::GetInstance()->SetValue("Size", setting);
    const auto helper = FileCacheHelper::MakeShared("tiles", "Size", tasks_);
    helper->Init();
    return helper;
  }

  static void request(const std::string& key, const std::string& value) {
    DebugSettingsRequest request;
    request.addSettings().setKey(key).setValue(value);
    // Dispatched synchronously, so the helper has already reacted, and posted its work if any,
    // when this returns.
    EventBus::getMain()->dispatchSync(request, {});
  }

  support::TemporaryFolder folder_;
  std::shared_ptr<Tasks> tasks_ = std::make_shared<Tasks>();
};

TEST_F(FileCacheHelperTest, OpensTheCacheThatTheSettingsAskFor) {
  const auto helper = start("-1");
  EXPECT_EQ(helper->GetFileCache(), nullptr);
  EXPECT_EQ(tasks_->run(), 1u);
  const std::shared_ptr<FileCache> cache = helper->GetFileCache();
  ASSERT_NE(cache, nullptr);
  const uint8_t data[] = {1};
  cache->Insert("a", data, 1);
  EXPECT_EQ(cache->Find("a", 1000).status, FileCache::Status::Fresh);

  // Neither request posts work: keys are compared with their case, and "much" is no number.
  request("size", "0");
  request("Size", "much");
  EXPECT_EQ(tasks_->run(), 0u);
  request("Size", "0");
  EXPECT_EQ(tasks_->run(), 1u);
  // The open cache is kept and only its limit changes. Callers that hold the pointer notice it at
  // the next insert, which evicts "a".
  EXPECT_EQ(helper->GetFileCache(), cache);
  cache->Insert("b", data, 1);
  EXPECT_EQ(cache->Find("a", 1000).status, FileCache::Status::Missing);
}

TEST_F(FileCacheHelperTest, HasNoCacheWithoutANumber) {
  // A number followed by other text counts as no number at all, so "20 MB" is not read as 20.
  for (const char* setting : {"", "20 MB"}) {
    const auto helper = start(setting);
    EXPECT_EQ(tasks_->run(), 0u);
    EXPECT_EQ(helper->GetFileCache(), nullptr);
  }
}

TEST_F(FileCacheHelperTest, DeletesAFileThatIsNoDatabase) {
  support::writeFile(folder_.path("tiles"), std::string(5000, 'x'));
  const auto helper = start("1000000");
  // This run only deletes the unusable file. The cache comes with the next request, which finds
  // the path free.
  tasks_->run();
  EXPECT_EQ(helper->GetFileCache(), nullptr);
  EXPECT_FALSE(std::filesystem::exists(folder_.path("tiles")));
  request("Size", "1000000");
  tasks_->run();
  EXPECT_NE(helper->GetFileCache(), nullptr);
}

TEST_F(FileCacheHelperTest, PostedWorkDoesNotOutliveIt) {
  // The helper dies while its opening is still posted. The request then reaches nobody, so run()
  // counts that one function, which must not create the file.
  start("1000000").reset();
  request("Size", "1000000");
  EXPECT_EQ(tasks_->run(), 1u);
  EXPECT_FALSE(std::filesystem::exists(folder_.path("tiles")));
}

}  // namespace
