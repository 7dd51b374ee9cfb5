#pragma once

#include <cstdint>
#include <string>
#include <utility>

#include "mapdb/codecs/FeatureId.h"
#include "mapdb/geometry/BinRectangle.h"
#include "mapdb/records/Admin.h"

// What searches for addresses hand to the attribute index, as the pattern of an OrvikReader::Query.
// The attribute's plugin reads the text back. Names must not contain commas.
namespace Qz::MapDb {

enum class QueryType : uint32_t { Exact = 1, Prefix = 2 };

struct BaseQuery {
  explicit BaseQuery(QueryType queryType) : type(queryType) {}
  virtual ~BaseQuery() = default;

  virtual std::string ToQuery() const = 0;
  // False unless the text has the right number of fields. Those that are not given stay.
  virtual bool ParseQuery(const char* text) = 0;

  void SetBox(const BinRectangle& rectangle) { box = rectangle; }

  QueryType type;
  BinRectangle box;
  uint32_t limit = UINT32_MAX;  // of the results
};

// Admin areas, "Admin Info" of "AD": "2,US!SAN!CA!" are the type, country, city, state, sub-city.
struct CityQuery : BaseQuery {
  explicit CityQuery(QueryType queryType, Admin names = {})
      : BaseQuery(queryType), admin(std::move(names)) {}

  std::string ToQuery() const override;
  bool ParseQuery(const char* text) override;  // the names come out in capitals

  Admin admin;
};

// Streets, "Street Name" of "ST": the type, feature set and index of the admin area or nothing,
// name, latitude and longitude of the box's south-west and north-east corner in degrees, admin key,
// kind of name. Degrees have six digits only.
struct StreetQuery : BaseQuery {
  // The last word of an unfinished name is no abbreviation.
  enum NameKind : int32_t { AsWritten = 0, Pinyin = 1, Unfinished = 2 };

  explicit StreetQuery(QueryType queryType) : BaseQuery(queryType) {}

  std::string ToQuery() const override;
  bool ParseQuery(const char* text) override;

  FeatureId adminId;      // the "AD" that the street must belong to
  uint32_t adminKey = 0;  // of that area, see AttrIndexedAdminArea
  std::string name;
  int32_t nameKind = AsWritten;
};

}  // namespace Qz::MapDb
