#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <vector>

#include "mapdb/codecs/BitSpan.h"
#include "mapdb/codecs/GroupDecoder.h"
#include "mapdb/common/OutputStream.h"
#include "mapdb/common/StreamCursor.h"
#include "mapdb/geometry/BinRectangle.h"
#include "mapdb/plomb/PlombGeometry.h"
#include "mapdb/plugins/Stored.h"

// What several geometry plugins find in fields and in common data.
namespace Qz::MapDb {

// Writes 32-bit numbers, which may begin at any bit; the bits written, -1 on failure.
inline int32_t WriteNumbers(OutputStream* out, std::initializer_list<int32_t> numbers) {
  std::string bytes;
  for (const int32_t number : numbers) AppendLittle(bytes, number);
  const size_t bits = 8 * bytes.size();
  return out && out->WriteBits(bytes.data(), bits) ? static_cast<int32_t>(bits) : -1;
}

inline PlombBoundingBox ToPlombBox(const BinRectangle& box) {
  return {{box.min.GetLatitude(), box.min.GetLongitude()},
          {box.max.GetLatitude(), box.max.GetLongitude()}};
}
inline BinRectangle FromPlombBox(const PlombBoundingBox& box) {
  const auto corner = [](const PlombPoint& point) {
    return BinPoint::FromLatLon(point.GetLatitude(), point.GetLongitude());
  };
  return {corner(box.GetLowerBoundary()), corner(box.GetUpperBoundary())};
}

// Group tables that lie back to back. This system only reads them.
struct GroupTables {
  std::vector<uint8_t> bytes;

  bool Load(StreamCursor& in, const std::vector<uint32_t>& sizes,
            std::initializer_list<GroupDecoder*> decoders) {
    uint64_t sum = 0;
    for (const uint32_t size : sizes) sum += size;
    bytes = in.bytes(sum);
    if (in.failed()) return false;
    const uint8_t* table = bytes.data();
    const uint32_t* size = sizes.data();
    for (GroupDecoder* const decoder : decoders) {
      if (!decoder->Init(table, *size)) return false;
      table += *size++;
    }
    return true;
  }

  bool Add(OrvikReader*, const FeatureId&, AttrValue*) { return false; }
  int32_t Write(OutputStream*) { return -1; }
};

// What AttrValue::FromFeature gives when there is no shape to take over.
inline constexpr uint32_t noShape = 1;

}  // namespace Qz::MapDb
