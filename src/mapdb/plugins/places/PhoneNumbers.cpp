#include <algorithm>
#include <bit>
#include <string>
#include <vector>

#include "mapdb/attributes/AttrPhoneNumber.h"
#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/codecs/VString.h"
#include "mapdb/plugins/Stored.h"
#include "mapdb/plugins/places/Families.h"
#include "mapdb/plugins/places/PFAttrHelper.h"

namespace Qz::MapDb {
namespace {

// Ten digits at most, the high half of a byte first; 15 ends the number, which may be null.
bool readPackedDigits(BitSpan& bits, std::string* number) {
  uint8_t bytes[5];
  if (!bits.copy(bytes, sizeof bytes)) return false;
  if (!number) return true;
  for (const uint8_t byte : bytes)
    for (const int digit : {byte >> 4, byte & 15}) {
      if (digit == 15) return true;
      *number += static_cast<char>('0' + digit);
    }
  return true;
}

class PhoneNumber : public AttrValueOf<PhoneNumber, AttrPhoneNumber> {
 public:
  static constexpr AttrEncoding attrEncoding{"PhoneNumber", 0x3000100, "Phone Number", true};

  // A first byte from 0xC0 on tells the size of a text, itself included.
  static bool Walk(const Context&, BitSpan& bits, PhoneNumber* value) {
    constexpr uint32_t textMark = 0xC0;
    const uint32_t first = bits.peek(8);
    std::string* const number = value ? &value->number_ : nullptr;
    if (first < textMark) return readPackedDigits(bits, number);
    return first > textMark && bits.skip(8) &&
           PFAttrHelper::ReadText(bits, first - textMark - 1, number);
  }
  void Clear() { number_.clear(); }
  uint32_t GetPhoneNumber(const char* const** numbers) const override {
    pointer_ = number_.c_str();
    *numbers = &pointer_;
    return 1;
  }

 private:
  std::string number_;
  mutable const char* pointer_ = nullptr;
};

template <typename Value, typename Tables = NoCommonData>
class PhoneNumbers : public AttrValueOf<Value, AttrPhoneNumber, Tables> {
 public:
  static bool Walk(const AttrContext<Tables>& context, BitSpan& bits, PhoneNumbers* value) {
    uint32_t count = 0;
    if (!Value::ReadCount(context, bits, count)) return false;
    for (; count > 0; --count) {
      std::string number;
      if (!Value::ReadNumber(bits, value ? &number : nullptr)) return false;
      if (value) value->numbers_.push_back(std::move(number));
    }
    if (value)
      for (const std::string& number : value->numbers_) value->pointers_.push_back(number.c_str());
    return true;
  }
  void Clear() {
    numbers_.clear();
    pointers_.clear();
  }
  uint32_t GetPhoneNumber(const char* const** numbers) const override {
    return GiveAll(pointers_, numbers);
  }

 private:
  std::vector<std::string> numbers_;
  std::vector<const char*> pointers_;
};

class PhoneNumberV1 : public PhoneNumbers<PhoneNumberV1> {
 public:
  static constexpr AttrEncoding attrEncoding{"PhoneNumber", 0x3010201, "Phone Number"};

  static bool ReadCount(const Context&, BitSpan& bits, uint32_t& count) {
    count = bits.read(3);
    return true;
  }
  static bool ReadNumber(BitSpan& bits, std::string* number) {
    constexpr uint32_t international = 2, withArea = 3;
    const uint32_t kind = bits.read(2);
    if (kind < international) return PFAttrHelper::ReadText(bits, bits.read(5), number);
    VarUInt32 country, area, first, last;
    if (!country.FromBits(bits) || (kind == withArea && !area.FromBits(bits)) ||
        !first.FromBits(bits) || !last.FromBits(bits))
      return false;
    if (!number) return true;
    *number = "+(" + std::to_string(country.GetValue()) + ')';
    if (kind == withArea) *number += "-(" + Digits(area) + ')';
    *number += '-' + Digits(first) + Digits(last);
    return true;
  }

 private:
  // A digit in front keeps the zeros that they begin with.
  static std::string Digits(const VarUInt32& stored) {
    return std::to_string(stored.GetValue()).substr(1);
  }
};

// How many bits tell the numbers of a place: none when each has one, -1 when none has any.
class PhoneCountWidth {
 public:
  int32_t Load(InputStream& stream, uint32_t offset) {
    StreamCursor in(stream, offset);
    width = in.read<int32_t>();
    return in.failed() ? -1 : int32_t{sizeof width};
  }

  bool Add(OrvikReader*, const FeatureId&, AttrValue* value) {
    const auto* const phone = dynamic_cast<AttrPhoneNumber*>(value);
    const char* const* numbers = nullptr;
    if (phone) most_ = std::max(most_, phone->GetPhoneNumber(&numbers));
    return phone;
  }
  int32_t Write(OutputStream* out) {
    width = most_ == 0 ? -1 : most_ == 1 ? 0 : std::bit_width(most_);
    uint8_t bytes[sizeof width];
    StoreLittle(bytes, width);
    return out && out->WriteBytes(bytes, sizeof bytes) ? int32_t{sizeof bytes} : -1;
  }

  int32_t width = -1;

 private:
  uint32_t most_ = 0;
};

class PhoneNumberV2 : public PhoneNumbers<PhoneNumberV2, PhoneCountWidth> {
 public:
  static constexpr AttrEncoding attrEncoding{"PhoneNumber", 0x3020001, "Phone Number"};

  static bool ReadCount(const Context& context, BitSpan& bits, uint32_t& count) {
    const int32_t width = context.common.width;
    if (width > 0) count = bits.read(static_cast<unsigned>(width));
    if (width == 0) count = 1;
    return width >= 0;
  }
  static bool ReadNumber(BitSpan& bits, std::string* number) {
    constexpr uint32_t textMark = 15;  // in place of the second digit
    if (bits.peek(4) != textMark) return readPackedDigits(bits, number);
    return bits.skip(4) && PFAttrHelper::ReadVString(bits, number);
  }
};

}  // namespace

std::vector<RegisterAttrImpl> PhoneNumberPlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<PhoneNumber>>(),
          RegisterAttrImpl::Of<AttrImpl<PhoneNumberV1>>(),
          RegisterAttrImpl::Of<AttrImpl<PhoneNumberV2>>()};
}

}  // namespace Qz::MapDb
