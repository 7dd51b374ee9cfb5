/*
 * Decodes lane connectivity records in two layouts that both give the lanes as text. The first
 * stores that text ready-made behind a size byte, while the second stores numbers and builds the
 * text from them. Its numbers have bases and widths that LaneFields loads from common data, so a
 * value cannot be read without them.
 */
#include "mapdb/attributes/AttrRoadRelations.h"
#include "mapdb/common/StreamCursor.h"
#include "mapdb/plugins/relations/Families.h"
#include "mapdb/plugins/relations/RecordList.h"

namespace Qz::MapDb {
namespace {

class LaneConnectivity : public RecordList<LaneConnectivity, AttrLC, LCInfo> {
 public:
  static constexpr AttrEncoding attrEncoding{"LaneConnectivity", 0x3000000, "LC", true};
  static bool PassRecord(BitSpan& bits, LCInfo* record) {
    PassHead(bits, record);
    const uint32_t size = bits.read(8);
    const uint8_t* const lanes = bits.bytes(size);
    if (record && lanes) record->lanes.assign(lanes, lanes + size);
    return true;
  }
  uint32_t GetLCInfo(const LCInfo** records) const override { return Give(records); }
  bool ToPlomb(OutputStream* out) override { return out; }
};

// How each number is stored: as its distance from a base, in so many bits.
struct LaneFields {
  struct Field {
    uint32_t base = 0;
    uint32_t width = 0;
    // With base 10 and width 3, the bits of 5 give 15. The sum wraps at 32 bits, so a base of
    // 4294967295 works as -1.
    uint32_t read(BitSpan& bits) const { return bits.read(width) + base; }
  };
  Field recordCount, pairCount, id, role, end, lane;

  int32_t Load(InputStream& stream, uint32_t offset) {
    Field* const fields[] = {&recordCount, &pairCount, &id, &role, &end, &lane};
    StreamCursor in(stream, offset);
    in.skip(4);  // the largest size of a record
    // The six bases come first and then the six widths, in the order of the array. With the
    // skipped size that makes 4 + 24 + 24 = 52 bytes.
    for (Field* const field : fields) field->base = in.read<uint32_t>();
    for (Field* const field : fields) {
      field->width = in.read<uint32_t>();
      // A field has to fit the 32-bit result of read.
      if (field->width > 32) return -1;
    }
    return in.failed() ? -1 : static_cast<int32_t>(in.position() - offset);
  }
};

class LaneConnectivityV1 : public AttrValueOf<LaneConnectivityV1, AttrLC, LaneFields> {
 public:
  static constexpr AttrEncoding attrEncoding{"LaneConnectivity", 0x3010000, "LC"};

  static bool Walk(const Context& context, BitSpan& bits, LaneConnectivityV1* value) {
    const LaneFields& fields = context.common;
    const uint32_t count = fields.recordCount.read(bits);
    if (count > mostItems) return false;
    for (uint32_t i = 0; i < count; ++i) {
      LCInfo record;
      record.id = fields.id.read(bits);
      record.role = static_cast<uint8_t>(fields.role.read(bits));
      record.end = static_cast<uint8_t>(fields.end.read(bits));
      const uint32_t pairs = fields.pairCount.read(bits);
      if (pairs > mostItems || bits.failed()) return false;
      if (!value) {
        bits.skip(size_t{2} * fields.lane.width * pairs);
        continue;
      }
      // The pairs 1, 2 and 3, 0 make "1/2,3/". The two lanes are read in separate statements, as
      // C++ leaves the order of the operands of + open.
      for (uint32_t pair = 0; pair < pairs; ++pair) {
        if (pair > 0) record.lanes += ',';
        record.lanes += TextOf(fields.lane.read(bits)) + '/';
        record.lanes += TextOf(fields.lane.read(bits));
      }
      value->records_.push_back(std::move(record));
    }
    return true;
  }
  void Clear() { records_.clear(); }

  uint32_t GetLCInfo(const LCInfo** records) const override { return GiveAll(records_, records); }
  // This layout cannot be worked out from a feature.
  uint32_t FromFeature(const FeatureId&) override { return ResultCode::unreadable; }

 private:
  // Far more than a road has; fields may take no bits, so that the data sets no limit.
  static constexpr uint32_t mostItems = 1000;

  // A lane of 0 becomes an empty text, and values from 2147483648 up come out negative.
  static std::string TextOf(uint32_t lane) {
    return lane == 0 ? "" : std::to_string(static_cast<int32_t>(lane));
  }

  std::vector<LCInfo> records_;
};

}  // namespace

std::vector<RegisterAttrImpl> LaneConnectivityPlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<LaneConnectivity>>(),
          RegisterAttrImpl::Of<AttrImpl<LaneConnectivityV1>>()};
}

}  // namespace Qz::MapDb
