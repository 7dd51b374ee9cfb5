#include <thread>

#include "messages/internal/Audio.h"
#include "messages/public/NavigationSDKBase/PointOfInterestEvents.h"
#include "prompts/Manager.h"

namespace prompts_test {
namespace {

using support::publish;
using testing::ElementsAre;
using testing::Pair;

TEST_F(Manager, TheLevelChoosesWhatIsSpoken) {
  const std::string directions = "turn left starting a new route getting your route";
  const std::string alerts = "traffic camera ahead there is a speed trap there is heavy traffic";
  const std::string expected[] = {"", alerts, directions, directions + ' ' + alerts};
  support::Recorder<Host::StopPlaying> stops;
  for (const int level : {3, 2, 1, 0, 0}) {
    audio_.SetAudioLevel(AudioGuidance{level});
    audio_.PlayGuidanceAudio(turn(NavAudioComposeParam::ACTION, 6, 0), false);
    audio_.PlayNavigationAudio(28, PLAY_PRIORITY_HIGH);
    audio_.PlayGettingRoutePlanAudio(
        Host::NavigationParameters().setComputationMode(Host::RouteComputationMode_3));
    audio_.PlayCameraAhead();
    audio_.PlaySpeedTrap(0);
    audio_.PlayIncident(0, 2, nullptr, nullptr, 0);
    EXPECT_EQ(heard(), expected[level]);
  }
  EXPECT_EQ(stops.seen.size(), 1u);
  EXPECT_THAT(responses_, ElementsAre());
}

TEST_F(Manager, ADriversRequestIsAnswered) {
  const auto param = turn(NavAudioComposeParam::ACTION, 6, 0, "Elm St");
  audio_.PlayGuidanceAudio(param, true);
  support::deliverAll();
  EXPECT_EQ(played_.take().size(), 2u);  // the recorded run, and the name
  audio_.SetAudioLevel(AudioGuidance::Traffic);
  EXPECT_EQ(heard(param, true), "");
  EXPECT_THAT(responses_, ElementsAre(Pair(true, " to Elm Street;"), Pair(false, "")));
}

TEST_F(Manager, PriorityCountsWhileThePlayerPlays) {
  support::Recorder<Host::StopPlaying> stops;
  for (const bool isPlaying : {true, false}) {
    publish(Host::OnPlayerStateChangeRequest().setState(isPlaying ? Host::AudioPlayState_Playing
                                                                  : Host::AudioPlayState_3));
    publish(Host::PlayErrorRequest());
    EXPECT_EQ(audio_.IsPlayingAudio(), isPlaying);
    audio_.PlayAudio(43, PLAY_PRIORITY_LOW);
    audio_.PlayAudio(44, PLAY_PRIORITY_NORMAL);
    audio_.PlayAudio(45, PLAY_PRIORITY_HIGH);
    EXPECT_EQ(heard(), isPlaying ? "east south" : "north east south");
    EXPECT_EQ(stops.take().size(), isPlaying ? 1u : 0u);
  }
}

TEST_F(Manager, IsSilentDuringAPhoneCall) {
  for (const auto& [transition, words] : {std::pair{5, ""}, {4, ""}, {6, "north"}}) {
    publish(Host::ApplicationLifecycletransitionRequest().setTransition(
        Host::ApplicationLifecycleTransition(transition)));
    audio_.PlayAudio(43, PLAY_PRIORITY_HIGH);
    EXPECT_EQ(heard(), words);
  }
}

TEST_F(Manager, ClearingSparesTheHostsFolders) {
  const auto param = turn(NavAudioComposeParam::ACTION, 6, 0, "Elm St");
  ASSERT_TRUE(std::filesystem::exists(folder_.path("cache/navaudio/tts/0")));
  audio_.ClearStatus();
  EXPECT_FALSE(std::filesystem::exists(folder_.path("cache/navaudio/tts")));
  EXPECT_EQ(heard(param), "turn left");
}

TEST_F(Manager, ARecognitionSessionBringsItsFoldersAndPrompts) {
  audio_.SetAudioLevel(AudioGuidance::None);
  support::writeFile(folder_.path("other/7.mp3hi"), support::TextClips::clipOf("seven"));
  publish(Host::DsrBeginRecordingRequest()
              .setAudioFilePath(folder_.path("other"))
              .setAudioFileFormat("/../x"));
  Internal::AudioDataVector prompt;
  prompt.addData().setAudioId(7);
  publish(prompt);
  EXPECT_EQ(heard(), "seven");
}

TEST_F(Manager, RecognisedCommandsArePublishedWithTheirPrompts) {
  support::Recorder<Host::DsrCommandDriveTo> drives;
  support::Recorder<Host::DsrCommandShowMap> maps;
  support::Recorder<Host::DsrCommandSearch> searches;
  Internal::DsrCommand command;
  command.setNavPoi(Host::PointOfInterest())
      .setSearch(Host::PoiSearchRequest().setCategoryToSearch(3));
  std::filesystem::copy(folder_.path("rules/6.rbn"), folder_.path("rules/14.rbn"));
  for (const int id : {14, 6, 99})
    command.addPrompts().setId(id).appendIntArgs(44).addNodeArgs().addData().setAudioId(156);
  publish(command);  // of no type
  for (int type = 1; type <= 13; ++type) {
    Internal::DsrCommand typed;
    typed.copyFrom(command);
    publish(typed.setCommandType(Internal::DsrCommandType(type)));
  }
  const auto types = [](const auto& recorder) {
    std::vector<int> all;
    for (const auto& event : recorder.seen) all.push_back(event.getCommandType());
    return all;
  };
  ASSERT_THAT(types(drives), ElementsAre(1, 2, 3, 17));
  ASSERT_THAT(types(maps), ElementsAre(9, 10, 11, 12));
  ASSERT_THAT(types(searches), ElementsAre(3));
  EXPECT_TRUE(drives.seen[0].hasDestPoint());
  EXPECT_FALSE(maps.seen[0].hasAnchorPoint());
  EXPECT_TRUE(searches.seen[0].hasRequest());
  ASSERT_EQ(drives.seen[0].audiosCount(), 1);
  EXPECT_EQ(drives.seen[0].getAudios(0).getData(), support::TextClips::clipOf("head east ahead"));
  EXPECT_EQ(heard(), "");
}

TEST_F(Manager, SpeaksOnSeveralThreadsWhileTheHostChangesItsSettings) {
  const auto param = turn(NavAudioComposeParam::PREP, 6, 300, "Elm St");
  const auto speak = [&] {
    for (int i = 0; i < 50; ++i) {
      audio_.PlayGuidanceAudio(param, false);
      audio_.AddAudioRequests({AudioData::Synthesized(std::to_string(i % 5))});
    }
  };
  {
    const std::jthread one(speak), other(speak);
    for (int i = 0; i < 50; ++i, support::deliverAll()) clips_.install(audio_);
  }
  support::deliverAll();
  std::map<std::string, int> counts;
  for (const auto& event : played_.take()) ++counts[support::TextClips::said({event})];
  EXPECT_THAT(counts,
              ElementsAre(Pair("Elm Street", 100), Pair("in 300 meters turn left onto", 100)));
}

}  // namespace
}  // namespace prompts_test
