#include "foundation/Factory.h"
#include "messages/internal/MISLog.h"
#include "server/CServerAdapter.h"
#include "server/Support.h"
#include "support/MainBus.h"

namespace server_tests {
namespace {

using namespace Internal;
using Public::UserProfileUpdateRequest;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

struct Adapter : WithServer {
  Adapter() {
    CServerAdapter::GetInstance()->Init(Qz::Foundation::FoundationFactory::GetTaskManagerObj());
  }

  void configure() {
    publish(locator());
    publish(eventOf<UserProfileUpdateRequest>("UserId: 'me'"));
  }
  template <typename Event>
  static std::vector<Event> await(Recorder<Event>& recorder, size_t count = 1) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(15);
    while (recorder.seen.size() < count && std::chrono::steady_clock::now() < end)
      Qz::EventManager::EventBus::getMain()->commandLoop.run(5);
    EXPECT_EQ(recorder.seen.size(), count) << Event().getClassName();
    return recorder.take();
  }
  template <typename Event, typename Answer>
  static void expectAnswer(const std::string& text = "") {
    Recorder<Answer> answers;
    publish(eventOf<Event>(text));
    await(answers);
  }

  const DsrInitializeRecognitionEngine start = eventOf<DsrInitializeRecognitionEngine>(
      "RecType: 2 AudioFormat: 1 Location {Latitude: 1 Longitude: 2}");
};

Package signal(const std::string& text) { return {"Dsr_Signal", encode("ProtoDSRReq", text)}; }

HttpReply recognised() {
  return HttpReply::plain({{"any", encode("ProtoDSRResp",
                                          "Status: 200 Results {Parses {ParseType: 7"
                                          " CommandParse {Command: 'drive home'}}}")}});
}

TEST_F(Adapter, EachRequestOnTheBusIsAnsweredThere) {
  configure();
  server.serve("/urlfortrackingpolicy", HttpReply{"policy"});
  expectAnswer<GetTrafficSummary, GetTrafficSummaryResponse>();
  expectAnswer<GetTrafficAlerts, GetTrafficAlertsResponse>();
  expectAnswer<GetEdges, GetEdgesResponse>("RouteId: '7'");
  expectAnswer<GetMissingAudio, GetMissingAudioResponse>();
  expectAnswer<GetTrackingPolicies, TrackingPolicies>();
  expectAnswer<CrashLogUploadRequest, CrashLogUploadResponse>();
  expectAnswer<ClearNavSessionIdRequest, ClearNavSessionIdResponse>("NavSessionIds: ['a', 'b']");
  expectAnswer<GetBillBoardAdsRequest, Public::GetBillBoardAdsResponse>();
  expectAnswer<AvoidIncidentAhead, AvoidIncidentAheadError>();
  server.serve("Traffic_Avoid_Incidents_Reroute",
               HttpReply::plain({{"Traffic_Selected_Reroute",
                                  encode("ProtoRoutesResp", "MultiRoutes {Routes {}}")}}));
  expectAnswer<AvoidIncidentAhead, NavigationResponse>();
  server.misbehave(Fault::LoginPage);
  expectAnswer<GetBillBoardAdsRequest, Public::GetBillBoardAdsError>();
}

TEST_F(Adapter, ARecognitionWaitsInItsOrderForLocatorAndProfile) {
  Recorder<DsrCommand> commands;
  Recorder<Public::DsrReady> ready;
  server.serve("/dsr", recognised());
  publish(start);
  publish(AddEncodedAudio().setAudioData("one"));
  publish(locator());
  publish(AddEncodedAudio());
  publish(AddEncodedAudio().setAudioData("two"));
  publish(eventOf<UserProfileUpdateRequest>("UserId: 'me'"));
  publish(EndOfSpeech());

  await(ready);
  EXPECT_EQ(await(commands).at(0).getCommandType(), DsrCommandType_DriveHome);
  const auto sent = server.requests().at(0).packages();
  ASSERT_THAT(sent,
              ElementsAre(Package{"profile", encode("ProtoUserProfile", "UserId: 'me'")},
                          testing::Field(&Package::name, "gps"),
                          signal("RecType: 11 AudioFormat: 1 Signal {Signal: 'INIT_RECOGNIZER'}"),
                          Package{"Dsr_Audio", "one"}, Package{"Dsr_Audio", "two"},
                          signal("Signal {Signal: 'END_AUDIO'}")));
  EXPECT_THAT(
      decode("ProtoGpsList", sent[1].data),
      testing::HasSubstr("Latitude: 100000 Lontitude: 200000 Speed: 0 Heading: 0 ErrorSize: 100"));
}

TEST_F(Adapter, RecognitionsThatAreReplacedOrCancelledKeepNoWorkerAndSayNothing) {
  Recorder<DsrCommand> commands;
  Recorder<Public::DsrError> errors;
  configure();
  server.serve("/dsr", recognised());
  for (size_t running = 0; running < 4; ++running) {
    publish(start);
    publish(AddEncodedAudio().setAudioData("audio"));
    expectAnswer<GetMissingAudio, GetMissingAudioResponse>();
  }
  publish(Public::DsrLongSilence());
  server.waitForRequests(5);
  EXPECT_EQ(server.requests().back().packages().back(), signal("Signal {Signal: 'DSR_CANCEL'}"));

  server.misbehave(Fault::NotFound);
  publish(start);
  publish(EndOfSpeech());
  EXPECT_EQ(await(errors).at(0).getCode(), Public::DsrError_Network);
  EXPECT_THAT(commands.seen, IsEmpty());
}

TEST_F(Adapter, OnlyAChangedProfileIsAnnounced) {
  Recorder<UserProfileChanged> changes;
  for (const char* profile : {"", "UserId: 'a'", "UserId: 'a'", "UserId: 'a' Password: 'p'"})
    publish(eventOf<UserProfileUpdateRequest>(profile));
  EXPECT_THAT(changes.seen, SizeIs(2));
}

TEST_F(Adapter, EachRoundTripGoesToTheUsageLog) {
  Recorder<ReportMISLog> records;
  const auto record = [&] {
    publish(eventOf<GetMissingAudio>("MissingAudio {AudioId: 1}"));
    const Public::SendMISLog entry = await(records).at(0).getSendMISLog();
    std::string text = std::to_string(entry.getType());
    for (const auto& item : entry.allLogitems())
      text += " " + std::to_string(item.getAttr()) + "=" + item.getValue();
    return text;
  };
  configure();
  const std::string asked = "710 70031=GetMissingAudio 70032=6 ";
  EXPECT_THAT(record(), testing::MatchesRegex(asked + "70033=2 70034=[0-9]*0 10003=[0-9]{13}"));
  server.misbehave(Fault::NotFound);
  EXPECT_THAT(record(), testing::MatchesRegex(asked + "70033=4 70034=[0-9]*0"));
}

TEST_F(Adapter, NoSecretReachesTheLog) {
  Qz::Common::Util::SetLogger(true);
  const std::string address = "http://me:hush@127.0.0.1:" + std::to_string(server.port());
  publish(locator({"GetMissingAudio"}));
  Public::ServiceLocatorUpdateRequest services;
  services.addServices().setName("GetMissingAudio").setUrl(address + "/audio?key=hush");
  services.addServices().setName("vectorMap").setUrl(address + "/tiles?key=hush");
  publish(services);
  publish(eventOf<UserProfileUpdateRequest>(
      "Min: 'hush' UserId: 'hush' Password: 'hush' Eqpin: 'hush' SsoToken: 'hush'"
      " DeviceId: 'hush' MacID: 'hush' OpenUdid: 'hush' Region: 'NA' Product: 'maps'"));
  server.serve("GetMissingAudio", HttpReply::plain({{"ssoToken", "hush"}}));
  expectAnswer<GetMissingAudio, GetMissingAudioResponse>();
  Qz::Foundation::FoundationFactory::GetTaskManagerObj()->ShutDown();
  Qz::Common::Util::ClearLogger();

  std::string log;
  for (const auto& entry : std::filesystem::directory_iterator(folder.path()))
    if (entry.path().extension() == ".log") log += readFile(entry.path().string());
  EXPECT_THAT(log, testing::HasSubstr("GetMissingAudio:" + server.url("/audio")));
  EXPECT_THAT(log, testing::HasSubstr("Action=ssoToken;Size=4"));
  EXPECT_THAT(log, testing::HasSubstr("region:NA; guideTone: ; programCode: ; product:maps; "));
  EXPECT_THAT(log, testing::Not(testing::HasSubstr("hush")));
}

}  // namespace
}  // namespace server_tests
