/*
 * Rebuilds a feature id from a predicted index and a stored error. The constructor cuts the table
 * into predictions per feature set, an optional Huffman table of set ordinals and a group table of
 * errors. FromBits has ReadDelta take the error and the set from the span, then adds the error to
 * that set's prediction. The predictions are loaded last, so a table that was turned down leaves
 * the list empty, and reads fail.
 */
#include "mapdb/codecs/FeatIdDecoder.h"

#include <limits>

namespace Qz::MapDb {

FeatIdPrediction FeatIdPrediction::Load(const uint8_t* bytes) {
  return {LoadLittle<uint16_t>(bytes), LoadLittle<uint32_t>(bytes + 4),
          LoadLittle<uint32_t>(bytes + 8), LoadLittle<float>(bytes + 12)};
}

void FeatIdPrediction::Store(uint8_t* bytes) const {
  StoreLittle(bytes, featSet);
  StoreLittle(bytes + 2, uint16_t{0});
  StoreLittle(bytes + 4, minBase);
  StoreLittle(bytes + 8, minTarget);
  StoreLittle(bytes + 12, slope);
}

uint32_t FeatIdPrediction::Predict(const FeatureId& base) const {
  if (base.featSet == featSet) return base.index;
  // With minBase 100, minTarget 500 and slope 2, a base index of 110 gives 500 + 2 * 10 = 520.
  const double guess = minTarget + double{slope} * (base.index - minBase);
  if (!(guess > 0)) return 0;  // also for the infinite slopes of old files, times 0
  constexpr auto most = std::numeric_limits<uint32_t>::max();
  return guess < most ? static_cast<uint32_t>(guess) : most;
}

FeatIdDecoder::FeatIdDecoder(const uint8_t* table, size_t size) {
  if (!table || size < headerSize) return;
  const auto groupSize = LoadLittle<uint32_t>(table);
  const auto word = LoadLittle<uint32_t>(table + 4);
  const uint32_t ordinalSize = word & 0x7FFFFF;
  hasOrdinal_ = word >> 23 & 1;
  const size_t count = table[7];
  size_t at = headerSize + count * FeatIdPrediction::storedSize;
  if (count > mostFeatSets || at > size) return;

  const uint32_t usedOrdinalSize = hasOrdinal_ ? ordinalSize : 0;
  // Each size is compared with what the parts before it leave over, so these subtractions cannot
  // wrap.
  if (usedOrdinalSize > size - at || groupSize > size - at - usedOrdinalSize) return;
  if (hasOrdinal_ && !ordinals_.Init(table + at, ordinalSize)) return;
  at += usedOrdinalSize;
  if (!deltas_.Init(table + at, groupSize)) return;
  for (size_t i = 0; i < count; ++i)
    featSets_.push_back(
        FeatIdPrediction::Load(table + headerSize + i * FeatIdPrediction::storedSize));
}

bool FeatIdDecoder::FromBits(BitSpan& in, const FeatureId& base, FeatureId& target) const {
  int32_t delta = 0;
  const FeatIdPrediction* const featSet = ReadDelta(in, delta);
  if (!featSet) return false;
  // The sum wraps modulo 2^32, so a delta of -3 turns a guess of 520 into 517.
  target = {featSet->featSet, static_cast<uint32_t>(delta) + featSet->Predict(base)};
  return true;
}

size_t FeatIdDecoder::BitSize(BitSpan in) const {
  const size_t start = in.position();
  int32_t delta = 0;
  ReadDelta(in, delta);
  return in.passedSince(start);
}

const FeatIdPrediction* FeatIdDecoder::ReadDelta(BitSpan& in, int32_t& delta) const {
  uint32_t ordinal = 0;
  // Without an ordinal table the ordinal stays 0 and picks the first set.
  if (!featSets_.empty() && deltas_.FromBits(in, delta) &&
      (!hasOrdinal_ || ordinals_.FromBits(in, ordinal)) && ordinal < featSets_.size())
    return &featSets_[ordinal];
  in.fail();
  return nullptr;
}

}  // namespace Qz::MapDb
