/*
 * Keeps a list of houses, with the position, numbers and text of each, and converts it from bits
 * and to and from plain text. Walk fills the list from three blocks in a row, FromPlomb from a
 * parsed text, and ToPlomb writes it out record by record.
 */
#include <string>
#include <vector>

#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/attributes/AttrPointAddress.h"
#include "mapdb/plomb/PlombAddress.h"
#include "mapdb/plugins/Stored.h"
#include "mapdb/plugins/places/Families.h"
#include "mapdb/plugins/places/PFAttrHelper.h"

namespace Qz::MapDb {
namespace {

class PointAddressStd : public AttrValueOf<PointAddressStd, AttrPointAddress> {
 public:
  static constexpr AttrEncoding attrEncoding{"PointAddress", 0x3000000, "Point Address", true};

  // All positions, then all numbers, then all texts.
  static bool Walk(const Context&, BitSpan& bits, PointAddressStd* value) {
    const uint32_t count = bits.read(16);
    // The positions get a span of their own, 64 bits a house, so 3 houses take 192. bits itself
    // moves on to the numbers, and the check comes before memory is taken for the houses.
    BitSpan positions = bits.sub(size_t{64} * count);
    if (bits.failed()) return false;
    std::vector<PointAddressInfo> houses(value ? count : 0);
    for (PointAddressInfo& house : houses) house.position = ReadPoint(positions);
    for (uint32_t i = 0; i < count; ++i) {
      const uint32_t numbers = bits.read(8);
      // A number takes 16 bits for its value and 8 for its end, so 2 of them are passed over as 48
      // bits.
      if (!value && !bits.skip(size_t{24} * numbers)) return false;
      for (uint32_t left = value ? numbers : 0; left > 0; --left) {
        houses[i].number.values.push_back(bits.read(16));
        houses[i].number.ends.push_back(bits.read(8));
      }
    }
    for (uint32_t i = 0; i < count; ++i)
      if (!PFAttrHelper::ReadSizedStringFromBuffer(bits, value ? &houses[i].text : nullptr))
        return false;
    // Stored last, so that a failed Walk leaves the former list.
    if (value) value->houses_ = std::move(houses);
    return true;
  }
  void Clear() { houses_.clear(); }
  uint32_t GetPointAddressCount() const override { return static_cast<uint32_t>(houses_.size()); }
  uint32_t GetOnePointAddress(const PointAddressInfo** houses) const override {
    return GiveAll(houses_, houses);
  }

  bool FromPlomb(const char* text, size_t length) override {
    // Clears first, so a refused text leaves an empty list.
    Clear();
    PlombPointAddress read;
    if (!text || length == 0 || !read.FromString({text, length})) return false;
    houses_.resize(read.GetPointAddressCount());
    for (size_t i = 0; i < houses_.size(); ++i) read.GetOnePointAddress(i, houses_[i]);
    return true;
  }
  bool ToPlomb(OutputStream* out) override {
    PlombPointAddress text;
    for (const PointAddressInfo& house : houses_) text.InsertOneRecord(house);
    return WriteText(out, text.ToString());
  }

 private:
  std::vector<PointAddressInfo> houses_;
};

}  // namespace

std::vector<RegisterAttrImpl> PointAddressPlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<PointAddressStd>>()};
}

}  // namespace Qz::MapDb
