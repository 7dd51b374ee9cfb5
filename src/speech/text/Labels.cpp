#include "speech/text/Labels.h"

#include <array>
#include <string_view>

#include "speech/text/PhoneSet.h"

namespace Qz::Tts {
namespace {

using Item = const cst_item*;

// Null stays null.
Item follow(Item item, const char* path) { return item ? path_to_item(item, path) : nullptr; }

bool reads(Item item, const char* feature, std::string_view value) {
  return ffeature_string(item, feature) == value;
}

// ---- The features that Flite lacks.

bool isStressed(Item syllable) { return reads(syllable, "stress", "1"); }
bool isAccented(Item syllable) { return reads(syllable, "accented", "1"); }

bool endsPhrase(Item syllable) {
  const Item word = follow(syllable, "R:SylStructure.parent.R:Phrase");
  if (!word || follow(syllable, "R:SylStructure.n") || item_next(word)) return false;
  return reads(word, "parent.name", "B") || reads(word, "parent.name", "BB");
}

template <cst_item* (*step)(Item), bool (*isWanted)(Item)>
int syllablesTo(Item syllable) {
  int steps = 0;
  for (Item other = step(syllable); other && !endsPhrase(other); other = step(other)) {
    ++steps;
    if (isWanted(other)) break;
  }
  return steps;
}

template <cst_item* (*step)(Item)>
int wordsToContent(Item word) {
  int steps = 0;
  for (Item other = step(item_as(word, "Phrase")); other; other = step(other)) {
    ++steps;
    if (reads(other, "gpos", "content")) break;
  }
  return steps;
}

// This one and those behind it.
int countFrom(Item item) {
  int count = 0;
  for (; item; item = item_next(item)) ++count;
  return count;
}

int wordsIn(Item phrase) { return countFrom(item_daughter(phrase)); }
int wordsFromEnd(Item word) { return countFrom(item_as(word, "Phrase")); }
// Of a segment in its syllable, or a syllable in its word.
int placeFromEnd(Item item) { return countFrom(item_as(item, "SylStructure")); }

int syllablesIn(Item phrase) {
  int count = 0;
  for (Item word = item_daughter(phrase); word; word = item_next(word))
    count += ffeature_int(word, "word_numsyls");
  return count;
}

int phrasesFromEnd(Item syllable) { return -ffeature_int(syllable, "sub_phrases"); }

// Flite's own leaks its result.
const char* vowelOf(Item syllable) {
  for (Item one = follow(syllable, "R:SylStructure.daughter"); one; one = item_next(one))
    if (std::string_view(item_name(one)).find_first_of("aeiou") == 0) return item_name(one);
  return "novowel";
}

// ---- The line.

// Where a field is read. A pause is in no syllable, word or phrase; its neighbours are those of the
// segments beside it.
enum Place {
  Segment,
  Syllable,
  SyllableBefore,
  SyllableAfter,
  Word,
  WordBefore,
  WordAfter,
  Phrase,
  PhraseBefore,
  PhraseAfter,
  PlaceCount
};

std::array<Item, PlaceCount> placesAround(Item segment, bool isPause) {
  std::array<Item, PlaceCount> places = {segment};
  const std::pair<Place, const char*> levels[] = {
      {Syllable, "R:SylStructure.parent.R:Syllable"},
      {Word, "R:SylStructure.parent.parent.R:Word"},
      {Phrase, "R:SylStructure.parent.parent.R:Phrase.parent"}};
  for (const auto& [place, path] : levels) {
    const Item own = places[place] = follow(segment, path);
    places[place + 1] = isPause ? follow(item_prev(segment), path) : item_prev(own);
    places[place + 2] = isPause ? follow(item_next(segment), path) : item_next(own);
  }
  return places;
}

// A feature of Flite's or of ours. What can't be reached reads as 0.
class Value {
 public:
  constexpr Value(const char* feature, int plus = 0) : feature_(feature), plus_(plus) {}
  constexpr Value(int (*count)(Item)) : count_(count) {}
  constexpr Value(const char* (*text)(Item)) : text_(text) {}

  std::string of(Item item) const {
    if (!item) return std::to_string(plus_);
    if (text_) return text_(item);
    if (count_) return std::to_string(count_(item));
    const cst_val* const value = ffeature(item, feature_);
    if (plus_ == 0 && val_stringp(value)) return val_string(value);
    return std::to_string(val_int(value) + plus_);
  }

 private:
  const char* feature_ = nullptr;
  int plus_ = 0;
  int (*count_)(Item) = nullptr;
  const char* (*text_)(Item) = nullptr;
};

enum Cross { Never, WhenMissing, InPause };  // when a field reads "x"

struct Field {
  const char* before;
  Place place;
  Value value;
  Cross cross = Never;
};

// clang-format off
constexpr Field fields[] = {
    {"",    Segment,        "p.p.name", WhenMissing},
    {"^",   Segment,        "p.name", WhenMissing},
    {"-",   Segment,        "name"},
    {"+",   Segment,        "n.name", WhenMissing},
    {"=",   Segment,        "n.n.name", WhenMissing},
    {"@",   Segment,        {"R:SylStructure.pos_in_syl", 1}, InPause},
    {"_",   Segment,        placeFromEnd, InPause},
    {"/A:", SyllableBefore, "stress"},
    {"_",   SyllableBefore, "accented"},
    {"_",   SyllableBefore, "syl_numphones"},
    {"/B:", Syllable,       "stress", InPause},
    {"-",   Syllable,       "accented", InPause},
    {"-",   Syllable,       "syl_numphones", InPause},
    {"@",   Syllable,       {"pos_in_word", 1}, InPause},
    {"-",   Syllable,       placeFromEnd, InPause},
    {"&",   Syllable,       {"syl_in", 1}, InPause},
    {"-",   Syllable,       {"syl_out", 1}, InPause},
    {"#",   Syllable,       {"ssyl_in", 1}, InPause},
    {"-",   Syllable,       {"ssyl_out", 1}, InPause},
    {"$",   Syllable,       {"asyl_in", 1}, InPause},
    {"-",   Syllable,       {"asyl_out", 1}, InPause},
    {"!",   Syllable,       syllablesTo<item_prev, isStressed>, InPause},
    {"-",   Syllable,       syllablesTo<item_next, isStressed>, InPause},
    {";",   Syllable,       syllablesTo<item_prev, isAccented>, InPause},
    {"-",   Syllable,       syllablesTo<item_next, isAccented>, InPause},
    {"|",   Syllable,       vowelOf, InPause},
    {"/C:", SyllableAfter,  "stress"},
    {"+",   SyllableAfter,  "accented"},
    {"+",   SyllableAfter,  "syl_numphones"},
    {"/D:", WordBefore,     "gpos"},
    {"_",   WordBefore,     "word_numsyls"},
    {"/E:", Word,           "gpos", InPause},
    {"+",   Word,           "word_numsyls", InPause},
    {"@",   Word,           {"pos_in_phrase", 1}, InPause},
    {"+",   Word,           wordsFromEnd, InPause},
    {"&",   Word,           {"content_words_in", 1}, InPause},
    {"+",   Word,           "content_words_out", InPause},
    {"#",   Word,           wordsToContent<item_prev>, InPause},
    {"+",   Word,           wordsToContent<item_next>, InPause},
    {"/F:", WordAfter,      "gpos"},
    {"_",   WordAfter,      "word_numsyls"},
    {"/G:", PhraseBefore,   syllablesIn},
    {"_",   PhraseBefore,   wordsIn},
    {"/H:", Phrase,         syllablesIn, InPause},
    {"=",   Phrase,         wordsIn, InPause},
    {"@",   Syllable,       {"sub_phrases", 1}},
    {"=",   Syllable,       phrasesFromEnd},
    {"|",   Phrase,         "daughtern.R:SylStructure.daughtern.endtone"},
    {"/I:", PhraseAfter,    syllablesIn},
    {"=",   PhraseAfter,    wordsIn},
};
// clang-format on

// Syllables, words and phrases are not counted: voices know the totals as 0, and so the phrases
// from the end as 0 and less.
constexpr char totals[] = "/J:0+0-0";

std::string createLabel(Item segment) {
  const bool isPause = reads(segment, "name", silence);
  const auto places = placesAround(segment, isPause);
  std::string label;
  for (const Field& field : fields) {
    const std::string value =
        isPause && field.cross == InPause ? "x" : field.value.of(places[field.place]);
    label.append(field.before).append(field.cross == WhenMissing && value == "0" ? "x" : value);
  }
  return label + totals;
}

}  // namespace

std::vector<std::string> createLabels(const cst_utterance& utterance) {
  std::vector<std::string> labels;
  for (Item one = utt_rel_head(&utterance, "Segment"); one; one = item_next(one))
    labels.push_back(createLabel(one));
  return labels;
}

}  // namespace Qz::Tts
