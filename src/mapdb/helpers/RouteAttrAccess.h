/*
 * Offers properties of a routing record as calls that take a feature id and a reader. Nearly all
 * go through Get, which fetches the record with GetRouteAttrs, calls the given member function on
 * it and answers with a zero value when there is no record. Each call fetches the record anew, and
 * its result alone does not tell a missing record from a stored 0 or false.
 */
#pragma once

#include <cstdint>

#include "mapdb/attributes/RouteAttrsValue.h"
#include "mapdb/query/OrvikReader.h"

// The routing records of roads and shortcuts. The record belongs to the reader, which overwrites it
// when it reads another one. Whoever asks for more than one property takes the record and asks it.
namespace Qz::MapDb::RouteAttrAccess {

// Null for no feature, without a reader, and for features without a record.
RouteAttrsValue* GetRouteAttrs(const FeatureId& id, OrvikReader* reader);

// 0 for roads and all else, 1 to 4 for shortcuts.
int32_t GetShortcutLevel(const FeatureId& id, OrvikReader* reader);

// One property; 0 or false without a record.
template <typename Result, typename... Arguments, typename Class, typename... Given>
Result Get(Result (Class::*getter)(Arguments...), const FeatureId& id, OrvikReader* reader,
           Given&&... given) {
  RouteAttrsValue* const record = GetRouteAttrs(id, reader);
  // The arguments are passed on as lvalues, so an out parameter such as the edge of GetDownLink is
  // the caller's own variable. Without a record the getter is not called and that variable keeps
  // its old value.
  return record ? (record->*getter)(given...) : Result{};
}
// A pointer to a const member function is of another type than one to a non-const function, so it
// needs an overload of its own; the compiler picks the one that fits the getter.
template <typename Result, typename... Arguments, typename Class, typename... Given>
Result Get(Result (Class::*getter)(Arguments...) const, const FeatureId& id, OrvikReader* reader,
           Given&&... given) {
  const RouteAttrsValue* const record = GetRouteAttrs(id, reader);
  return record ? (record->*getter)(given...) : Result{};
}

inline uint32_t GetLength(const FeatureId& id, OrvikReader* reader) {
  return Get(&RouteAttrsValue::GetLength, id, reader);
}
inline uint32_t GetTunnelLength(const FeatureId& id, OrvikReader* reader) {
  return Get(&RouteAttrsValue::GetTunnelLength, id, reader);
}
inline uint32_t GetBridgeLength(const FeatureId& id, OrvikReader* reader) {
  return Get(&RouteAttrsValue::GetBridgeLength, id, reader);
}
inline uint32_t GetHighwayLength(const FeatureId& id, OrvikReader* reader) {
  return Get(&RouteAttrsValue::GetHighwayLength, id, reader);
}
inline uint8_t GetSpeed(const FeatureId& id, OrvikReader* reader) {
  return Get(&RouteAttrsValue::GetSpeed, id, reader);
}
inline uint8_t GetSpeedCategory(const FeatureId& id, OrvikReader* reader) {
  return Get(&RouteAttrsValue::GetSpeedCategory, id, reader);
}
inline uint8_t GetFunctionClass(const FeatureId& id, OrvikReader* reader) {
  return Get(&RouteAttrsValue::GetFunctionClass, id, reader);
}
// Class 1 gives 0 and class 5 gives 4. A missing record gives -1: the uint8_t is widened to int
// before the subtraction, so nothing wraps round.
inline int32_t GetPriority(const FeatureId& id, OrvikReader* reader) {
  return GetFunctionClass(id, reader) - 1;
}
inline uint8_t GetRoadType(const FeatureId& id, OrvikReader* reader) {
  return Get(&RouteAttrsValue::GetRoadType, id, reader);
}
inline uint8_t GetSubRoadType(const FeatureId& id, OrvikReader* reader) {
  return Get(&RouteAttrsValue::GetSubRoadType, id, reader);
}
inline uint8_t GetDriveSideFlag(const FeatureId& id, OrvikReader* reader) {
  return Get(&RouteAttrsValue::GetDriveSideFlag, id, reader);
}
// A feature without a record counts as not open to through traffic.
inline bool IsThroughTraffic(const FeatureId& id, OrvikReader* reader) {
  return Get(&RouteAttrsValue::IsThroughTraffic, id, reader);
}
inline bool IsToll(const FeatureId& id, OrvikReader* reader) {
  return Get(&RouteAttrsValue::IsToll, id, reader);
}
inline bool IsFerry(const FeatureId& id, OrvikReader* reader) {
  return Get(&RouteAttrsValue::IsFerry, id, reader);
}
inline bool IsHov(const FeatureId& id, OrvikReader* reader) {
  return Get(&RouteAttrsValue::IsHov, id, reader);
}
inline bool IsUnpavedRoad(const FeatureId& id, OrvikReader* reader) {
  return Get(&RouteAttrsValue::IsUnpavedRoad, id, reader);
}
inline uint32_t GetDownLinkCount(const FeatureId& id, OrvikReader* reader) {
  return Get(&RouteAttrsValue::GetDownLinkCount, id, reader);
}
inline bool GetDownLink(const FeatureId& id, DirectedEdgeId& edge, OrvikReader* reader) {
  return Get(&RouteAttrsValue::GetDownLink, id, reader, edge);
}
// Does not use Get: the record's GetUpLink can be called with a feature id alone or with an edge
// and a direction, so its bare name would not tell the template which one is meant.
inline bool GetUpLink(const FeatureId& id, DirectedEdgeId& edge, bool forward,
                      OrvikReader* reader) {
  const RouteAttrsValue* const record = GetRouteAttrs(id, reader);
  return record && record->GetUpLink(edge, forward);
}
inline bool GetConnectedDirEdge(const FeatureId& id, DirectedEdgeId& edge, bool forward,
                                OrvikReader* reader) {
  return Get(&RouteAttrsValue::GetConnectedDirEdge, id, reader, edge, forward);
}
// The getter takes the point before the direction, the other way round than here.
inline bool GetEndPoint(const FeatureId& id, bool forward, BinPoint& point, OrvikReader* reader) {
  return Get(&RouteAttrsValue::GetEndPoint, id, reader, point, forward);
}
inline uint16_t GetTurnCost(const FeatureId& id, bool forward, OrvikReader* reader) {
  return Get(&RouteAttrsValue::GetTurnCost, id, reader, forward);
}
// Without a record both directions read as closed.
inline bool IsTrafficDirectionFlowOpen(const FeatureId& id, bool forward, OrvikReader* reader) {
  return Get(&RouteAttrsValue::IsTrafficDirectionFlowOpen, id, reader, forward);
}
// The value of the record itself, with no direction of travel taken into account; the overload for
// a directed edge does that.
inline uint8_t GetTrafficDirectionFlow(const FeatureId& id, OrvikReader* reader) {
  return Get(&RouteAttrsValue::GetTrafficDirectionFlow, id, reader);
}
// As the edge is travelled.
uint8_t GetTrafficDirectionFlow(const DirectedEdgeId& edge, OrvikReader* reader);
// Look at the count before the list: without a record the result is 0 and *records is not written.
inline uint32_t GetRestrictions(const FeatureId& id, const Restriction** records, bool forward,
                                OrvikReader* reader) {
  // A call through a member pointer cannot use default arguments, so the last one is written out.
  return Get(&RouteAttrsValue::GetRestrictions, id, reader, records, forward, 0u);
}
inline uint16_t GetGradeLevel(const FeatureId& id, bool forward, OrvikReader* reader) {
  return Get(&RouteAttrsValue::GetGradeLevel, id, reader, forward);
}

}  // namespace Qz::MapDb::RouteAttrAccess
