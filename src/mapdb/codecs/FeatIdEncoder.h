#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "mapdb/codecs/FeatIdDecoder.h"
#include "mapdb/codecs/GroupCoder.h"

namespace Qz::MapDb {

// The writers' side of the feature-id code: takes every (base, target) pair that will be written,
// all bases of one feature set, builds the code, then writes the ids and the table for
// FeatIdDecoder.
class FeatIdEncoder {
 public:
  void AddFeatureID(const FeatureId& base, const FeatureId& target);

  // False with targets in more than 64 feature sets. Without pairs the table holds no ids.
  bool BuildCode();

  // Appends the table.
  bool Output(std::string& out) const;

  // Writes the target's id; false when the pair was never added.
  bool ToBits(const FeatureId& base, const FeatureId& target, BitWriter& out) const;

  bool NeedEncodeFeatSetId() const { return featSets_.size() > 1; }

 private:
  struct FeatIndexByFeatSet {
    FeatIdPrediction prediction;
    uint32_t ordinal = 0;
    std::vector<std::pair<uint32_t, uint32_t>> pairs;  // base index, target index
  };

  static void FitLine(FeatIndexByFeatSet& featSet);

  uint16_t baseFeatSet_ = noFeatSet;
  std::map<uint16_t, FeatIndexByFeatSet> featSets_;
  HuffmanCoder<uint32_t> ordinals_;
  GroupCoder deltas_;
};

}  // namespace Qz::MapDb
