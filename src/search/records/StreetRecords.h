#pragma once

#include <string>
#include <tuple>

#include "mapdb/codecs/FeatureId.h"
#include "mapdb/geometry/BinPoint.h"
#include "mapdb/records/Admin.h"
#include "mapdb/text/Query.h"

// What the searches for streets are asked, and what they find.
namespace micro {

using Qz::MapDb::Admin;
using Qz::MapDb::CityQuery;
using Qz::MapDb::QueryType;
using Qz::MapDb::StreetQuery;

inline constexpr QueryType fuzzyQuery{3};  // no index knows it

// What may be meant by the name of a street where the usual reading finds nothing.
struct StreetReading {
  bool operator==(const StreetReading&) const = default;

  bool isUnfinished = false;  // OAK CO may become OAK COURT
  bool isWeak = false;        // not BROAD STREET, but EAST BROAD STREET
};

struct RoadQuery : Qz::MapDb::BaseQuery {
  RoadQuery(QueryType queryType, Admin area, std::string street)
      : BaseQuery(queryType), name(std::move(street)), admin(std::move(area)) {}

  // It is never the pattern of an index.
  std::string ToQuery() const override { return {}; }
  bool ParseQuery(const char*) override { return false; }

  std::string name;
  Admin admin;
  StreetReading reading;
};

struct CrossStreetQuery : RoadQuery {
  CrossStreetQuery(QueryType queryType, Admin area, std::string street, std::string crossStreet)
      : RoadQuery(queryType, std::move(area), std::move(street)),
        crossName(std::move(crossStreet)) {}

  std::string crossName;  // empty: any
};

// All roads of one name in one admin area.
struct Street {
  std::string name{};
  Admin admin{};
  Qz::MapDb::FeatureId featureId{};

  bool operator<(const Street& other) const {
    return std::tie(name, admin) < std::tie(other.name, other.admin);
  }
};

// Takes streets of one name in one city for the same. Cities of one name may lie on both sides of a
// state's border.
struct StreetCmp {
  bool operator()(const Street& a, const Street& b) const {
    return std::tie(a.name, a.admin.GetCity(), a.admin.GetState()) <
           std::tie(b.name, b.admin.GetCity(), b.admin.GetState());
  }
};

// The lowest and the highest of some house numbers; at first of none.
struct DoorRange {
  std::string first = "2147483647", last = "-1";

  bool IsValid() const;
  void Merge(const DoorRange& other);  // an empty bound is none
};

struct Road : Street {
  DoorRange leftRange{}, rightRange{};
};

struct Highway {
  std::string name;
  Admin admin;
};

struct CrossStreet {
  Street street;  // that is crossed
  std::string crossName;
  Qz::MapDb::BinPoint position;

  bool operator<(const CrossStreet& other) const {
    return std::tie(street, crossName, position.x, position.y) <
           std::tie(other.street, other.crossName, other.position.x, other.position.y);
  }
};

// A house.
struct PointAddress {
  Qz::MapDb::BinPoint position;
  Admin admin;
  std::string houseNumber, street;
};

}  // namespace micro
