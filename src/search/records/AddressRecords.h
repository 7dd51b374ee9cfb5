#pragma once

#include <cstdint>
#include <string>
#include <tuple>
#include <utility>

// What geocoding finds. Positions are in 1e-5 degree. Notes and the fields called aux are the
// caller's; no search sets them.
namespace micro {

// A place that a second address line may mean.
struct AdminCenter {
  enum Kind : int32_t { CityCentre = 0, ZipCentre = 1, CityAndState = 2 };

  AdminCenter() = default;
  explicit AdminCenter(std::string zip) : zipCode(std::move(zip)), kind(ZipCentre) {}
  AdminCenter(std::string cityName, std::string stateName, std::string countryCode)
      : city(std::move(cityName)),
        state(std::move(stateName)),
        country(std::move(countryCode)),
        kind(CityAndState) {}

  std::string GetDisplayString() const {
    if (kind == ZipCentre) return zipCode;
    return city + ", " + state + (kind == CityAndState ? "" : ", " + country);
  }

  std::string city, state, zipCode, country;
  int32_t latitude = 0, longitude = 0;
  int32_t kind = CityCentre;
};

struct CityCenterAddress {
  static constexpr int32_t cityCentreKind = 4;

  std::string note{};
  int32_t latitude = 0, longitude = 0;
  int32_t kind = 0;
  std::string city{}, state{}, zipCode{}, country{};

  bool operator<(const CityCenterAddress& other) const {
    return std::tie(country, state, city) < std::tie(other.country, other.state, other.city);
  }
};

// The lowest and the highest house number of a street.
struct DoorNumberRange {
  std::string first, last;
};

struct StreetAddress {
  enum MatchKind : int32_t { PointExact = 0, OnRange = 1, PointPartial = 2 };

  std::string note{};
  int32_t latitude = 0, longitude = 0;
  int32_t auxValue = 0;
  std::string houseNumber{}, street{}, city{}, subCity{}, state{}, auxText{}, country{};
  int32_t matchKind = PointExact;
  DoorNumberRange doorRange{};
};

struct tagAirportInfo {
  int32_t latitude = 0, longitude = 0;
  std::string code{}, name{}, city{}, state{}, auxText1{}, auxText2{};
};

// Where another street crosses.
struct XStreetInfo {
  std::string name{}, auxText{};
  int32_t latitude = 0, longitude = 0;
};

struct StreetCandidate {
  std::string name;
  uint16_t count = 1;  // of the streets found that bear it
};

}  // namespace micro
