/*
 * Joins ranges of house numbers, comparing the bounds as numbers but keeping them as text.
 */
#include "search/records/StreetRecords.h"

#include "mapdb/plomb/PlombObject.h"

namespace micro {
namespace {

constexpr int32_t noFirst = INT32_MAX, noLast = -1;

int32_t numberOf(const std::string& bound, int32_t ifEmpty) {
  return bound.empty() ? ifEmpty : Qz::MapDb::ReadPlombInt(bound);
}

bool isSet(const std::string& bound) {
  const int32_t number = numberOf(bound, 0);
  return number != noFirst && number != noLast;
}

}  // namespace

bool DoorRange::IsValid() const { return isSet(first) || isSet(last); }

// 50 to 150 merged into 100 to 198 gives 50 to 198. An empty bound on this side gives way to the
// other's number.
void DoorRange::Merge(const DoorRange& other) {
  if (numberOf(other.first, noFirst) < numberOf(first, noFirst)) first = other.first;
  if (numberOf(other.last, noLast) > numberOf(last, noLast)) last = other.last;
}

}  // namespace micro
