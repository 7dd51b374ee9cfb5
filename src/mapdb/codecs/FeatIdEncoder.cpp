/*
 * Codes a target id as its distance from a predicted index, plus an ordinal for its feature set
 * when there are several. AddFeatureID collects the pairs, BuildCode fits the predictions and
 * builds the codes from the errors they leave, and Output and ToBits rely on that result. The
 * table layout and the order of bits must match what FeatIdDecoder reads.
 */
#include "mapdb/codecs/FeatIdEncoder.h"

#include <algorithm>
#include <cstdio>

namespace Qz::MapDb {

void FeatIdEncoder::AddFeatureID(const FeatureId& base, const FeatureId& target) {
  // The first pair settles the base's feature set, with which BuildCode predicts for all pairs.
  if (featSets_.empty()) baseFeatSet_ = base.featSet;
  featSets_[target.featSet].pairs.emplace_back(base.index, target.index);
}

void FeatIdEncoder::FitLine(FeatIndexByFeatSet& featSet) {
  auto& pairs = featSet.pairs;
  if (pairs.size() == 1) {  // a second one gives the ranges a width
    // A lone pair (10, 50) gains (11, 51), which makes the slope 1. Just below noFeatIndex the
    // step goes down, so that the new index is not that value.
    const auto beside = [](uint32_t i) { return i < noFeatIndex - 1 ? i + 1 : i - 1; };
    pairs.emplace_back(beside(pairs[0].first), beside(pairs[0].second));
  }
  auto low = pairs[0], high = pairs[0];
  for (const auto& [base, target] : pairs) {
    low = {std::min(low.first, base), std::min(low.second, target)};
    high = {std::max(high.first, base), std::max(high.second, target)};
  }
  const uint32_t baseRange = high.first - low.first;
  featSet.prediction.minBase = low.first;
  featSet.prediction.minTarget = low.second;
  // The extremes of both sides set the slope, so it is never negative: (10, 100) and (20, 130)
  // give 30 / 10 = 3.
  featSet.prediction.slope =
      baseRange == 0 ? 0  // the same base every time: there is no line
                     : static_cast<float>(high.second - low.second) / static_cast<float>(baseRange);
}

bool FeatIdEncoder::BuildCode() {
  if (featSets_.size() > FeatIdDecoder::mostFeatSets) return false;
  uint32_t ordinal = 0;
  for (auto& [id, featSet] : featSets_) {
    featSet.prediction.featSet = id;
    // Output walks the same map in the same order, so the ordinal is also the entry's index in the
    // decoder's list.
    featSet.ordinal = ordinal++;
    FitLine(featSet);
    ordinals_.weights[featSet.ordinal] = static_cast<uint32_t>(featSet.pairs.size());
    for (const auto& [base, target] : featSet.pairs)
      deltas_.AddData(
          static_cast<int32_t>(target - featSet.prediction.Predict({baseFeatSet_, base})), 1);
  }
  if (NeedEncodeFeatSetId()) {
    ordinals_.tree.catchAll = 0xFFFF;
    if (!ordinals_.BuildTree()) {
      std::printf("\n[HuffmanCoder] Fail to generate Huffman Tree... ");
      return false;
    }
  }
  return deltas_.BuildCode(1000, 5.0f, 0.05f);
}

bool FeatIdEncoder::Output(std::string& out) const {
  std::string ordinals, deltas;
  if (NeedEncodeFeatSetId() && !HuffmanDataObject::BuildStream(ordinals_.tree, ordinals))
    return false;
  if (!deltas_.BuildStream(deltas)) return false;

  AppendLittle(out, static_cast<uint32_t>(deltas.size()));
  // An ordinal table of 40 bytes and 3 feature sets give 0x03800028: size in the low 23 bits, flag
  // in bit 23, count in the top byte.
  AppendLittle(out, static_cast<uint32_t>(ordinals.size() | size_t{NeedEncodeFeatSetId()} << 23 |
                                          featSets_.size() << 24));
  for (const auto& [id, featSet] : featSets_) {
    uint8_t entry[FeatIdPrediction::storedSize];
    featSet.prediction.Store(entry);
    out.append(reinterpret_cast<const char*>(entry), sizeof entry);
  }
  out += ordinals + deltas;
  return true;
}

bool FeatIdEncoder::ToBits(const FeatureId& base, const FeatureId& target, BitWriter& out) const {
  const auto found = featSets_.find(target.featSet);
  if (found == featSets_.end()) return false;
  const FeatIndexByFeatSet& featSet = found->second;
  const uint32_t delta = target.index - featSet.prediction.Predict(base);
  // The delta goes first, because ReadDelta takes it before the ordinal.
  return deltas_.ToBits(static_cast<int32_t>(delta), out) &&
         (!NeedEncodeFeatSetId() || HuffmanEncoder(ordinals_.tree).ToBits(featSet.ordinal, out));
}

}  // namespace Qz::MapDb
