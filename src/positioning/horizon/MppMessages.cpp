/*
 * Turns the state of the horizon into messages for the indicator. The helpers squeeze distances,
 * angles, slopes and speed limits into the ranges of the message fields and keep some values apart
 * to say that nothing is known. The message methods fill an MppMessage and hand it to Send, which
 * numbers it, logs it and appends the packed form to the indicator's list. They share the path,
 * the fix, the counters and the record of the last stub. NewPathMessage resets the stub records,
 * so it has to come before the stubs of a new path.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "foundation/util/RouteUnits.h"
#include "positioning/geometry/QzMath.h"
#include "positioning/horizon/QzMppImp.h"
#include "positioning/horizon/Restrictions.h"
#include "positioning/indicator/TxIndicator.h"
#include "positioning/log/LogText.h"

namespace CPNL {

using LogText::Join;
using LogText::List;
using enum MppField;

namespace {

// Offsets are sent modulo this number, so a real one lies between 0 and 8190, and 8191 is free to
// say that there is none.
constexpr int noOffset = 8191;
constexpr int vehicleClass = 1;  // of messages that tell where the vehicle is
constexpr int pathClass = 2;
constexpr double headingStep = 1.417;

// Path indices with a meaning of their own.
enum SpecialPath { NoPath = 0, NoAttributes = 1, OffRoad = 2, UnderVehicle = 4 };

// The field starts again at 0 after 8190 metres: an offset of 8200 metres is sent as 9.
int OffsetField(double offset) { return static_cast<int>(MppMetres(offset) % noOffset); }

// The edge's attributes; null when the map has none for it.
const TxEdgeAdas* AttributesOf(const TxEdge* edge) {
  return edge && !edge->m_bNoSample ? edge->m_pAdas.get() : nullptr;
}

// Steps of 360/254 degree. 127 is left out, and what lies beyond 180 degrees counts down.
int TurnField(int angle) {
  // 90 degrees give 22860 / 360 = 63 steps. A negative angle is raised by a full circle, 254 * 360
  // = 91440, before the division: -90 gives 68580 / 360 = 190.
  const int steps = 254 * angle / 360;
  if (steps < 0) return (254 * angle + 91440) / 360;
  if (steps == 127) return 253;
  return steps > 127 ? 381 - steps : steps;
}

// A missing value has to pass before any scaling could alter it. Slopes are shifted by 511 so that
// falling ones stay above zero: a level road gives 511, and 5710, which is 5.71 degrees, gives 100
// + 511 = 611. The added 0.5 rounds to the nearest whole number.
int ProfileValue(int type, int value) {
  if (value == ProfileShortMsg::noValue) return value;
  if (type == 8) return static_cast<int>(value / headingStep + 0.5);
  if (type != 4) return value;
  // Thousandths of a degree to thousandths of the distance.
  const double slope = 1000 * std::tan(value / 1000.0 * std::numbers::pi / 180) + 0.5 + 511;
  return static_cast<int>(std::clamp(slope, 0.0, 1022.0));
}

// The defaults 31 and 7 are what is sent when no limit applies.
struct EffectiveLimit {
  int value = 31;
  int type = 7;
};

EffectiveLimit EffectiveLimitOf(const TxEdgeAdas& adas, bool against, TimePoint now) {
  const auto applies = [against](const auto& limit) {
    return limit.m_nDirection == 3 || limit.m_nDirection == (against ? 2 : 1);
  };
  // Of the limits that depend on the time the last one decides.
  EffectiveLimit special;
  for (const TxEdgeAdas::SpecialSpeedLimit& limit : adas.m_vSpecialSpeedLimits) {
    if (!applies(limit) || limit.m_nType != 4 || limit.m_vTimeDomain.empty() ||
        limit.m_vLocalTime.empty())
      continue;
    // An entry that doesn't hold now also wipes out an earlier one that does; the plain limit is
    // used then.
    special = EffectiveLimit();
    if (IsTimeDependent(limit.m_vTimeDomain, limit.m_vLocalTime, now))
      special = {limit.m_nValue, limit.m_nType};
  }
  if (special.type == 4) return special;
  const auto plain = std::ranges::find_if(adas.m_vSpeedLimits, applies);
  return plain == adas.m_vSpeedLimits.end() ? EffectiveLimit() : EffectiveLimit{plain->m_nValue, 1};
}

}  // namespace

// Rounds to a whole route unit first, because the conversion takes an integer.
int64_t MppMetres(double offset) {
  return Qz::Foundation::metresOfRouteUnits(static_cast<int64_t>(offset + 0.5));
}

// Runs from 8 to 63 and then starts again, so it can't meet the special indices or the 5 and 6
// that StubMessage sends. 55 constructions give 63, and 56 give 8 again.
int QzMppImp::PathIndex() const { return 8 + std::max(m_nConstructions, 0) % 56; }

// Callers must have checked m_pIndicator. The cyclic counter runs 0, 1, 2, 3 separately for each
// Counter and has to be set before the message is logged and packed.
void QzMppImp::Send(MppMessage& message, Counter counter, int messageClass,
                    const std::string& comment) {
  message.Set(CyclicCounter, m_nCounters[counter]++ % 4);
  m_Log.Write(message, comment);
  m_pIndicator->m_vEHMessages.push_back({message.Layout().m_nType, messageClass, message.Pack()});
}

void QzMppImp::PositionMessage() {
  const TxEdge* edge = m_Root.m_pNode ? m_Root.m_pNode->m_pQzEdge : nullptr;
  // Off the road a position is sent even without an edge; on the road there must be one.
  if (!m_pIndicator || (!m_bOffRoad && !edge)) return;
  const QzMatIndicator& match = m_pIndicator->m_MatIndicator;
  MppMessage message(MPPMESSAGE_POSITION);
  // A probability of 0.5 becomes 15 of 30. Confidence runs the other way: 1 becomes 0, and 0
  // becomes 6.
  message
      .Set(PositionProbability, std::min(30, static_cast<int>(0.5 + 30 * match.m_dMMProbability)))
      .Set(PositionConfidence, std::max(0, static_cast<int>(6 - 6 * match.m_dMMConfidence)));
  if (m_bOffRoad) {
    // The class has a method called PathIndex too, which hides the field's short name here. The
    // speed of 511 lies just above the 510 at which the other branch stops.
    message.Set(MppField::PathIndex, OffRoad)
        .Set(Offset, noOffset)
        .Set(Speed, 511)
        .Set(RelativeHeading, 254);
  } else {
    // Along the road, in steps of 0.2 m/s above -12.8 m/s.
    const int along = m_Fix.m_nSpeed * QzMath::CosY(m_Fix.m_nRelativeHeading) >> 13;
    // The 64 stands for the 12.8 m/s below zero. A value of 90 is 10 m/s, or 50 steps, and is sent
    // as 114.
    const int speed = static_cast<int>(along / 9.0 / 0.2) + 64;
    message.Set(MppField::PathIndex, AttributesOf(edge) ? PathIndex() : NoAttributes)
        .Set(Offset, OffsetField(m_Path.m_dPosition))
        .Set(Speed, std::clamp(speed, 0, 510))
        .Set(RelativeHeading, static_cast<int>(m_Fix.m_nRelativeHeading / headingStep));
  }
  Send(message, PositionCounter, vehicleClass,
       PositionComment(static_cast<int>(message.Get(Offset))));
}

// Tells how far the next junction is when the vehicle comes near it.
std::string QzMppImp::PositionComment(int offset) {
  if (!m_Log.IsOpen()) return {};
  std::string stub;
  if (!m_vPendingStubs.empty()) {
    // Metres past the oldest pending stub. With the stub at 500 and the vehicle at 497 this is -3,
    // and the text says "Stub 3:". The stub is then dropped, so it is told once.
    const int beyond = offset - m_vPendingStubs.front();
    if (beyond >= -5 && beyond < 50) {
      stub = Join("Stub ", -beyond, ":");
      m_vPendingStubs.erase(m_vPendingStubs.begin());
    }
  }
  return stub + List(m_Fix.m_Matched.m_nLat, m_Fix.m_Matched.m_nLon, m_Fix.m_Measured.m_nLat,
                     m_Fix.m_Measured.m_nLon, m_Fix.m_nTime);
}

void QzMppImp::SetRoad(MppMessage& message, const TxEdge* edge, bool against) const {
  const TxEdgeAdas* adas = AttributesOf(edge);
  if (!adas) {
    // These values say that nothing is known about the road. The caps of 2 and 6 lanes further
    // down keep real counts away from the 3 and 7 used here.
    message.Set(FunctionalRoadClass, 7)
        .Set(PartOfRoute, 3)
        .Set(ComplexIntersection, 3)
        .Set(FormOfWay, 15)
        .Set(LanesAgainst, 3)
        .Set(LanesAlong, 7);
    return;
  }
  // Lanes are stored in the edge's own direction and swap when it is driven the other way: 3 along
  // and 1 against become 1 ahead and 3 back, and the 3 is sent as 2.
  const int ahead = against ? adas->m_nLanesAgainst : adas->m_nLanesAlong;
  const int back = against ? adas->m_nLanesAlong : adas->m_nLanesAgainst;
  message.Set(FunctionalRoadClass, adas->m_nFRC)
      .Set(PartOfRoute, IsEdgeOnRoute(*edge, false, m_pRoutes, false))
      .Set(ComplexIntersection, adas->m_nComplexIntersection)
      .Set(FormOfWay, adas->m_nFOW)
      .Set(LanesAgainst, std::min(back, 2))
      .Set(LanesAlong, std::min(ahead, 6));
}

// Sends either the segment under the vehicle or one of the path. The second kind takes its offset
// from m_Path.m_dDescribedEnd, which the caller must set first. Off the road or without a node the
// fields say unknown.
void QzMppImp::SegmentMessage(const TxEdgeNode* node, bool underVehicle, int probability) {
  if (!m_pIndicator) return;
  const TxEdge* edge = node && !m_bOffRoad ? node->m_pQzEdge : nullptr;
  const TxEdgeAdas* adas = AttributesOf(edge);
  MppMessage message(MPPMESSAGE_SEGMENT);
  SetRoad(message, edge, node && node->IsTail());
  const EffectiveLimit limit =
      adas ? EffectiveLimitOf(*adas, node->IsTail(), m_Now) : EffectiveLimit();
  message.Set(RelativeProbability, probability)
      .Set(Tunnel, adas ? adas->m_nTunnel : 3)
      .Set(Bridge, adas ? adas->m_nBridge : 3)
      .Set(BuiltUpArea, adas ? adas->m_nBuiltUpArea : 3)
      .Set(DividedRoad, adas ? adas->m_nDividedRoad : 3)
      .Set(SpeedLimit, limit.value)
      .Set(SpeedLimitType, limit.type);
  if (underVehicle) {
    message.Set(Offset, noOffset)
        .Set(MppField::PathIndex, edge && !adas ? NoAttributes : UnderVehicle);
    Send(message, VehicleSegmentCounter, vehicleClass);
    return;
  }
  const int offset = OffsetField(m_Path.m_dDescribedEnd);
  const int vehicle = OffsetField(m_Path.m_dPosition);
  message.Set(Offset, offset).Set(MppField::PathIndex, PathIndex());
  Send(message, SegmentCounter, pathClass,
       Join("SG:", offset, ",PO:", vehicle, ",Diff:", offset - vehicle));
}

void QzMppImp::NewPathMessage(const QzSnapNode& node) {
  // OffsetField gives at most 8190, so with noOffset stored here the first stub of the new path
  // counts as a new place and gets logged.
  m_vPendingStubs.clear();
  m_nLastStubOffset = noOffset;
  if (!m_pIndicator) return;
  MppMessage message(MPPMESSAGE_STUB);
  SetRoad(message, node.m_pNode->m_pQzEdge, node.m_pNode->IsTail());
  message.Set(Offset, noOffset)
      .Set(MppField::PathIndex, NoPath)
      .Set(SubPathIndex, PathIndex())
      .Set(RelativeProbability, 30)
      .Set(LastStubAtOffset, 1)
      .Set(MppField::RightOfWay, 3);
  Send(message, StubCounter, pathClass);
}

void QzMppImp::StubMessage(const Stub& stub, double pathOffset) {
  if (!m_pIndicator) return;
  const int offset = OffsetField(pathOffset);
  // Stubs of one junction share an offset, and the place is noted just for the first of them.
  if (offset != m_nLastStubOffset && m_Log.IsOpen()) {
    m_vPendingStubs.push_back(offset);
    const auto& points = stub.m_pEdge->m_vPoints;
    const TxPoint& place = stub.m_bFromEnd ? points.back() : points.front();
    m_Log.WriteComment(Join("<STP>", List(offset, place.m_nLat, place.m_nLon), "</STP>"));
  }
  m_nLastStubOffset = offset;

  MppMessage message(MPPMESSAGE_STUB);
  SetRoad(message, stub.m_pEdge, stub.m_bFromEnd);
  // The sub-path is 6 for a branch that the path itself takes and 5 for one that it passes.
  message.Set(Offset, offset)
      .Set(MppField::PathIndex, PathIndex())
      .Set(SubPathIndex, stub.m_bOnPath ? 6 : 5)
      .Set(RelativeProbability, stub.m_nProbability)
      .Set(TurnAngle, TurnField(stub.m_nTurnAngle))
      .Set(LastStubAtOffset, stub.m_bLast)
      .Set(MppField::RightOfWay, stub.m_nRightOfWay);
  Send(message, StubCounter, pathClass);
}

void QzMppImp::MetadataMessage(const TxEdge* edge) {
  if (!m_pIndicator) return;
  MppMessage message(MPPMESSAGE_METADATA);
  message.Set(DrivingSide, 1);
  // Unlike the road values, these are also taken from edges marked m_bNoSample.
  if (const TxEdgeAdas* adas = edge ? edge->m_pAdas.get() : nullptr)
    message.Set(MapProvider, adas->m_nMapProvider)
        .Set(CountryCode, adas->m_nCountry)
        .Set(DrivingSide, adas->m_bDrivingSide)
        .Set(RegionCode, adas->m_nRegion)
        .Set(MapQuarter, adas->m_nMapQuarter)
        .Set(MapYear, adas->m_nMapYear)
        .Set(SpeedUnits, adas->m_bSpeedUnits);
  Send(message, MetadataCounter, pathClass);
}

void QzMppImp::ProfileshortMessage(const ProfileShortMsg& profile) {
  if (!m_pIndicator) return;
  const int64_t distance = MppMetres(profile.m_nDistance);
  MppMessage message(MPPMESSAGE_PROFILESHORT);
  // A distance that is too large for the field is sent as 0: 1022 metres still fit, 1023 don't.
  message.Set(Offset, OffsetField(profile.m_dOffset))
      .Set(MppField::PathIndex, PathIndex())
      .Set(ProfileType, profile.m_nType)
      .Set(Distance1, distance > 1022 ? 0 : distance)
      .Set(Value0, ProfileValue(profile.m_nType, profile.m_nValue0))
      .Set(Value1, ProfileValue(profile.m_nType, profile.m_nValue1));
  Send(message, ProfileShortCounter, pathClass);
}

void QzMppImp::ProfilelongMessage(double offset, int profileType, int coordinate) {
  if (!m_pIndicator) return;
  // The shift lifts negative coordinates above zero. A latitude of 4850000 becomes 900000000 +
  // 485000000 = 1385000000. For longitudes the sum can pass the range of 32 bits, hence int64_t.
  const int64_t shift = profileType == 2 ? 900000000 : 1800000000;
  MppMessage message(MPPMESSAGE_PROFILELONG);
  message.Set(Offset, OffsetField(offset))
      .Set(MppField::PathIndex, PathIndex())
      .Set(ProfileType, profileType)
      .Set(Value, shift + int64_t{100} * coordinate);
  Send(message, ProfileLongCounter, pathClass);
}

}  // namespace CPNL
