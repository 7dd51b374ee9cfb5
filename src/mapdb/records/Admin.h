#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <tuple>
#include <utility>
#include <vector>

#include "mapdb/records/LangTag.h"

namespace Qz::MapDb {

// The four admin names of a place. Ordered by country, state, city, sub-city, byte by byte.
class Admin {
 public:
  Admin() = default;
  Admin(std::string country, std::string state, std::string city, std::string subCity)
      : country_(std::move(country)),
        state_(std::move(state)),
        city_(std::move(city)),
        subCity_(std::move(subCity)) {}
  void Init(std::string country, std::string state, std::string city, std::string subCity) {
    *this = Admin(std::move(country), std::move(state), std::move(city), std::move(subCity));
  }

  const std::string& GetCountry() const { return country_; }
  const std::string& GetState() const { return state_; }
  const std::string& GetCity() const { return city_; }
  const std::string& GetSubCity() const { return subCity_; }

  bool IsValid() const { return !country_.empty() && !state_.empty(); }

  // "country!city!state!subcity": the city stands before the state.
  std::string ToString() const { return country_ + '!' + city_ + '!' + state_ + '!' + subCity_; }

  bool operator==(const Admin&) const = default;
  bool operator<(const Admin& other) const {
    return std::tie(country_, state_, city_, subCity_) <
           std::tie(other.country_, other.state_, other.city_, other.subCity_);
  }

 private:
  std::string country_;
  std::string state_;
  std::string city_;
  std::string subCity_;
};

// The admin names of a place in one language. Ordered by language first.
class AdminArea {
 public:
  AdminArea() = default;
  AdminArea(std::string country, std::string state, std::string city, std::string subCity,
            std::string langTag)
      : langTag_(std::move(langTag)),
        names_(std::move(country), std::move(state), std::move(city), std::move(subCity)) {}

  const std::string& GetCountry() const { return names_.GetCountry(); }
  const std::string& GetState() const { return names_.GetState(); }
  const std::string& GetCity() const { return names_.GetCity(); }
  const std::string& GetSubCity() const { return names_.GetSubCity(); }
  const std::string& GetLangTag() const { return langTag_; }

  // "country>>state>>city>>subcity>>tag", without any escape.
  std::string ToString() const;
  // False, with the area as it was, unless there are just five fields.
  bool FromString(std::string_view text);

  bool operator==(const AdminArea&) const = default;
  bool operator<(const AdminArea& other) const {
    return std::tie(langTag_, names_) < std::tie(other.langTag_, other.names_);
  }

 private:
  std::string langTag_;
  Admin names_;
};

// All admin areas of a road, grouped by language; within one they keep the order they came in.
class RoadAdmin {
 public:
  bool IsValid() const { return !areas_.empty(); }
  void Clear() { *this = RoadAdmin(); }

  void AddAdminArea(const AdminArea& area);

  // The number of languages and the first one; pointers last until the next change.
  size_t GetLangTagList(const LangTag** tags) const;
  // The number of areas in the language, or of all for null, and the first one.
  size_t GetAdminArea(const LangTag* tag, const AdminArea** areas) const;

  // The areas' texts with "^^" between them.
  std::string ToString() const;
  // Adds areas until the first text that is none; false then, and for an empty text.
  bool FromString(std::string_view text);

  bool operator==(const RoadAdmin& other) const { return areas_ == other.areas_; }
  // Fewer areas are less.
  bool operator<(const RoadAdmin& other) const;

 private:
  std::vector<LangTag> tags_;
  std::vector<AdminArea> areas_;
};

}  // namespace Qz::MapDb
