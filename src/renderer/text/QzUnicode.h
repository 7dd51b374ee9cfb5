#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <utility>

// The character at a position, and the position behind it. What is malformed becomes U+FFFD, and
// the byte that broke it off starts the next one.
std::pair<char32_t, size_t> QzUTF8CharToUnicode(std::string_view text, size_t position);
std::u32string QzUTF8StringToUnicodeString(std::string_view text);

// Only the code points from 1 to 127.
std::string QzMapGetString(std::u32string_view codePoints);
