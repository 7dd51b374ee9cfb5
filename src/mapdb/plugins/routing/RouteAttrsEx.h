#pragma once

#include <cstdint>
#include <vector>

#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/codecs/FeatIdDecoder.h"
#include "mapdb/codecs/GroupDecoder.h"
#include "mapdb/codecs/HuffmanDecoder.h"
#include "mapdb/helpers/CommonTimeInfo.h"
#include "mapdb/plugins/routing/RouteRecordValue.h"

// Routing records as bit streams: the words of records/CombinedAttrs.h in Huffman codes, other
// features relative to the record's own, lengths in group codes. Only read here.
namespace Qz::MapDb {

// The tables of a column. They point into bytes that they own.
struct CompressedRouteTables {
  CompressedRouteTables() = default;
  CompressedRouteTables(const CompressedRouteTables&) = delete;
  CompressedRouteTables& operator=(const CompressedRouteTables&) = delete;

  // The sizes of the tables, the tables in the order of the fields below, the size and the bytes
  // of the time information. A table of size 0 is absent: nothing can be read by it.
  int32_t load(InputStream& stream, uint32_t offset, bool ofShortcuts);

  HuffmanDecoder<uint32_t> words;
  FeatIdDecoder connections{nullptr, 0};
  FeatIdDecoder upLinks{nullptr, 0};
  FeatIdDecoder downLinks{nullptr, 0};  // of shortcuts
  GroupDecoder lengths;
  GroupDecoder downLinkCounts;  // of shortcuts
  CommonTimeInfoRdr times;

 private:
  std::vector<uint8_t> bytes_;
  std::vector<uint8_t> timeBytes_;
};
struct CompressedRoadTables : CompressedRouteTables {
  int32_t Load(InputStream& stream, uint32_t offset) { return load(stream, offset, false); }
};
struct CompressedShortcutTables : CompressedRouteTables {
  int32_t Load(InputStream& stream, uint32_t offset) { return load(stream, offset, true); }
};

class CompressedRouteRecord : public RouteRecordValue {
 public:
  uint32_t GetCombinedAttrs() const { return word_; }
  void Clear() {
    RouteRecordValue::Clear();
    word_ = 0;
    last_ = {};
  }

 protected:
  // Which bits of the word announce which parts; ends and lists as RouteRecord counts them.
  struct Parts;
  static const Parts roadParts, shortcutParts;

  // What a walk passes; the value is null when only the bits count.
  struct RecordWalk {
    const CompressedRouteTables& tables;
    const FeatureId& id;
    BitSpan& bits;
    CompressedRouteRecord* value;

    bool word(uint32_t& word) const;
    void edges(const Parts& parts, uint32_t word) const;
    uint32_t length() const { return number(tables.lengths); }
    uint32_t number(const GroupDecoder& decoder) const;
    void restrictions(const Parts& parts, uint32_t word) const;
    void levelsAndAngles(const Parts& parts, uint32_t word) const;
    void upLink(const Parts& parts, uint32_t word) const;
  };

  // Takes over what the feature's plain record tells, and returns it; null when there is none.
  RouteAttrsValue* Take(const FeatureId& id, OrvikReader* reader);

  // The decode before this one. Callers ask for one property after the other.
  struct Last {
    FeatureId id;
    size_t position = 0;
    size_t left = 0;
    int32_t result = -1;
    bool isOf(const FeatureId& other, const BitSpan& field) const {
      return id == other && position == field.position() && left == field.left();
    }
  };
  Last last_;
  uint32_t word_ = 0;
};

template <typename Value, typename Tables>
class CompressedRouteRecordOf : public AttrValueOf<Value, CompressedRouteRecord, Tables> {
  using Base = AttrValueOf<Value, CompressedRouteRecord, Tables>;

 public:
  int32_t FromOrvik(const FeatureId& id, BitSpan field) override {
    if (!this->last_.isOf(id, field)) {
      const int32_t result = Base::FromOrvik(id, field);
      this->last_ = {id, field.position(), field.left(), result};
    }
    return this->last_.result;
  }
};

template <typename Value>
class CompressedRouteImpl : public AttrImpl<Value> {
 public:
  int32_t CopyValue(OutputStream*, BitSpan) const override { return -1; }
};

// The record of a road.
class RouteAttrsEx : public CompressedRouteRecordOf<RouteAttrsEx, CompressedRoadTables> {
 public:
  static constexpr AttrEncoding attrEncoding{"RouteAttrsEx", 0x3020001, "RouteAttrs", true};
  static bool Walk(const Context& context, BitSpan& bits, RouteAttrsEx* value);

  bool GetEndPoint(BinPoint& point, bool last) override;
  bool ToPlomb(OutputStream* out) override;
  uint32_t FromFeature(const FeatureId& id) override;

 protected:
  // These records name the periods in which a restriction holds; two hours ahead count too.
  bool IsInForce(const ValidityPeriod& period, const TimePoint& time) const override;
};
using RouteAttrExImpl = CompressedRouteImpl<RouteAttrsEx>;

// The record of a shortcut.
class FcShortcutAttrsEx
    : public CompressedRouteRecordOf<FcShortcutAttrsEx, CompressedShortcutTables> {
 public:
  static constexpr AttrEncoding attrEncoding{"FcShortcutAttrsEx", 0x3020001, "RouteAttrs", true};
  static bool Walk(const Context& context, BitSpan& bits, FcShortcutAttrsEx* value);

  uint32_t FromFeature(const FeatureId& id) override;
};
using FcShortcutAttrExImpl = CompressedRouteImpl<FcShortcutAttrsEx>;

}  // namespace Qz::MapDb
