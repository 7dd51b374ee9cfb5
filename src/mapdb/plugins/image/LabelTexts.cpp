#include <cstring>

#include "mapdb/attributes/AttrImgPoi.h"
#include "mapdb/codecs/RoadName.h"
#include "mapdb/plomb/PlombObject.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/image/Families.h"
#include "mapdb/plugins/image/Tables.h"
#include "mapdb/plugins/image/VIndexDictDecoder.h"

// What is written on the labels of places, and the countries that these lie in.
namespace Qz::MapDb {
namespace {

template <typename Value, typename Family, typename Common = NoCommonData>
class TextValue : public AttrValueOf<Value, Family, Common> {
 public:
  void Clear() { text_.clear(); }
  bool ToPlomb(OutputStream* out) override {
    std::string text = text_;
    PlombPreCoder::Encode(text);
    return this->WriteText(out, text);
  }

 protected:
  std::string text_;
};

// The text as it is, with an ending zero.
template <typename Value, typename Family>
class PlainText : public TextValue<Value, Family> {
 public:
  static bool Walk(const AttrContext<NoCommonData>&, BitSpan& bits, PlainText* value) {
    const std::string_view text = ReadZeroEnded(bits);
    if (value) value->text_ = text;
    return true;
  }
  int32_t ToOrvik(OutputStream* out) override {
    return out && !this->text_.empty() ? WriteAlignedText(*out, this->text_) : -1;
  }
  bool FromPlomb(const char* text, size_t length) override {
    if (!text || length == 0) return false;
    this->text_.assign(text, length);
    return true;
  }
};

class Country : public PlainText<Country, AttrCountry> {
 public:
  static constexpr AttrEncoding attrEncoding{"Country", 0x3000000, "Country", true};
  const char* GetCountry() const override { return text_.c_str(); }
};

class ImgContent : public PlainText<ImgContent, AttrImgContent> {
 public:
  static constexpr AttrEncoding attrEncoding{"ImgContent", 0x3000000, "ImgContent", true};
  const char* GetImgContent() const override { return text_.c_str(); }
};

struct CountryTag {
  static constexpr size_t storedSize = 4;

  char text[storedSize + 1] = {};

  static CountryTag Load(const uint8_t* bytes) {
    CountryTag tag;
    std::memcpy(tag.text, bytes, storedSize);
    return tag;
  }
};

struct CountryTags : FixedCommonData {
  VIndexDictDecoder<CountryTag> tags;

  int32_t Load(InputStream& stream, uint32_t offset) {
    StreamCursor in(stream, offset);
    return tags.ReadFrom(in) ? static_cast<int32_t>(in.position() - offset) : -1;
  }
};

class CountryV1 : public TextValue<CountryV1, AttrCountry, CountryTags> {
 public:
  static constexpr AttrEncoding attrEncoding{"Country", 0x3010000, "Country"};

  // A number without a country is none.
  static bool Walk(const Context& context, BitSpan& bits, CountryV1* value) {
    CountryTag tag;
    context.common.tags.DecodeFrom(bits, tag);
    if (value) value->text_ = tag.text;
    return true;
  }
  const char* GetCountry() const override { return text_.c_str(); }
};

struct ContentWords {
  NameToolkit::Decoder decoder;

  int32_t Load(InputStream& stream, uint32_t offset) {
    NameToolkit::CoderParam param;
    const int64_t size = offset > 0 ? param.Load(&stream, offset) : -1;
    decoder.Init(param);  // where it fails the file still opens, and no text can be read
    return static_cast<int32_t>(size);
  }
};

class ImgContentV1 : public TextValue<ImgContentV1, AttrImgContent, ContentWords> {
 public:
  static constexpr AttrEncoding attrEncoding{"ImgContent", 0x3010000, "ImgContent"};

  static bool Walk(const Context& context, BitSpan& bits, ImgContentV1* value) {
    const NameToolkit::Decoder& decoder = context.common.decoder;
    return value ? decoder.Decode(bits, value->text_) : bits.skip(decoder.BitSize(bits));
  }
  const char* GetImgContent() const override { return text_.c_str(); }

  // A label without a text stays one.
  uint32_t FromFeature(const FeatureId& feature) override {
    AttrImgContent* other = nullptr;
    FindAttribute(Reader(), feature, PlombSymbol::ATTRNAME_NAME, other);
    text_ = other ? std::string(other->GetImgContent()) : "";
    return 0;
  }
};

}  // namespace

std::vector<RegisterAttrImpl> LabelTextPlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<ImgContent>>(),
          RegisterAttrImpl::Of<AttrImpl<ImgContentV1>>(), RegisterAttrImpl::Of<AttrImpl<Country>>(),
          RegisterAttrImpl::Of<AttrImpl<CountryV1>>()};
}

}  // namespace Qz::MapDb
