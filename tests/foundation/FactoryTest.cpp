/*
 * Checks where the factory gets its objects: from its standard delegate, or from one the embedding
 * program hands over first. The delegate belongs to the whole process and stays once chosen, so
 * each test expects to make the first LoadFactoryDelegate call of its process.
 */
#include <gtest/gtest.h>

#include "foundation/Factory.h"
#include "foundation/util/Time.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace Qz::Foundation;

TEST(Factory, InstallsTheStandardDelegateOnce) {
  const support::TemporaryFolder folder;
  SimpleFileSystem::SetDataCachePath(folder.path());
  EXPECT_FALSE(FoundationFactory::LoadFactoryDelegate(nullptr));
  EXPECT_GT(FoundationFactory::GetTimeObj()->time(nullptr), 0);
  EXPECT_NE(FoundationFactory::GetLoggerObj(), FoundationFactory::GetLoggerObj());
  EXPECT_EQ(FoundationFactory::GetTaskManagerObj(), FoundationFactory::GetTaskManagerObj());
  EXPECT_TRUE(FoundationFactory::GetDirectoryObj(folder.path())->ReadNext());
  // One line after several factory calls shows that the delegate was created a single time.
  EXPECT_EQ(support::readFile(folder.path("FoundationCrashLog")), "createFactory errorCode:0\n");
}

struct OwnFactory : FoundationFactoryDelegate {
  using Base = FoundationFactoryDelegate;
  // Null is a result the test can tell from a real logger.
  std::shared_ptr<Logger> GetLoggerObj() override { return nullptr; }
  std::shared_ptr<Time> GetTimeObj() override { return Base::GetTimeObj(); }
  std::shared_ptr<SimpleFileSystem::Directory> GetDirectoryObj(const std::string& path) override {
    return Base::GetDirectoryObj(path);
  }
  std::shared_ptr<TaskManager> GetTaskManagerObj() override { return Base::GetTaskManagerObj(); }
};

TEST(Factory, TakesAnEmbeddingsDelegateIfItComesFirst) {
  // Static, because the factory gets a bare pointer.
  static OwnFactory factory;
  EXPECT_TRUE(FoundationFactory::LoadFactoryDelegate(&factory));
  EXPECT_FALSE(FoundationFactory::LoadFactoryDelegate(&factory));
  EXPECT_EQ(FoundationFactory::GetLoggerObj(), nullptr);
}

}  // namespace
