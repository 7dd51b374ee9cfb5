// House numbers by the ranges of roads.
#include <algorithm>

#include "mapdb/plomb/PlombObject.h"
#include "search/common/AdminNames.h"
#include "search/common/SearchText.h"
#include "search/streets/RdSearcher.h"
#include "search/streets/StreetScan.h"

namespace micro {
namespace {

using Db::HouseNumberInfo;
using Db::HouseNumberRange;
using Db::ReadPlombInt;
using Db::StreetAddressEx;
using Step = StreetWalk::Step;

StreetScan scanFor(const StreetAddress& address) {
  return {{address.country, address.state, address.city, address.subCity},
          QueryType::Exact,
          address.street};
}

bool liesIn(const StreetAddress& address, const Admin& admin) {
  return (address.state.empty() || address.state == admin.GetState()) &&
         (address.city.empty() || address.city == admin.GetCity());
}

void merge(DoorRange& into, const HouseNumberRange& range) {
  if (!range.IsValid()) return;
  const std::string &from = range.GetFromNumber(), &to = range.GetToNumber();
  into.Merge(ReadPlombInt(from) < ReadPlombInt(to) ? DoorRange{from, to} : DoorRange{to, from});
}

void merge(Road& into, const RoadAddress* address) {
  for (const StreetAddressEx& street : listOf(address, &RoadAddress::GetAddressOfON))
    for (const HouseNumberInfo& numbers : listOf(&street, &StreetAddressEx::GetHouseNumberList)) {
      merge(into.leftRange, numbers.GetHouseNumberLeft());
      merge(into.rightRange, numbers.GetHouseNumberRight());
    }
}

}  // namespace

bool RdSearcher::IsInDoorNumberRange(const StreetAddress* address, const HouseNumberRange& range) {
  const std::string_view text = address->houseNumber;
  const std::string_view letters = text.substr(0, text.find_last_not_of("0123456789") + 1);
  const std::string from = Text::StringToUpper(range.GetFromNumber());
  const std::string to = Text::StringToUpper(range.GetToNumber());
  if (!from.starts_with(letters) || !to.starts_with(letters)) return false;
  const auto numberOf = [&](std::string_view whole) {
    return ReadPlombInt(whole.substr(letters.size()));
  };
  const int32_t number = numberOf(text), a = numberOf(from), b = numberOf(to);
  return std::min(a, b) <= number && number <= std::max(a, b);
}

// The two middle points of its shape.
std::optional<Db::BinSegment> RdSearcher::MiddleOf(const FeatureId& road) const {
  Db::AttrPolyline* const shape = shape_(road);
  const uint32_t count = shape ? shape->GetNumberOfPoints() : 0;
  const BinPoint* const points =
      count < 2 ? nullptr : shape->GetPoints((count - 1) / 2, (count + 1) / 2);
  if (!points) return std::nullopt;
  return Db::BinSegment(points[0], points[1]);
}

bool RdSearcher::PlaceInMiddle(const FeatureId& road, StreetAddress& address) const {
  const auto middle = MiddleOf(road);
  if (!middle) return false;
  address.latitude = (middle->start.y / 10 + middle->end.y / 10) / 2;
  address.longitude = (middle->start.x / 10 + middle->end.x / 10) / 2;
  return true;
}

bool RdSearcher::LocateOn(const FeatureId& road, RoadAddress* numbers, StreetAddress& address,
                          bool checkAdmin) const {
  const auto holds = [&](const HouseNumberRange& range) {
    return range.IsValid() && IsInDoorNumberRange(&address, range);
  };
  const auto locateBy = [&](const HouseNumberInfo& entry) {
    const bool isLeft = holds(entry.GetHouseNumberLeft());
    if (!isLeft && !holds(entry.GetHouseNumberRight())) return false;
    const auto admin =
        firstOf(preferredAreasOf(isLeft ? numbers->GetAdminLeft() : numbers->GetAdminRight()));
    if (checkAdmin && !liesIn(address, admin.value_or(Admin()))) return false;
    if (admin) {
      address.subCity = admin->GetSubCity();
      address.city = admin->GetCity();
      address.state = admin->GetState();
    }
    return PlaceInMiddle(road, address);
  };
  for (const auto& streets : streetsOf(numbers))
    for (const StreetAddressEx& street : streets)
      if (std::ranges::any_of(listOf(&street, &StreetAddressEx::GetHouseNumberList), locateBy))
        return true;
  return false;
}

bool RdSearcher::ValidateStAddressInOneRd(const FeatureId& road, StreetAddress* address,
                                          bool checkAdmin) const {
  return LocateOn(road, address_(road), *address, checkAdmin);
}

int RdSearcher::ValidateStreetAddress(const FeatureId& street, StreetAddress* address,
                                      bool checkAdmin) const {
  const auto roads = address ? streets_.roadsOf(street) : std::nullopt;
  if (!roads) return Validation::noStreet;
  const StreetWalk::Visitor visit = [&](const StreetWalk::Meeting& met) {
    if (!IsSameRoad(met.address, address->street, false)) return Step::Pass;
    return LocateOn(met.road, met.address, *address, checkAdmin) ? Step::Stop : Step::Follow;
  };
  StreetWalk walk(reader_);
  for (const FeatureId& road : *roads)
    if (ValidateStAddressInOneRd(road, address, checkAdmin) || walk.bothWays(road, visit))
      return Validation::located;
  if (!roads->empty()) PlaceInMiddle(roads->back(), *address);
  return Validation::streetOnly;
}

int RdSearcher::ValidateStreetAddress(StreetAddress* address) const {
  StreetScan scan = scanFor(*address);
  scan.isSpeltAsStored = true;
  int result = Validation::noStreet;
  const bool hasRun = scan.run(reader_, [&](const Street& street) {
    if (!isSameName(street.name, address->street)) return true;
    address->street = street.name;
    result = ValidateStreetAddress(street.featureId, address, false);
    return result != Validation::located;
  });
  return hasRun ? result : Validation::refused;
}

bool RdSearcher::GetStreetMiddleAddress(const FeatureId& street, StreetAddress* address) const {
  return address && std::ranges::any_of(RoadsOf(street), [&](const FeatureId& road) {
           return PlaceInMiddle(road, *address);
         });
}

bool RdSearcher::GetStreetMiddleAddress(StreetAddress* address) const {
  bool isPlaced = false;
  scanFor(*address).run(reader_, [&](const Street& street) {
    isPlaced = isSameName(street.name, address->street) &&
               GetStreetMiddleAddress(street.featureId, address);
    return !isPlaced;
  });
  return isPlaced;
}

void RdSearcher::AddRanges(const Street& street, std::vector<Road>& roads) const {
  Road whole{{street.name, street.admin}};
  const StreetWalk::Visitor visit = [&](const StreetWalk::Meeting& met) {
    if (!IsSameRoad(met.address, street.name, false)) return Step::Pass;
    merge(whole, met.address);
    return Step::Follow;
  };
  StreetWalk walk(reader_);
  size_t count = 0;
  for (const FeatureId& road : RoadsOf(street.featureId))
    if (const RoadAddress* const address = address_(road)) {
      ++count;
      merge(whole, address);
      walk.outwards(road, visit);
    }
  if (whole.leftRange.IsValid() || whole.rightRange.IsValid())
    roads.insert(roads.end(), count, whole);
}

bool RdSearcher::GetDoorNumberRange(const RoadQuery& query, std::vector<Road>& roads) const {
  roads.clear();
  StreetScan scan(query.admin, query.type, query.name);
  scan.city.type = query.type;
  scan.hasEnough = [&] { return roads.size() >= query.limit; };
  const bool hasRun = scan.run(reader_, [&](const Street& street) {
    if (isSameName(street.name, query.name)) AddRanges(street, roads);
    return true;
  });
  if (!hasRun) return false;
  std::stable_sort(roads.begin(), roads.end());
  cutTo(roads, query.limit);
  return true;
}

}  // namespace micro
