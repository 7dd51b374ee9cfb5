#pragma once

#include <cstdint>
#include <string>

namespace Qz::MapDb {

// A street that a shortcut runs on, and how far.
struct BaseEdgeSummary {
  std::string name;
  uint32_t length = 0;
};

}  // namespace Qz::MapDb
