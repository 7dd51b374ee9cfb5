#pragma once

#include <map>
#include <string>

#include "region/Region.h"

namespace region {

// The XML and text files that the engine reads beside the database, by name.
std::map<std::string, std::string> sideFiles(const Region& region, const std::string& groupName);

}  // namespace region
