#include "foundation/util/Numbers.h"

#include <algorithm>
#include <charconv>

namespace Qz::Foundation {

double readNumber(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
  const bool isNegative = text.starts_with('-');
  if (isNegative || text.starts_with('+')) text.remove_prefix(1);
  double number = 0;
  // Other beginnings are a second sign, or words such as "infinity".
  if (!text.empty() && (text[0] == '.' || (text[0] >= '0' && text[0] <= '9')))
    std::from_chars(text.data(), text.data() + text.size(), number);
  return isNegative ? -number : number;
}

std::string writeNumber(double value, int digits) {
  char text[64];
  const auto end =
      std::to_chars(text, text + sizeof text, value, std::chars_format::general, digits).ptr;
  return {text, end};
}

}  // namespace Qz::Foundation
