/*
 * Packs and unpacks the bit fields of routing records: roads with a direction, up-links with a
 * status, restriction words and turn angles. A reader moves the caller's span past its field, and
 * its writer must put out the same parts in the same order and widths. The size functions take the
 * span by value, so they measure a field without moving the caller's position. Ids are coded
 * relative to a base, so both sides must pass the same one.
 */
#include "mapdb/plugins/CoderHelper.h"

#include "mapdb/geometry/BinPoint.h"

namespace Qz::MapDb::CoderHelper {
namespace {

constexpr unsigned statusBits = 3;
constexpr unsigned angleBits = 6;

// Passes the leading bits first, because the decoder measures the id from the current position;
// the result covers both parts.
size_t sizeOfIdAfter(BitSpan in, unsigned bits, const FeatIdDecoder& decoder) {
  const size_t start = in.position();
  in.skip(bits);
  in.skip(decoder.BitSize(in));
  return in.passedSince(start);
}

}  // namespace

// The edge is assigned only after the id has been decoded, so a failure leaves it unchanged,
// although the direction bit has already been consumed.
bool DownlinkFromBits(BitSpan& in, DirectedEdgeId& edge, const FeatIdDecoder& decoder,
                      const FeatureId& base) {
  const auto direction = static_cast<uint8_t>(in.read(1));
  FeatureId id;
  if (!decoder.FromBits(in, base, id)) return false;
  edge = {id, direction};
  return true;
}

bool DownlinkToBits(const DirectedEdgeId& edge, BitWriter& out, const FeatIdEncoder& encoder,
                    const FeatureId& base) {
  out.write(edge.direction != 0, 1);
  return encoder.ToBits(base, edge.id, out);
}

size_t GetDownlinkBitSize(BitSpan in, const FeatIdDecoder& decoder) {
  return sizeOfIdAfter(in, 1, decoder);
}

bool UpLinkFromBits(BitSpan& in, UpLink& link, const FeatIdDecoder& decoder,
                    const FeatureId& base) {
  const auto status = static_cast<uint8_t>(in.read(statusBits));
  FeatureId id;
  if (!decoder.FromBits(in, base, id)) return false;
  link = {status, id};
  return true;
}

bool UpLinkToBits(const UpLink& link, BitWriter& out, const FeatIdEncoder& encoder,
                  const FeatureId& base) {
  out.write(link.status, statusBits);
  return encoder.ToBits(base, link.id, out);
}

size_t GetUpLinkBitSize(BitSpan in, const FeatIdDecoder& decoder) {
  return sizeOfIdAfter(in, statusBits, decoder);
}

bool RestFromBits(BitSpan& in, std::vector<Restriction>& restrictions, size_t count) {
  restrictions.clear();
  in.align();
  // Dividing the bits left avoids an overflow of count * 32, and checking before the reserve keeps
  // a damaged count from asking for huge memory. With 100 bits left, at most 3 words pass.
  if (count > in.left() / 32) return in.fail();
  restrictions.reserve(count);
  for (size_t i = 0; i < count; ++i) restrictions.push_back(in.read(32));
  return !in.failed();
}

void RestToBits(const std::vector<Restriction>& restrictions, BitWriter& out) {
  out.align();
  for (const Restriction restriction : restrictions) out.write(restriction, 32);
}

size_t GetRestBitSize(BitSpan in, size_t count) {
  const size_t start = in.position();
  in.align();
  // A count that does not fit becomes a skip of noSize bits, which cannot succeed, instead of a
  // product that might wrap to a small number.
  in.skip(count <= in.left() / 32 ? count * 32 : BitSpan::noSize);
  return in.passedSince(start);
}

int32_t TurnCostFromBits(BitSpan& in) {
  return FromCompressedValue(in.read(angleBits), 360, angleBits);
}

void TurnCostToBits(int32_t angle, BitWriter& out) {
  out.write(static_cast<uint32_t>(ToCompressedValue(angle, 360, angleBits)), angleBits);
}

// Multiplies before dividing, so that the fraction survives until the added half rounds it. For 90
// of 360 in 6 bits: 90 * 64 = 5760, divided by 360 gives step 16.
int32_t ToCompressedValue(int32_t value, uint32_t unit, unsigned bits) {
  const float scaled = static_cast<float>(value) * static_cast<float>(uint64_t{1} << bits);
  return toInt32(scaled / static_cast<float>(unit) + 0.5f);
}

// The product is formed in 32 bits, so code times unit must stay below 2^32; a turn angle reaches
// at most 63 * 360 = 22680. Step 16 gives 5760 / 64 = 90 degrees, and step 1 gives 5.625, rounded
// to 6.
int32_t FromCompressedValue(uint32_t code, uint32_t unit, unsigned bits) {
  const auto product = static_cast<float>(code * unit);
  return toInt32(product / static_cast<float>(uint64_t{1} << bits) + 0.5f);
}

}  // namespace Qz::MapDb::CoderHelper
