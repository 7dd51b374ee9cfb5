/*
 * Keeps one constant table of phones with eight features each and serves it in two forms. isVowel
 * searches the table itself, while quilfex_us_phoneset turns it once into the null-ended lists and
 * index rows that a Flite phone set consists of. Callers share that one converted object and get
 * it as const.
 */
#include "speech/text/PhoneSet.h"

#include <algorithm>
#include <iterator>

namespace Qz::Tts {
namespace {

// The order here is the order of the characters in Phone::features. The null is for Flite and is
// left out of featureCount.
constexpr const char* featureNames[] = {"vc",    "vlng",   "vheight", "vfront", "vrnd",
                                        "ctype", "cplace", "cvox",    nullptr};
constexpr std::size_t featureCount = std::size(featureNames) - 1;
// A character's position here is the index that Flite gets for it: "+l33-000" of "aa" becomes 4 11
// 3 3 5 0 0 0. A character used in the table must occur here, or find would yield npos and the row
// a -1.
constexpr std::string_view featureValues = "0123+-abdfglnprsv";

struct Phone {
  const char* name;
  std::string_view features;  // a character for each; "0": not applicable
};

// clang-format off
constexpr Phone phones[] = {
    {"aa", "+l33-000"},   {"ae", "+s31-000"},   {"ah", "+s22-000"},   {"ao", "+l33+000"},
    {"aw", "+d32+000"},   {"ax", "+a22-000"},   {"axr", "+a22-ra+"},  {"ay", "+d32-000"},
    {"b", "-0000sl+"},    {"ch", "-0000ap-"},   {"d", "-0000sa+"},    {"dh", "-0000fd+"},
    {"dx", "-0000sa+"},   {"eh", "+s21-000"},   {"el", "+s000la+"},   {"em", "+s000nl+"},
    {"en", "+s000na+"},   {"er", "+a22-r00"},   {"ey", "+d21-000"},   {"f", "-0000fb-"},
    {"g", "-0000sv+"},    {"hh", "-0000fg-"},   {"hv", "-0000fg+"},   {"ih", "+s11-000"},
    {"iy", "+l11-000"},   {"jh", "-0000ap+"},   {"k", "-0000sv-"},    {"l", "-0000la+"},
    {"m", "-0000nl+"},    {"n", "-0000na+"},    {"nx", "-0000nd+"},   {"ng", "-0000nv+"},
    {"ow", "+d23+000"},   {"oy", "+d23+000"},   {"p", "-0000sl-"},    {"r", "-0000ra+"},
    {"s", "-0000fa-"},    {"sh", "-0000fp-"},   {"t", "-0000sa-"},    {"th", "-0000fd-"},
    {"uh", "+s13+000"},   {"uw", "+l13+000"},   {"v", "-0000fb+"},    {"w", "-0000rl+"},
    {"y", "-0000rp+"},    {"z", "-0000fa+"},    {"zh", "-0000fp+"},   {"pau", "-000000-"},
    {"h#", "-000000-"},   {"brth", "-000000-"}, {"hw", "-000+rg-"},   {"?", "-0000sg+"},
};
// clang-format on
constexpr std::size_t phoneCount = std::size(phones);

// The same as Flite wants it; a null ends each list.
struct FlitePhoneSet {
  FlitePhoneSet() {
    for (std::size_t i = 0; i < featureValues.size(); ++i) {
      const char value[] = {featureValues[i], '\0'};
      values[i] = string_val(value);
    }
    for (std::size_t i = 0; i < phoneCount; ++i) {
      names[i] = phones[i].name;
      rows[i] = indices[i];
      for (std::size_t k = 0; k < featureCount; ++k)
        indices[i][k] = static_cast<int>(featureValues.find(phones[i].features[k]));
    }
  }

  // The arrays are one longer than their content, and the initializer leaves that last slot null
  // as the end mark.
  const cst_val* values[featureValues.size() + 1] = {};
  const char* names[phoneCount + 1] = {};
  int indices[phoneCount][featureCount] = {};
  const int* rows[phoneCount + 1] = {};
  // Holds the addresses of the arrays above, which the constructor fills afterwards. A copy of the
  // whole object would still point into the old one, so it has to stay where it was made.
  const cst_phoneset set = {"quilfex_us", featureNames, values, names,
                            silence,      phoneCount,   rows,   0};
};

}  // namespace

const cst_phoneset& quilfex_us_phoneset() {
  // Never deleted, so the reference stays good even while other static objects are destroyed at
  // exit.
  static const auto* const made = new FlitePhoneSet;
  return made->set;
}

// The first feature decides, so the syllabic "el", "em" and "en" count as vowels too. An unknown
// name gives false, and so does "aa1" with its digit.
bool isVowel(std::string_view name) {
  return std::ranges::any_of(phones, [name](const Phone& phone) {
    return phone.features[0] == '+' && name == phone.name;
  });
}

}  // namespace Qz::Tts
