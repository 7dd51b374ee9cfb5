#pragma once

#include <cstdint>
#include <vector>

#include "mapdb/codecs/FeatIdDecoder.h"
#include "mapdb/codecs/FeatIdEncoder.h"
#include "mapdb/records/Restriction.h"

namespace Qz::MapDb {

struct UpLink {
  uint8_t status = 0;  // 3 bits of it are stored
  FeatureId id;
};

// The fields of the compressed routing records. Single bits, an up-link's status and the combined
// word are plain fields of 1, 3 and 32 bits. Reading gives false, with a failed span, on bad data;
// sizes are BitSpan::noSize then.
namespace CoderHelper {

// A road with a direction bit, for down-links and for connected edges.
bool DownlinkFromBits(BitSpan& in, DirectedEdgeId& edge, const FeatIdDecoder& decoder,
                      const FeatureId& base);
bool DownlinkToBits(const DirectedEdgeId& edge, BitWriter& out, const FeatIdEncoder& encoder,
                    const FeatureId& base);
size_t GetDownlinkBitSize(BitSpan in, const FeatIdDecoder& decoder);

inline constexpr auto ConnFeatIdFromBits = DownlinkFromBits;
inline constexpr auto ConnFeatIdToBits = DownlinkToBits;
inline constexpr auto GetDirectedEdgeBitSize = GetDownlinkBitSize;

bool UpLinkFromBits(BitSpan& in, UpLink& link, const FeatIdDecoder& decoder, const FeatureId& base);
bool UpLinkToBits(const UpLink& link, BitWriter& out, const FeatIdEncoder& encoder,
                  const FeatureId& base);
size_t GetUpLinkBitSize(BitSpan in, const FeatIdDecoder& decoder);

// Whole words from the next byte on; the record says elsewhere how many.
bool RestFromBits(BitSpan& in, std::vector<Restriction>& restrictions, size_t count);
void RestToBits(const std::vector<Restriction>& restrictions, BitWriter& out);
size_t GetRestBitSize(BitSpan in, size_t count);

// A turn angle in 64 steps of a circle; degrees outside.
int32_t TurnCostFromBits(BitSpan& in);
void TurnCostToBits(int32_t angle, BitWriter& out);

// A share of the unit in 2^bits steps, rounded, and back.
int32_t ToCompressedValue(int32_t value, uint32_t unit, unsigned bits);
int32_t FromCompressedValue(uint32_t code, uint32_t unit, unsigned bits);

}  // namespace CoderHelper
}  // namespace Qz::MapDb
