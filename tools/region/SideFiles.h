#pragma once

#include <map>
#include <string>

#include "region/Sets.h"

namespace region {

using Files = std::map<std::string, std::string>;  // contents by name

inline constexpr char formatVersion[] = "1.9.0";

// What the engine reads beside the database.
Files sideFiles(const Region& region, const Sets& sets, const std::string& groupName);

}  // namespace region
