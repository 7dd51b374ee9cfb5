/*
 * Describes the 64-bit horizon messages as tables of bit fields, and builds and thins out such
 * messages. An MppMessage keeps one value per item of its layout, and Pack shifts these into their
 * places. The list functions work on packed messages instead: FilterEHMessage drops outdated ones
 * and counts them, then UpdateEHMessageCycleCount closes the gaps this leaves in the counters.
 * They share the counts in one table, so filtering has to come first, and ResetDropped starts the
 * counting anew.
 */
#include "positioning/horizon/MppMessage.h"

#include <algorithm>

#include "positioning/indicator/TxIndicator.h"

namespace CPNL {

namespace {

using enum MppField;

// An item's place in the table is also its place in the message's values, so moving an item moves
// its value too. Bits marked Unused still need an item, or the check below fails.
constexpr MppMessageItem position[] = {
    {MessageType, 0, 2, "Message Type"},
    {Offset, 3, 15, "Offset"},
    {CyclicCounter, 16, 17, "Cyclic Counter"},
    {PathIndex, 18, 23, "Path Index"},
    {Unused, 24, 25, "Position Index"},
    {PositionProbability, 26, 30, "Position Probability"},
    {PositionAge, 31, 39, "Position Age"},
    {Unused, 40, 40, "Reserved"},
    {PositionConfidence, 41, 43, "Position Confidence"},
    {Unused, 44, 46, "Current Lane"},
    {Speed, 47, 55, "Speed"},
    {RelativeHeading, 56, 63, "Relative Heading"},
};

// Programs that read the trace log know its head, so odd spellings and commas stay.
constexpr MppMessageItem segment[] = {
    {MessageType, 0, 2, "Message Type"},
    {Offset, 3, 15, "Offset"},
    {CyclicCounter, 16, 17, "Cyclic Counter"},
    {PathIndex, 18, 23, "Path Index"},
    {Tunnel, 24, 25, "Tunnel"},
    {Bridge, 26, 27, "Bridge"},
    {BuiltUpArea, 28, 29, "Build-up Area"},
    {Unused, 30, 30, "Retransmission"},
    {Unused, 31, 31, "Update"},
    {RelativeProbability, 32, 36, "RelativeProbablility"},
    {FunctionalRoadClass, 37, 39, "FunctionRC"},
    {PartOfRoute, 40, 41, "PartOfCalRoute"},
    {ComplexIntersection, 42, 43, "ComplexIntersection"},
    {FormOfWay, 44, 47, "Form of Way"},
    {SpeedLimit, 48, 52, "EffSpeedLimit,"},
    {SpeedLimitType, 53, 55, "EffSpeedLimitType"},
    {Unused, 56, 56, "Reserved"},
    {DividedRoad, 57, 58, "Divided Road"},
    {LanesAgainst, 59, 60, "NumOfLansInOpp"},
    {LanesAlong, 61, 63, "NumOfLansInDir"},
};

// Bits 32 to 47 and 59 to 63 hold the same fields as in a segment; the bits between them differ.
constexpr MppMessageItem stub[] = {
    {MessageType, 0, 2, "Message Type"},
    {Offset, 3, 15, "Offset"},
    {CyclicCounter, 16, 17, "Cyclic Counter"},
    {PathIndex, 18, 23, "Path Index"},
    {SubPathIndex, 24, 29, "Sub-Path Index"},
    {Unused, 30, 30, "Retransmission"},
    {Unused, 31, 31, "Update"},
    {RelativeProbability, 32, 36, "Relative Probability"},
    {FunctionalRoadClass, 37, 39, "FunctionRC,"},
    {PartOfRoute, 40, 41, "PartOfCalcRoute"},
    {ComplexIntersection, 42, 43, "Complex Intersection"},
    {FormOfWay, 44, 47, "Form of Way"},
    {TurnAngle, 48, 55, "Turn Angle"},
    {LastStubAtOffset, 56, 56, "LastStubAtOffset"},
    {RightOfWay, 57, 58, "Right of Way"},
    {LanesAgainst, 59, 60, "NumOfLansInOpp"},
    {LanesAlong, 61, 63, "NumOfLansInDir"},
};

// Three fields of 10 bits fill the end, so a distance or value above 1023 loses its upper bits
// when packed.
constexpr MppMessageItem profileShort[] = {
    {MessageType, 0, 2, "Message Type"},
    {Offset, 3, 15, "Offset"},
    {CyclicCounter, 16, 17, "Cyclic Counter"},
    {PathIndex, 18, 23, "Path Index"},
    {ProfileType, 24, 28, "Profile Type"},
    {Unused, 29, 29, "Control Point"},
    {Unused, 30, 30, "Retransmission"},
    {Unused, 31, 31, "Update"},
    {Accuracy, 32, 33, "Accuracy"},
    {Distance1, 34, 43, "Distance1"},
    {Value0, 44, 53, "Value0"},
    {Value1, 54, 63, "Value1"},
};

// Here a single value takes the whole lower half of the message.
constexpr MppMessageItem profileLong[] = {
    {MessageType, 0, 2, "Message Type"},
    {Offset, 3, 15, "Offset"},
    {CyclicCounter, 16, 17, "Cyclic Counter"},
    {PathIndex, 18, 23, "Path Index"},
    {ProfileType, 24, 28, "Profile Type"},
    {Unused, 29, 29, "Control Point"},
    {Unused, 30, 30, "Retransmisson"},
    {Unused, 31, 31, "Update"},
    {Value, 32, 63, "Value"},
};

// There is no offset or path index here, but the cyclic counter keeps bits 16 and 17 as in the
// other layouts, so one shift serves them all.
constexpr MppMessageItem metadata[] = {
    {MessageType, 0, 2, "Message Type"},        {MapProvider, 3, 5, "Map Provider"},
    {CountryCode, 6, 15, "Country Code"},       {CyclicCounter, 16, 17, "Cyclic Counter"},
    {MajorProtocol, 18, 19, "Major ProtocalV"}, {MinorProtocolSub, 20, 22, "Minor ProtocalSubV"},
    {Unused, 23, 31, "Hardware Version"},       {DrivingSide, 32, 32, "Driving Side"},
    {RegionCode, 33, 47, "Region Code"},        {MapQuarter, 48, 49, "Map Version(YQ)"},
    {MapYear, 50, 55, "Map Version(Y)"},        {Unused, 56, 58, "Reserved"},
    {SpeedUnits, 59, 59, "Speed Units"},        {Unused, 60, 63, "Minor ProtocalV"},
};

// The capitals in each name spell its tag. A new message type needs an entry here, because the
// constructor looks its layout up in this table.
constexpr MppMessageLayout layouts[] = {
    {MPPMESSAGE_POSITION, "PO", "POsition", position},
    {MPPMESSAGE_PROFILESHORT, "PS", "ProfileShort", profileShort},
    {MPPMESSAGE_STUB, "ST", "STub", stub},
    {MPPMESSAGE_SEGMENT, "SG", "SeGment", segment},
    {MPPMESSAGE_PROFILELONG, "PL", "ProfileLong", profileLong},
    {MPPMESSAGE_METADATA, "MD", "MetaData", metadata},
};

// Every bit belongs to one field.
constexpr bool IsWhole(const MppMessageLayout& layout) {
  int next = 0;
  for (const MppMessageItem& item : layout.m_vItems) {
    // Each item has to start right behind the one before: after bits 0 to 2 the next first bit
    // must be 3. A gap, an overlap or a wrong order fails.
    if (item.m_nFirst != next || item.m_nLast < item.m_nFirst) return false;
    next = item.m_nLast + 1;
  }
  return next == 64;
}
// A mistake in a table stops the build instead of garbling messages.
static_assert(std::ranges::all_of(layouts, IsWhole));

// Bit 0 is the most significant one, so the counter's last bit, 17, lies 46 places above the
// lowest.
constexpr int counterShift = 63 - 17;

// The messages of which only the newest counts.
struct Superseded {
  // Type and qualifier must both match; messages of the same type with another qualifier are never
  // dropped.
  MppMessageType type;
  int qualifier;
  unsigned dropped;
};
Superseded superseded[] = {
    {MPPMESSAGE_POSITION, 1, 0}, {MPPMESSAGE_SEGMENT, 1, 0}, {MPPMESSAGE_METADATA, 2, 0}};

// The result points into the shared table, so it also serves as the identity of a kind and gives
// access to its count.
Superseded* FindSuperseded(const EHMessageIndi& message) {
  const auto found = std::ranges::find_if(superseded, [&message](const Superseded& kind) {
    return kind.type == message.m_nType && kind.qualifier == message.m_nQualifier;
  });
  return found == std::end(superseded) ? nullptr : found;
}

}  // namespace

std::span<const MppMessageLayout> MppMessageLayouts() { return layouts; }

// The type must be one that has a layout, for the search result is used without a check.
MppMessage::MppMessage(MppMessageType type)
    : m_pLayout(std::ranges::find(layouts, type, &MppMessageLayout::m_nType)) {
  // These can be set without regard to the type, since Set passes over fields that the layout
  // lacks.
  Set(MessageType, type);
  Set(PositionAge, 20);
  Set(Accuracy, 3);
  Set(MajorProtocol, 2);
  Set(MinorProtocolSub, 1);
}

MppMessage& MppMessage::Set(MppField field, int64_t value) {
  const auto& items = m_pLayout->m_vItems;
  // The longest layout, the segment's, fills all 20 places of m_nValues, so a longer one needs a
  // larger array.
  for (size_t i = 0; i < items.size(); ++i)
    if (items[i].m_Field == field) m_nValues[i] = value;
  return *this;
}

int64_t MppMessage::Get(MppField field) const {
  const auto& items = m_pLayout->m_vItems;
  for (size_t i = 0; i < items.size(); ++i)
    if (items[i].m_Field == field) return m_nValues[i];
  // A missing field can't be told from one that is 0.
  return 0;
}

uint64_t MppMessage::Pack() const {
  uint64_t packed = 0;
  const auto& items = m_pLayout->m_vItems;
  for (size_t i = 0; i < items.size(); ++i) {
    const int width = items[i].m_nLast - items[i].m_nFirst + 1;
    // The offset, bits 3 to 15, is 13 wide: its mask is 8191 and its shift 48, so 8192 would be
    // packed as 0. Negative values keep their lowest bits. The mask only works for fields narrower
    // than 64 bits.
    const uint64_t mask = (uint64_t{1} << width) - 1;
    packed |= (static_cast<uint64_t>(m_nValues[i]) & mask) << (63 - items[i].m_nLast);
  }
  return packed;
}

namespace MppMessageList {

void ResetDropped() {
  // Without this the counts go on growing from one filtered list to the next.
  for (Superseded& kind : superseded) kind.dropped = 0;
}

void FilterEHMessage(std::vector<EHMessageIndi>& list) {
  std::vector<const Superseded*> seen;
  std::vector<EHMessageIndi> kept;
  // Going from the back, the first message met of a kind is the newest and is kept; older ones are
  // only counted.
  for (auto message = list.rbegin(); message != list.rend(); ++message) {
    Superseded* kind = FindSuperseded(*message);
    if (kind && std::ranges::find(seen, kind) != seen.end()) {
      ++kind->dropped;
      continue;
    }
    if (kind) seen.push_back(kind);
    kept.push_back(*message);
  }
  // The kept messages were gathered backwards, so this restores their order.
  list.assign(kept.rbegin(), kept.rend());
}

void UpdateEHMessageCycleCount(std::vector<EHMessageIndi>& list) {
  for (EHMessageIndi& message : list) {
    const Superseded* kind = FindSuperseded(message);
    if (!kind) continue;
    // The count includes drops from earlier lists, so numbers run on across lists. If the reader
    // had 0 and then 1, 2 and 3 arrive, 3 is kept with two dropped and becomes 1. A difference
    // below 0 wraps round, and its lowest two bits are still right: 1 less 3 gives 2.
    const uint64_t counter = (message.m_nMessage >> counterShift) - kind->dropped;
    message.m_nMessage &= ~(uint64_t{3} << counterShift);
    message.m_nMessage |= (counter & 3) << counterShift;
  }
}

}  // namespace MppMessageList

}  // namespace CPNL
