#pragma once

#include <string>

#include "mapdb/common/OrvikConfig.h"

namespace micro {

// What the installed map says about itself.
struct MapDataInfo {
  std::string countryValue;  // or a market such as "EU", "SA", "CN", "GCC"
  std::string countryName;
  std::string vendorValue, vendorName;
  std::string copyright;
  std::string releaseVersion, contentVersion, formatVersion;

  // From the element "DataInfo". What it lacks stays as it was, but for the format version.
  int Initialize(const Qz::MapDb::OrvikConfigHandle& element);
};

}  // namespace micro
