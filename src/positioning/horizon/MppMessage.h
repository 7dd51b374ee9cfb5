#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace CPNL {

struct EHMessageIndi;

enum MppMessageType : int32_t {
  MPPMESSAGE_POSITION = 1,
  MPPMESSAGE_SEGMENT = 2,
  MPPMESSAGE_STUB = 3,
  MPPMESSAGE_PROFILESHORT = 4,
  MPPMESSAGE_PROFILELONG = 5,
  MPPMESSAGE_METADATA = 6,
};

enum class MppField : uint8_t {
  Unused,  // always 0
  MessageType,
  Offset,
  CyclicCounter,
  PathIndex,
  PositionProbability,
  PositionAge,
  PositionConfidence,
  Speed,
  RelativeHeading,
  Tunnel,
  Bridge,
  BuiltUpArea,
  RelativeProbability,
  FunctionalRoadClass,
  PartOfRoute,
  ComplexIntersection,
  FormOfWay,
  SpeedLimit,
  SpeedLimitType,
  DividedRoad,
  LanesAgainst,
  LanesAlong,
  SubPathIndex,
  TurnAngle,
  LastStubAtOffset,
  RightOfWay,
  ProfileType,
  Accuracy,
  Distance1,
  Value0,
  Value1,
  Value,
  MapProvider,
  CountryCode,
  MajorProtocol,
  MinorProtocolSub,
  DrivingSide,
  RegionCode,
  MapQuarter,
  MapYear,
  SpeedUnits,
};

// A field's first and last bit; bit 0 is the message's most significant one.
struct MppMessageItem {
  MppField m_Field;
  uint8_t m_nFirst;
  uint8_t m_nLast;
  std::string_view m_strName;  // as in the head of the trace log
};

struct MppMessageLayout {
  MppMessageType m_nType;
  std::string_view m_strTag;  // in the trace log
  std::string_view m_strName;
  std::span<const MppMessageItem> m_vItems;
};

// In the order of the trace log's head.
std::span<const MppMessageLayout> MppMessageLayouts();

// A message of the electronic horizon: 64 bits of fields.
class MppMessage {
 public:
  // Sets the fields that are the same in all messages of the type.
  explicit MppMessage(MppMessageType type);

  const MppMessageLayout& Layout() const { return *m_pLayout; }
  // Fields that the type doesn't have are left out.
  MppMessage& Set(MppField field, int64_t value);
  int64_t Get(MppField field) const;
  // In the order of the layout's items.
  std::span<const int64_t> Values() const {
    return std::span(m_nValues).first(m_pLayout->m_vItems.size());
  }
  // Values are cut to the width of their field.
  uint64_t Pack() const;

 private:
  const MppMessageLayout* m_pLayout;
  std::array<int64_t, 20> m_nValues{};
};

// For those who read a list of messages late. The newest position, segment under the vehicle and
// metadata make the older ones worthless, but dropping these leaves gaps in the cyclic counters.
// The counts of dropped messages are the whole process's, so use them from one thread.
namespace MppMessageList {

void ResetDropped();
void FilterEHMessage(std::vector<EHMessageIndi>& list);
void UpdateEHMessageCycleCount(std::vector<EHMessageIndi>& list);

}  // namespace MppMessageList

}  // namespace CPNL
