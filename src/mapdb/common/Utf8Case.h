#pragma once

#include <string>
#include <string_view>

namespace Qz::MapDb {

// Change the case of the ASCII letters and of those with accents up to U+00FE, in place in a text
// that ends with a zero; no other letter has a case here. Return the text, null for null.
char* ToUpperUTF8(char* text);
char* ToLowerUTF8(char* text);

// A copy in capitals, up to the first zero byte.
std::string StringToUpper(std::string_view text);

}  // namespace Qz::MapDb
