#include <gtest/gtest.h>

#include "foundation/util/FileSystem.h"
#include "messages/internal/Audio.h"
#include "prompts/clips/ClipRequests.h"
#include "prompts/clips/ClipStores.h"
#include "support/MainBus.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace Qz::Guidance;
namespace Internal = Qz::Events::Internal;

// Recorded clips are named by what their id has over 70000.
class Requests : public testing::Test {
 protected:
  Requests() { Qz::Foundation::SimpleFileSystem::SetDataCachePath(folder_.path()); }

  static std::shared_ptr<AudioData> clip(int n) { return AudioData::Recorded(70000 + n); }
  static std::shared_ptr<AudioData> clip(const char* text) { return AudioData::Synthesized(text); }

  // Each of these gives the requests that went out after it.
  std::string ask(const Clips& clips) {
    requests_.AddAudioRequests(clips);
    return sent();
  }
  std::string serverAnswers(std::initializer_list<int> clips, const char* bytes = "sound") {
    Internal::GetMissingAudioResponse answer;
    for (const int n : clips) answer.addAudioData().setAudioId(70000 + n).setAudioData(bytes);
    support::publish(answer);
    return sent();
  }
  std::string voiceAnswers(const char* text, const char* bytes = "wave") {
    support::publish(Internal::TtsResponse().setText(text).setData(bytes));
    return sent();
  }
  std::string sent() {
    support::deliverAll();
    std::string text;
    for (const auto& request : toServer_.take()) {
      for (const auto& missing : request.allMissingAudio())
        text += std::to_string(missing.getAudioId() - 70000) + ',';
      text.back() = ';';
    }
    for (const auto& request : toVoice_.take()) text += request.getText() + ';';
    for (const auto& request : cancelled_.take()) text += "not " + request.getText() + ';';
    return text;
  }

  const support::TemporaryFolder folder_;
  ClipStores stores_;
  ClipRequests requests_{stores_};
  support::Recorder<Internal::GetMissingAudio> toServer_;
  support::Recorder<Internal::GetTts> toVoice_;
  support::Recorder<Internal::CancelTts> cancelled_;
};

TEST_F(Requests, GoOutInOrderAndOneAtATime) {
  Clips clips;
  for (const int n : {1, 2, 1, 3, 4, 5, 6, 7, 8, 9, 10}) clips.push_back(clip(n));
  EXPECT_EQ(ask(clips), "1,2,3,4,5,6,7,8,9;");
  EXPECT_EQ(ask({clip(2), clip("A"), clip("B"), clip("A"), clip(11)}), "");
  EXPECT_EQ(serverAnswers({1, 2, 3, 4, 5, 6, 7, 8, 9}), "10;");
  EXPECT_EQ(serverAnswers({10}), "A;");
  EXPECT_EQ(voiceAnswers("A"), "B;");
  EXPECT_EQ(voiceAnswers("B", "second"), "11;");
  EXPECT_EQ(serverAnswers({11}), "");
  EXPECT_EQ(support::readFile(folder_.path("navaudio/dynamic/70011.mp3hi")), "sound");
  EXPECT_EQ(support::readFile(folder_.path("navaudio/tts/1")), "second");
  EXPECT_EQ(stores_.GetAudioData(*clip("B")), "second");
}

TEST_F(Requests, AFailureSilencesNothingBehindIt) {
  EXPECT_EQ(ask({clip(1), clip("A"), clip(2), clip(3), clip("B"), clip(4)}), "1;");
  EXPECT_EQ(serverAnswers({}), "A;");
  EXPECT_EQ(voiceAnswers("A", ""), "2,3;");
  EXPECT_EQ(serverAnswers({3}), "B;");
  EXPECT_EQ(voiceAnswers("B"), "4;");
  EXPECT_EQ(serverAnswers({4}, ""), "");
  for (const auto& failed : {clip(1), clip("A"), clip(2), clip(4)})
    EXPECT_FALSE(stores_.CheckAudioCache(failed));
  for (const auto& there : {clip(3), clip("B"), AudioData::Recorded(65535)})
    EXPECT_TRUE(stores_.CheckAudioCache(there));
  EXPECT_EQ(ask({clip(1)}), "1;");
}

TEST_F(Requests, LateAnswersToCancelledOnesDisturbNothing) {
  EXPECT_EQ(ask({clip(1), clip("A")}), "1;");
  requests_.CancelAllAudioRequests();
  EXPECT_EQ(ask({clip(2), clip("B"), clip(3)}), "2;not A;");
  EXPECT_EQ(serverAnswers({1}), "");
  EXPECT_EQ(serverAnswers({2}), "B;");
  EXPECT_EQ(serverAnswers({}), "");
  EXPECT_EQ(voiceAnswers("A"), "");
  EXPECT_EQ(voiceAnswers("B"), "3;");
  EXPECT_FALSE(stores_.CheckAudioCache(clip(1)));
  EXPECT_TRUE(stores_.CheckAudioCache(clip(2)));
}

TEST_F(Requests, LateAnswersToCancelledOnesLoseNothing) {
  ask({clip(1), clip(2)});
  requests_.CancelAllAudioRequests();
  EXPECT_EQ(ask({clip(2), clip(3), clip("A"), clip(4), clip("B")}), "2,3;");
  EXPECT_EQ(serverAnswers({1, 2}), "A;");
  EXPECT_EQ(voiceAnswers("A"), "4;");
  EXPECT_EQ(serverAnswers({}), "B;");
  EXPECT_EQ(serverAnswers({2, 3}), "");
  EXPECT_EQ(serverAnswers({4}), "");
  for (const int n : {2, 3, 4}) EXPECT_TRUE(stores_.CheckAudioCache(clip(n))) << n;
}

TEST_F(Requests, AClipThatCannotBeWrittenIsNotAvailable) {
  support::writeFile(folder_.path("navaudio"), "a file in the folder's place");
  ask({clip("A")});
  voiceAnswers("A");
  EXPECT_FALSE(stores_.CheckAudioCache(clip("A")));
}

}  // namespace
