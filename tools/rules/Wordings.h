#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>

namespace rules {

// What each recorded clip says, by its id.
using Wordings = std::map<std::int32_t, std::string>;

// From a file of lines like these; "#" starts a comment line.
//
//   30         onto
//   2001-2009  in {10+10} meters       a number that starts at 10 and grows by 10 with each id
//
// None, and the reason in `error`, when there is no line, a line is malformed or an id is taken
// twice.
std::optional<Wordings> readWordings(const std::string& path, std::string& error);

}  // namespace rules
