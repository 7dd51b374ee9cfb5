#include "mapdb/attributes/AttrImgPoi.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/image/Families.h"
#include "mapdb/plugins/image/Tables.h"

// The fonts of labels.
namespace Qz::MapDb {
namespace {

template <typename Value, typename Common = NoCommonData>
class FontValue : public AttrValueOf<Value, AttrFont, Common> {
 public:
  void Clear() {
    fontSize_ = 0;
    fontStyle_ = iconSize_ = -1;
  }
  uint16_t GetFontSize() const override { return fontSize_; }
  int32_t GetFontStyle() const override { return fontStyle_; }
  int32_t GetIconSize() const override { return iconSize_; }

 protected:
  uint16_t fontSize_ = 0;
  int32_t fontStyle_ = -1;
  int32_t iconSize_ = -1;
};

class Font : public FontValue<Font> {
 public:
  static constexpr AttrEncoding attrEncoding{"Font", 0x3000100, "Font"};

  static bool Walk(const Context&, BitSpan& bits, Font* value) {
    if (!value) return bits.skip(32);
    value->fontSize_ = static_cast<uint16_t>(bits.read(16));
    value->fontStyle_ = static_cast<int32_t>(bits.read(8));
    value->iconSize_ = static_cast<int32_t>(bits.read(8));
    return true;
  }
};

struct FontInfo {
  static constexpr size_t storedSize = 2;

  uint16_t fontSize = 0;
  uint8_t fontStyle = 0;
  uint8_t iconSize = 0;

  static FontInfo Load(const uint8_t* bytes) {
    BitSpan bits(bytes, storedSize);
    const uint32_t size = bits.read(10), style = bits.read(3), icon = bits.read(3);
    return {static_cast<uint16_t>(size), static_cast<uint8_t>(style), static_cast<uint8_t>(icon)};
  }
};

struct FontTable : CodedRecords<FontInfo> {
  int32_t Load(InputStream& stream, uint32_t offset) {
    StreamCursor in(stream, offset);
    const bool isEmpty = in.read<uint32_t>() == 0 && !in.failed();
    return isEmpty ? 4 : CodedRecords::Load(stream, offset);
  }
};

class FontV1 : public FontValue<FontV1, FontTable> {
 public:
  static constexpr AttrEncoding attrEncoding{"Font", 0x3010000, "Font"};

  // Without a table no font takes any bits. A code that has no font cannot be measured, but reads
  // as a font of size 0.
  static bool Walk(const Context& context, BitSpan& bits, FontV1* value) {
    FontInfo font;
    const bool isFound =
        context.common.table.empty() || context.common.decoder.FromBits(bits, font);
    if (!value) return isFound;
    value->fontSize_ = font.fontSize;
    value->fontStyle_ = font.fontStyle;
    value->iconSize_ = font.iconSize;
    return true;
  }

  uint32_t FromFeature(const FeatureId& feature) override {
    AttrFont* other = nullptr;
    if (FindAttribute(Reader(), feature, PlombSymbol::ATTRNAME_FONT, other) != 0) return 1;
    fontSize_ = other->GetFontSize();
    fontStyle_ = other->GetFontStyle();
    iconSize_ = other->GetIconSize();
    return fontStyle_ == -1 || iconSize_ == -1 ? ResultCode::unreadable : 0;
  }
};

}  // namespace

std::vector<RegisterAttrImpl> FontPlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<Font>>(), RegisterAttrImpl::Of<AttrImpl<FontV1>>()};
}

}  // namespace Qz::MapDb
