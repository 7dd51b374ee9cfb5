#pragma once

#include <string>
#include <string_view>

// Numbers in files and messages: with a full stop, whatever the process's locale is. The C library
// and its streams would read 1.5 as 1 where a comma is used. Any thread may call these.
namespace Qz::Foundation {

// The decimal number that the text begins with, after white space; 0 when it begins with none.
double readNumber(std::string_view text);
// At most that many significant digits, as "%g" writes them.
std::string writeNumber(double value, int digits = 6);

}  // namespace Qz::Foundation
