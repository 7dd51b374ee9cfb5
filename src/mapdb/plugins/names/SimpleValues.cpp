#include <cstring>

#include "mapdb/attributes/AttrAT4.h"
#include "mapdb/attributes/AttrFeatureCode.h"
#include "mapdb/attributes/AttrPriority.h"
#include "mapdb/attributes/AttrSimpleValueString.h"
#include "mapdb/attributes/AttrSpeed.h"
#include "mapdb/attributes/AttrThemeCode.h"
#include "mapdb/codecs/VString.h"
#include "mapdb/plugins/PlainValues.h"
#include "mapdb/plugins/names/Families.h"
#include "mapdb/records/RoadKinds.h"

// Short fields that stand for themselves.
namespace Qz::MapDb {
namespace {

class SimpleValue : public AttrValueOf<SimpleValue, AttrSimpleValueString> {
 public:
  static constexpr AttrEncoding attrEncoding{"SimpleValueString", 0x3000000, "Simple Value String"};

  static bool Walk(const Context&, BitSpan& bits, SimpleValue* value) {
    return value ? bits.copy(value->bytes_, storedSize) : bits.skip(storedSize * 8);
  }
  void Clear() { std::memset(bytes_, 0, sizeof bytes_); }
  char GetValue(uint32_t index) const override { return index < storedSize ? bytes_[index] : '\0'; }
  const char* GetValue() const override { return bytes_; }

  int32_t ToOrvik(OutputStream* out) override {
    return out && out->WriteBits(bytes_, storedSize * 8) ? storedSize * 8 : -1;
  }
  bool FromPlomb(const char* text, size_t length) override {
    Clear();
    if (text) std::string_view(text, length).copy(bytes_, storedSize);
    return true;
  }
  bool ToPlomb(OutputStream* out) override { return WriteText(out, bytes_); }

 private:
  static constexpr int32_t storedSize = 16;
  char bytes_[storedSize + 1] = {};
};

class SpeedType : public ByteValue<SpeedType, AttrSpeed> {
 public:
  static constexpr AttrEncoding attrEncoding{"Speed", 0x3000000, "Speed"};
  uint8_t GetSpeed() const override { return number_; }
  uint8_t GetCategory() const override { return static_cast<uint8_t>(CategoryOfSpeed(number_)); }
};

class AttrDisplayClass : public ByteValue<AttrDisplayClass, AttrPriority> {
 public:
  static constexpr AttrEncoding attrEncoding{"DisplayClass", 0x3000000, "Priority"};
  uint8_t GetDisplayClass() const override { return number_; }
};

class FeatureCode : public AttrValueOf<FeatureCode, AttrFeatureCode> {
 public:
  static constexpr AttrEncoding attrEncoding{"FeatureCode", 0x3000000, "Feature Code"};

  static bool Walk(const Context&, BitSpan& bits, FeatureCode* value) {
    const uint32_t code = bits.read(16);
    if (value) value->code_ = static_cast<uint16_t>(code);
    return true;
  }
  void Clear() { code_ = 0; }
  uint16_t GetFeatureCode() const override { return code_; }

 private:
  uint16_t code_ = 0;
};

template <bool hasCountry>
class ThemeCodeValue : public AttrValueOf<ThemeCodeValue<hasCountry>, AttrThemeCode> {
 public:
  static constexpr AttrEncoding attrEncoding{"ThemeCode", hasCountry ? 0x3000000u : 0x3010000u,
                                             "Theme Code"};

  static bool Walk(const AttrContext<NoCommonData>&, BitSpan& bits, ThemeCodeValue* value) {
    const uint32_t code = bits.read(8);
    char country[4] = {};
    if (hasCountry) bits.copy(country, 3);
    if (!value) return true;
    value->code_ = static_cast<uint8_t>(code);
    std::memcpy(value->country_, country, sizeof country);
    return true;
  }
  void Clear() {
    code_ = 0;
    country_[0] = '\0';
  }
  uint8_t GetThemeCode() const override { return code_; }
  const char* GetCountry() const override { return country_[0] != '\0' ? country_ : nullptr; }

 private:
  uint8_t code_ = 0;
  char country_[4] = {};
};
using ThemeCode = ThemeCodeValue<true>;
using ThemeCodeV1 = ThemeCodeValue<false>;

class AT4Std : public ZeroEndedText<AT4Std, AttrAT4> {
 public:
  static constexpr AttrEncoding attrEncoding{"@4", 0x3010000, "@4", true};
  const char* GetValueString() const override { return text_.c_str(); }
};

// The text of a number.
class AT4V1 : public AttrValueOf<AT4V1, AttrAT4> {
 public:
  static constexpr AttrEncoding attrEncoding{"@4", 0x3000000, "@4"};

  static bool Walk(const Context&, BitSpan& bits, AT4V1* value) {
    VarUInt32 number;
    if (!number.FromBits(bits)) return false;
    if (value) value->text_ = std::to_string(number.GetValue());
    return true;
  }
  void Clear() { text_.clear(); }
  const char* GetValueString() const override { return text_.c_str(); }

 private:
  std::string text_;
};

}  // namespace

std::vector<RegisterAttrImpl> SimpleValuePlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<AttrDisplayClass>>(),
          RegisterAttrImpl::Of<AttrImpl<SimpleValue>>(),
          RegisterAttrImpl::Of<AttrImpl<SpeedType>>(),
          RegisterAttrImpl::Of<AttrImpl<AT4Std>>(),
          RegisterAttrImpl::Of<AttrImpl<AT4V1>>(),
          RegisterAttrImpl::Of<AttrImpl<FeatureCode>>(),
          RegisterAttrImpl::Of<AttrImpl<ThemeCode>>(),
          RegisterAttrImpl::Of<AttrImpl<ThemeCodeV1>>()};
}

}  // namespace Qz::MapDb
