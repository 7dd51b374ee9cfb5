#include "mapdb/attributes/AttrFeatureCode.h"
#include "mapdb/attributes/AttrImgPoi.h"
#include "mapdb/plugins/image/Families.h"
#include "mapdb/plugins/image/Tables.h"

// Small numbers that go with the labels of places.
namespace Qz::MapDb {
namespace {

template <typename Value, typename Family>
class CodedNumber : public CodedValue<Value, Family, uint16_t> {
 public:
  bool ToPlomb(OutputStream* out) override {
    return this->WriteText(out, std::to_string(this->record_));
  }
  uint32_t FromFeature(const FeatureId&) override { return ResultCode::unreadable; }
};

class ImgSubTypeV1 : public CodedNumber<ImgSubTypeV1, AttrPoiSubType> {
 public:
  static constexpr AttrEncoding attrEncoding{"PST", 0x3010000, "PST"};
  uint16_t GetType() const override { return record_; }
};

class IconFeatureCodeV1 : public CodedNumber<IconFeatureCodeV1, AttrFeatureCode> {
 public:
  static constexpr AttrEncoding attrEncoding{"FeatureCode", 0x3010000, "Feature Code"};
  uint16_t GetFeatureCode() const override { return record_; }
};

class ImgPoiAttrs : public AttrValueOf<ImgPoiAttrs, AttrImgPoiAttrs> {
 public:
  static constexpr AttrEncoding attrEncoding{"ImgPoiAttrs", 0x3000000, "ImgPoiAttrs"};

  static bool Walk(const Context&, BitSpan& bits, ImgPoiAttrs* value) {
    const uint32_t both = bits.read(8);
    if (value) value->both_ = static_cast<uint8_t>(both);
    return true;
  }
  void Clear() { both_ = 0; }
  uint8_t GetAC() const override { return both_ & 0xF; }
  uint8_t GetDC() const override { return both_ >> 4; }

  int32_t ToOrvik(OutputStream* out) override { return out && out->WriteBits(&both_, 8) ? 8 : -1; }
  bool ToPlomb(OutputStream* out) override {
    return WriteText(out, std::to_string(GetAC()) + ',' + std::to_string(GetDC()));
  }

 private:
  uint8_t both_ = 0;
};

class Direction : public AttrValueOf<Direction, AttrDirection> {
 public:
  static constexpr AttrEncoding attrEncoding{"Direction", 0x3000100, "Direction", true};

  static bool Walk(const Context&, BitSpan& bits, Direction* value) {
    constexpr uint32_t largest = 0xFFF;
    const uint32_t count = bits.read(16);
    if (!value) return bits.skip(size_t{count} * 16);
    for (uint32_t i = 0; i < count && !bits.failed(); ++i) {
      const uint32_t direction = bits.read(16);
      if (direction > largest) return false;
      value->directions_.push_back(static_cast<uint16_t>(direction));
    }
    return true;
  }
  void Clear() { directions_.clear(); }
  uint32_t GetDirection(const uint16_t** directions) const override {
    return GiveAll(directions_, directions);
  }

 private:
  std::vector<uint16_t> directions_;
};

}  // namespace

std::vector<RegisterAttrImpl> PoiCodePlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<ImgSubTypeV1>>(),
          RegisterAttrImpl::Of<AttrImpl<IconFeatureCodeV1>>(),
          RegisterAttrImpl::Of<AttrImpl<ImgPoiAttrs>>(),
          RegisterAttrImpl::Of<AttrImpl<Direction>>()};
}

}  // namespace Qz::MapDb
