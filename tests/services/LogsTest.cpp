#include <gmock/gmock.h>

#include "foundation/util/Settings.h"
#include "services/CrashLogController.h"
#include "services/MISLogManager.h"
#include "support/Bytes.h"
#include "support/QuickClock.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace Qz::Events::Internal;
using namespace support;
using Qz::Misc::CrashLogController;
using Qz::MISReport::MISLogManager;
using testing::ElementsAre;
using testing::IsEmpty;
using Texts = std::vector<std::string>;
namespace Public = Qz::DerUvo::Events;

template <typename Service>
struct WithFolder : testing::Test {
  WithFolder() { Qz::Foundation::SimpleFileSystem::SetDataCachePath(folder.path()); }

  // The former one ends without a word, as in a kill.
  void startProcess() {
    service = nullptr;
    service = std::make_shared<Service>();
    service->Init(Qz::Foundation::FoundationFactory::GetTaskManagerObj());
    clock.pass();
  }

  QuickClock& clock = QuickClock::get();
  TemporaryFolder folder;
  std::shared_ptr<Service> service;
};

// ---- Crash logs

struct CrashLogs : WithFolder<CrashLogController> {
  static std::string indexOf(const Texts& names) {
    std::string index;
    for (const std::string& name : names) index += '\n' + std::string(1, name.size()) + name;
    return index;
  }
  void lay(const Texts& names) {
    for (const std::string& name : names) writeFile(path(name), "text of " + name);
    writeFile(path("crashLog.Index"), indexOf(names));
  }
  std::string path(const std::string& name) const { return folder.path("CrashLog/" + name); }
  static void answer(CrashLogUploadStatus status) {
    publish(CrashLogUploadResponse().setStatus(status));
  }

  Recorder<CrashLogUploadRequest> uploads;
};

TEST_F(CrashLogs, GoOneByOneAndOnlyTheConfirmedAreForgotten) {
  lay({"crash1.a.log", "notes", "crash_uploaded", "../crash", "crash_empty", "crash2"});
  writeFile(path("crash_empty"), "");
  startProcess();
  ASSERT_EQ(uploads.seen.size(), 1u);
  EXPECT_EQ(uploads.seen[0].getFileName(), "crash1");
  EXPECT_EQ(uploads.seen[0].getFilePostfix(), "txt");
  EXPECT_EQ(uploads.seen[0].getLogData(), "text of crash1.a.log");
  EXPECT_EQ(uploads.seen[0].getSendTime(), clock.nowMs() / 1000);

  answer(CrashLogUploadStatus_NoReply);
  answer(CrashLogUploadStatus_Accepted);
  answer(CrashLogUploadStatus_Accepted);  // of nothing
  EXPECT_EQ(uploads.seen.size(), 2u);
  EXPECT_EQ(readFile(path("crashLog.Index")),
            indexOf({"crash1.a.log", "notes", "crash_uploaded", "../crash"}));
  EXPECT_TRUE(std::filesystem::exists(path("crash1.a.log")));
  EXPECT_FALSE(std::filesystem::exists(path("crash2")));
}

TEST_F(CrashLogs, StayWhenSwitchedOffOrTheIndexIsDamaged) {
  lay({"crash1"});
  writeFile(path("crashLog.Index"), indexOf({"crash1"}) + "\n\x09x");
  startProcess();
  service->AddToIndexFile("crash1");
  Qz::Common::SecretSettingFileHelper::GetInstance()->SetValue("EnableCrashLog", "0");
  startProcess();
  EXPECT_THAT(uploads.seen, IsEmpty());
  EXPECT_EQ(readFile(path("crashLog.Index")), indexOf({"crash1"}));
}

// ---- Usage logs

struct UsageLogs : WithFolder<MISLogManager> {
  static ReportMISLog record(int type, bool isUrgent = false, const std::string& value = "") {
    ReportMISLog entry;
    entry.mutableSendMISLog().setType(type).setPriority(isUrgent ? Public::MISLogPriority_Immediate
                                                                 : Public::MISLogPriority_2);
    if (!value.empty()) entry.mutableSendMISLog().addLogitems().setAttr(1).setValue(value);
    return entry;
  }
  // The records since the last call, each with its items up to those that all get.
  Texts reported() {
    Texts texts;
    for (const auto& array : arrays.take())
      for (const auto& log : array.allLogarray()) {
        std::string& text = texts.emplace_back(std::to_string(log.getType()));
        for (int i = 0; i < log.logitemsCount() - 3; ++i)
          text += " " + std::to_string(log.getLogitems(i).getAttr()) + "=" +
                  log.getLogitems(i).getValue();
      }
    return texts;
  }

  const std::string file = folder.path("tmp/mislog.bin");
  Recorder<Public::SendMISLogArray> arrays;
};

TEST_F(UsageLogs, WaitFiveMinutesOrForAnUrgentOne) {
  startProcess();
  publish(Public::UserProfileUpdateRequest().setDeviceCarrier("carrier").setUserId("user"));
  publish(record(610));
  clock.pass(299'999);
  EXPECT_THAT(arrays.seen, IsEmpty());
  clock.pass(1);
  Texts items;
  for (const auto& item : arrays.seen.at(0).getLogarray(0).allLogitems())
    items.push_back(std::to_string(item.getAttr()) + "=" + item.getValue());
  EXPECT_THAT(items, ElementsAre("10001=610", "10210=carrier", "10119=user"));

  publish(record(611));
  publish(
      ReportMISLogArray().appendReportMISLog(record(612, true)).appendReportMISLog(record(613)));
  clock.pass(600'000);
  EXPECT_EQ(arrays.seen.size(), 2u);
  EXPECT_THAT(reported(), ElementsAre("610", "611", "612", "613"));
}

TEST_F(UsageLogs, GetTheirCircumstances) {
  startProcess();
  publish(record(31));
  publish(record(653));
  Public::FeatureListUpdateRequest features;
  features.addFeatures().setName("FE_HYBRID").setStatus(Public::FeatureStatus_Available);
  publish(features);
  publish(Public::VehiclePosition().setMatchedLocation(
      Public::Location().setLatitude(0.001).setLongitude(-0.0000199)));
  publish(NavigationResponse().setDataSource(Public::DataSource_Onboard));
  for (const int type : {31, 652, 653}) publish(record(type));
  publish(Public::DataConnectionStatusUpdate().setConnected(true));
  publish(record(31));
  publish(record(10, true));
  EXPECT_THAT(reported(), ElementsAre("653 10309=0", "31 10101=100 10102=-1", "652 10309=0",
                                      "653 10309=1", "10 10101=100 10102=-1"));
}

TEST_F(UsageLogs, SurviveKillsAndAreReportedOnce) {
  startProcess();
  publish(record(610));
  publish(record(611, false, "a+|++|+b+|"));
  publish(Public::ApplicationLifecycletransitionRequest().setTransition(
      Public::ApplicationLifecycleTransition_ToBackground));
  EXPECT_THAT(readFile(file), testing::StartsWith(bytes("08e204 1002 2b7c2b")));
  publish(record(612));
  clock.pass(1000);
  for (int kills = 0; kills < 2; ++kills) startProcess();
  clock.pass(300'000);
  startProcess();
  clock.pass(300'000);
  EXPECT_THAT(reported(), ElementsAre("610", "611 1=a+|++|+b+|", "612"));
}

TEST_F(UsageLogs, ThatAreDamagedAreLeftOut) {
  const std::string good = bytes("080a 1001 1a08 08f54e 1203313030 2b7c2b");
  writeFile(file, good + bytes("ffff 2b7c2b") + good + bytes("080a"));
  startProcess();
  clock.pass(300'000);
  EXPECT_THAT(reported(), ElementsAre("10 10101=100", "10 10101=100"));

  const std::string two = good + good;
  for (size_t i = 0; i < two.size(); ++i) {
    writeFile(file, two.substr(0, i));
    EXPECT_EQ(Qz::MISReport::MISLogFile::load().size(), i / good.size());
    writeFile(file, std::string(two).replace(i, 1, "\xff"));
    EXPECT_LE(Qz::MISReport::MISLogFile::load().size(), 2u);
  }
}

}  // namespace
