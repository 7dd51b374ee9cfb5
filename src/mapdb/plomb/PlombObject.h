#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/util/Numbers.h"

namespace Qz::MapDb {

// An attribute value in the text form that map tools exchange. The texts have no escapes of their
// own; PlombPreCoder makes a whole text fit between the delimiters of a record. Plain values, for
// one thread at a time.
class PlombObject {
 public:
  virtual ~PlombObject() = default;

  // False when the text has not the object's form; what was read up to there may stay in the
  // object.
  virtual bool FromString(std::string_view text) = 0;
  virtual std::string ToString() const = 0;

 protected:
  PlombObject() = default;
  PlombObject(const PlombObject&) = default;
  PlombObject& operator=(const PlombObject&) = default;
};

namespace PlombStringSpliter {

// Views into the text; n separators give n + 1 pieces, empty ones included.
std::vector<std::string_view> Split(std::string_view text, char separator);

// The same, but "=n," makes the next n bytes part of the piece, separators or not. False when they
// go past the end.
bool SplitEx(std::string_view text, char separator, std::vector<std::string_view>& pieces);

// The first "%key=value" of the text; the value ends at the next "%" or is counted as in SplitEx.
bool ParseKeyValue(std::string_view text, std::string& key, std::string& value);

// Removes the language marks of a name, ":ENG" or ":fr", and returns the last one's code.
std::string PruneLanguage(std::string& text);

}  // namespace PlombStringSpliter

// Escapes the characters that delimit records.
namespace PlombPreCoder {

void Encode(std::string& text);
// False, with the text half restored, at a backslash that begins no escape.
bool Restore(std::string& text);

}  // namespace PlombPreCoder

// Numbers as these texts hold them. Reading ends at the first byte that does not belong; no number
// is 0, and one beyond 32 bits the nearest bound.
int32_t ReadPlombInt(std::string_view text);
inline uint32_t ReadPlombIndex(std::string_view text) {
  return static_cast<uint32_t>(ReadPlombInt(text));
}
inline double ReadPlombDouble(std::string_view text) { return Foundation::readNumber(text); }
inline std::string WritePlombDouble(double value) { return Foundation::writeNumber(value, 10); }

// The texts of the items with the separator between them.
template <typename Items, typename ToText>
std::string JoinPlomb(const Items& items, char separator, ToText toText) {
  std::string text;
  bool isFirst = true;
  for (const auto& item : items) {
    if (!isFirst) text += separator;
    isFirst = false;
    text += toText(item);
  }
  return text;
}
template <typename Items>
std::string JoinPlomb(const Items& items, char separator) {
  return JoinPlomb(items, separator, [](const auto& item) { return item.ToString(); });
}

}  // namespace Qz::MapDb
