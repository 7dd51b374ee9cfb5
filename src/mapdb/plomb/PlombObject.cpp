/*
 * The shared tools of the text forms: cutting text at separators, reading counted values and
 * numbers, and escaping. The splitters return views, so the source text must outlive the pieces.
 * SplitEx and ParseKeyValue share skipCount, by which a value may announce its length and then
 * contain separators. Encode and Restore work on a whole text in place.
 */
#include "mapdb/plomb/PlombObject.h"

#include <algorithm>
#include <charconv>
#include <cstdio>

namespace Qz::MapDb {
namespace {

// The backslash comes first, or it would escape the other escapes.
constexpr char reserved[] = {'\\', '=', '|', '\'', '(', ')'};

bool isDigit(char byte) { return byte >= '0' && byte <= '9'; }
bool isCapital(char byte) { return byte >= 'A' && byte <= 'Z'; }

void skipSpace(std::string_view& text) {
  // For blank text the search gives npos, which the minimum turns into the full length.
  text.remove_prefix(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
}

// Passes a leading sign; true for a minus.
bool skipSign(std::string_view& text) {
  const bool isNegative = text.starts_with('-');
  if (isNegative || text.starts_with('+')) text.remove_prefix(1);
  return isNegative;
}

// Passes "n," with n above 0 and gives n; else 0, and the text stays.
uint32_t skipCount(std::string_view& text) {
  uint32_t count = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), count);
  // from_chars leaves count at 0 on overflow; the largest value makes the callers refuse the text
  // instead of taking it as uncounted.
  if (error == std::errc::result_out_of_range) count = UINT32_MAX;
  const auto digits = static_cast<size_t>(end - text.data());
  // The length is tested before *end is read, since end may be the end of the text.
  if (count == 0 || digits == text.size() || *end != ',') return 0;
  text.remove_prefix(digits + 1);
  return count;
}

}  // namespace

std::vector<std::string_view> PlombStringSpliter::Split(std::string_view text, char separator) {
  std::vector<std::string_view> pieces;
  for (size_t end; (end = text.find(separator)) != text.npos; text.remove_prefix(end + 1))
    pieces.push_back(text.substr(0, end));
  // The rest behind the last separator, even if empty: "a,,b" gives "a", "" and "b".
  pieces.push_back(text);
  return pieces;
}

bool PlombStringSpliter::SplitEx(std::string_view text, char separator,
                                 std::vector<std::string_view>& pieces) {
  pieces.clear();
  size_t start = 0;
  for (size_t at = 0; at < text.size();) {
    const char byte = text[at++];
    if (byte == separator) {
      pieces.push_back(text.substr(start, at - 1 - start));
      start = at;
    }
    if (byte != '=') continue;
    std::string_view rest = text.substr(at);
    const uint32_t count = skipCount(rest);
    if (count > rest.size()) {
      std::printf("Error length: %u in %.*s\n", count, static_cast<int>(text.size()), text.data());
      return false;
    }
    // In "%ON=4,a|bc|x" rest is "a|bc|x", so at becomes 12 - 6 + 4 = 10, the second "|". With no
    // count, at stays where it was.
    at = text.size() - rest.size() + count;
  }
  pieces.push_back(text.substr(start));
  return true;
}

bool PlombStringSpliter::ParseKeyValue(std::string_view text, std::string& key,
                                       std::string& value) {
  const size_t start = text.find('%');
  if (start == text.npos) return false;
  const size_t equals = text.find('=', start);
  if (equals == text.npos) return false;
  std::string_view rest = text.substr(equals + 1);
  const uint32_t count = skipCount(rest);
  if (count > rest.size()) return false;
  key = text.substr(start + 1, equals - start - 1);
  // A count of 0 means an uncounted value, which runs to the next "%" or the end.
  value = rest.substr(0, count > 0 ? count : rest.find('%'));
  return true;
}

std::string PlombStringSpliter::PruneLanguage(std::string& text) {
  std::string code;
  for (size_t at = 0; (at = text.find(':', at)) != text.npos;) {
    if (text.size() - at <= 2) break;
    // Two capitals behind the colon mean a code of three letters, otherwise two. "Main St:ENG"
    // becomes "Main St" and gives "ENG".
    const size_t length = isCapital(text[at + 1]) && isCapital(text[at + 2]) ? 3 : 2;
    code = text.substr(at + 1, length);
    text.erase(at, length + 1);
  }
  return code;
}

void PlombPreCoder::Encode(std::string& text) {
  std::string encoded;
  for (const char byte : text) {
    const auto* const found = std::find(std::begin(reserved), std::end(reserved), byte);
    if (found == std::end(reserved)) {
      encoded += byte;
    } else {
      encoded += '\\';
      // The digit is the place in reserved plus one: "=" becomes "\2" and "|" becomes "\3".
      // Reordering the table would change what stored texts mean.
      encoded += static_cast<char>('1' + (found - reserved));
    }
  }
  text = std::move(encoded);
}

bool PlombPreCoder::Restore(std::string& text) {
  // The step past the restored character keeps a restored backslash from starting another escape:
  // "\12" becomes "\2" and stays so.
  for (size_t at = 0; (at = text.find('\\', at)) != text.npos; ++at) {
    // A byte below "1" wraps to a huge value and fails the range test, like a backslash at the
    // end.
    const size_t escape = at + 1 < text.size() ? static_cast<size_t>(text[at + 1] - '1') : SIZE_MAX;
    if (escape >= std::size(reserved)) return false;
    text.replace(at, 2, 1, reserved[escape]);
  }
  return true;
}

int32_t ReadPlombInt(std::string_view text) {
  skipSpace(text);
  const bool isNegative = skipSign(text);
  int64_t value = 0;
  // Stops once the value passes 32 bits, so a long row of digits cannot overflow the 64-bit sum.
  for (size_t i = 0; i < text.size() && isDigit(text[i]) && value <= INT32_MAX; ++i)
    value = value * 10 + (text[i] - '0');
  return static_cast<int32_t>(
      std::clamp<int64_t>(isNegative ? -value : value, INT32_MIN, INT32_MAX));
}

}  // namespace Qz::MapDb
