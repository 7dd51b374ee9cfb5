#pragma once

#include <cstdint>
#include <optional>

#include "mapdb/codecs/FeatureId.h"

namespace Qz::MapDb {

class OrvikReader;

// An attribute that is one whole number, whichever family of such values the file chose for it.
// Nothing when the feature has none, or a value of another kind.
std::optional<uint32_t> ReadNumber(OrvikReader* reader, const FeatureId& id, const char* name);

}  // namespace Qz::MapDb
