#include "prompts/Manager.h"

// The composer together with the English rules.
namespace prompts_test {
namespace {

using Wording = Manager;
using enum NavAudioComposeParam::AudioType;

TEST_F(Wording, Distances) {
  const struct {
    int metres, unit;
    bool isExact;
    const char* words;
  } cases[] = {
      {4, 0, false, ""},
      {87, 0, false, "in 80 meters "},
      {87, 0, true, "in 87 meters "},
      {456, 0, false, "in 400 meters "},
      {456, 0, true, "in 4 hundred 56 meters "},
      {700, 0, false, "in 700 meters "},
      {1000, 0, false, "in one kilometer "},
      {1234, 0, false, "in 1 point 2 kilometers "},
      {10000, 0, false, "in 10 kilometers "},
      {25300, 0, false, "in 25 kilometers "},
      {1204000, 0, false, "in 1 thousand 2 hundred 5 kilometers "},
      {20, 1, false, "in 60 feet "},
      {100, 1, false, "in 300 feet "},
      {160, 1, false, "in point 1 miles "},
      {800, 1, false, "in half a mile "},
      {1609, 1, false, "in one mile "},
      {3220, 1, false, "in 2 miles "},
      {2147483647, 1, true, ""},
  };
  for (const auto& c : cases) {
    audio_.SetDistanceUnit(Host::DistanceUnit(c.unit));
    EXPECT_EQ(heard(turn(INFO, 6, c.metres), c.isExact), c.words + std::string("turn left"))
        << c.metres;
  }
  EXPECT_EQ(heard(turn(INFO, 6, 1)), "");
  EXPECT_EQ(heard(turn(ACTION, 6, 0)), "turn left");
}

TEST_F(Wording, EveryTurnTypeHasItsWordsAndItsSide) {
  const std::pair<int, const char*> cases[] = {
      {0, "continue onto Elm Street"},
      {1, "bear right onto Elm Street"},
      {2, "turn right onto Elm Street"},
      {3, "turn sharp right onto Elm Street"},
      {4, "make a you turn at Elm Street"},
      {5, "turn sharp left onto Elm Street"},
      {6, "turn left onto Elm Street"},
      {7, "bear left onto Elm Street"},
      {10, "enter the highway on the left toward Elm Street"},
      {11, "enter the highway on the right toward Elm Street"},
      {12, "take the exit on the left onto Elm Street"},
      {13, "take the exit on the right onto Elm Street"},
      {14, "take the highway on the left toward Elm Street"},
      {15, "take the highway on the right toward Elm Street"},
      {16, "stay on the highway toward Elm Street"},
      {17, "your destination is on the left"},
      {18, "your destination is on the right"},
      {19, "you reach your destination"},
      {26, "keep left on Elm Street"},
      {27, "keep right on Elm Street"},
      {50, "take the ferry"},
      {51, "leave the ferry toward Elm Street"},
      {61, "keep to the middle toward Elm Street"},
      {67, "take the ramp on the left toward Elm Street"},
      {70, "take the ramp on the right toward Elm Street"},
      {76, "keep far left toward Elm Street"},
      {77, "keep far right toward Elm Street"},
      {88, "continue straight toward Elm Street"},
      {97, "your stop is on the left"},
      {98, "your stop is on the right"},
      {99, "you reach your stop"},
      {100, "make a you turn toward Elm Street"},
      {101, "enter the roundabout"},
      {102, "leave the roundabout onto Elm Street"},
  };
  for (const auto& [type, words] : cases) EXPECT_EQ(heard(turn(ACTION, type, 20, "Elm St")), words);
}

TEST_F(Wording, ExitNumbers) {
  auto param = turn(PREP, 13, 300);
  param.exitNumber = 432;
  param.nextExitNumber = 3;
  EXPECT_EQ(heard(param), "in 300 meters take exit 4 hundred 32 on the right");
  param.turnType = 67;
  EXPECT_EQ(heard(param), "in 300 meters take exit 4 hundred 32 on the left");
  std::tie(param.exitNumber, param.exitLetter) = std::tuple(1, 2);
  EXPECT_EQ(heard(param), "in 300 meters take exit 1 B on the left");
  param.turnType = 101;
  param.tightTurn = true;
  EXPECT_EQ(heard(param), "in 300 meters at the roundabout take the third exit");
}

TEST_F(Wording, OnlyThePreparationTellsOfACloseSecondTurn) {
  auto param = turn(PREP, 6, 200, "Elm St");
  param.tightTurn = true;
  param.nextTurnType = 102;
  param.secondNextDataAudio = street(102, "Oak Ave");
  EXPECT_EQ(
      heard(param),
      "in 200 meters turn left onto Elm Street and then leave the roundabout onto Oak Avenue");
  param.audioType = INFO;
  EXPECT_EQ(heard(param), "in 200 meters turn left onto Elm Street");
  param.audioType = ACTION;
  EXPECT_EQ(heard(param), "turn left onto Elm Street");
}

TEST_F(Wording, ANameThatIsNotWhollyThereIsLeftOut) {
  auto param = turn(ACTION, 2, 0);
  param.nextDataAudio = audio_.BuildTTSAudioNode(2, "Elm St");
  EXPECT_EQ(heard(param), "turn right");
  EXPECT_EQ(audio_.BuildTTSAudioNode(2, "(none)"), nullptr);

  auto start = turn(ADI, 0, 0);
  start.dataAudio = param.nextDataAudio;
  EXPECT_EQ(heard(start), "head north");
  audio_.PlayIncident(2000, 1, param.nextDataAudio, param.nextDataAudio, 0);
  EXPECT_EQ(heard(), "in 2 kilometers there is an accident");
}

TEST_F(Wording, StartHeading) {
  auto param = turn(ADI, 0, 0);
  EXPECT_EQ(heard(param), "");
  param.dataAudio = street({}, "I-95");
  const std::pair<int, std::string> cases[] = {{-1, "north"}, {45, "north"},  {46, "east"},
                                               {135, "east"}, {136, "south"}, {225, "south"},
                                               {226, "west"}, {315, "west"},  {316, "north"}};
  for (const auto& [heading, direction] : cases) {
    param.heading = heading;
    EXPECT_EQ(heard(param), "head " + direction + " onto Interstate 95") << heading;
  }
}

TEST_F(Wording, ServerClipsGoBeforeTheRules) {
  auto param = turn(PREP, 18, 300);
  param.destinationAudio = nodeOf({AudioData::Recorded(156)});
  EXPECT_EQ(heard(param), "in 300 meters your destination is on the right ahead");
  param.prepareAudio = nodeOf({AudioData::Recorded(-2), AudioData::Recorded(44)});
  param.prepareAudio->audio = AudioData::Recorded(43);
  EXPECT_EQ(heard(param), "north in 300 meters east");
  param.audioType = ACTION;
  EXPECT_EQ(heard(param), "your destination is on the right ahead");
  param.actionAudio = nodeOf({AudioData::Recorded(firstDynamicAudioId)});  // which never came
  EXPECT_EQ(heard(param), "your destination is on the right ahead");
}

TEST_F(Wording, Alerts) {
  audio_.PlaySpeedTrap(456);
  EXPECT_EQ(heard(), "in 400 meters there is a speed trap");
  audio_.PlayIncident(2000, 1, street(50, "Elm St"), street(50, "Oak Ave"), 2);
  EXPECT_EQ(heard(),
            "in 2 kilometers there is an accident on Elm Street at Oak Avenue 2 lanes are closed");
  audio_.PlayIncident(2000, 9, nullptr, nullptr, 99);
  EXPECT_EQ(heard(), "in 2 kilometers there is an incident the road is closed");
}

TEST_F(Wording, WhatIsMissingOrDamagedShortensThePrompt) {
  auto param = turn(PREP, 6, 200, "Elm St");
  param.tightTurn = true;
  std::filesystem::remove(folder_.path("rules/5.rbn"));
  support::writeFile(folder_.path("rules/1.rbn"), "cut");
  support::writeFile(folder_.path("clips/30.amr"), "cut");
  EXPECT_EQ(heard(param), "turn left Elm Street");
  std::filesystem::remove(folder_.path("rules/4.rbn"));
  EXPECT_EQ(heard(param), "turn left Elm Street");  // it is loaded
  clips_.install(audio_);
  EXPECT_EQ(heard(param), "");
}

}  // namespace
}  // namespace prompts_test
