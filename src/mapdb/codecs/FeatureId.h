#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string_view>
#include <tuple>

#include "mapdb/common/LittleEndian.h"

namespace Qz::MapDb {

inline constexpr uint16_t noFeatSet = 0xFFFF;
inline constexpr uint32_t noFeatIndex = 0x7FFFFFFF;

// One feature of a dataset: its feature set and its index there. The default names no feature.
struct FeatureId {
  static constexpr size_t storedSize = 6;

  uint16_t featSet = noFeatSet;
  uint32_t index = noFeatIndex;

  static FeatureId Load(const uint8_t* bytes) {
    return {LoadLittle<uint16_t>(bytes), LoadLittle<uint32_t>(bytes + 2)};
  }
  void Store(uint8_t* bytes) const {
    StoreLittle(bytes, featSet);
    StoreLittle(bytes + 2, index);
  }

  bool operator==(const FeatureId&) const = default;
  bool operator<(const FeatureId& other) const {
    return std::tie(featSet, index) < std::tie(other.featSet, other.index);
  }
};

// A road and the direction of travel on it: 1 runs along its shape points.
struct DirectedEdgeId {
  static constexpr size_t storedSize = 7;

  FeatureId id;
  uint8_t direction = 0;

  static DirectedEdgeId Load(const uint8_t* bytes) { return {FeatureId::Load(bytes), bytes[6]}; }
  void Store(uint8_t* bytes) const {
    id.Store(bytes);
    bytes[6] = direction;
  }

  bool operator==(const DirectedEdgeId&) const = default;
  bool operator<(const DirectedEdgeId& other) const {
    return std::tie(direction, id) < std::tie(other.direction, other.id);
  }
};

// The short code of a feature type, such as "RF" for roads; longer texts are cut to 14 characters.
class FeatType {
 public:
  static constexpr size_t storedSize = 15;

  FeatType() = default;
  FeatType(const char* code) {
    if (code) std::string_view(code).copy(code_, sizeof code_ - 1);
  }

  // From the 15 bytes of a file, which need not end with a zero.
  static FeatType Load(const uint8_t* bytes) {
    FeatType type;
    std::memcpy(type.code_, bytes, sizeof type.code_ - 1);
    return type;
  }

  const char* c_str() const { return code_; }

  bool operator==(const char* code) const { return code && std::strcmp(code_, code) == 0; }
  bool operator==(const FeatType& other) const { return std::strcmp(code_, other.code_) == 0; }
  bool operator<(const FeatType& other) const { return std::strcmp(code_, other.code_) < 0; }

 private:
  char code_[storedSize] = {};
};

}  // namespace Qz::MapDb
