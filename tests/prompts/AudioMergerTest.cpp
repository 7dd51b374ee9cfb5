#include <gmock/gmock.h>

#include "prompts/joining/AudioMerger.h"
#include "support/Bytes.h"

namespace {

using namespace Qz::Guidance;
using support::bytes;

// Texts that start with "RIFF" are synthesized; a null buffer reads "null".
std::vector<std::string> merged(const std::vector<std::string>& files,
                                AudioFormat format = AudioFormat::Mp3) {
  Clips clips;
  for (const std::string& file : files) {
    clips.push_back(file.starts_with("RIFF") ? AudioData::Synthesized("") : AudioData::Recorded(1));
    clips.back()->data = file;
  }
  std::vector<std::string> buffers;
  for (const Buffer& buffer : AudioMerger::MultiMerge(clips, format))
    buffers.push_back(buffer ? *buffer : "null");
  return buffers;
}

// MPEG-2, mono, 64 kbit/s at 16 kHz: 288 bytes.
std::string frame(const std::string& content) {
  std::string whole = bytes("ff f3 88 c4") + std::string(9, '\0') + content;
  whole.resize(288);
  return whole;
}

std::string encoderTag(const char* musicLength) {
  return "LAME" + std::string(24, 'v') + bytes(musicLength) + "crcs";
}

const std::string contents(100, 'c');
const std::string one = frame("Xing" + bytes("0000000f 00000001 00000240") + contents + "qual" +
                              encoderTag("00000240")) +
                        frame("one");
const std::string two = frame("Xing" + bytes("0000000f 00000002 00000360") + contents + "best" +
                              encoderTag("00000360")) +
                        frame("two") + frame("2");
const std::string both =
    frame("Xing" + bytes("0000000b 00000003 000005a0") + "qual" + encoderTag("000005a0")) +
    frame("one") + frame("two") + frame("2");
const std::string head = "ID3" + bytes("04 00 10 00 00 01 00") + std::string(128 + 10, 'h');
const std::string tail = "TAG" + std::string(125, 't');

using testing::ElementsAre;

TEST(AudioMerger, JoinsOnlyRunsOfRecordedClips) {
  EXPECT_THAT(merged({one, two, "RIFF1", "RIFF2", head + one}),
              ElementsAre(both, "RIFF1", "RIFF2", head + one));
  EXPECT_THAT(merged({one, two}, AudioFormat{2}), ElementsAre("null"));
}

TEST(AudioMerger, Mp3LosesItsTagsAndWhatHoldsNothing) {
  EXPECT_THAT(merged({"", head + one + tail, tail, head.substr(0, 20), head + two}),
              ElementsAre(both));
}

TEST(AudioMerger, Mp3WithoutCountsStaysWholeAndMakesTheSumsUnknown) {
  const std::string uncounted =
      frame("Xing" + bytes("00000008") + "qual" + encoderTag("00000000")) + frame("one");
  EXPECT_THAT(merged({one, frame("plain"), "junk"}),
              ElementsAre(uncounted + frame("plain") + "junk"));
  EXPECT_THAT(merged({frame("plain"), one}), ElementsAre(frame("plain") + frame("one")));
}

TEST(AudioMerger, ADamagedMp3LeavesTheNextOneWhole) {
  support::feedDamaged(head + one + tail, [](const std::string& damaged) {
    EXPECT_TRUE(merged({damaged, two})[0].ends_with(frame("two") + frame("2")));
  });
}

TEST(AudioMerger, AmrKeepsOneHeader) {
  EXPECT_THAT(merged({"#!", "#!AMR\none", "#!AMR\n", "#!A", "#!AMR\ntwo"}, AudioFormat::Amr),
              ElementsAre("#!AMR\nonetwo"));
  EXPECT_THAT(merged({"#!AMR\n", ""}, AudioFormat::Amr), ElementsAre("null"));
}

}  // namespace
