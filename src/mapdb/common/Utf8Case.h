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
// letters of two bytes, and SS for a sharp s. The text ends at its first zero.
std::string FoldCase(std::string_view text);
// What texts have in common that differ only in case, accents and curly apostrophes: STRASSE for
// Straße. The text ends at its first zero.
std::string FoldText(std::string_view text);

// Of the folded text only letters and digits, since people leave out blanks and marks, or put
// others: LEGLISE for "l'Église", "l eglise" and "l’église".
std::string LettersOf(std::string_view text);
// These with a blank between words, since CALLE 4 5 is not CALLE 45, nor AM BERG the AMBERGER WEG.
std::string SpacedLettersOf(std::string_view text);

// In bytes.
size_t CharacterSize(char firstByte);

}  // namespace Qz::MapDb
