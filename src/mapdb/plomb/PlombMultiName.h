#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "mapdb/plomb/PlombObject.h"
#include "mapdb/records/SingleName.h"

namespace Qz::MapDb {

// "%ON=11,Main St:ENG|%AN=3,Elm": the official and alternate names, route numbers and exit numbers
// of a feature, each with its length and, behind ":", its language. They stand in this order in one
// list; the offsets tell where the second, third and fourth group begin. Names that are read come
// out in capitals.
class PlombMultiName : public PlombObject {
 public:
  // False, and no names at all, unless the offsets rise and lie within the list.
  bool Init(const std::vector<SingleName>& names, uint32_t alternates, uint32_t routes,
            uint32_t exits);

  const std::vector<SingleName>& GetNames() const { return names_; }
  uint32_t GetNumOffsetAN() const { return alternates_; }
  uint32_t GetNumOffsetRN() const { return routes_; }
  uint32_t GetNumOffsetEX() const { return exits_; }

  bool FromString(std::string_view text) override;  // always true
  std::string ToString() const override;

 private:
  uint32_t alternates_ = 0;
  uint32_t routes_ = 0;
  uint32_t exits_ = 0;
  std::vector<SingleName> names_;
};

}  // namespace Qz::MapDb
