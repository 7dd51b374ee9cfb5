// The file downloader, its record, and the upgrade of an old one.
#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <condition_variable>
#include <future>
#include <optional>
#include <set>

#include "download/AppUpgrade.h"
#include "download/Offer.h"
#include "download/files/DownloadJob.h"
#include "download/files/FileDownloader.h"
#include "download/files/SpeedMeter.h"
#include "download/files/TaskRecord.h"
#include "foundation/Factory.h"
#include "foundation/util/FileSystem.h"
#include "foundation/util/Settings.h"
#include "support/StandInServer.h"

namespace {

using namespace Qz::DownLoad;
using enum TaskStatus::ETaskStatus;
using ErrorType = TaskStatus::ErrorType;
using support::Fault;
using support::readFile;
using support::writeFile;

// The files that were forced to the disk.
struct Forced {
  std::mutex lock;
  std::set<std::string> paths;  // guarded by lock
} forced;

class Listener : public IDownloadListener {
 public:
  // The next report of a task that has come to rest.
  TaskStatus next() {
    std::unique_lock lock(lock_);
    if (!came_.wait_for(lock, std::chrono::minutes(1), [this] { return !reports_.empty(); }))
      return {};
    const TaskStatus status = reports_.front();
    reports_.pop_front();
    return status;
  }

 private:
  void NotifyProcess(long, std::shared_ptr<TaskStatus> status) override {
    const std::lock_guard lock(lock_);
    if (status->m_status > ETaskDownloading) reports_.push_back(*status);
    came_.notify_all();
  }

  std::mutex lock_;
  std::condition_variable came_;
  std::deque<TaskStatus> reports_;
};

class Downloader : public testing::Test {
 protected:
  Downloader() {
    workers->Resize(12);
    downloader->SetTiming({.tickMs = 20});
    downloader->Init(root.path(), workers);
    writeFile(offered.path("map"), source);
    writeFile(offered.path("map.MD5"), MD5(source).toString());
    server.serveFolder(offered.path());
  }
  ~Downloader() override {
    server.behave();
    workers->ShutDown();
  }

  long begin(const std::string& localName = "map", int64_t size = 0) {
    const FileItem file{"map", server.url(), "", localName, size, 0, "", true};
    DownloadRequest request{{std::make_shared<FileItem>(file)}, root.path()};
    return downloader->BeginDownloadTask(request, listener);
  }

  void expectToFinishOnResume(long id) {
    server.behave();
    ASSERT_EQ(downloader->ResumeDownloadTask(id, listener), FileDownloader::Accepted);
    EXPECT_EQ(listener->next().m_status, ETaskFinished);
    EXPECT_TRUE(readFile(root.path("map")) == source);
  }

  const std::string source = noise(5 * 65536 + 1);
  const support::TemporaryFolder root, offered;
  support::StandInServer server;
  const std::shared_ptr<Qz::Foundation::TaskManager> workers =
      Qz::Foundation::FoundationFactory::GetTaskManagerObj();
  const std::shared_ptr<FileDownloader> downloader = FileDownloader::GetInstance();
  const std::shared_ptr<Listener> listener = std::make_shared<Listener>();
};

struct Misbehaviour {
  const char* name;
  Fault fault;
  const char* where;
  int times;
  ErrorType error;  // of the first try
};

constexpr int always = support::StandInServer::always;
constexpr Misbehaviour misbehaviours[] = {
    {"slow", Fault::Slow, "", always, ErrorType::None},
    {"lowerCaseHeaders", Fault::LowerCaseHeaders, "", always, ErrorType::None},
    {"noCompanion", Fault::NotFound, ".MD5", always, ErrorType::None},
    {"shortBody", Fault::ShortBody, "", always, ErrorType::Block},
    {"wrongBytes", Fault::WrongBytes, "", always, ErrorType::Block},
    {"rangeIgnored", Fault::IgnoreRange, "", always, ErrorType::SizeQuery},
    {"loginPage", Fault::LoginPage, "", always, ErrorType::SizeQuery},
    {"companionDropped", Fault::Drop, ".MD5", always, ErrorType::SizeQuery},
    {"refused", Fault::Refuse, "", always, ErrorType::SizeQuery},
};

class BadServer : public Downloader, public testing::WithParamInterface<Misbehaviour> {};

TEST_P(BadServer, GivesTheFileOrAnErrorAndThenTheFile) {
  const Misbehaviour& bad = GetParam();
  server.misbehave(bad.fault, bad.where, bad.times);
  const long id = begin();
  const TaskStatus end = listener->next();
  EXPECT_EQ(end.m_errorType, bad.error);
  if (bad.error == ErrorType::None) {
    EXPECT_EQ(end.m_status, ETaskFinished);
    EXPECT_TRUE(readFile(root.path("map")) == source);
    return;
  }
  EXPECT_EQ(end.m_status, ETaskFailed);
  EXPECT_FALSE(std::filesystem::exists(root.path("map")));
  expectToFinishOnResume(id);
}
INSTANTIATE_TEST_SUITE_P(, BadServer, testing::ValuesIn(misbehaviours),
                         [](const auto& row) { return row.param.name; });

// Without a digest only the gate for blocks stands between such answers and the file.
TEST_F(Downloader, TakesNoBlockThatIsNotTheOneAskedFor) {
  std::filesystem::remove(offered.path("map.MD5"));
  for (const Fault fault :
       {Fault::IgnoreRange, Fault::LoginPage, Fault::ShortBody, Fault::Cut, Fault::Empty}) {
    SCOPED_TRACE(static_cast<int>(fault));
    server.serve("/map.MD5", [&, fault](const auto&) {  // the last question before the blocks
      server.misbehave(fault);
      return support::HttpReply{.status = 404};
    });
    const long id = begin("map", std::ssize(source));
    const TaskStatus end = listener->next();
    EXPECT_EQ(end.m_errorType, ErrorType::Block);
    EXPECT_EQ(end.m_downloadedSize, 0);
    expectToFinishOnResume(id);
  }
}

TEST_F(Downloader, TakesNoFileForCompleteThatAPowerCutCouldEmpty) {
  begin();
  EXPECT_EQ(listener->next().m_status, ETaskFinished);
  const std::lock_guard lock(forced.lock);
  EXPECT_TRUE(forced.paths.contains(root.path("map.tmp")));
}

TEST_F(Downloader, ForgivesADigestItsCaseAndItsLineEnd) {
  std::string digest = MD5(source).toString();
  for (char& digit : digest) digit = static_cast<char>(std::toupper(digit));
  writeFile(offered.path("map.MD5"), digest + "\r\n");
  begin();
  EXPECT_EQ(listener->next().m_status, ETaskFinished);
  EXPECT_EQ(readFile(root.path("map.MD5")), digest + "\r\n");
}

TEST_F(Downloader, RefusesNamesThatLeaveItsFolder) {
  for (const char* name : {"../map", "..", "", "a\\b"}) EXPECT_EQ(begin(name), -1) << name;
  EXPECT_EQ(begin(), 0);
}

TEST_F(Downloader, TellsAFullDiskFromOneThatFails) {
  begin("map", largestFile);
  EXPECT_EQ(listener->next().m_errorType, ErrorType::NoSpace);

  std::optional<FullDisk> full(100'000);
  const long id = begin();
  EXPECT_EQ(listener->next().m_errorCode, JobResult::WriteFailed);
  full.reset();
  std::filesystem::remove(root.path("map.tmp"));  // and somebody has made room
  expectToFinishOnResume(id);
}

TEST_F(Downloader, RunsThreeTasksAndSteersThemByTheirState) {
  using enum FileDownloader::Result;
  server.misbehave(Fault::Hang);
  for (const char* name : {"a", "b", "c", "d"}) begin(name);
  server.waitForRequests(3);
  const auto pause = [&](long id) { return downloader->PauseDownloadTask(id); };
  const auto resume = [&](long id) { return downloader->ResumeDownloadTask(id, listener); };

  EXPECT_EQ(resume(0), AlreadyRunning);
  EXPECT_EQ(resume(3), AlreadyWaiting);
  EXPECT_EQ(pause(4), NoSuchTask);
  EXPECT_EQ(pause(0), Pausing);
  EXPECT_EQ(listener->next().m_status, ETaskUserPaused);
  EXPECT_EQ(pause(0), Accepted);
  EXPECT_EQ(resume(3), AlreadyRunning);  // it has taken the place
  EXPECT_EQ(resume(0), Accepted);
  EXPECT_EQ(resume(0), AlreadyWaiting);
  EXPECT_EQ(downloader->RemoveDownloadTask(1, true), Accepted);
  EXPECT_EQ(listener->next().m_status, ETaskRemoved);

  server.behave();
  for (int left = 3; left > 0; --left) EXPECT_EQ(listener->next().m_status, ETaskFinished);
  for (const char* name : {"a", "c", "d"}) EXPECT_TRUE(readFile(root.path(name)) == source) << name;
  EXPECT_FALSE(std::filesystem::exists(root.path("b")));
  EXPECT_EQ(readFile(root.path("tmp/taskRecord.bin")), std::string("\4\0\0\0\0\0\0\0", 8));
}

TEST_F(Downloader, LosesNoFileToOneThatTheServerLacks) {
  DownloadRequest request{{}, root.path()};
  for (const char* name : {"lost", "map"})
    request.m_fileList.push_back(
        std::make_shared<FileItem>(FileItem{name, server.url(), "", name, std::ssize(source)}));
  server.misbehave(Fault::NotFound);
  const long id = downloader->BeginDownloadTask(request, listener);
  const auto bytesAfterNextTry = [&] {
    downloader->ResumeDownloadTask(id, listener);
    return listener->next().m_downloadedSize;
  };
  listener->next();
  bytesAfterNextTry();  // by now each of them has failed
  server.behave();
  server.misbehave(Fault::Slow, "map");
  bytesAfterNextTry();
  EXPECT_EQ(bytesAfterNextTry(), std::ssize(source));
}

TEST_F(Downloader, HoldsUpNoOtherTaskWhileTheServerHangs) {
  workers->Resize(4);
  server.misbehave(Fault::Hang);
  begin("sizeUnknown");
  const FileItem known{"map", server.url(), "", "sizeKnown", std::ssize(source)};
  DownloadRequest request{{std::make_shared<FileItem>(known)}, root.path()};
  downloader->BeginDownloadTask(request, listener);
  server.waitForRequests(1 + 6);
  std::promise<void> ran;
  workers->RunTask(
      __FILE__, __LINE__, [&] { ran.set_value(); }, 0, Qz::Foundation::TaskPriority::Low, false);
  EXPECT_EQ(ran.get_future().wait_for(std::chrono::minutes(1)), std::future_status::ready);
}

TEST(Jobs, TakeNoFileForDamagedThatCantBeOpened) {
  const support::TemporaryFolder folder;
  writeFile(folder.path("map"), "abc");
  DownloadJob check;
  check.m_kind = DownloadJob::Kind::Check;
  check.m_path = folder.path("map");
  check.m_fileSize = 3;
  rlimit before{};
  getrlimit(RLIMIT_NOFILE, &before);
  const rlimit none{0, before.rlim_max};
  setrlimit(RLIMIT_NOFILE, &none);
  const JobResult result = check.Run();
  setrlimit(RLIMIT_NOFILE, &before);
  EXPECT_EQ(result, JobResult::WriteFailed);
  EXPECT_EQ(check.Run(), JobResult::Done);
}

TEST(Jobs, AreSharedOutByTheBytesThatAreLeft) {
  using Limits = std::vector<int>;
  EXPECT_EQ(FileDownloader::ShareOutJobs({5}), Limits{10});
  EXPECT_EQ(FileDownloader::ShareOutJobs({300, 100}), (Limits{7, 3}));
  EXPECT_EQ(FileDownloader::ShareOutJobs({9, 9, 9}), (Limits{3, 3, 3}));
  EXPECT_EQ(FileDownloader::ShareOutJobs({-1, 9}), (Limits{1, 9}));
}

TEST(Speed, IsTheMeanOfTenSamplesOfMoreThanASecond) {
  SpeedMeter meter;
  meter.note(0, 0);
  meter.note(1000, 500);
  EXPECT_EQ(meter.bytesPerSecond(), 0);
  meter.note(2000, 2200);
  EXPECT_EQ(meter.bytesPerSecond(), 1100);
  for (int sample = 1; sample <= 10; ++sample)
    meter.note(2000 + sample * 2000, 2200 + sample * 200);
  EXPECT_EQ(meter.bytesPerSecond(), 100);
}

std::string word(uint32_t value) { return support::littleEndian32(value); }
std::string wide(uint32_t value) { return word(value) + word(0); }
std::string text(const std::string& value) { return word(value.size()) + value; }

// One downloading task, number 6, of one active file of 200,000 bytes.
std::string recordUpToTheCounters(const std::string& folder, bool hasStoragePath) {
  return word(7) + word(1) + wide(200'000) + wide(65536) + word(0) + word(0x3FE00000) + word(2) +
         word(2) + word(9) + text("u") + (hasStoragePath ? text(folder) : "") + word(6) + word(1) +
         text(folder) + text("http://h") + text("far") + text("near") + text("sub") + text("ab") +
         wide(200'000) + wide(0) + '\1';
}

TEST(TaskRecord, HasItsLayoutAndOutlivesDamage) {
  const std::string head = recordUpToTheCounters("/d", true);
  const std::string counters = word(0) + wide(65536) + wide(196'608) + wide(0) + wide(65536) +
                               wide(0) + wide(2) + wide(0) + wide(131'072) + wide(0);
  const std::string bytes = head + word(EItemActive) + counters;
  TaskRecordFile file;
  ASSERT_TRUE(file.read(bytes));
  ASSERT_EQ(file.tasks.size(), 1u);
  EXPECT_EQ(file.tasks[0].status.m_progress, 0.5);
  ItemRecord& item = file.tasks[0].items.at(0);
  EXPECT_EQ(item.TemporaryPath(), "/d/sub/near.tmp");
  EXPECT_EQ(item.data.retryOffsets, (std::deque<int64_t>{131'072, 0}));
  item.data = {196'608, 65536, {131'072}, {0}};
  EXPECT_EQ(file.write(), head + word(EItemInactive) + counters);

  for (size_t at = 0; at < bytes.size(); ++at) {
    TaskRecordFile cut, changed;
    cut.read(bytes.substr(0, at));
    EXPECT_TRUE(cut.tasks.empty()) << at;
    changed.read(bytes.substr(0, at) + static_cast<char>(~bytes[at]) + bytes.substr(at + 1));
    EXPECT_LE(changed.write().size(), bytes.size()) << at;
  }
}

class Upgrade : public testing::Test {
 protected:
  Upgrade() { Qz::Foundation::SimpleFileSystem::SetDataCachePath(cache.path()); }
  static bool start() {
    Qz::Common::AppUpgrade upgrade;
    const bool isNeeded = upgrade.CheckNeedUpgrade();
    if (isNeeded) upgrade.Upgrade();
    return isNeeded;
  }
  const support::TemporaryFolder cache;
};

TEST_F(Upgrade, MovesAndDeletesTheFilesOfTheFirstVersionsOnce) {
  for (const char* name : {"featureLists.bin", "secretSettings.json", "log.bin"})
    writeFile(cache.path(name), "{}");
  EXPECT_TRUE(start());
  EXPECT_EQ(readFile(cache.path("config/secretSettings.json")), "{}");
  EXPECT_FALSE(std::filesystem::exists(cache.path("log.bin")));
  EXPECT_EQ(readFile(cache.path("sdkVersion.bin")), "2.1.2");
  EXPECT_FALSE(start());
  std::filesystem::remove(cache.path("sdkVersion.bin"));
  std::filesystem::remove(cache.path("featureLists.bin"));
  EXPECT_FALSE(start());
}

// The store is read before: by then it has made its file of the shipped defaults.
TEST_F(Upgrade, LetsTheOldSettingsReplaceTheDefaultsHoweverOftenItIsCutShort) {
  const auto setting = [] {
    std::string value;
    Qz::Common::SecretSettingFileHelper::GetInstance()->GetValue("Map", value);
    return value;
  };
  const support::TemporaryFolder shipped;
  Qz::Foundation::SimpleFileSystem::SetDataStoragePath(shipped.path());
  writeFile(shipped.path("secretSettings.json"), R"({"Map": "default"})");
  EXPECT_EQ(setting(), "default");
  writeFile(cache.path("featureLists.bin"), "x");
  writeFile(cache.path("secretSettings.json"), R"({"Map": "mine"})");

  std::filesystem::rename(cache.path("config"), cache.path("away"));
  writeFile(cache.path("config"), "");  // nothing can be moved there
  EXPECT_TRUE(start());
  std::filesystem::remove(cache.path("config"));
  std::filesystem::rename(cache.path("away"), cache.path("config"));
  EXPECT_TRUE(start());
  EXPECT_EQ(setting(), "mine");
  Qz::Common::SecretSettingFileHelper::GetInstance()->SetValue("Map", "new");
  std::filesystem::remove(cache.path("sdkVersion.bin"));  // the last to be written
  EXPECT_TRUE(start());
  EXPECT_EQ(setting(), "new");
  EXPECT_FALSE(start());
}

TEST_F(Upgrade, ConvertsARecordByTheLengthOfItsFiles) {
  writeFile(cache.path("user/featureLists.bin"), "x");
  for (const auto& [length, status] :
       {std::pair{70'000, EItemInactive}, {200'000, EItemFinished}}) {
    writeFile(cache.path("sdkVersion.bin"), "1.4");
    writeFile(cache.path("sub/near.tmp"), std::string(length, 'x'));
    writeFile(cache.path("tmp/taskRecord.bin"), recordUpToTheCounters(cache.path(), false) +
                                                    word(1) + word(0) + wide(65536) + wide(1) +
                                                    wide(0) + wide(65536) + wide(0));
    EXPECT_TRUE(start());
    TaskRecordFile file;
    file.read(readFile(cache.path("tmp/taskRecord.bin")));
    ASSERT_EQ(file.tasks.size(), 1u);
    EXPECT_EQ(file.tasks[0].status.m_downloadedSize, length);
    EXPECT_EQ(file.tasks[0].items.at(0).data.nextOffset, length);
    EXPECT_EQ(file.tasks[0].items.at(0).status, status);
  }
}

}  // namespace

// In the place of the C library's.
extern "C" int fsync(int file) {
  std::error_code unknown;
  const auto path = std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file), unknown);
  {
    const std::lock_guard lock(forced.lock);
    forced.paths.insert(path);
  }
  return static_cast<int>(syscall(SYS_fsync, file));
}
