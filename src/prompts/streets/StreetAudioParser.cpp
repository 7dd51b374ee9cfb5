/*
 * Peels a street name from the outside in and puts it together again from the spoken forms in the
 * tables. Pieces drives it: after Cleanup, each Parse step takes what it knows off data.name and
 * leaves the rest to the next. The words at the front go first, then those at the back, and the
 * hyphenated parts last, once only the core is left. ParseData carries pointers into the tables,
 * so LoadConfig must not run during a parse. ParseStreet differs from GetStreetFullName only in
 * that it groups the numbers at the end.
 */
#include "prompts/streets/StreetAudioParser.h"

#include <algorithm>
#include <cctype>

#include "foundation/util/FileSystem.h"
#include "foundation/util/Util.h"
#include "prompts/streets/StreetText.h"

namespace Qz::Guidance {

using Common::Util;

// Lives for one call of Pieces. The pointers belong to the tables and are not owned here.
struct StreetAudioParser::ParseData {
  std::string name;  // what no table has explained yet
  const st_element* hyphenated_prefix = nullptr;
  const st_element* hyphenated_postfix = nullptr;
  std::vector<const st_element*> prefixes, postfixes;  // in the order of the words

  // "E St" and "E St NW" are no "East Street", but "N Bridge St" is named after its bridge.
  bool isNamedByLetter() const {
    // Applies only when the tables have used up the whole name and the last prefix is a single
    // letter. In "E St NW" the first postfix is the street, so E is its name; in "N Bridge St" it
    // is "Bridge", so N stays a direction.
    if (!name.empty() || prefixes.empty() || prefixes.back()->abbr.size() != 1) return false;
    if (postfixes.size() < 2) return true;
    const std::string first = Util::ToUpper(postfixes.front()->full);
    return first == "STREET" || first == "AVENUE";
  }
};

namespace {

bool IsStartedWithDigit(const std::string& text) {
  // An empty text gives false, since text[0] is then the closing null. The cast is needed because
  // isdigit is undefined for negative values.
  return std::isdigit(static_cast<unsigned char>(text[0])) != 0;
}

// The number of a route, which may have a letter behind it: 99E.
bool IsRouteNumber(const std::string& text) {
  // For "99E" two digits are found and 2 + 1 reaches the size of 3. An empty text has no digits
  // and is refused.
  const std::size_t digits = std::min(text.find_first_not_of("0123456789"), text.size());
  return digits > 0 && digits + 1 >= text.size();
}

// "Avenue S" and "Road N" are named by their letter.
bool IsRoadOfLetter(const std::vector<std::string>& words) {
  if (words.size() != 2 || words[1].size() != 1) return false;
  const std::string kind = Util::ToUpper(words[0]);
  return kind == "AVENUE" || kind == "ROAD" || kind == "STREET";
}

// Replaces the word where it leads the name, and where it stands between two others from a
// position on.
void writeOut(std::string& name, const std::string& word, const std::string& full,
              std::size_t from) {
  // The word must be given in upper case, as it is compared with an upper-case copy of the name.
  if (Util::ToUpper(name).starts_with(word + ' ')) name.replace(0, word.size(), full);
  for (;; from += full.size() + 2) {
    const std::size_t found = Util::ToUpper(name).find(' ' + word + ' ', from);
    if (found == std::string::npos) return;
    name.replace(found + 1, word.size(), full);
  }
}

void writeOutSaintAndInternational(std::string& name) {
  // The blank before "St" must be at index 6 or later: "Market St Paul" becomes "Market Saint
  // Paul", while "Lake St Paul" keeps its "St".
  writeOut(name, "ST", "Saint", 6);
  writeOut(name, "INTL", "International", 0);
  // At the end of the name no blank follows the word, so writeOut does not find it there.
  if (Util::ToUpper(name).ends_with(" INTL")) name.replace(name.size() - 4, 4, "International");
}

}  // namespace

void StreetAudioParser::LoadConfig() {
  const std::pair<StreetParsableConfig*, std::string> tables[] = {
      {&hyphenatedPostfixes_, "hyphenated_postfixes_en_US"},
      {&hyphenatedPrefixes_, "hyphenated_prefixes_en_US"},
      {&postfixes_, "postfixes_en_US"},
      {&prefixes_, "prefixes_en_US"},
      {&highwayPrefixes_, "Highway_prefix_en_US"},
  };
  // Each table loads on its own, so a failure of one does not keep the others from loading.
  // SetDataPath has to come first.
  for (const auto& [table, name] : tables)
    table->LoadConfig(
        Foundation::SimpleFileSystem::ConcatenatePath(dataPath_, name + ".properties"));
}

std::string StreetAudioParser::ParseStreet(const std::string& name) const {
  return CreateAudioText(GetStreetFullName(name));
}

std::string StreetAudioParser::GetStreetFullName(const std::string& name) const {
  return join(Pieces(name), ' ');
}

std::vector<std::string> StreetAudioParser::Pieces(const std::string& name) const {
  ParseData data;
  data.name = Cleanup(name);
  ParsePrefixes(data);
  ParsePostfixes(data);
  ParseHyphenatedPrefixes(data);
  ParseHyphenatedPostfixes(data);
  writeOutSaintAndInternational(data.name);
  if (data.isNamedByLetter()) {
    // "E St" has given the prefix "East" and an empty name; the letter becomes the name and the
    // direction goes, which leaves "E Street".
    data.name = data.prefixes.back()->abbr;
    data.prefixes.pop_back();
  }

  std::vector<std::string> all;
  for (const st_element* prefix : data.prefixes) all.push_back(prefix->full);
  if (data.hyphenated_prefix) all.push_back(data.hyphenated_prefix->full);
  all.push_back(data.name);
  if (data.hyphenated_postfix) all.push_back(data.hyphenated_postfix->full);
  for (const st_element* postfix : data.postfixes) all.push_back(postfix->full);
  // The name can be empty, and so can the spoken form of an entry such as "X="; either would leave
  // a double blank.
  std::erase(all, "");
  return all;
}

const st_element* StreetAudioParser::FindPrefix(const StreetParsableConfig& table,
                                                const std::string& phrase,
                                                const std::string& following) const {
  // A number behind the phrase lets the highway table decide first; without an entry there, the
  // given table is asked as usual.
  const st_element* highway =
      IsRouteNumber(following) ? highwayPrefixes_.VerifyAbbr(phrase) : nullptr;
  return highway ? highway : table.VerifyAbbr(phrase);
}

void StreetAudioParser::ParsePrefixes(ParseData& data) const {
  const std::vector<std::string> words = Split(data.name, ' ');
  auto first = words.begin();
  // The phrase grows by a word until a table knows it, then a new one starts behind it. So the
  // shortest match wins, and an entry of several words is reached only if its beginning is no
  // entry itself. Words after the last match stay in the name.
  for (auto end = first; end != words.end();) {
    ++end;
    const std::string phrase = join({first, end}, ' ');
    if (const auto* prefix = FindPrefix(prefixes_, phrase, end == words.end() ? "" : *end)) {
      data.prefixes.push_back(prefix);
      first = end;
    }
  }
  data.name = join({first, words.end()}, ' ');
}

void StreetAudioParser::ParsePostfixes(ParseData& data) const {
  std::vector<std::string> words = Split(data.name, ' ');
  // Goes backwards word by word. "Avenue S" without a prefix is left whole, or its S could be
  // taken for a direction.
  while (!words.empty() && !(data.prefixes.empty() && IsRoadOfLetter(words))) {
    const st_element* postfix = postfixes_.VerifyAbbr(words.back());
    if (!postfix) break;
    // Inserted at the front, because the last word is found first.
    data.postfixes.insert(data.postfixes.begin(), postfix);
    words.pop_back();
  }
  data.name = join(words, ' ');
}

void StreetAudioParser::ParseHyphenatedPrefixes(ParseData& data) const {
  std::vector<std::string> parts = Split(data.name, '-');
  // The second part must look like a number or a short code, so that an ordinary double name such
  // as "Winston-Salem" is not split.
  if (parts.size() >= 2 && (IsStartedWithDigit(parts[1]) || parts[1].size() <= 2)) {
    const st_element* prefix = FindPrefix(hyphenatedPrefixes_, parts[0], parts[1]);
    if (prefix && !IsStartedWithDigit(prefix->full)) {
      data.hyphenated_prefix = prefix;
      parts.erase(parts.begin());
    }
  }
  // Joined even when no prefix was found, which also drops a leading hyphen and makes one of
  // several in a row.
  data.name = join(parts, '-');
}

void StreetAudioParser::ParseHyphenatedPostfixes(ParseData& data) const {
  std::vector<std::string> parts = Split(data.name, '-');
  // A name without a hyphen is never looked up here, even if the table has an entry for it.
  if (parts.size() < 2) return;
  data.hyphenated_postfix = hyphenatedPostfixes_.VerifyAbbr(parts.back());
  if (data.hyphenated_postfix) parts.pop_back();
  data.name = join(parts, '-');
}

}  // namespace Qz::Guidance
