// The built voice and clips, judged by a decoder and a speech recogniser that share no code with
// us.
#ifdef RECOGNISER_MODEL

#include <gtest/gtest.h>

#include <numeric>
#include <sstream>
#include <thread>

#include "foundation/Factory.h"
#include "foundation/tasks/TaskManager.h"
#include "foundation/util/FileSystem.h"
#include "messages/internal/FileStorage.h"
#include "prompts/AudioManager.h"
#include "speech/TtsService.h"
#include "support/Folders.h"
#include "support/MainBus.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace Qz::Guidance;
namespace Host = Qz::DerUvo::Events;
using enum NavAudioComposeParam::AudioType;
using Words = std::vector<std::string>;

constexpr int metric = 0, imperial = 1, none = -1;

struct Prompt {
  const char* words;
  NavAudioComposeParam::AudioType kind;
  int turnType, metres = 0, unit = metric;
  const char* street = "";
  int exitOrHeading = none, nextTurnType = none, exitLetter = 0;
};

// clang-format off
const Prompt prompts[] = {
    {"in three hundred meters turn left onto main street", PREP, 6, 320, metric, "Main St"},
    {"in two hundred meters turn right onto oak avenue", PREP, 2, 250, metric, "Oak Ave"},
    {"turn left onto north market street", ACTION, 6, 20, metric, "N Market St"},
    {"turn right onto saint james road", ACTION, 2, 20, metric, "St. James Rd"},
    {"in one kilometer bear left onto canada road", INFO, 7, 1000, metric, "Ca\u00f1ada Rd"},
    {"in two kilometers bear right onto sunset boulevard", INFO, 1, 2000, metric, "Sunset Blvd"},
    {"in half a mile turn sharp left onto lincoln drive", PREP, 5, 800, imperial, "Lincoln Dr"},
    {"in four hundred feet turn sharp right onto cedar lane", PREP, 3, 130, imperial, "Cedar Ln"},
    {"in eighty meters make a you turn at fifth avenue", PREP, 4, 85, metric, "5th Ave"},
    {"in twelve kilometers continue onto river road", INFO, 0, 12000, metric, "River Rd"},
    {"in one mile take the exit on the left onto interstate ninety five", INFO, 12, 1610, imperial, "I-95"},
    {"in two miles take exit twenty three on the right", INFO, 13, 3220, imperial, "", 23},
    {"in one mile take exit one b on the right onto interstate eighty", INFO, 13, 1610, imperial, "I-80", 1, none, 2},
    {"take exit forty a on the left", ACTION, 12, 30, metric, "", 40, none, 1},
    {"turn right onto county road twelve", ACTION, 2, 20, metric, "County Rd 12"},
    {"enter the highway on the left toward state route nine", ACTION, 10, 30, metric, "SR-9"},
    {"in seven hundred meters enter the highway on the right", PREP, 11, 700},
    {"in one point five kilometers take the highway on the left", INFO, 14, 1500},
    {"in three point two miles take the ramp on the right", INFO, 70, 5150, imperial},
    {"in five hundred meters keep left on washington parkway", PREP, 26, 520, metric, "Washington Pkwy"},
    {"keep right on west jefferson avenue", ACTION, 27, 30, metric, "W Jefferson Ave"},
    {"in point two miles keep far left", PREP, 76, 330, imperial},
    {"keep to the middle toward highway seventeen", ACTION, 61, 30, metric, "Hwy 17"},
    {"in one hundred meters at the roundabout take the second exit", PREP, 101, 150, metric, "", 2},
    {"leave the roundabout onto church street", ACTION, 102, 10, metric, "Church St"},
    {"in four hundred meters turn left and then turn right", PREP, 6, 410, metric, "", none, 2},
    {"in two hundred feet turn right onto maple court and then keep left", PREP, 2, 70, imperial, "Maple Ct", none, 26},
    {"in fifty meters your destination is on the left", PREP, 17, 55},
    {"your destination is on the right", ACTION, 18},
    {"in six hundred meters you reach your destination", PREP, 19, 600},
    {"in forty five kilometers take the ferry", INFO, 50, 45000},
    {"head north onto valencia street", ADI, 0, 0, metric, "Valencia St", 10},
    {"head west onto east madison avenue", ADI, 0, 0, metric, "E Madison Ave", 270},
};
// clang-format on

Words wordsOf(const std::string& text) {
  std::istringstream stream(text);
  return {std::istream_iterator<std::string>(stream), {}};
}

// Words put in, left out or changed.
std::size_t wordErrors(const Words& said, const Words& heard) {
  std::vector<std::size_t> row(heard.size() + 1);
  std::iota(row.begin(), row.end(), 0);
  for (const std::string& word : said) {
    const auto above = row;
    ++row[0];
    for (std::size_t i = 1; i < row.size(); ++i)
      row[i] = std::min({above[i] + 1, row[i - 1] + 1, above[i - 1] + (word != heard[i - 1])});
  }
  return row.back();
}

Words sides(Words words) {
  std::erase_if(words, [](const std::string& word) { return word != "left" && word != "right"; });
  return words;
}

// Before all that uses the cache: its path then stays.
class WithFolder {
 protected:
  WithFolder() { Qz::Foundation::SimpleFileSystem::SetDataCachePath(folder_.path()); }

  const support::TemporaryFolder folder_;
};

class Listening : protected WithFolder, public testing::Test {
 protected:
  Listening() {
    Qz::Foundation::SimpleFileSystem::SetDataStoragePath(support::resourcePath());
    audio_.Init(nullptr);
    audio_.SetStoragePath(support::resourcePath("guidance/rules"),
                          support::resourcePath("guidance/clips"));
    audio_.SetAudioLevel(AudioGuidance::Both);
    voice_->Init(workers_);
    support::publish(
        Qz::Events::Internal::TtsDataReady().setDataPath(support::resourcePath("ttsdata")));
  }
  ~Listening() override { workers_->ShutDown(); }

  // In the temporary folder; gives what it printed.
  std::string run(const std::string& command) {
    EXPECT_EQ(std::system(("cd '" + folder_.path() + "' && " + command + " >said 2>&1").c_str()), 0)
        << command;
    return support::readFile(folder_.path("said"));
  }

  // 16-bit samples of one channel.
  std::string decoded(const std::string& buffer) {
    std::string samples;
    if (buffer.starts_with("RIFF")) {
      for (std::size_t i = 44; i < buffer.size(); i += 4) samples.append(buffer, i, 2);
      return samples;
    }
    support::writeFile(folder_.path("in.mp3"), buffer);
    EXPECT_EQ(run("mpg123 --quiet --no-resync --no-gapless --mono --outfile out.raw in.mp3"), "");
    return support::readFile(folder_.path("out.raw"));
  }

  std::shared_ptr<AudioDataNode> street(std::optional<int> turnType, const char* name) {
    const auto node = audio_.BuildTTSAudioNode(turnType, name);
    if (!node) return nullptr;
    support::Recorder<Qz::Events::Internal::TtsResponse> answers;
    audio_.AddAudioRequests({node->children.back()->audio});
    for (; answers.seen.empty(); std::this_thread::yield()) support::deliverAll();
    return node;
  }

  std::string sound(const Prompt& prompt) {
    NavAudioComposeParam param;
    param.audioType = prompt.kind;
    param.turnType = prompt.turnType;
    param.distance = prompt.metres;
    param.exitNumber = param.nextExitNumber = param.heading = prompt.exitOrHeading;
    param.exitLetter = prompt.exitLetter;
    param.tightTurn = prompt.nextTurnType != none;
    param.nextTurnType = prompt.nextTurnType;
    param.dataAudio = param.nextDataAudio = street(prompt.turnType, prompt.street);
    audio_.SetDistanceUnit(Host::DistanceUnit(prompt.unit));
    audio_.PlayGuidanceAudio(param, false);
    support::deliverAll();
    std::string samples;
    for (const auto& event : played_.take()) samples += decoded(event.getByteStream());
    return samples;
  }

  const std::shared_ptr<Qz::Foundation::TaskManager> workers_ =
      Qz::Foundation::FoundationFactory::GetTaskManagerObj();
  const std::shared_ptr<Qz::Tts::TtsService> voice_ = Qz::Tts::TtsService::CreateInstance();
  AudioManager audio_;
  support::Recorder<Host::PlayAudio> played_;
};

TEST_F(Listening, ARecogniserUnderstandsWholePrompts) {
  const std::string quiet(6400, '\0');
  std::string names;
  for (std::size_t i = 0; i < std::size(prompts); ++i) {
    support::writeFile(folder_.path(std::to_string(i) + ".raw"), quiet + sound(prompts[i]) + quiet);
    names += std::to_string(i) + '\n';
  }
  support::writeFile(folder_.path("names"), names);
  run("pocketsphinx_batch -hmm " RECOGNISER_MODEL "/en-us -dict " RECOGNISER_MODEL
      "/cmudict-en-us.dict"
      " -jsgf '" +
      support::sourcePath("tests/prompts/guidance.gram") +
      "' -adcin yes -cepdir . -cepext .raw -ctl names -hyp heard -dither yes -seed 1"
      " -beam 1e-100 -wbeam 1e-80 -pbeam 1e-100 -maxhmmpf -1 -bestpath no");

  std::istringstream lines(support::readFile(folder_.path("heard")));
  std::size_t words = 0, errors = 0;
  std::string misheard;
  for (const Prompt& prompt : prompts) {
    std::string line;
    std::getline(lines, line);
    const Words said = wordsOf(prompt.words), heard = wordsOf(line.substr(0, line.find('(')));
    words += said.size();
    errors += wordErrors(said, heard);
    if (said != heard) misheard += std::string("\nsaid  ") + prompt.words + "\nheard " + line;
    EXPECT_EQ(sides(heard), sides(said)) << prompt.words;
  }
  std::cout << errors << " errors in " << words << " words" << misheard << '\n';
  EXPECT_LE(100 * errors, 2 * words);
}

TEST_F(Listening, JoinedClipsDecodeToTheSumOfTheirSamples) {
  Clips clips;
  std::size_t sum = 0;
  for (const int id : {2013, 506, 30, 1023, 614, 517}) {
    clips.push_back(AudioData::Recorded(id));
    sum += decoded(support::readFile(support::resourcePath("guidance/clips/") + std::to_string(id) +
                                     ".mp3hi"))
               .size();
  }
  audio_.PlayAudio(clips, PLAY_PRIORITY_NORMAL);
  support::deliverAll();
  ASSERT_EQ(played_.seen.size(), 1u);
  EXPECT_GT(sum, 4 * 32000u);
  EXPECT_EQ(decoded(played_.seen[0].getByteStream()).size(), sum);
}

TEST(BuiltVoice, HasAManifestOfItsFiles) {
  Qz::Events::Internal::FolderItem manifest;
  ASSERT_TRUE(
      manifest.parseFromString(support::readFile(support::resourcePath("ttsdata/ttsConfig.bin"))));
  int count = 0;
  for (const auto& folder : manifest.allSubItems())
    for (const auto& file : folder.allFiles())
      count += std::filesystem::file_size(support::resourcePath("ttsdata/") +
                                          folder.getFolderName() + '/' + file.getFileName()) ==
               static_cast<std::uintmax_t>(file.getFileSize());
  EXPECT_EQ(count, 15);
}

}  // namespace

#endif
