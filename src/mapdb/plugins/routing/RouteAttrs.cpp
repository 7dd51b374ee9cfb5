/*
 * Packs and unpacks the routing records of roads and shortcuts. A record is a 32-byte head and
 * further parts, some of them there only if bits of a 32-bit word say so; CombinedWords keeps each
 * word for the column, and the head holds an index to it. Walk finds the word, passes the parts in
 * a fixed order and lets TakeWord spread the word over the record. FromFeature gathers the same
 * data from a reader and builds the word, and ToOrvik writes the parts in Walk's order. The word
 * must have gone through CombinedWords::Add before that, or no index is found.
 */
#include "mapdb/plugins/routing/RouteAttrs.h"

#include "mapdb/common/StreamCursor.h"
#include "mapdb/helpers/OrvikHelperEx.h"
#include "mapdb/helpers/RouteRecordBuilders.h"
#include "mapdb/plugins/CoderHelper.h"
#include "mapdb/query/OrvikReader.h"
#include "mapdb/records/CombinedAttrs.h"

namespace Qz::MapDb {
namespace {

constexpr size_t headSize = 32;

// Where the two ends have their bits and numbers in the head.
struct EndLayout {
  unsigned connected, indexSign, direction;  // bits of the first 16-bit word
  unsigned setSign;                          // bit of the second one
  size_t setDelta, indexDelta;               // bytes
};
// The head holds the word's index at 0, the two flag words, the set distances at 8 and 10, the
// length, the index distances at 16 and 20 and the count; bytes 28 to 31 are written as 0.
constexpr size_t flagsAt = 4, moreFlagsAt = 6, lengthAt = 12, downLinkCountAt = 24;
constexpr EndLayout endLayouts[] = {{0, 2, 3, 10, 8, 16}, {1, 4, 5, 11, 10, 20}};
// The angles share words with the flags: the first lies above the flag bits 0 to 5, the second
// below the set signs at bits 10 and 11.
constexpr WordField fromAngle{6, 10}, toAngle{0, 10};

// Undoes distance: with own 100, a distance of 3 and a clear flag it gives 97. The cast brings the
// result back to the width of Number.
template <typename Number>
Number shifted(Number own, Number distance, bool isGreater) {
  return static_cast<Number>(isGreater ? own + distance : own - distance);
}
template <typename Number>
Number distance(Number own, Number other) {
  return static_cast<Number>(other > own ? other - own : own - other);
}

bool isSet(uint32_t word, unsigned bit) { return word >> bit & 1; }

void passPeriod(BitSpan& bits, std::vector<uint8_t>* period) {
  const size_t size = bits.read(32);
  // The bytes are taken even with no period to fill, so that bits moves past them. If none are
  // given, period stays as it was.
  const uint8_t* const bytes = bits.bytes(size);
  if (period && bytes) period->assign(bytes, bytes + size);
}

void writePeriod(BitWriter& out, const std::vector<uint8_t>& period) {
  out.write(static_cast<uint32_t>(period.size()), 32);
  out.writeBytes({reinterpret_cast<const char*>(period.data()), period.size()});
}

}  // namespace

int32_t CombinedWords::Load(InputStream& stream, uint32_t offset) {
  StreamCursor cursor(stream, offset);
  const std::vector<uint8_t> bytes = cursor.bytes(uint64_t{4} * cursor.read<uint32_t>());
  if (cursor.failed()) return -1;
  // The map of indexes is not filled here, so on a fresh object IndexOf finds nothing until Add
  // has run.
  words_.resize(bytes.size() / 4);
  for (size_t i = 0; i < words_.size(); ++i) words_[i] = LoadLittle<uint32_t>(&bytes[4 * i]);
  return static_cast<int32_t>(cursor.position() - offset);
}

bool CombinedWords::Add(OrvikReader*, const FeatureId&, AttrValue* value) {
  const auto* const record = dynamic_cast<const PlainRouteRecord*>(value);
  if (!record) return false;
  const auto index = static_cast<uint32_t>(words_.size());
  // The loaded words keep their places, so records already stored with those indexes stay valid.
  // If a word is there twice, its first index counts.
  if (indexes_.empty())  // of a column that was read
    for (uint32_t i = 0; i < index; ++i) indexes_.emplace(words_[i], i);
  // A known word changes nothing. A new one gets the current size: after two words it becomes
  // index 2, which is where push_back puts it.
  if (indexes_.emplace(record->GetCombinedAttrs(), index).second)
    words_.push_back(record->GetCombinedAttrs());
  return true;
}

int32_t CombinedWords::Write(OutputStream* out) {
  std::string bytes;
  AppendLittle(bytes, static_cast<uint32_t>(words_.size()));
  for (const uint32_t word : words_) AppendLittle(bytes, word);
  return out && out->WriteBytes(bytes.data(), bytes.size()) ? static_cast<int32_t>(bytes.size())
                                                            : -1;
}

std::optional<uint32_t> CombinedWords::IndexOf(uint32_t word) const {
  const auto found = indexes_.find(word);
  if (found == indexes_.end()) return std::nullopt;
  return found->second;
}

// Gives the word even with no value, as the callers need it to know which parts follow. False
// means that the head could not be taken or its index is not among the column's words.
bool PlainRouteRecord::PassHead(const Context& context, BitSpan& bits, uint32_t& word,
                                PlainRouteRecord* value) {
  const uint8_t* const head = bits.bytes(headSize);
  const uint32_t* const found = head ? context.common.Find(LoadLittle<uint32_t>(head)) : nullptr;
  if (!found) return false;
  word = *found;
  if (!value) return true;

  value->word_ = word;
  RouteRecord& record = value->record_;
  const uint32_t flags = LoadLittle<uint16_t>(head + flagsAt);
  const uint32_t moreFlags = LoadLittle<uint16_t>(head + moreFlagsAt);
#pragma GCC unroll 2  // the layouts become constants
  for (int i = 0; i < 2; ++i) {
    const EndLayout& layout = endLayouts[i];
    RouteRecord::End& end = record.ends[i];
    // An end that is not connected was written with distances of 0, so its edge id comes out as
    // the record's own; isConnected tells it from a real neighbour.
    end.isConnected = isSet(flags, layout.connected);
    end.edge.direction = isSet(flags, layout.direction);
    end.edge.id.featSet = shifted(context.id.featSet, LoadLittle<uint16_t>(head + layout.setDelta),
                                  isSet(moreFlags, layout.setSign));
    end.edge.id.index = shifted(context.id.index, LoadLittle<uint32_t>(head + layout.indexDelta),
                                isSet(flags, layout.indexSign));
  }
  record.ends[0].angle = static_cast<uint16_t>(fromAngle.get(flags));
  record.ends[1].angle = static_cast<uint16_t>(toAngle.get(moreFlags));
  record.length = LoadLittle<uint32_t>(head + lengthAt);
  record.downLinkCount = LoadLittle<uint32_t>(head + downLinkCountAt);
  return true;
}

void PlainRouteRecord::WriteHead(BitWriter& out, uint32_t wordIndex, const FeatureId& id) const {
  uint8_t head[headSize] = {};
  uint32_t flags = fromAngle.with(record_.ends[0].angle);
  uint32_t moreFlags = toAngle.with(record_.ends[1].angle);
  for (int i = 0; i < 2; ++i) {
    const RouteRecord::End& end = record_.ends[i];
    if (!end.isConnected) continue;
    const EndLayout& layout = endLayouts[i];
    // For a record with index 50 and a neighbour 47 the distance is 3 and the sign stays clear;
    // for 53 the distance is the same and the sign is set.
    flags |= 1u << layout.connected | uint32_t{end.edge.direction != 0} << layout.direction |
             uint32_t{end.edge.id.index > id.index} << layout.indexSign;
    moreFlags |= uint32_t{end.edge.id.featSet > id.featSet} << layout.setSign;
    StoreLittle(head + layout.setDelta, distance(id.featSet, end.edge.id.featSet));
    StoreLittle(head + layout.indexDelta, distance(id.index, end.edge.id.index));
  }
  StoreLittle(head, wordIndex);
  StoreLittle(head + flagsAt, static_cast<uint16_t>(flags));
  StoreLittle(head + moreFlagsAt, static_cast<uint16_t>(moreFlags));
  StoreLittle(head + lengthAt, record_.length);
  StoreLittle(head + downLinkCountAt, record_.downLinkCount);
  out.writeBytes({reinterpret_cast<const char*>(head), sizeof head});
}

void PlainRouteRecord::PassRestrictions(BitSpan& bits, PlainRouteRecord* value) {
  RestrictionCounts counts;
  counts.read(bits);
  for (int i = 0; i < 2; ++i) {
    if (value)
      CoderHelper::RestFromBits(bits, value->restrictions_[i], counts.of[i]);
    else
      bits.skip(CoderHelper::GetRestBitSize(bits, counts.of[i]));
  }

  TimeRelatedInfo* const info = value ? &value->timeInfo_ : nullptr;
  const uint32_t timed = bits.read(32);
  if (timed == 0) return;
  const auto offset = static_cast<int32_t>(bits.read(32));
  const auto shift = static_cast<int32_t>(bits.read(32));
  if (info) {
    info->zone.offset = offset;
    info->zone.daylightShift = shift;
  }
  passPeriod(bits, info ? &info->zone.period : nullptr);
  // The check for failure keeps a wrong count from adding entries long after the bits have run
  // out.
  for (uint32_t i = 0; i < timed && !bits.failed(); ++i) {
    const uint32_t key = bits.read(32);
    if (info) info->restrictions.push_back({key, {}});
    passPeriod(bits, info ? &info->restrictions.back().period : nullptr);
  }
}

void PlainRouteRecord::WriteRestrictions(BitWriter& out) const {
  // With 14 as the limit the short form cannot produce 0xFF, the mark of the long one. Counts of 3
  // and 2 give the byte 0x23; 20 and 1 give 0xFF, 20, 1. The long form has 8 bits per count, so
  // the callers ask CanCountRestrictions first.
  constexpr uint32_t most = 14;
  const auto first = static_cast<uint32_t>(restrictions_[0].size());
  const auto second = static_cast<uint32_t>(restrictions_[1].size());
  if (first > most || second > most) {
    out.write(0xFF, 8);
    out.write(first, 8);
    out.write(second, 8);
  } else {
    out.write(first | second << 4, 8);
  }
  for (const auto& list : restrictions_) CoderHelper::RestToBits(list, out);

  out.write(static_cast<uint32_t>(timeInfo_.restrictions.size()), 32);
  // PassRestrictions stops at a count of 0 too, so nothing of the time zone may follow it here.
  if (timeInfo_.restrictions.empty()) return;
  out.write(static_cast<uint32_t>(timeInfo_.zone.offset), 32);
  out.write(static_cast<uint32_t>(timeInfo_.zone.daylightShift), 32);
  writePeriod(out, timeInfo_.zone.period);
  for (const TimeRelatedRestriction& restriction : timeInfo_.restrictions) {
    out.write(restriction.key, 32);
    writePeriod(out, restriction.period);
  }
}

void PlainRouteRecord::PassGradeLevels(BitSpan& bits, PlainRouteRecord* value) {
  for (int i = 0; i < 2; ++i) {
    const auto level = static_cast<uint16_t>(bits.read(16));
    if (value) value->record_.ends[i].gradeLevel = level;
  }
}

void PlainRouteRecord::WriteGradeLevels(BitWriter& out) const {
  for (const RouteRecord::End& end : record_.ends) out.write(end.gradeLevel, 16);
}

void PlainRouteRecord::PassUpLink(BitSpan& bits, PlainRouteRecord* value) {
  // The size must match what WriteUpLink writes: 8 + 16 + 32 bits, which makes 7 bytes.
  const uint8_t* const bytes = bits.bytes(1 + FeatureId::storedSize);
  if (!value || !bytes) return;
  value->record_.upLinkStatus = bytes[0];
  value->record_.upLink = FeatureId::Load(bytes + 1);
}

void PlainRouteRecord::WriteUpLink(BitWriter& out) const {
  out.write(record_.upLinkStatus, 8);
  out.write(record_.upLink.featSet, 16);
  out.write(record_.upLink.index, 32);
}

// Starts the record on a byte boundary, and the result counts the padding: 3 bits of it and 40
// bytes give 323.
int32_t PlainRouteRecord::WriteRecord(OutputStream* out, const BitWriter& record) {
  if (!out) return -1;
  const uint32_t padding = out->ByteAlign();
  const std::string& bytes = record.bytes();
  if (!out->WriteBytes(bytes.data(), bytes.size())) return -1;
  return static_cast<int32_t>(padding + 8 * bytes.size());
}

// Fills the record from the feature's attributes. A missing reader or a feature with a partial
// polyline gives false. The word is not made here; the callers build it from what was gathered.
bool PlainRouteRecord::Gather(OrvikReader* reader, const FeatureId& id) {
  Clear();
  if (!reader) return false;
  const FeatType type = reader->GetFeatType(id);
  if (OrvikHelperEx::IsFeatureContainPartialPolyLine(id, type, reader)) return false;
  OrvikHelperEx::GetMandatoryAttr(id, type, record_, reader);
  OrvikHelperEx::GetBaseEdgeRestrictions(id, type, restrictions_[0], restrictions_[1], timeInfo_,
                                         reader);
  // The zone is asked for only with timed restrictions, as WriteRestrictions stores it only then.
  if (!timeInfo_.restrictions.empty()) OrvikHelperEx::GetTimeZone(id, type, reader, timeInfo_);
  OrvikHelperEx::GetBaseEdgeGradeLevel(id, type, record_, reader);
  OrvikHelperEx::GetBaseEdgeUpLink(id, type, record_.upLinkStatus, record_.upLink, reader);
  return true;
}

// With no value this only moves past the record. The parts must be passed in the order in which
// ToOrvik writes them, since nothing in the bits marks where one starts.
bool RouteAttrs::Walk(const Context& context, BitSpan& bits, RouteAttrs* value) {
  using namespace BaseEdgeCombinedAttrs;
  uint32_t word;
  if (!PassHead(context, bits, word, value)) return false;
  if (HasRestrictions.get(word)) PassRestrictions(bits, value);
  if (HasGradeLevels.get(word)) PassGradeLevels(bits, value);
  if (HasUpLink.get(word)) PassUpLink(bits, value);
  if (value) value->TakeWord();
  return true;
}

void RouteAttrs::TakeWord() {
  using namespace BaseEdgeCombinedAttrs;
  record_.speedCategory = static_cast<uint8_t>(SpeedCategory.get(word_));
  record_.functionClass = static_cast<uint8_t>(FunctionClass.get(word_));
  record_.roadType = static_cast<uint8_t>(RoadType.get(word_));
  record_.subRoadType = static_cast<uint8_t>(SubRoadType.get(word_));
  record_.trafficFlow = static_cast<uint8_t>(TrafficFlow.get(word_));
  record_.driveSide = static_cast<uint8_t>(BaseEdgeCombinedAttrs::DriveSide.get(word_));
  record_.isThroughTraffic = ThroughTraffic.get(word_);
  record_.isToll = Toll.get(word_);
  record_.isHov = Hov.get(word_);
  record_.isUnpaved = Unpaved.get(word_);
  // PassHead took a count from the head, but a road record is left with 0. The derived fields come
  // last, since they draw on those set above.
  record_.downLinkCount = 0;
  record_.deriveOfRoad();
}

bool RouteAttrs::GetEndPoint(BinPoint& point, bool last) {
  return OrvikHelperEx::GetEndPoint(Id(), last, point, Reader());
}

uint32_t RouteAttrs::FromFeature(const FeatureId& id) {
  using namespace BaseEdgeCombinedAttrs;
  SetId(id);
  if (!Gather(Reader(), id)) return 1;
  // The three Has bits follow from the gathered data, so that ToOrvik writes the parts that hold
  // something.
  word_ = OrvikHelperEx::GetBaseEdgeCombinedAttrs(id, Reader()) |
          HasRestrictions.with(HoldsRestrictions()) | HasGradeLevels.with(HoldsGradeLevels()) |
          HasUpLink.with(record_.upLinkStatus != 0);
  TakeWord();
  return 0;
}

int32_t RouteAttrs::ToOrvik(OutputStream* out) {
  using namespace BaseEdgeCombinedAttrs;
  const std::optional<uint32_t> index = GetCommon().IndexOf(word_);
  // Refuses before anything is written: the word needs an index from Add, and the restriction
  // counts must fit their bits.
  if (!index || !CanCountRestrictions()) return -1;
  BitWriter record;
  WriteHead(record, *index, Id());
  if (HasRestrictions.get(word_)) WriteRestrictions(record);
  if (HasGradeLevels.get(word_)) WriteGradeLevels(record);
  if (HasUpLink.get(word_)) WriteUpLink(record);
  return WriteRecord(out, record);
}

bool fcShortcutAttrs::Walk(const Context& context, BitSpan& bits, fcShortcutAttrs* value) {
  using namespace ShortcutCombinedAttrs;
  uint32_t word;
  if (!PassHead(context, bits, word, value)) return false;
  // The down link is stored in every shortcut record, so no bit of the word announces it.
  const uint8_t* const downLink = bits.bytes(DirectedEdgeId::storedSize);
  if (value && downLink) value->record_.downLink = DirectedEdgeId::Load(downLink);
  if (HasRestrictions.get(word)) PassRestrictions(bits, value);
  if (HasGradeLevels.get(word)) PassGradeLevels(bits, value);
  if (HasUpLink.get(word)) PassUpLink(bits, value);
  // Read before the check for a value, so that bits moves on either way. A length whose bit is
  // clear takes no bits and counts as 0.
  const uint32_t highway = HasHighwayLength.get(word) ? bits.read(32) : 0;
  const uint32_t bridge = HasBridgeLength.get(word) ? bits.read(32) : 0;
  const uint32_t tunnel = HasTunnelLength.get(word) ? bits.read(32) : 0;
  const BinPoint first = ReadPoint(bits), last = ReadPoint(bits);
  if (!value) return true;
  RouteRecord& record = value->record_;
  record.highwayLength = highway;
  record.bridgeLength = bridge;
  record.tunnelLength = tunnel;
  record.endPoints[0] = first;
  record.endPoints[1] = last;
  value->TakeWord();
  return true;
}

void fcShortcutAttrs::TakeWord() {
  using namespace ShortcutCombinedAttrs;
  record_.speed = static_cast<uint8_t>(Speed.get(word_));
  record_.functionClass = static_cast<uint8_t>(FunctionClass.get(word_));
  record_.trafficFlow = static_cast<uint8_t>(TrafficFlow.get(word_));
  record_.driveSide = static_cast<uint8_t>(ShortcutCombinedAttrs::DriveSide.get(word_));
  record_.isThroughTraffic = ThroughTraffic.get(word_);
  record_.isToll = Toll.get(word_);
  record_.isFerry = Ferry.get(word_);
  record_.isHov = Hov.get(word_);
  record_.isUnpaved = Unpaved.get(word_);
  // FromFeature sets the length bits only for lengths above 0, so a clear bit and a length of 0
  // mean the same here.
  record_.deriveOfShortcut(HasHighwayLength.get(word_), HasBridgeLength.get(word_),
                           HasTunnelLength.get(word_), Intersection.get(word_));
}

uint32_t fcShortcutAttrs::FromFeature(const FeatureId& id) {
  using namespace ShortcutCombinedAttrs;
  SetId(id);
  if (!Gather(Reader(), id)) return 1;
  const FeatType type = Reader()->GetFeatType(id);
  const DirectedEdgeId* downLinks = nullptr;
  record_.downLinkCount = OrvikHelperEx::GetDownlinks(id, type, Reader(), &downLinks);
  // The record has room for the first down link only, while the head stores the full count. With a
  // count of 0 the pointer is not followed.
  if (record_.downLinkCount > 0) record_.downLink = *downLinks;
  record_.highwayLength = OrvikHelperEx::GetFreewayLength(id, type, Reader());
  record_.bridgeLength = OrvikHelperEx::GetBridgeLength(id, type, Reader());
  record_.tunnelLength = OrvikHelperEx::GetTunnelLength(id, type, Reader());
  OrvikHelperEx::GetShapeLineFirstPoint(id, type, record_.endPoints[0], Reader());
  OrvikHelperEx::GetShapeLineLastPoint(id, type, record_.endPoints[1], Reader());
  word_ = OrvikHelperEx::GetFcShortcutCombinedAttrs(id, type, Reader()) |
          HasRestrictions.with(HoldsRestrictions()) | HasGradeLevels.with(HoldsGradeLevels()) |
          HasUpLink.with(record_.upLinkStatus != 0) |
          HasHighwayLength.with(record_.highwayLength > 0) |
          HasBridgeLength.with(record_.bridgeLength > 0) |
          HasTunnelLength.with(record_.tunnelLength > 0);
  TakeWord();
  return 0;
}

int32_t fcShortcutAttrs::ToOrvik(OutputStream* out) {
  using namespace ShortcutCombinedAttrs;
  const std::optional<uint32_t> index = GetCommon().IndexOf(word_);
  if (!index || !CanCountRestrictions()) return -1;
  BitWriter record;
  WriteHead(record, *index, Id());
  record.write(record_.downLink.id.featSet, 16);
  record.write(record_.downLink.id.index, 32);
  record.write(record_.downLink.direction, 8);
  if (HasRestrictions.get(word_)) WriteRestrictions(record);
  if (HasGradeLevels.get(word_)) WriteGradeLevels(record);
  if (HasUpLink.get(word_)) WriteUpLink(record);
  if (HasHighwayLength.get(word_)) record.write(record_.highwayLength, 32);
  if (HasBridgeLength.get(word_)) record.write(record_.bridgeLength, 32);
  if (HasTunnelLength.get(word_)) record.write(record_.tunnelLength, 32);
  // Written whatever the word says, as Walk reads them without asking. The casts keep the bit
  // patterns, so -1 goes out as 0xFFFFFFFF.
  for (const BinPoint& point : record_.endPoints) {
    record.write(static_cast<uint32_t>(point.x), 32);
    record.write(static_cast<uint32_t>(point.y), 32);
  }
  return WriteRecord(out, record);
}

}  // namespace Qz::MapDb
