/*
 * Finds category ids for a typed word by comparing stems, so that singular and plural can meet
 * under one key. Initialize loads the region and then the label file, whose lines go through
 * AddLine into an English or a French map. Search strips the text and looks it up with the same
 * stemOf that filled the maps, which is what makes the keys comparable.
 */
#include "search/places/CategoryLabel.h"

#include <libstemmer.h>

#include "mapdb/common/QzString.h"
#include "mapdb/common/Utf8Case.h"
#include "mapdb/plomb/PlombObject.h"
#include "mapdb/records/LangTag.h"
#include "search/places/LineFile.h"

namespace micro {
namespace {

using Qz::MapDb::CompareNoCase;
using Qz::MapDb::qz_join_path;

constexpr size_t longestText = 254;
constexpr std::string_view delimiters = " @#$%&*+-/=_|~.,";

}  // namespace

CategoryLabel::Language::Language(const char* algorithm)
    : stemmer_(sb_stemmer_new(algorithm, "UTF_8"), sb_stemmer_delete) {}

// The case is lowered first because the Snowball stemmers expect small letters. The stem lies in a
// buffer of the stemmer that its next call overwrites, so it is copied out at once.
std::optional<std::string> CategoryLabel::Language::stemOf(std::string_view text) {
  if (!stemmer_) return std::nullopt;
  std::string word(text);
  Qz::MapDb::ToLowerUTF8(word.data());
  const sb_symbol* const stem =
      sb_stemmer_stem(stemmer_.get(), reinterpret_cast<const sb_symbol*>(word.data()),
                      static_cast<int>(word.size()));
  if (!stem) return std::nullopt;
  return std::string(stem, stem + sb_stemmer_length(stemmer_.get()));
}

void CategoryLabel::Language::add(std::string_view label, int id) {
  if (const auto stem = stemOf(label)) ids_.emplace(*stem, id);
}

void CategoryLabel::Language::find(std::string_view text, std::vector<int>& ids) {
  const auto stem = stemOf(text);
  const auto found = stem ? ids_.find(*stem) : ids_.end();
  if (found != ids_.end()) ids.push_back(found->second);
}

CategoryLabel::CategoryLabel() : english_("english"), french_("french") {}

bool CategoryLabel::Initialize(const std::string& labelPath, const std::string& stateRangePath,
                               const std::string& dataRoot) {
  return english_.isReady() && french_.isReady() &&
         frenchRegion_.Initialize(qz_join_path(dataRoot, stateRangePath)) &&
         forEachLine(qz_join_path(dataRoot, labelPath), longestText,
                     [this](std::string_view line) { AddLine(line); });
}

void CategoryLabel::AddLine(std::string_view line) {
  std::string_view id, label;
  // Each takeField shortens the line: "58%Restaurant%ENGLISH" gives the id "58" and the label
  // "Restaurant", and leaves "ENGLISH" as the line. Another language matches neither test below.
  if (line.starts_with('#') || !takeField(line, '%', id) || !takeField(line, '%', label)) return;
  if (CompareNoCase(line, "ENGLISH") == 0) english_.add(label, Qz::MapDb::ReadPlombInt(id));
  if (CompareNoCase(line, "FRENCH") == 0) french_.add(label, Qz::MapDb::ReadPlombInt(id));
}

bool CategoryLabel::Search(const char* text, double latitude, double longitude,
                           int32_t radiusMetres, std::vector<int>& ids) {
  std::string word(std::string_view(text ? text : "").substr(0, longestText));
  std::erase_if(word, [](char c) { return delimiters.find(c) != delimiters.npos; });
  if (word.empty()) return false;
  // French goes first, so where both languages know the stem, its id stands ahead of the English
  // one.
  if (frenchRegion_.InsideQC(latitude, longitude, radiusMetres)) french_.find(word, ids);
  english_.find(word, ids);
  return !ids.empty();
}

}  // namespace micro
