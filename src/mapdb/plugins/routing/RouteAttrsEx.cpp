/*
 * Decodes the bit-stream routing records of roads and shortcuts, and can also fill the same values
 * from a feature's plain record. The column's tables must be loaded first, since the decoders
 * point into bytes those tables hold. A walk starts with the combined word, whose bits tell which
 * optional parts follow, and then runs the shared passes in stored order over a single BitSpan. No
 * part carries its own position, so each pass has to consume the same bits whether it fills a
 * value or only skips. The other route, from a feature, copies the plain record's getters and then
 * computes the word.
 */
#include "mapdb/plugins/routing/RouteAttrsEx.h"

#include "mapdb/common/StreamCursor.h"
#include "mapdb/helpers/OrvikHelperEx.h"
#include "mapdb/helpers/RouteAttrAccess.h"
#include "mapdb/helpers/RouteRecordBuilders.h"
#include "mapdb/plugins/CoderHelper.h"
#include "mapdb/query/OrvikReader.h"
#include "mapdb/records/CombinedAttrs.h"

namespace Qz::MapDb {

// Returns the number of bytes consumed, or -1 when all tables are empty, the stream ends early or
// the time information can't be set up. For a road with sizes 100, 40, 20 and 60, the sizes take
// 16 bytes, the tables 220 and the time size 4, so the result is 240 plus the time bytes.
int32_t CompressedRouteTables::load(InputStream& stream, uint32_t offset, bool ofShortcuts) {
  StreamCursor cursor(stream, offset);
  uint32_t sizes[6] = {};  // as the fields are declared; roads lack two
  for (int i = 0; i < 6; ++i)
    if (ofShortcuts || (i != 3 && i != 5)) sizes[i] = cursor.read<uint32_t>();
  // Added in 64 bits, because six 32-bit sizes can exceed what 32 bits hold.
  uint64_t sum = 0;
  for (const uint32_t size : sizes) sum += size;
  if (sum == 0) return -1;
  bytes_ = cursor.bytes(sum);
  timeBytes_ = cursor.bytes(cursor.read<uint32_t>());
  if (cursor.failed() || !times.Init(timeBytes_.data(), timeBytes_.size())) return -1;

  // The tables lie back to back, so their order here fixes where each one starts. With the road
  // sizes 100, 40, 20 and 60, connections start at byte 100, upLinks at 140 and lengths at 160. An
  // absent table moves the pointer by 0 and leaves its decoder as constructed.
  const uint8_t* at = bytes_.data();
  const auto build = [&at](uint32_t size, auto make) {
    if (size > 0) make(at, size);
    at += size;
  };
  const auto idsOf = [](FeatIdDecoder& decoder) {
    return [&decoder](const uint8_t* table, size_t size) { decoder = FeatIdDecoder(table, size); };
  };
  const auto tableOf = [](auto& decoder) {
    return [&decoder](const uint8_t* table, size_t size) { decoder.Init(table, size); };
  };
  build(sizes[0], tableOf(words));
  build(sizes[1], idsOf(connections));
  build(sizes[2], idsOf(upLinks));
  build(sizes[3], idsOf(downLinks));
  build(sizes[4], tableOf(lengths));
  build(sizes[5], tableOf(downLinkCounts));
  return static_cast<int32_t>(cursor.position() - offset);
}

struct CompressedRouteRecord::Parts {
  WordField edges[2], levels[2], lists[2], upLink;
};
constexpr CompressedRouteRecord::Parts CompressedRouteRecord::roadParts = {
    {BaseEdgeCombinedAttrsEx::HasFromEdge, BaseEdgeCombinedAttrsEx::HasToEdge},
    {BaseEdgeCombinedAttrsEx::HasFromLevel, BaseEdgeCombinedAttrsEx::HasToLevel},
    {BaseEdgeCombinedAttrsEx::HasList0, BaseEdgeCombinedAttrsEx::HasList1},
    BaseEdgeCombinedAttrsEx::HasUpLink};
constexpr CompressedRouteRecord::Parts CompressedRouteRecord::shortcutParts = {
    {FcShortcutCombinedAttrsEx::HasFromEdge, FcShortcutCombinedAttrsEx::HasToEdge},
    {FcShortcutCombinedAttrsEx::HasFromLevel, FcShortcutCombinedAttrsEx::HasToLevel},
    {FcShortcutCombinedAttrsEx::HasList0, FcShortcutCombinedAttrsEx::HasList1},
    FcShortcutCombinedAttrsEx::HasUpLink};

// A false result from the Huffman table without a failed span means that the word has no code; it
// then follows as 32 plain bits. Only a failed span ends the walk.
bool CompressedRouteRecord::RecordWalk::word(uint32_t& word) const {
  if (!tables.words.FromBits(bits, word)) {
    if (bits.failed()) return false;
    word = bits.read(32);
  }
  // These four bits follow the word in both kinds of record and are read even without a value. For
  // example, 13 (binary 1101) gives through traffic, drive side 2 and unpaved.
  const uint32_t flags = bits.read(4);
  if (!value) return true;
  value->word_ = word;
  value->record_.isThroughTraffic = flags & 1;
  value->record_.driveSide = flags >> 1 & 3;
  value->record_.isUnpaved = flags >> 3;
  return true;
}

// Index 0 is the from end and 1 the to end. An edge is stored relative to the record's own id, so
// decoding needs the id while skipping needs only the size.
void CompressedRouteRecord::RecordWalk::edges(const Parts& parts, uint32_t word) const {
  for (int i = 0; i < 2; ++i) {
    if (!parts.edges[i].get(word)) continue;
    if (!value) {
      bits.skip(CoderHelper::GetDirectedEdgeBitSize(bits, tables.connections));
      continue;
    }
    RouteRecord::End& end = value->record_.ends[i];
    end.isConnected = CoderHelper::ConnFeatIdFromBits(bits, end.edge, tables.connections, id);
  }
}

// Starts from 0, so a decoder that writes nothing yields 0.
uint32_t CompressedRouteRecord::RecordWalk::number(const GroupDecoder& decoder) const {
  int32_t number = 0;
  decoder.FromBits(bits, number);
  return static_cast<uint32_t>(number);
}

// When neither list is announced, the counts and the time bit are missing too, hence the early
// return. When one is announced, both counts are still read, but only that list's entries follow.
void CompressedRouteRecord::RecordWalk::restrictions(const Parts& parts, uint32_t word) const {
  if (!parts.lists[0].get(word) && !parts.lists[1].get(word)) return;
  RestrictionCounts counts;
  counts.read(bits);
  for (int i = 0; i < 2; ++i) {
    if (!parts.lists[i].get(word)) continue;
    if (value)
      CoderHelper::RestFromBits(bits, value->restrictions_[i], counts.of[i]);
    else
      bits.skip(CoderHelper::GetRestBitSize(bits, counts.of[i]));
  }
  // One bit after the lists tells whether time information follows. It is passed even without a
  // value, because levels and angles come next.
  if (bits.read(1)) tables.times.GetTimeRelatedInfo(bits, value ? &value->timeInfo_ : nullptr);
}

void CompressedRouteRecord::RecordWalk::levelsAndAngles(const Parts& parts, uint32_t word) const {
  for (int i = 0; i < 2; ++i) {
    if (!parts.levels[i].get(word)) continue;
    const auto level = static_cast<uint16_t>(bits.read(16));
    if (value) value->record_.ends[i].gradeLevel = level;
  }
  // Angles have no bits of their own in the word: an end has one exactly when it has a connected
  // edge. They come after both levels, so the two loops can't be merged.
  for (int i = 0; i < 2; ++i) {
    if (!parts.edges[i].get(word)) continue;
    const auto angle = static_cast<uint16_t>(CoderHelper::TurnCostFromBits(bits));
    if (value) value->record_.ends[i].angle = angle;
  }
}

void CompressedRouteRecord::RecordWalk::upLink(const Parts& parts, uint32_t word) const {
  if (!parts.upLink.get(word)) return;
  if (!value) {
    bits.skip(CoderHelper::GetUpLinkBitSize(bits, tables.upLinks));
    return;
  }
  // Decoded into a local first, so a link that can't be decoded leaves the record's status and id
  // untouched.
  UpLink link;
  if (!CoderHelper::UpLinkFromBits(bits, link, tables.upLinks, id)) return;
  value->record_.upLinkStatus = link.status;
  value->record_.upLink = link.id;
}

// Clearing comes first, so a null result leaves an empty value, and the remembered decode is
// dropped along with the old contents. Down links and end points are not taken here; the shortcut
// adds them itself.
RouteAttrsValue* CompressedRouteRecord::Take(const FeatureId& id, OrvikReader* reader) {
  Clear();
  if (!reader ||
      OrvikHelperEx::IsFeatureContainPartialPolyLine(id, reader->GetFeatType(id), reader))
    return nullptr;
  RouteAttrsValue* const found = RouteAttrAccess::GetRouteAttrs(id, reader);
  // If the lookup hands back this very object, its contents have just been cleared and there is
  // nothing to copy.
  if (!found || found == this) return nullptr;
  RouteAttrsValue& plain = *found;
  // Ends and lists are numbered in opposite ways: toEnd true means ends[1] but restrictions_[0].
  // Time 0 asks for the restrictions unfiltered, so those that depend on the time are kept and
  // their periods are copied below.
  for (const bool toEnd : {false, true}) {
    RouteRecord::End& end = record_.ends[toEnd];
    end.isConnected = plain.GetConnectedDirEdge(end.edge, toEnd);
    end.angle = end.isConnected ? plain.GetTurnCost(toEnd) : 0;
    end.gradeLevel = plain.GetGradeLevel(toEnd);
    const Restriction* list = nullptr;
    const uint32_t count = plain.GetRestrictions(&list, toEnd, 0);
    restrictions_[toEnd ? 0 : 1].assign(list, list + count);
  }
  if (!restrictions_[0].empty() || !restrictions_[1].empty())
    timeInfo_ = *plain.GetTimeRelatedInfo();
  record_.roadType = plain.GetRoadType();
  record_.subRoadType = plain.GetSubRoadType();
  record_.functionClass = plain.GetFunctionClass();
  record_.speedCategory = plain.GetSpeedCategory();
  record_.speed = plain.GetSpeed();
  record_.trafficFlow = plain.GetTrafficDirectionFlow();
  record_.driveSide = plain.GetDriveSideFlag();
  record_.isThroughTraffic = plain.IsThroughTraffic();
  record_.isToll = plain.IsToll();
  record_.isFerry = plain.IsFerry();
  record_.isHov = plain.IsHov();
  record_.isUnpaved = plain.IsUnpavedRoad();
  record_.upLinkStatus = plain.GetUpLink(record_.upLink);
  record_.length = plain.GetLength();
  record_.highwayLength = plain.GetHighwayLength();
  record_.bridgeLength = plain.GetBridgeLength();
  record_.tunnelLength = plain.GetTunnelLength();
  return found;
}

// The passes follow the stored order and must not be rearranged. Speed category, classes, traffic
// flow, toll and HOV take no further bits, as they sit in the word itself; a walk without a value
// can therefore stop after the up link.
bool RouteAttrsEx::Walk(const Context& context, BitSpan& bits, RouteAttrsEx* value) {
  using namespace BaseEdgeCombinedAttrsEx;
  const RecordWalk pass{context.common, context.id, bits, value};
  uint32_t word;
  if (!pass.word(word)) return false;
  pass.edges(roadParts, word);
  const uint32_t length = pass.length();
  pass.restrictions(roadParts, word);
  pass.levelsAndAngles(roadParts, word);
  pass.upLink(roadParts, word);
  if (!value) return true;

  RouteRecord& record = value->record_;
  record.length = length;
  record.speedCategory = static_cast<uint8_t>(SpeedCategory.get(word));
  record.functionClass = static_cast<uint8_t>(FunctionClass.get(word));
  record.roadType = static_cast<uint8_t>(RoadType.get(word));
  record.subRoadType = static_cast<uint8_t>(SubRoadType.get(word));
  record.trafficFlow = static_cast<uint8_t>(TrafficFlow.get(word));
  record.isToll = Toll.get(word);
  record.isHov = Hov.get(word);
  record.deriveOfRoad();
  return true;
}

// The road's walk reads no end points, so they are looked up through the reader by feature id.
bool RouteAttrsEx::GetEndPoint(BinPoint& point, bool last) {
  return OrvikHelperEx::GetEndPoint(Id(), last, point, Reader());
}

// The periods here say when a restriction holds, so the result is not negated as in the base
// class. A query for 08:00 tests the span from 08:00 to 10:00.
bool RouteAttrsEx::IsInForce(const ValidityPeriod& period, const TimePoint& time) const {
  TimePoint end = time;
  end.AddHours(2);
  return period.IsContain(time, end);
}

bool RouteAttrsEx::ToPlomb(OutputStream* out) {
  return OrvikHelperEx::RouteAttrToPlomb(Id(), *this, out, Reader());
}

// Returns 0 on success and 1 when there is no usable plain record. The word is computed after
// Take, which resets it.
uint32_t RouteAttrsEx::FromFeature(const FeatureId& id) {
  SetId(id);
  RouteAttrsValue* const plain = Take(id, Reader());
  if (!plain) return 1;
  word_ = OrvikHelperEx::GetBaseEdgeCombinedAttrsEx(*plain);
  return 0;
}

// Differs from a road by optional numbers between the length and the restrictions, and by a down
// link and two end points after the up link.
bool FcShortcutAttrsEx::Walk(const Context& context, BitSpan& bits, FcShortcutAttrsEx* value) {
  using namespace FcShortcutCombinedAttrsEx;
  const CompressedRouteTables& tables = context.common;
  const RecordWalk pass{tables, context.id, bits, value};
  uint32_t word;
  if (!pass.word(word)) return false;
  pass.edges(shortcutParts, word);
  const uint32_t length = pass.length();
  // Each number is present only if its bit is set, and counts as 0 otherwise. The three lengths
  // share the table of the main length; the down link count has its own.
  const uint32_t highway = HasHighwayLength.get(word) ? pass.length() : 0;
  const uint32_t bridge = HasBridgeLength.get(word) ? pass.length() : 0;
  const uint32_t tunnel = HasTunnelLength.get(word) ? pass.length() : 0;
  const uint32_t count = HasDownLinkCount.get(word) ? pass.number(tables.downLinkCounts) : 0;
  pass.restrictions(shortcutParts, word);
  pass.levelsAndAngles(shortcutParts, word);
  pass.upLink(shortcutParts, word);
  constexpr size_t pointBits = 64;
  if (!value) {
    // The down link has no bit in the word and is always passed. The two points take 128 bits, and
    // the last skip decides the result, so a record that ends before them fails.
    bits.skip(CoderHelper::GetDownlinkBitSize(bits, tables.downLinks));
    return bits.skip(2 * pointBits);
  }

  RouteRecord& record = value->record_;
  CoderHelper::DownlinkFromBits(bits, record.downLink, tables.downLinks, context.id);
  for (BinPoint& point : record.endPoints) point = ReadPoint(bits);
  record.length = length;
  record.highwayLength = highway;
  record.bridgeLength = bridge;
  record.tunnelLength = tunnel;
  record.downLinkCount = count;
  record.speed = static_cast<uint8_t>(Speed.get(word));
  record.functionClass = static_cast<uint8_t>(FunctionClass.get(word));
  record.trafficFlow = static_cast<uint8_t>(TrafficFlow.get(word));
  record.isToll = Toll.get(word);
  record.isFerry = Ferry.get(word);
  record.isHov = Hov.get(word);
  record.deriveOfShortcut(HasHighwayLength.get(word), HasBridgeLength.get(word),
                          HasTunnelLength.get(word), Intersection.get(word));
  return true;
}

// The plain record is read to the end before the word is computed, because that computation may
// replace what plain points to.
uint32_t FcShortcutAttrsEx::FromFeature(const FeatureId& id) {
  SetId(id);
  RouteAttrsValue* const plain = Take(id, Reader());
  if (!plain) return 1;
  record_.downLinkCount = plain->GetDownLinkCount();
  plain->GetDownLink(record_.downLink);
  plain->GetEndPoint(record_.endPoints[0], false);
  plain->GetEndPoint(record_.endPoints[1], true);
  word_ = OrvikHelperEx::GetShortcutCombinedAttrsEx(id, Reader());  // last: it reads other records
  // Without its bit a walk reads the count as 0, so a value taken from a feature has to say the
  // same.
  if (!FcShortcutCombinedAttrsEx::HasDownLinkCount.get(word_)) record_.downLinkCount = 0;
  return 0;
}

}  // namespace Qz::MapDb
