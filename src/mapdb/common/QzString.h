#pragma once

#include <string>
#include <vector>

namespace Qz::MapDb {

bool qz_startswith(const std::string& text, const std::string& prefix);
bool qz_endswith(const std::string& text, const std::string& suffix);
// True for the empty text too.
bool qz_IsDigit(const std::string& text);
bool qz_IsDelimiter(char character);
void qz_SplitBySpace(const std::string& text, std::vector<std::string>& words);

// Removes the delimiters and joins the words with single spaces, words of digits without any. False
// when no word is left.
bool qz_EraseDelim(std::string& text);

// An absolute name stands alone; a leading "./" of the name goes.
std::string qz_join_path(const std::string& base, const std::string& name);

}  // namespace Qz::MapDb
