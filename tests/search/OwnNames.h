#pragma once

#include <algorithm>
#include <cmath>
#include <map>
#include <random>
#include <string>
#include <vector>

#include "region/Region.h"
#include "search/geocoding/ServiceGeoCoding.h"
#include "search/places/ServicePoiQuery.h"
#include "search/reverse/ServiceRgc.h"

// Asks the running services for everything in a region, and judges them by the region's own lists.
namespace ownNames {

using namespace micro;

struct Verdict {
  void add(bool isFound, const std::string& what) {
    ++asked;
    if (!isFound) missed.push_back(what);
  }

  size_t asked = 0;
  std::vector<std::string> missed;
};

inline region::Point pointOf(int32_t latitude, int32_t longitude) {
  return {longitude * 10, latitude * 10};
}

// As people type: small letters, and the kinds of streets and the directions cut short.
inline std::string casually(std::string name) {
  const std::map<std::string, std::string> shortForms = {
      {" STREET", " ST"}, {" AVENUE", " AVE"}, {" ROAD", " RD"},        {" DRIVE", " DR"},
      {" LANE", " LN"},   {" COURT", " CT"},   {" BOULEVARD", " BLVD"}, {" CIRCLE", " CIR"}};
  for (const auto& [full, cut] : shortForms)
    if (name.ends_with(full)) name.replace(name.size() - full.size(), full.size(), cut);
  for (const std::string_view direction : {"NORTH ", "SOUTH ", "EAST ", "WEST "})
    if (name.starts_with(direction) && std::ranges::count(name, ' ') > 1)
      name.erase(1, direction.size() - 2);
  for (char& c : name) c = static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
  return name;
}

inline std::vector<FullAddress> ask(const region::Admin& city, const std::string& line) {
  std::vector<FullAddress> candidates;
  ServiceGeoCoding::GetInstance()->GetAddressCandidates({line,
                                                         city.city + ", " + city.state,
                                                         {city.centre->y / 10, city.centre->x / 10},
                                                         city.country},
                                                        candidates);
  return candidates;
}

inline Verdict streets(const region::Region& map, bool isCasual) {
  Verdict verdict;
  const auto roads = map.roadsOfStreets();
  for (size_t i = 0; i < map.streets.size(); ++i) {
    if (roads[i].empty()) continue;
    const std::string& name = map.streets[i].name;
    const region::Admin& city = map.admins[map.streets[i].admin];
    const auto isIt = [&](const FullAddress& found) {
      return found.combined.street == name && found.combined.city == city.city;
    };
    verdict.add(std::ranges::any_of(ask(city, isCasual ? casually(name) : name), isIt), name);
  }
  return verdict;
}

inline Verdict houses(const region::Region& map) {
  Verdict verdict;
  for (const region::House& house : map.houses) {
    const region::Street& street = map.streets[house.street];
    const std::string line = std::to_string(house.number) + ' ' + street.name;
    const auto isNear = [&](const FullAddress& found) {
      const CombinedAddress& at = found.combined;
      return region::distance(pointOf(at.latitude, at.longitude), house.at) <= 100;
    };
    verdict.add(std::ranges::any_of(ask(map.admins[street.admin], line), isNear), line);
  }
  return verdict;
}

inline Verdict places(const region::Region& map, bool isCasual) {
  Verdict verdict;
  for (const region::Place& place : map.places) {
    std::string name = place.name;
    for (char& c : name)
      if (isCasual) c = static_cast<char>(std::tolower(static_cast<unsigned char>(c)));
    std::vector<PoiItem> items;
    ServicePoiQuery::GetInstance()->SearchName(name.c_str(), {place.at.y / 1e6, place.at.x / 1e6},
                                               nullptr, 1000, 10, ServicePoiQuery::RankByRelevance,
                                               items);
    verdict.add(std::ranges::count(items, place.name, &PoiItem::name) > 0, place.name);
  }
  return verdict;
}

// Metres from a point to each street, by looking at every road.
inline std::map<std::string, double> distancesFrom(const region::Region& map, region::Point at) {
  const double north = 0.11132, east = north * std::cos(at.y * M_PI / 180e6);
  std::map<std::string, double> distances;
  for (const region::Road& road : map.roads) {
    if (!road.mainStreet()) continue;
    double& least = distances.emplace(map.streets[*road.mainStreet()].name, HUGE_VAL).first->second;
    const std::vector<region::Point> shape = map.shape(road);
    for (size_t i = 1; i < shape.size(); ++i) {
      const double x = (shape[i - 1].x - at.x) * east, y = (shape[i - 1].y - at.y) * north;
      const double dx = (shape[i].x - at.x) * east - x, dy = (shape[i].y - at.y) * north - y;
      const double t = std::clamp(-(x * dx + y * dy) / (dx * dx + dy * dy + 1e-9), 0.0, 1.0);
      least = std::min(least, std::hypot(x + t * dx, y + t * dy));
    }
  }
  return distances;
}

// Of points 10 metres beside named roads.
inline Verdict nearestStreets(const region::Region& map, size_t count) {
  Verdict verdict;
  for (std::mt19937 random(1); verdict.asked < count;) {
    const region::Road& road = map.roads[random() % map.roads.size()];
    if (!road.mainStreet()) continue;
    const std::vector<region::Point> shape = map.shape(road);
    const size_t piece = random() % (shape.size() - 1);
    const region::Point a = shape[piece], b = shape[piece + 1];
    const double share = static_cast<double>(random() % 100) / 100, tenMetres = 89.8;
    const double aside = (region::bearing(a, b) + (random() % 2 ? 90 : 270)) * M_PI / 180;
    const double y = a.y + share * (b.y - a.y) + tenMetres * std::cos(aside);
    const double x =
        a.x + share * (b.x - a.x) + tenMetres * std::sin(aside) / std::cos(y * M_PI / 180e6);
    const BaseIntLatLon position{static_cast<int32_t>(y / 10), static_cast<int32_t>(x / 10)};
    BaseStreetAddress address;
    ServiceRgc::GetInstance()->Process(position, address);
    const auto distances = distancesFrom(map, pointOf(position.lat, position.lon));
    double least = HUGE_VAL;
    for (const auto& [name, metres] : distances) least = std::min(least, metres);
    const auto given = distances.find(address.streetName);
    verdict.add(given != distances.end() && given->second < least + 0.1, address.streetName);
  }
  return verdict;
}

}  // namespace ownNames
