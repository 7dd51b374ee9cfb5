#pragma once

#include <cstddef>
#include <cstdint>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "mapdb/common/Utf8Case.h"

namespace Qz::MapDb {

// What searches for addresses do with names and with what people type. Any thread.
namespace GeocodeStringUtils {

using MapDb::FoldCase;
using MapDb::FoldText;
using MapDb::LettersOf;
using MapDb::SpacedLettersOf;
using MapDb::StringToUpper;

inline bool StartsWith(std::string_view text, std::string_view prefix) {
  return text.starts_with(prefix);
}
bool IsStringAllNumber(std::string_view text);  // digits only, and at least one
bool findSeperator(const char* const* list, size_t count, std::string_view text);

// Punctuation, TAB, LF, CR and the zero byte, but not the blank; the hyphen only when it is not to
// be kept.
bool IsDelimiter(char c, bool keepHyphen);
// Makes blanks of the delimiters, and one blank of each run of them.
void EraseDelim(std::string& text, bool keepHyphen);

// The short form of a compass direction in capitals, "NE" for "NORTHEAST" and for "NE"; else null.
const char* GetDirectionString(std::string_view word);

// Reads the first number at or behind the position, which then stands behind its digits; at the end
// when there is none.
bool GetNumberFromString(const char* bytes, size_t length, size_t& position, int32_t& number);

// The bytes of the character that begins at the index, 0 at the end of the text.
size_t NextCharSize(std::string_view text, size_t index);

std::string Trim(std::string& text);  // of white space at both ends; returns a copy

// The text without its first word, trimmed, when that is one of the words and others follow.
std::string RemoveWord(const std::string& text, const std::set<std::string>& words);

// Appends the pieces between the separators, empty ones included: n separators give n + 1 pieces.
void Split(std::string_view text, std::string_view separator, std::vector<std::string>& pieces);

// See AbbreviationList.
bool GetOrigOfAbbrString(std::string_view word, std::string& head);

// The form in which streets are compared: in capitals, without a direction at either end, street
// types in full: "n main st" gives "MAIN STREET". False when that is the name as it was, also when
// nothing would be left of it. The last word of an unfinished name stands for itself: OAK CO may
// become OAK COURT.
bool NormalizeStreetName(std::string_view name, std::string& normalised, bool isUnfinished = false);

// Without the S of COURTS and PARKWAYS, for which CT and PKWY stand in normalised names, though
// they mostly mean the singular.
std::string_view SingularStreetName(std::string_view normalised);

}  // namespace GeocodeStringUtils
}  // namespace Qz::MapDb
