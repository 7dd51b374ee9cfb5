// make_voice SOURCE_VOICE SOURCE_DICTIONARY FOLDER: writes FOLDER/dict and FOLDER/voice.
// Trees, windows, durations and pitch stay the source's; the spectrum is trained anew.
#include <random>

#include "speech/common/Bytes.h"
#include "speech/text/FrontEnd.h"
#include "speech/text/Labels.h"
#include "voice/DictionaryWriter.h"
#include "voice/SourceVoice.h"
#include "voice/SpectrumTrainer.h"
#include "voice/Tool.h"

namespace {

using namespace Qz::Tts;

// Some 200,000 frames, which reach nearly all leaves.
constexpr int phraseCount = 400;

std::vector<voice::Labels> trainingPhrases(const voice::Words& words,
                                           const Dictionary& dictionary) {
  constexpr std::size_t longestWord = 8;
  constexpr const char* functionWords[] = {"the", "of", "to", "in", "on",
                                           "and", "at", "a",  "is", "for"};
  std::vector<std::string> choice;
  for (const auto& [word, readings] : words)
    if (word.size() <= longestWord) choice.push_back(word);

  const Voice speaker = register_quilfex_us_vox0(dictionary);
  std::mt19937 random(1);
  std::vector<voice::Labels> phrases;
  while (!choice.empty() && phrases.size() < phraseCount) {
    std::string text;
    for (auto left = 2 + random() % 6; left > 0; --left) {
      text += choice[random() % choice.size()] + ' ';
      if (left > 1 && random() % 3 == 0)
        text.append(functionWords[random() % std::size(functionWords)]).push_back(' ');
    }
    phrases.push_back(createLabels(*flite_synth_text2segs(text, *speaker)));
  }
  return phrases;
}

// The source chooses among four leaves by the length of the utterance, which our labels don't tell.
// This is the one for a single short phrase.
std::string shortPhraseVariance(const std::string& leaves) {
  constexpr std::size_t leafSize = 8, chosen = 2;
  std::string file;
  appendLittleEndian(file, 1);
  return file + leaves.substr(std::min(leaves.size(), 4 + chosen * leafSize), leafSize);
}

}  // namespace

int main(int count, char** arguments) {
  if (count != 4) return voice::fail("usage: make_voice SOURCE_VOICE SOURCE_DICTIONARY FOLDER");
  const std::filesystem::path folder = arguments[3];

  const auto words = voice::readFestivalDictionary(readWholeFile(arguments[2]).value_or(""));
  if (words.empty()) return voice::fail("the dictionary holds no word");
  const std::string dictionary = voice::writeDictionary(words);

  const std::string source = readWholeFile(arguments[1]).value_or("");
  auto files = voice::splitSourceVoice(source);
  if (!files) return voice::fail("the source is no voice of the HTS engine");
  files->spectrum.pdf = voice::trainSpectrum(source, files->spectrum.pdf,
                                             trainingPhrases(words, Dictionary(dictionary)))
                            .value_or("");
  files->spectrum.globalVariance.clear();  // it would make neighbouring frequencies cross
  files->logF0.globalVariance = shortPhraseVariance(files->logF0.globalVariance);
  if (!files->packed({})) return voice::fail("the source voice can't be converted");

  bool isWritten = voice::writeFile(folder / "dict" / "quilfex.dict", dictionary);
  for (const auto& [name, content] : files->named())
    isWritten = isWritten && voice::writeFile(folder / "voice" / name, *content);
  return isWritten ? 0 : voice::fail("can't write into " + folder.string());
}
