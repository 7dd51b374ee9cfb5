#include "search/geocoding/FirstLine.h"

#include <algorithm>
#include <utility>

#include "search/common/SearchText.h"
#include "search/geocoding/AddressLines.h"

namespace micro {
namespace {

using Readings = std::vector<FirstLine>;
using Words = std::vector<std::string>;

constexpr const char* digits = "0123456789";
constexpr size_t mostLetters = 3;  // of a last word that is rather whole than cut short

Words wordsOf(const std::string& text) {
  Words words = tokensOf(text);
  std::erase(words, "");
  return words;
}

bool beginsWithDigit(const std::string& word) { return word[0] >= '0' && word[0] <= '9'; }

bool isBis(const std::string& word) {
  return word == "BIS" || word == "TER" || word == "QUATER" || word == "1/2";
}

// What may follow a house's number: also A, but not the point of 17. JUNI. HUIS is rather a floor
// than the town of HUIS TER HEIDE.
bool isSuffix(const std::string& word) {
  return isBis(word) || word == "HUIS" || word == "HOOG" || word == "CASA" ||
         (Text::NextCharSize(word, 0) == word.size() && word != ".");
}

// With which no name ends: RUE DU 8 MAI is no house in RUE DUPONT, nor RUE DU LOT 11 a flat there.
bool isArticle(const std::string& word) {
  constexpr std::string_view words[] = {"DE", "DEI", "DEL", "DER", "DES", "DOS", "DU"};
  return std::ranges::find(words, word) != std::end(words);
}

// As in STRADA LUNGA NR. 9.
bool isNumberSign(const std::string& word) {
  constexpr std::string_view words[] = {"NO", "NO.", "NR", "NR.", "Nº", "N.º", "N°"};
  return std::ranges::find(words, word) != std::end(words);
}

// APT 5, UNIT B and 6TH FLOOR, but not STE ANNE or FLAT ROCK.
bool beginsFlat(const std::string& word, const std::string& next) {
  if (next == "FL" || next == "FLOOR")
    return beginsWithDigit(word) && !Text::IsStringAllNumber(word);
  constexpr std::string_view words[] = {"APT",   "APARTMENT", "BLDG", "FL",   "FLAT",
                                        "FLOOR", "LOT",       "RM",   "ROOM", "SPC",
                                        "STE",   "SUITE",     "TRLR", "UNIT"};
  return std::ranges::find(words, word) != std::end(words) &&
         (next.size() == 1 || next.find_first_of(digits) != next.npos);
}

// Without directions, but with the letter of COUNTY ROAD E.
auto countWords(const std::string& street) {
  const bool hasLetter = street.size() > 1 && street[street.size() - 2] == ' ';
  return std::ranges::count(normalisedStreet(street), ' ') + hasLetter;
}

void add(FirstLine line, Readings& readings) {
  line.street.erase(line.street.find_last_not_of(" .") + 1);
  if (!line.street.empty() && std::ranges::count(readings, line) == 0) readings.push_back(line);
}

void readPlainly(const std::string& text, bool keepsMarks, Readings& readings) {
  FirstLine line;
  ParseStreetText(text, line.street, line.crossStreet, line.houseNumber, keepsMarks);
  add(line, readings);
  const std::string& number = line.houseNumber;
  if (!line.crossStreet.empty() && text.find('@') == text.npos) {
    // Two streets may be one, as in SCOTT AND WHITE DRIVE.
    line.street = text.substr(number.empty() ? 0 : text.find(' ') + 1);
    if (!keepsMarks) line.street = cleaned(line.street);
    line.crossStreet.clear();
    add(line, readings);
  } else if (!number.empty()) {
    // The number may be part of the name, as in 12 OAKS LANE.
    add({.street = number + ' ' + line.street}, readings);
  }
}

// 12A, and BIS or 1/2 behind 12, are read as words of the name, as 5TH must be.
void takeSuffix(FirstLine line, Readings& readings) {
  const size_t blank = line.street.find(' ');
  const std::string word = line.street.substr(0, blank);
  const bool isTaken = line.houseNumber.empty() ? !numberBeside(word).empty() : isBis(word);
  if (blank == line.street.npos || !isTaken) return;
  if (word != "1/2") line.houseNumber += word;
  line.street.erase(0, blank + 1);
  add(line, readings);
}

// What the first word may stand for, where the street's kind comes first. The map database knows
// only American abbreviations: to it, AV PAULISTA is an AVENUE, and an ALLEE an ALLEY.
constexpr std::pair<const char*, const char*> firstWords[] = {
    {"R", "RUE"},         {"BD", "BOULEVARD"},  {"BLD", "BOULEVARD"}, {"CH", "CHEMIN"},
    {"ALL", "ALLÉE"},     {"IMP", "IMPASSE"},   {"C", "CALLE"},       {"C/", "CALLE"},
    {"CL", "CALLE"},      {"CRA", "CARRERA"},   {"AV", "AVENIDA"},    {"AVDA", "AVENIDA"},
    {"PL", "PLAZA"},      {"PZA", "PLAZA"},     {"Pº", "PASEO"},      {"CTRA", "CARRETERA"},
    {"R", "RUA"},         {"PÇA", "PRAÇA"},     {"TV", "TRAVESSA"},   {"AL", "ALAMEDA"},
    {"V", "VIA"},         {"VLE", "VIALE"},     {"CSO", "CORSO"},     {"PZA", "PIAZZA"},
    {"PZZA", "PIAZZA"},   {"PLE", "PIAZZALE"},  {"STR", "STRADA"},    {"STR", "STRASSE"},
    {"BD", "BULEVARDUL"}, {"UL", "ULICA"},      {"UL", ""},           {"ULICA", ""},
    {"AL", "ALEJA"},      {"PL", "PLAC"},       {"C", "CARRER"},      {"C/", "CARRER"},
    {"AV", "AVINGUDA"},   {"AVDA", "AVINGUDA"}, {"PL", "PLAÇA"},      {"PG", "PASSEIG"},
    {"OS", "OSIEDLE"},    {"NÁM", "NÁMĚSTÍ"},   {"УЛ", "УЛИЦА"},      {"ALLEE", "ALLÉE"}};

// The first word's points go, the other marks may stay: AV. DE L'OPÉRA.
void spellOut(FirstLine line, Readings& readings) {
  const size_t blank = line.street.find(' ');
  if (blank == line.street.npos) return;
  const std::string others = line.street.substr(blank + 1);
  std::string first = line.street.substr(0, blank);
  std::erase(first, '.');
  Words words = {first};
  for (const auto& [shortWord, word] : firstWords)
    if (Text::FoldText(first) == Text::FoldText(shortWord)) words.push_back(word);
  for (const std::string& word : words) {
    const std::string street = word.empty() ? others : word + ' ' + others;
    for (const bool keepsMarks : {false, true}) {
      line.street = keepsMarks ? street : cleaned(street);
      add(line, readings);
    }
  }
}

// What a title may stand for, wherever the name has it. To the map database, ST JAMES ST is STREET
// JAMES STREET, and DR a DRIVE; with their points it leaves them alone.
constexpr std::pair<const char*, const char*> titles[] = {
    {"ST", "SAINT"},   {"ST", "SANKT"},   {"ST", "SINT"},   {"ST", "ST."},
    {"STE", "SAINTE"}, {"STA", "SANTA"},  {"STO", "SANTO"}, {"DR", "DR."},
    {"DR", "DOCTOR"},  {"DR", "DOCTEUR"}, {"DR", "DOUTOR"}, {"PROF", "PROFESSOR"}};

// The first of them, if a name follows: not that of MAIN ST, MAIN ST NW or MAIN ST 7.
void spellOutTitle(FirstLine line, Readings& readings) {
  Words words = wordsOf(line.street);
  const auto title = std::ranges::find_first_of(words, titles, {}, {},
                                                [](const auto& pair) { return pair.first; });
  const auto isOfName = [](const std::string& word) {
    return !beginsWithDigit(word) && !Text::GetDirectionString(word);
  };
  if (title == words.end() || std::none_of(title + 1, words.end(), isOfName)) return;
  const std::string typed = *title;
  for (const auto& [shortWord, word] : titles) {
    if (typed != shortWord) continue;
    *title = word;
    line.street = joined(words);
    add(line, readings);
  }
}

// As in 中山路12号.
void separateNumber(std::string& street) {
  constexpr std::string_view sign = "号";
  if (street.ends_with(sign)) street.resize(street.size() - sign.size());
  const size_t end = street.find_last_of(digits);
  const size_t number = end == street.npos ? 0 : street.find_last_not_of(digits, end) + 1;
  if (number > 0 && street[number - 1] & 0x80) street.insert(number, 1, ' ');
}

// Takes a flat, which no map knows, or the last number with all that stands behind it: of FELDGASSE
// 12 A, 80331 MÜNCHEN first the town with its code. False when there is neither.
bool takeEnd(Words& words, bool hasNumber, FirstLine& line) {
  if (words.size() < 2) return false;
  const auto flat = std::adjacent_find(words.begin() + 1, words.end(), beginsFlat);
  if (flat != words.end() && !isArticle(flat[-1])) {
    line.behindNumber = joined({flat + 2, words.end()});
    words.erase(flat, words.end());
    return true;
  }
  const auto behind = std::find_if(words.rbegin(), words.rend() - 1, beginsWithDigit).base();
  const auto last = behind - 1;
  if (last == words.begin()) return false;
  std::string number = *last;
  const std::string others = joined({behind, words.end()});
  if (others.empty() || isSuffix(others))
    number += others;
  else if (!Text::IsStringAllNumber(number))
    return false;  // 5TH AVENUE
  else if (!line.isWhole)
    line.behindNumber = others;
  // Of several numbers the first is the house's.
  if (!hasNumber) line.houseNumber = number;
  words.erase(last, words.end());
  if (words.size() > 1 && isNumberSign(words.back())) words.pop_back();
  return true;
}

// As in FLAT 2, 14 HIGH STREET.
void leaveFlat(FirstLine line, Readings& readings) {
  const Words words = wordsOf(line.street);
  if (words.size() > 2 && line.houseNumber.empty() && beginsFlat(words[0], words[1]))
    readPlainly(joined({words.begin() + 2, words.end()}), true, readings);
}

void takeEnds(FirstLine line, Readings& readings) {
  constexpr int mostEnds = 3;
  if (!line.crossStreet.empty()) return;
  const bool hasNumber = !line.houseNumber.empty();
  std::ranges::replace(line.street, '#', ' ');
  separateNumber(line.street);
  Words words = wordsOf(line.street);
  for (int i = 0; i < mostEnds && takeEnd(words, hasNumber, line); ++i) {
    line.isWhole = true;
    line.street = joined(words);
    add(line, readings);
  }
}

// Before a number, GÜL SOK may become GÜL SOKAK, but ROUTE 6 not ROUTE 66.
void leaveUnfinished(FirstLine line, Readings& readings) {
  line.isUnfinished = true;
  const std::string finished = normalisedStreet(line.street);
  const std::string lastWord = finished.substr(finished.rfind(' ') + 1);
  const bool isCutShort = line.isWhole && lastWord.size() <= mostLetters &&
                          !beginsWithDigit(lastWord) && !isArticle(lastWord);
  if (isCutShort || normalisedStreet(line.street, true) != finished) add(line, readings);
}

}  // namespace

// A whole name lacks no word: ROUTE 12 is no house in ROUTE ROYALE. Its last word may be cut short,
// as in HAUPTSTR 7. A short one is first taken for whole, as in AM HOF 7, and then for unfinished,
// as in GÜL SOK 7. But PA 39 is never a house in PARKWAY.
bool FirstLine::mayMean(const std::string& streetName) const {
  if (!isWhole) return true;
  const std::string wanted = normalisedStreet(street);
  const size_t blank = wanted.rfind(' ');
  const bool isOneWord = blank == wanted.npos;
  const size_t letters =
      isOneWord ? std::min(street.size(), wanted.size()) : wanted.size() - blank - 1;
  const bool isShort = letters <= mostLetters && (isOneWord || !isUnfinished);
  return countWords(streetName) <= countWords(street) &&
         (!isShort || normalisedStreet(streetName) == wanted);
}

std::vector<FirstLine> readingsOf(const std::string& text) {
  std::string line = Text::StringToUpper(text);
  for (const char mark : {',', ':'}) std::ranges::replace(line, mark, ' ');
  Words words = wordsOf(line);
  line = joined(words);
  Readings readings;
  readPlainly(line, false, readings);
  readPlainly(line, true, readings);  // a map may file O'HARA LANE with its punctuation
  // MAIN ST & OAK AVE, unless it is a street like B & O ROAD.
  std::ranges::replace(words, "&", "AND");
  readPlainly(joined(words), false, readings);
  readPlainly(joined(words), true, readings);
  // Each rule is tried on all that the earlier ones have made.
  for (const auto rule :
       {leaveFlat, takeSuffix, spellOut, spellOutTitle, takeEnds, leaveUnfinished})
    for (size_t i = 0, count = readings.size(); i < count; ++i) rule(readings[i], readings);
  return readings;
}

std::string numberBeside(const std::string& houseNumber) {
  const size_t suffix = houseNumber.find_first_not_of(digits);
  if (suffix == houseNumber.npos || !isSuffix(houseNumber.substr(suffix))) return {};
  return houseNumber.substr(0, suffix);
}

}  // namespace micro
