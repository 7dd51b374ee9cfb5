// Single houses: those that the map knows, and those that are placed by their number.
#include <algorithm>
#include <cmath>

#include "mapdb/attributes/AttrPointAddress.h"
#include "mapdb/plomb/PlombObject.h"
#include "search/common/AdminNames.h"
#include "search/common/SearchText.h"
#include "search/streets/RdSearcher.h"

namespace micro {
namespace {

using Db::HouseNumberRange;
using Db::ReadPlombInt;
using Db::StreetAddressEx;

std::optional<int32_t> firstNumberIn(const std::string& text) {
  size_t position = 0;
  int32_t number = 0;
  if (!Text::GetNumberFromString(text.data(), text.size(), position, number)) return std::nullopt;
  return number;
}

DoorNumberFit fitOf(const HouseNumberRange& range, int32_t number) {
  const int32_t a = ReadPlombInt(range.GetFromNumber()), b = ReadPlombInt(range.GetToNumber());
  if (a == 0 || b == 0 || number < std::min(a, b) || number > std::max(a, b)) return NoRange;
  return (a ^ number) & 1 ? OtherParity : SameParity;
}

// Of the road's length. No house stands in the junctions at its ends.
double shareOf(int32_t number, const HouseNumberRange& range) {
  constexpr double margin = 0.05f, builtUp = 0.9f;
  const double from = ReadPlombInt(range.GetFromNumber()), to = ReadPlombInt(range.GetToNumber());
  return (from == to ? 0.5 : (number - from) / (to - from)) * builtUp + margin;
}

// Of a line with at least one point.
BinPoint pointAt(double share, const Db::BinPolyline& line) {
  const auto lengthBefore = [&](uint32_t i) {
    return std::sqrt(Db::BinSegment(line.points[i - 1], line.points[i]).Distance2());
  };
  double length = 0;
  for (uint32_t i = 1; i < line.count; ++i) length += lengthBefore(i);
  double left = share * length;
  for (uint32_t i = 1; i < line.count; left -= lengthBefore(i++)) {
    if (left > lengthBefore(i) || lengthBefore(i) == 0) continue;
    const BinPoint &a = line.points[i - 1], &b = line.points[i];
    const double t = left / lengthBefore(i);
    return {Db::toInt32(b.x * t + (1 - t) * a.x), Db::toInt32(b.y * t + (1 - t) * a.y)};
  }
  return line.points[line.count - 1];
}

int32_t mean(int64_t a, int64_t b) { return static_cast<int32_t>((a + b) / 2); }

}  // namespace

DoorNumberFit CheckDoorNumberInEdge(const RoadAddress* address, int32_t number,
                                    HouseNumberRange& range) {
  DoorNumberFit best = NoRange;
  for (const StreetAddressEx& street : listOf(address, &RoadAddress::GetAddressOfON))
    for (const Db::HouseNumberInfo& entry : listOf(&street, &StreetAddressEx::GetHouseNumberList))
      for (const auto* side : {&entry.GetHouseNumberLeft(), &entry.GetHouseNumberRight()}) {
        const DoorNumberFit fit = fitOf(*side, number);
        if (fit == NoRange) continue;
        range = *side;
        best = fit;
        if (best == SameParity) return best;
      }
  return best;
}

bool RdSearcher::SearchPointAddress(const FeatureId& street, const std::string& text,
                                    std::vector<PointAddress>& exact,
                                    std::vector<PointAddress>& others) const {
  exact.clear();
  others.clear();
  const auto number = firstNumberIn(text);
  const auto name = streets_.nameOf(street);
  const auto admin = streets_.adminOf(street);
  if (!number || !name || !admin) return false;
  const FeatureAttr<Db::AttrPointAddress> housesOf(reader_, Symbol::RECORD_TYPE_ST,
                                                   Symbol::ATTRNAME_POINT_ADDRESS);
  for (const auto& house : listOf(housesOf(street), &Db::AttrPointAddress::GetOnePointAddress))
    for (size_t i = 0; i < house.number.values.size(); ++i)
      if (house.number.values[i] == static_cast<uint32_t>(*number))
        (i == 0 ? exact : others).push_back({house.position, *admin, house.text, *name});
  return !exact.empty() || !others.empty();
}

bool RdSearcher::MatchDoorNumberInNetwork(const FeatureId& road, int32_t number, const Admin& admin,
                                          const std::string& name, FeatureId& foundRoad,
                                          HouseNumberRange& range, StreetWalk& walk) const {
  bool isFound = false;
  const auto fitsBest = [&](const FeatureId& id, RoadAddress* address) {
    HouseNumberRange holding;
    const DoorNumberFit fit = CheckDoorNumberInEdge(address, number, holding);
    if (fit == NoRange || firstOf(preferredAreasOf(address->GetAdminLeft())) != admin) return false;
    isFound = true;
    foundRoad = id;
    range = holding;
    return fit == SameParity;
  };
  RoadAddress* const address = address_(road);
  if (!address || fitsBest(road, address)) return isFound;
  walk.outwards(road, [&](const StreetWalk::Meeting& met) {
    if (!IsSameRoad(met.address, name, false)) return StreetWalk::Step::Pass;
    return fitsBest(met.road, met.address) ? StreetWalk::Step::Stop : StreetWalk::Step::Follow;
  });
  return isFound;
}

bool RdSearcher::SearchDoorNumber(const FeatureId& street, const std::string& text,
                                  PointAddress& point) const {
  const auto name = streets_.nameOf(street);
  const auto admin = streets_.adminOf(street);
  if (!name || !admin) return false;
  const std::vector<FeatureId> roads = RoadsOf(street);
  const int32_t number = firstNumberIn(text).value_or(0);
  StreetWalk walk(reader_);
  for (const FeatureId& road : roads) {
    FeatureId found;
    HouseNumberRange range;
    if (number == 0) break;
    if (!MatchDoorNumberInNetwork(road, number, *admin, *name, found, range, walk)) continue;
    Db::AttrPolyline* const shape = shape_(found);
    const Db::BinPolyline* const line = shape ? shape->GetPolyline() : nullptr;
    if (!line || line->count == 0) continue;
    point = {pointAt(shareOf(number, range), *line), *admin, std::to_string(number) + "号", *name};
    return true;
  }
  for (const FeatureId& road : roads)
    if (const auto middle = MiddleOf(road)) {
      const auto& [a, b] = *middle;
      point = {{mean(a.x, b.x), mean(a.y, b.y)}, *admin, "", *name};
      break;
    }
  return false;
}

}  // namespace micro
