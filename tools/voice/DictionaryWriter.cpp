/*
 * Turns Festival's pronunciation lines into the bytes of a compact dictionary.
 * readFestivalDictionary gathers the readings of each word, and writeDictionary encodes words,
 * tags and phones with one Speller each, in which a piece of a table becomes a one-byte code.
 */
#include "voice/DictionaryWriter.h"

#include <algorithm>
#include <span>
#include <unordered_map>

#include "speech/text/DictionaryCodes.h"
#include "speech/text/Pronunciation.h"

namespace voice {
namespace {

using namespace Qz::Tts;

// Spells texts with the pieces of a table. Behind each piece stands `ending`.
class Speller {
 public:
  Speller(std::span<const std::string_view> pieces, std::string ending)
      : ending_(std::move(ending)) {
    // The table's entry 0 is skipped, so no piece gets the code 0.
    for (std::size_t code = 1; code < pieces.size(); ++code) {
      codes_[std::string(pieces[code]) + ending_] = static_cast<char>(code);
      longest_ = std::max(longest_, pieces[code].size() + ending_.size());
    }
  }

  // Empty when it can't.
  std::string spell(std::string text) const {
    text += ending_;
    // Holds the shortest codes found so far; empty means that a beginning can't be spelled, except
    // for the one of length 0. With the pieces a, b and ab, the text ab takes one code, and the
    // way through a and b is dropped as longer.
    std::vector<std::string> best(text.size() + 1);  // for each beginning of the text
    for (std::size_t start = 0; start < text.size(); ++start) {
      if (start > 0 && best[start].empty()) continue;
      for (std::size_t end = start + 1; end <= std::min(text.size(), start + longest_); ++end) {
        if (!best[end].empty() && best[end].size() <= best[start].size() + 1) continue;
        const auto code = codes_.find(text.substr(start, end - start));
        if (code != codes_.end()) best[end] = best[start] + code->second;
      }
    }
    return best.back();
  }

 private:
  const std::string ending_;
  std::unordered_map<std::string, char> codes_;
  std::size_t longest_ = 0;
};

std::string tagOf(const std::string& festivalClass) {
  static const std::map<std::string, std::string> tags = {
      {"n", "NN"}, {"v", "VB"}, {"j", "JJ"}, {"dt", "DT"}};
  const auto tag = tags.find(festivalClass);
  return tag == tags.end() ? "" : tag->second;
}

}  // namespace

Words readFestivalDictionary(const std::string& text) {
  Words words;
  for (std::string& line : splitAt(text, '\n')) {
    // Without brackets and quotes a line is flat: close v k l ow z 1.
    std::erase_if(line, [](char c) { return c == '(' || c == ')' || c == '"'; });
    const std::vector<std::string> fields = splitAt(line, ' ');
    if (fields.size() < 4) continue;
    std::string phones = fields[2];
    // A stress mark ends a syllable, so a dot goes between it and the next phone.
    for (std::size_t i = 3; i < fields.size(); ++i)
      phones += (isStressMark(fields[i - 1]) ? " . " : " ") + fields[i];
    words[fields[0]].push_back({tagOf(fields[1]), phones});
  }
  return words;
}

std::string writeDictionary(const Words& words) {
  const Speller letters(wordPieces, ""), sounds(phonePieces, " "), tags(partOfSpeechTags, " ");
  std::string file;
  for (const auto& [word, readings] : words) {
    std::string spelled = letters.spell(word), said;
    // A reading whose phones can't be spelled is dropped. If just its tag can't be, it is kept
    // with an empty tag field.
    for (const Reading& reading : readings)
      if (const std::string phones = sounds.spell(reading.phones); !phones.empty())
        said += fieldEnd + tags.spell(reading.partOfSpeech) + fieldEnd + phones;
    // A word needs a spelling and at least one reading to be written.
    if (!spelled.empty() && !said.empty()) file += spelled + said + entryEnd;
  }
  return file;
}

}  // namespace voice
