#include "mapdb/attributes/AttrImgPoi.h"
#include "mapdb/codecs/GroupDecoder.h"
#include "mapdb/plugins/image/Families.h"
#include "mapdb/plugins/image/Tables.h"
#include "mapdb/plugins/image/VIndexDictDecoder.h"

// By what symbols the map shows places.
namespace Qz::MapDb {
namespace {

template <typename Value, typename Common = NoCommonData>
class CategoryTypeValue : public AttrValueOf<Value, AttrCategoryType, Common> {
 public:
  void Clear() {
    mainType_ = 0;
    subType_.clear();
  }
  uint8_t GetMainType() const override { return mainType_; }
  const char* GetSubType() const override { return subType_.c_str(); }

 protected:
  uint8_t mainType_ = 0;
  std::string subType_;
};

class CategoryType : public CategoryTypeValue<CategoryType> {
 public:
  static constexpr AttrEncoding attrEncoding{"CategoryType", 0x3000000, "category type", true};

  static bool Walk(const Context&, BitSpan& bits, CategoryType* value) {
    const uint32_t mainType = bits.read(8);
    const std::string_view subType = ReadZeroEnded(bits);
    if (!value) return true;
    value->mainType_ = static_cast<uint8_t>(mainType);
    value->subType_ = subType;
    return true;
  }

  int32_t ToOrvik(OutputStream* out) override {
    if (!out || subType_.empty()) return -1;
    const auto padding = static_cast<int32_t>(out->ByteAlign());
    if (!out->WriteBytes(&mainType_, 1)) return -1;
    const int32_t bits = WriteAlignedText(*out, subType_);
    return bits < 0 ? -1 : padding + 8 + bits;
  }
};

struct CategoryTypeTables : FixedCommonData {
  std::vector<uint8_t> table;
  GroupDecoder subTypes;
  VIndexDictDecoder<uint8_t> mainTypes;

  // Without the first table the second one is not there either.
  int32_t Load(InputStream& stream, uint32_t offset) {
    StreamCursor in(stream, offset);
    const auto size = in.read<uint32_t>();
    table = in.bytes(size);
    if (in.failed()) return -1;
    if (size > 0 && (!subTypes.Init(table.data(), size) || !mainTypes.ReadFrom(in))) return -1;
    return static_cast<int32_t>(in.position() - offset);
  }
};

// A number, or the character of a negative one.
std::string labelPart(int32_t part) {
  if (part < 0) return {static_cast<char>(0u - static_cast<uint32_t>(part))};
  return std::to_string(part);
}

class CategoryTypeV1 : public CategoryTypeValue<CategoryTypeV1, CategoryTypeTables> {
 public:
  static constexpr AttrEncoding attrEncoding{"CategoryType", 0x3010000, "category type"};

  static bool Walk(const Context& context, BitSpan& bits, CategoryTypeV1* value) {
    const CategoryTypeTables& tables = context.common;
    if (!value)
      bits.skip(tables.mainTypes.Width());
    else if (!tables.mainTypes.DecodeFrom(bits, value->mainType_))
      return false;

    int32_t parts[2];
    if (!tables.subTypes.FromBitsSeq(bits, 2, parts) || parts[0] == 0) return false;
    if (!value) return true;
    value->subType_ = labelPart(parts[0]);
    if (parts[1] != 0) value->subType_ += '.' + labelPart(parts[1]);
    return true;
  }
};

}  // namespace

std::vector<RegisterAttrImpl> CategoryTypePlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<CategoryType>>(),
          RegisterAttrImpl::Of<AttrImpl<CategoryTypeV1>>()};
}

}  // namespace Qz::MapDb
