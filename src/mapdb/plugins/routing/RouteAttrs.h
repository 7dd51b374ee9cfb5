#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <vector>

#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/plugins/routing/RouteRecordValue.h"

// Routing records in plain form. They refer to the words of records/CombinedAttrs.h by their number
// in the column's common data: a count, then the words.
namespace Qz::MapDb {

class CombinedWords {
 public:
  int32_t Load(InputStream& stream, uint32_t offset);
  bool Add(OrvikReader*, const FeatureId&, AttrValue* value);
  int32_t Write(OutputStream* out);

  const uint32_t* Find(uint32_t index) const {
    return index < words_.size() ? &words_[index] : nullptr;
  }
  std::optional<uint32_t> IndexOf(uint32_t word) const;  // of words that were added

 private:
  std::vector<uint32_t> words_;
  std::map<uint32_t, uint32_t> indexes_;
};

class PlainRouteRecord : public RouteRecordValue {
 public:
  uint32_t GetCombinedAttrs() const { return word_; }

 protected:
  using Context = AttrContext<CombinedWords>;

  // Each passes one part of a record; the value is null when only the bits count.
  static bool PassHead(const Context& context, BitSpan& bits, uint32_t& word,
                       PlainRouteRecord* value);
  static void PassRestrictions(BitSpan& bits, PlainRouteRecord* value);
  static void PassGradeLevels(BitSpan& bits, PlainRouteRecord* value);
  static void PassUpLink(BitSpan& bits, PlainRouteRecord* value);

  // Clears the value and takes from the feature's other attributes what the records of roads and
  // shortcuts share. False for a feature without a whole line, which has no record.
  bool Gather(OrvikReader* reader, const FeatureId& id);

  void WriteHead(BitWriter& out, uint32_t wordIndex, const FeatureId& id) const;
  void WriteRestrictions(BitWriter& out) const;
  void WriteGradeLevels(BitWriter& out) const;
  void WriteUpLink(BitWriter& out) const;
  static int32_t WriteRecord(OutputStream* out, const BitWriter& record);

  bool HoldsRestrictions() const { return !restrictions_[0].empty() || !restrictions_[1].empty(); }
  bool CanCountRestrictions() const {  // in a byte each
    return restrictions_[0].size() <= UINT8_MAX && restrictions_[1].size() <= UINT8_MAX;
  }
  bool HoldsGradeLevels() const {
    return record_.ends[0].gradeLevel != 0 || record_.ends[1].gradeLevel != 0;
  }

  uint32_t word_ = 0;
};

// The record of a road.
class RouteAttrs : public AttrValueOf<RouteAttrs, PlainRouteRecord, CombinedWords> {
 public:
  static constexpr AttrEncoding attrEncoding{"RouteAttrs", 0x3010000, "RouteAttrs", true};
  static bool Walk(const Context& context, BitSpan& bits, RouteAttrs* value);

  bool GetEndPoint(BinPoint& point, bool last) override;
  bool ToPlomb(OutputStream*) override { return true; }
  uint32_t FromFeature(const FeatureId& id) override;
  int32_t ToOrvik(OutputStream* out) override;

 private:
  void TakeWord();
};
using RouteAttrImpl = AttrImpl<RouteAttrs>;

// The record of a shortcut.
class fcShortcutAttrs : public AttrValueOf<fcShortcutAttrs, PlainRouteRecord, CombinedWords> {
 public:
  static constexpr AttrEncoding attrEncoding{"FcShortcutAttrs", 0x3010000, "RouteAttrs", true};
  static bool Walk(const Context& context, BitSpan& bits, fcShortcutAttrs* value);

  // Whatever the time is: all.
  uint32_t GetRestrictions(const Restriction** list, bool toEnd, uint32_t) override {
    return PlainRouteRecord::GetRestrictions(list, toEnd, 0);
  }
  uint32_t FromFeature(const FeatureId& id) override;
  int32_t ToOrvik(OutputStream* out) override;

 private:
  void TakeWord();
};
using FcShortcutAttrImpl = AttrImpl<fcShortcutAttrs>;

}  // namespace Qz::MapDb
