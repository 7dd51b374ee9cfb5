/*
 * Checks a speech engine through the waves it returns, using a small made voice that the fixture
 * writes into a temporary folder. A test initializes the engine with that folder, lets speak()
 * turn phone notation into a wave, and then judges its length in frames or the pitch that hertz()
 * estimates. The last suite damages one voice file at a time and accepts either a refused voice or
 * successful speech.
 */
#include <gtest/gtest.h>

#include <clocale>

#include "speech/SmallVoice.h"
#include "speech/TtsEngine.h"
#include "support/Bytes.h"

namespace {

using Qz::Tts::TtsEngine;

constexpr std::size_t pauseFrames = 15, phoneFrames = 50;
// A header of 44 bytes, then 80 sampling steps of four bytes for each frame: 80 frames give 44 + 4
// * 80 * 80 = 25644 bytes.
constexpr std::size_t waveSize(std::size_t frames) { return 44 + 4 * 80 * frames; }

class Engine : public testing::Test {
 protected:
  Engine() { voice_.write(folder_.path()); }

  std::string speak(const std::string& text = "<a<aa>>") {
    std::string wave;
    EXPECT_TRUE(engine_.SynthesizeAudio(text, wave));
    return wave;
  }

  // Of the phone behind the first pause: the shift at which it is most like itself.
  static int hertz(const std::string& wave) {
    const auto sample = [&](std::size_t i) {
      // Takes the high byte of a little-endian 16-bit sample; the half puts the value in the
      // middle of the range which that byte covers.
      return double{static_cast<signed char>(wave[45 + 4 * i]) + 0.5};
    };
    std::pair<double, int> best;
    for (int shift = 40; shift < 200; ++shift) {
      double likeness = 0;
      // The first pause ends at step 15 * 80 = 1200 and the phone at 5200, so steps 2000 to 4199
      // lie wholly within the phone.
      for (std::size_t i = 2000; i < 4000; ++i) likeness += sample(i) * sample(i + shift);
      // The falling weight lets one period win over two: at 200 hertz, shift 80 weighs 0.92 and
      // shift 160 only 0.84.
      best = std::max(best, {likeness * (1 - shift / 1000.0), shift});
    }
    return 16000 / best.second;
  }

  const support::TemporaryFolder folder_;
  support::SmallVoice voice_;
  TtsEngine engine_;
};

TEST_F(Engine, SpeaksWithTheVoicesDurationsAndPitch) {
  engine_.SetPitchGain(2, 0);  // too early
  ASSERT_TRUE(engine_.Initialize(folder_.path()));
  EXPECT_TRUE(engine_.Initialize("another folder"));
  const std::string wave = speak();
  EXPECT_EQ(wave.size(), waveSize(2 * pauseFrames + phoneFrames));
  EXPECT_NEAR(hertz(wave), 100, 1);
  EXPECT_EQ(speak("").size(), waveSize(pauseFrames));
  EXPECT_TRUE(speak() == wave);
}

TEST_F(Engine, SpeaksAlikeInEveryCountry) {
  ASSERT_TRUE(engine_.Initialize(folder_.path()));
  const std::string here = speak("<a<aa>> <a<aa>>");
  std::setlocale(LC_ALL, "C");  // one of our shares runs where numbers have a comma
  engine_.Release();
  ASSERT_TRUE(engine_.Initialize(folder_.path()));
  EXPECT_TRUE(speak("<a<aa>> <a<aa>>") == here);
}

TEST_F(Engine, TakesItsWordsFromTheDictionary) {
  support::writeFile(folder_.path("dict/quilfex.dict"), support::bytes("47 05 ff ff 1b 00"));
  ASSERT_TRUE(engine_.Initialize(folder_.path()));
  EXPECT_TRUE(speak("cab") == speak("<a<aa>>"));
}

TEST_F(Engine, FollowsItsSettings) {
  ASSERT_TRUE(engine_.Initialize(folder_.path()));
  // The factor comes before the offset: 100 * 1.5 + 50 = 200 hertz.
  engine_.SetPitchGain(1.5, 50);
  EXPECT_NEAR(hertz(speak()), 200, 3);
  engine_.SetPitchGain(1, -1000);
  engine_.SetSynthesizeParameters(0, 2);
  const std::string wave = speak();
  // Double speed halves the two pauses to 15 frames together and the phone to 25.
  EXPECT_EQ(wave.size(), waveSize(pauseFrames + phoneFrames / 2));
  EXPECT_EQ(wave.find_first_not_of('\0', 44), std::string::npos);
  EXPECT_LT(speak("").size(), waveSize(11));  // fewer frames than the vocoder's lead
}

TEST_F(Engine, LeavesTheDataAloneWhenItCannotSpeak) {
  std::string data = "old";
  EXPECT_FALSE(engine_.SynthesizeAudio("a", data));
  ASSERT_TRUE(engine_.Initialize(folder_.path()));
  // This text fails although a voice is loaded, and the speak() after it shows that the engine
  // still works.
  EXPECT_FALSE(engine_.SynthesizeAudio("<a<7" + std::string(1000, 'k') + "_aa_aa>>", data));
  speak();
  engine_.Release();
  EXPECT_FALSE(engine_.SynthesizeAudio("a", data));
  EXPECT_EQ(data, "old");
}

TEST_F(Engine, NeedsEachFileOfTheVoice) {
  for (const auto& [name, content] : voice_.files) {
    std::filesystem::remove(folder_.path("voice/" + name));
    // The same engine tries each time, so a failed attempt must not leave it counting as
    // initialized.
    EXPECT_FALSE(engine_.Initialize(folder_.path())) << name;
    support::writeFile(folder_.path("voice/" + name), content);
  }
  EXPECT_TRUE(engine_.Initialize(folder_.path()));
}

class DamagedVoice : public Engine, public testing::WithParamInterface<const char*> {};

TEST_P(DamagedVoice, IsRefusedOrSpeaks) {
  voice_.files["gv-lf0.pdf"] = support::bytes("01000000 0000003c 00000037");
  voice_.write(folder_.path());
  // Shows that the undamaged voice loads, so a refusal below comes from the damage.
  ASSERT_TRUE(TtsEngine().Initialize(folder_.path()));
  int refused = 0;
  // The first two leaves or trees stand for all.
  const std::string& good = voice_.files.at(GetParam());
  const std::string head = good.substr(0, 170), tail = good.substr(head.size());
  support::feedDamaged(head, [&](const std::string& damaged) {
    // A shortened head is written as a truncated file, while a head with a changed byte gets its
    // tail back.
    support::writeFile(folder_.path("voice/") + GetParam(),
                       damaged.size() < head.size() ? damaged : damaged + tail);
    TtsEngine engine;
    std::string wave;
    if (!engine.Initialize(folder_.path())) return void(++refused);
    engine.SetSynthesizeParameters(1, 4);
    EXPECT_TRUE(engine.SynthesizeAudio("<a<aa>>", wave));
  });
  EXPECT_GT(refused, 10);
}

INSTANTIATE_TEST_SUITE_P(, DamagedVoice,
                         testing::Values("dur.pdf", "mgc.pdf", "lf0.pdf", "gv-lf0.pdf", "mgc.win2",
                                         "tree-dur.inf", "tree-lf0.inf"));

}  // namespace
