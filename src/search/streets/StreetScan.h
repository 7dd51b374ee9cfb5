#pragma once

#include <functional>
#include <optional>
#include <string>

#include "search/streets/StreetAttrs.h"

namespace micro {

// Goes through the admin areas of one name, and in each through the streets that the index has for
// a name.
struct StreetScan {
  StreetScan(Admin area, QueryType type, std::string name)
      : city(QueryType::Exact, std::move(area)), street(type) {
    street.name = std::move(name);
  }

  // Hands each street to the callback until that answers false. False when the database refuses.
  bool run(OrvikReader& reader, const std::function<bool(const Street&)>& take) const;

  CityQuery city;
  StreetQuery street;                 // its box and its admin area are set by the scan
  bool isSpeltAsStored = false;       // the city's names, which then are its preferred ones
  bool takesStreetsOfOthers = false;  // of other admin areas, where the index has them
  std::function<void()> beginArea;
  std::function<bool()> hasEnough;  // asked between the streets of one key and those of the next

 private:
  std::optional<Admin> match(const Db::AttrAdminArea* info) const;
};

}  // namespace micro
