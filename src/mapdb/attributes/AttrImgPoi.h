#pragma once

#include <cstdint>

#include "mapdb/attributes/AttrValue.h"

// How the map draws the labels of places. Texts are never null and last until the next decode.
namespace Qz::MapDb {

class AttrImgContent : public AttrValue {
 public:
  const char* TypeName() const override { return "ImgContent"; }
  virtual const char* GetImgContent() const = 0;
};

class AttrCategoryType : public AttrValue {
 public:
  const char* TypeName() const override { return "category type"; }
  virtual uint8_t GetMainType() const = 0;
  virtual const char* GetSubType() const = 0;
};

class AttrCountry : public AttrValue {
 public:
  const char* TypeName() const override { return "Country"; }
  virtual const char* GetCountry() const = 0;
};

class AttrFont : public AttrValue {
 public:
  const char* TypeName() const override { return "Font"; }
  virtual uint16_t GetFontSize() const = 0;
  virtual int32_t GetFontStyle() const = 0;  // -1: not given
  virtual int32_t GetIconSize() const = 0;   // -1: not given
};

class AttrDirection : public AttrValue {
 public:
  const char* TypeName() const override { return "Direction"; }
  // The number of directions; points at the first one, or at null.
  virtual uint32_t GetDirection(const uint16_t** directions) const = 0;
};

class AttrPoiSubType : public AttrValue {
 public:
  const char* TypeName() const override { return "PST"; }
  virtual uint16_t GetType() const = 0;
};

class AttrImgPoiAttrs : public AttrValue {
 public:
  const char* TypeName() const override { return "ImgPoiAttrs"; }
  virtual uint8_t GetAC() const = 0;
  virtual uint8_t GetDC() const = 0;
};

}  // namespace Qz::MapDb
