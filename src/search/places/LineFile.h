#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace micro {

// Hands over each line of a text file without its line feed; of a long line only the beginning.
// False when the file cannot be read.
bool forEachLine(const std::string& path, size_t mostBytes,
                 const std::function<void(std::string_view)>& take);

// Takes what stands before the first separator from the line, and that too; false without one.
bool takeField(std::string_view& line, char separator, std::string_view& field);

}  // namespace micro
