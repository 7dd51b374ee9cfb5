#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace Qz::MapDb {

// Letters, blanks and delimiters of UTF-8 texts, byte by byte; white space is TAB, LF, CR and the
// blank. Any thread.
namespace CommonStringUtil {

inline char tolower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }
inline bool isDigit(char c) { return c >= '0' && c <= '9'; }
inline bool IsSpace(char c) { return c == '\t' || c == '\n' || c == '\r' || c == ' '; }

// Replace the words; empty pieces are left out.
void SplitBySeperator(std::string_view text, std::vector<std::string>& words, char separator);
void SplitBySpace(std::string_view text, std::vector<std::string>& words);

// Replaces the characters by those of the text without its white space; an empty text leaves them.
void SplitUtf8Str2Words(std::string_view text, std::vector<std::string>& characters);
// Appends the characters of three bytes to the wide ones, those of one byte to the narrow ones, and
// passes over the others.
void SplitUtf8Str2Words(std::string_view text, std::vector<std::string>& wide,
                        std::vector<std::string>& narrow);

// Punctuation, white space and the zero byte.
bool IsDelimiter(char c);
void EraseDelim(std::string& text);
void FormatString(std::string& text);  // without delimiters, and in small letters

}  // namespace CommonStringUtil
}  // namespace Qz::MapDb
