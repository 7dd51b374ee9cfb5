#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"

// The categories of a place, by their numbers in the category tree.
namespace Qz::MapDb {

// Each getter gives the number of categories and points at the first one, or at null; they last
// until the next decode.
class AttrCategoryString : public AttrValue {
 public:
  const char* TypeName() const override { return "Category String"; }
  virtual uint32_t GetCategories(const uint16_t** ids) const = 0;  // none in the wide encoding
  virtual uint32_t GetCategories32(const int32_t** ids) const = 0;
};

class AttrCategoryComposition : public AttrValue {
 public:
  static constexpr int32_t noCategory = 0x7FFF;

  const char* TypeName() const override { return "category comp"; }
  virtual int32_t GetCategoryId() const = 0;
  virtual int32_t GetCategoryId2() const = 0;
  virtual int32_t GetCategoryId3() const = 0;
};

class AttrCategoryId : public AttrValue {
 public:
  const char* TypeName() const override { return "category id"; }
  virtual int32_t GetCategoryId() const = 0;
};

}  // namespace Qz::MapDb
