#pragma once

#include <string>
#include <string_view>

namespace Qz::MapDb {

// Change the case of the ASCII letters and of those with accents up to U+00FE, in place in a text
// that ends with a zero; no other letter has a case here. Return the text, null for null.
char* ToUpperUTF8(char* text);
char* ToLowerUTF8(char* text);

// A copy in capitals, up to the first zero byte. Stored indexes are in these.
std::string StringToUpper(std::string_view text);

// What texts have in common that differ only in case: capitals of all Latin, Greek and Cyrillic
// letters of two bytes, and SS for a sharp s. As long as the text, which ends at its first zero.
std::string FoldCase(std::string text);
// The same for one letter of two bytes; leaves other bytes as they are.
void FoldLetter(char* bytes);

}  // namespace Qz::MapDb
