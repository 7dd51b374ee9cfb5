#pragma once

#include <charconv>
#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

// The parts of the engine's text files. Numbers look the same under every locale, and whole numbers
// of every width are numbers, 8-bit ones too.
namespace CPNL::LogText {

// A number with so many decimals.
struct Decimals {
  double value;
  int count;
};

inline void Append(std::string& out, std::string_view text) { out += text; }

template <std::integral Number>
void Append(std::string& out, Number number) {
  char digits[24];
  if constexpr (std::is_same_v<Number, bool>)
    out += number ? '1' : '0';
  else
    out.append(digits, std::to_chars(digits, digits + sizeof digits, number).ptr);
}

inline void Append(std::string& out, Decimals number) {
  char digits[352];  // the largest number has 309 places
  out.append(digits, std::to_chars(digits, digits + sizeof digits, number.value,
                                   std::chars_format::fixed, number.count)
                         .ptr);
}

template <class... Part>
std::string Join(const Part&... parts) {
  std::string text;
  (Append(text, parts), ...);
  return text;
}

// The parts with commas between them.
template <class First, class... Part>
std::string List(const First& first, const Part&... parts) {
  std::string text = Join(first);
  ((text += ',', Append(text, parts)), ...);
  return text;
}

// name="value" name="value", from names and values in turn.
template <class Value, class... Rest>
std::string Attributes(std::string_view name, const Value& value, const Rest&... rest) {
  std::string text = Join(name, "=\"", value, "\"");
  if constexpr (sizeof...(rest) > 0) text += " " + Attributes(rest...);
  return text;
}

}  // namespace CPNL::LogText
