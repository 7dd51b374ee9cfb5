#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "mapdb/codecs/FeatureId.h"
#include "mapdb/codecs/GroupDecoder.h"

namespace Qz::MapDb {

// How the ids of one feature set are guessed from the id that refers to them: by the same index in
// the same set, else along a line. Writer and reader guess alike, and only the error is stored.
struct FeatIdPrediction {
  static constexpr size_t storedSize = 16;

  uint16_t featSet = noFeatSet;
  uint32_t minBase = 0;
  uint32_t minTarget = 0;
  float slope = 0;

  static FeatIdPrediction Load(const uint8_t* bytes);
  void Store(uint8_t* bytes) const;

  uint32_t Predict(const FeatureId& base) const;
};

// Reads feature ids that are coded relative to an id the reader knows, by a table in a column's
// common data. Shared by threads as HuffmanDecoder is.
class FeatIdDecoder {
 public:
  static constexpr size_t headerSize = 8;
  static constexpr size_t mostFeatSets = 64;

  // The bytes stay the caller's and must outlive the decoder. With a damaged table every later read
  // fails.
  FeatIdDecoder(const uint8_t* table, size_t size);

  // False, with a failed span, when there is no id.
  bool FromBits(BitSpan& in, const FeatureId& base, FeatureId& target) const;

  // The size of the id at the front of the span, or BitSpan::noSize.
  size_t BitSize(BitSpan in) const;

 private:
  const FeatIdPrediction* ReadDelta(BitSpan& in, int32_t& delta) const;

  std::vector<FeatIdPrediction> featSets_;
  bool hasOrdinal_ = false;
  HuffmanDecoder<uint32_t> ordinals_;
  GroupDecoder deltas_;
};

}  // namespace Qz::MapDb
