/*
 * Finds how one word is said by trying its sources in a fixed order and stopping at the first that
 * answers: nothing for a lone silent character, then the additions, the dictionary, and last the
 * dictionary's fallback or Flite's letter-to-sound rules. Additions and letter-to-sound results
 * are bare phones with stress digits, so both go through syllabify_by_sonority, while a dictionary
 * reading is returned as it stands.
 */
#include "speech/text/Lexicon.h"

#include <algorithm>
#include <utility>

extern "C" cst_lexicon* cmu_lex_init();

namespace Qz::Tts {
namespace {

constexpr std::string_view silentCharacters = ",.()[]{}:;?!'`\"-<>";

// Compared with the whole word, case included, and before the dictionary, so an entry here
// overrides a reading there. Phones without a digit get stress 0: "in" becomes "ih n 0 .".
constexpr std::pair<std::string_view, std::string_view> additions[] = {
    {"@", "ae1 t"},
    {"#", "hh ae1 sh"},
    {"$", "d aa1 l er"},
    {"%", "p er s eh1 n t"},
    {"^", "k eh1 r eh1 t"},
    {"&", "ae1 m p er s ae1 n d"},
    {"*", "ae1 s t er ih1 s k"},
    {"|", "b aa1 r"},
    {"\\", "b ae1 k s l ae1 sh"},
    {"=", "iy1 k w ax l z"},
    {"+", "p l ah1 s"},
    {"~", "t ih1 l d ax"},
    {"_", "ah1 n d er s k ao1 r"},
    {"'s", "z"},
    {"im", "ay1 m"},
    {"doesnt", "d ah1 z n t"},
    {"youll", "y uw1 l"},
    {"/", "s l ae1 sh"},
    {"in", "ih n"},
    {"_a", "ey"},
    {"cepstral", "k eh1 p s t r ax l"},
};

Pronunciation byLetters(const std::string& word) {
  cst_val* const list = lts_apply(word.c_str(), "", fliteLexicon().lts_rule_set);
  std::vector<std::string> phones;
  for (const cst_val* rest = list; rest; rest = val_cdr(rest))
    phones.emplace_back(val_string(val_car(rest)));
  // The phones are copies by now, so the list can go.
  delete_val(list);
  return syllabify_by_sonority(phones);
}

}  // namespace

const cst_lexicon& fliteLexicon() {
  // Made on the first call and kept for the life of the process, so references to it stay valid.
  static const cst_lexicon* const lexicon = cmu_lex_init();
  return *lexicon;
}

Pronunciation lex_lookup_quilfex(const Dictionary& dictionary, const std::string& word,
                                 std::string_view partOfSpeech) {
  // Without the size test, find would also match an empty word or a run such as "()".
  if (word.size() == 1 && silentCharacters.find(word) != std::string_view::npos) return {};
  for (const auto& [known, phones] : additions)
    if (word == known) return syllabify_by_sonority(splitAt(phones, ' '));
  const auto readings = dictionary.lookupWord(word);
  for (const auto& reading : readings)
    if (std::ranges::count(reading.partsOfSpeech, partOfSpeech) > 0) return reading.phones;
  // Readings exist but none fits the part of speech, so the word still counts as known and
  // onUnknownWord is not called.
  if (!readings.empty()) return readings.front().phones;
  if (dictionary.onUnknownWord) dictionary.onUnknownWord(word);
  return dictionary.fallback ? dictionary.fallback(word) : byLetters(word);
}

}  // namespace Qz::Tts
