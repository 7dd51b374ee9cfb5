#include <string>
#include <vector>

#include "mapdb/attributes/AttrCategories.h"
#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/codecs/GroupDecoder.h"
#include "mapdb/codecs/VString.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/plugins/Stored.h"
#include "mapdb/plugins/places/Families.h"
#include "mapdb/plugins/places/NumberKeys.h"
#include "mapdb/plugins/places/PFAttrHelper.h"

namespace Qz::MapDb {
namespace {

constexpr const char* categoryString = "Category String";

// The categories themselves are the keys of the index.
template <typename Id, uint32_t (AttrCategoryString::*Get)(const Id**) const>
struct CategoryKeys : NoCommonData {
  bool KeysForQuery(const char* query, AttrKeys& keys) const {
    AddNumbers(query, false, keys);
    return true;
  }
  bool KeysForAttribute(OrvikReader* reader, const FeatureId& id, AttrKeys& keys) const {
    AttrCategoryString* value = nullptr;
    FindAttribute(reader, id, categoryString, value);
    const Id* ids = nullptr;
    const uint32_t count = value ? (value->*Get)(&ids) : 0;
    for (uint32_t i = 0; i < count; ++i)
      if (!keys.add(static_cast<uint32_t>(ids[i]))) return false;
    return true;
  }
};

class CategoryStringV1
    : public AttrValueOf<CategoryStringV1, AttrCategoryString,
                         CategoryKeys<uint16_t, &AttrCategoryString::GetCategories>> {
 public:
  static constexpr AttrEncoding attrEncoding{"CategoryString", 0x3000001, "category string", true};

  static bool Walk(const Context&, BitSpan& bits, CategoryStringV1* value) {
    const uint32_t count = bits.read(8);
    if (!value) return bits.skip(size_t{16} * count);
    for (uint32_t left = count; left > 0; --left) value->Add(static_cast<uint16_t>(bits.read(16)));
    return true;
  }
  void Clear() {
    ids_.clear();
    wideIds_.clear();
  }
  uint32_t GetCategories(const uint16_t** ids) const override { return GiveAll(ids_, ids); }
  uint32_t GetCategories32(const int32_t** ids) const override { return GiveAll(wideIds_, ids); }

  int32_t ToOrvik(OutputStream* out) override {
    if (!out || ids_.size() > 0xFF) return -1;
    std::string bytes(1, static_cast<char>(ids_.size()));
    for (const uint16_t id : ids_) AppendLittle(bytes, id);
    return WriteAligned(*out, bytes);
  }
  uint32_t FromFeature(const FeatureId& feature) override {
    AttrCategoryString* other = nullptr;
    if (FindAttribute(Reader(), feature, categoryString, other) != 0) return 1;
    const uint16_t* ids = nullptr;
    const uint32_t count = other->GetCategories(&ids);
    const std::vector<uint16_t> copy(ids, ids + count);  // the other value may be this one
    Clear();
    for (const uint16_t id : copy) Add(id);
    return 0;
  }

 private:
  void Add(uint16_t id) {
    constexpr int32_t special = -100;
    ids_.push_back(id);
    wideIds_.push_back(id == 0xFFFF ? special : id);
  }

  std::vector<uint16_t> ids_;
  std::vector<int32_t> wideIds_;
};

class CategoryStringV2
    : public AttrValueOf<CategoryStringV2, AttrCategoryString,
                         CategoryKeys<int32_t, &AttrCategoryString::GetCategories32>> {
 public:
  static constexpr AttrEncoding attrEncoding{"CategoryString", 0x3010001, "category string"};

  static bool Walk(const Context&, BitSpan& bits, CategoryStringV2* value) {
    VInt32 count, id;
    if (!count.FromBits(bits) || count.value < 0) return false;
    for (int32_t left = count.value; left > 0; --left) {
      if (!id.FromBits(bits)) return false;
      if (value) value->ids_.push_back(id.value);
    }
    return true;
  }
  void Clear() { ids_.clear(); }
  uint32_t GetCategories(const uint16_t** ids) const override { return *ids = nullptr, 0; }
  uint32_t GetCategories32(const int32_t** ids) const override { return GiveAll(ids_, ids); }

  int32_t ToOrvik(OutputStream* out) override {
    BitWriter bits;
    VInt32{static_cast<int32_t>(ids_.size())}.ToBits(bits);
    for (const int32_t id : ids_) VInt32{id}.ToBits(bits);
    return out && out->WriteBits(bits.bytes().data(), bits.position())
               ? static_cast<int32_t>(bits.position())
               : -1;
  }

 private:
  std::vector<int32_t> ids_;
};

class CategoryIdCodes {
 public:
  int32_t Load(InputStream& stream, uint32_t offset) {
    StreamCursor in(stream, offset);
    table_ = in.bytes(in.read<uint16_t>());
    if (in.failed() || !codes.Init(table_.data(), table_.size())) return -1;
    return static_cast<int32_t>(in.position() - offset);
  }
  bool KeysForQuery(const char* query, AttrKeys& keys) const {
    AddNumbers(query, false, keys);
    return true;
  }

  GroupDecoder codes;

 private:
  std::vector<uint8_t> table_;
};

class CategoryComposition
    : public AttrValueOf<CategoryComposition, AttrCategoryComposition, CategoryIdCodes> {
 public:
  static constexpr AttrEncoding attrEncoding{"CategoryComp", 0x3000000, "category comp"};

  static bool Walk(const Context& context, BitSpan& bits, CategoryComposition* value) {
    const uint32_t present = bits.read(3);
    for (unsigned i = 0; i < 3; ++i) {
      int32_t id = noCategory;
      if (present >> i & 1 && !context.common.codes.FromBits(bits, id)) return false;
      if (value) value->ids_[i] = id;
    }
    return true;
  }
  void Clear() { ids_[0] = ids_[1] = ids_[2] = noCategory; }
  int32_t GetCategoryId() const override { return ids_[0]; }
  int32_t GetCategoryId2() const override { return ids_[1]; }
  int32_t GetCategoryId3() const override { return ids_[2]; }
  int32_t GetRelevance(const char*) override { return 0; }

  uint32_t FromFeature(const FeatureId& feature) override {
    constexpr const char* names[] = {PlombSymbol::ATTRNAME_CATEGORY_ID,
                                     PlombSymbol::ATTRNAME_CATEGORY_ID2,
                                     PlombSymbol::ATTRNAME_CATEGORY_ID3};
    Clear();
    for (size_t i = 0; i < 3; ++i) {
      ids_[i] = PFAttrHelper::GetFeatureCategoryId(Reader(), feature, names[i]);
      if (ids_[0] == noCategory) return 1;
    }
    return 0;
  }

 private:
  int32_t ids_[3] = {noCategory, noCategory, noCategory};
};

class CategoryIdStd : public AttrValueOf<CategoryIdStd, AttrCategoryId> {
 public:
  static constexpr AttrEncoding attrEncoding{"CategoryID", 0x3000000, "category id"};

  static bool Walk(const Context&, BitSpan& bits, CategoryIdStd* value) {
    const int32_t id = bits.readSigned(32);
    if (value) value->id_ = id;
    return true;
  }
  void Clear() { id_ = 0; }
  int32_t GetCategoryId() const override { return id_; }
  int32_t GetRelevance(const char*) override { return 0; }

 private:
  int32_t id_ = 0;
};

}  // namespace

std::vector<RegisterAttrImpl> CategoryPlugins() {
  return {RegisterAttrImpl::Of<AttrImpl<CategoryStringV1>>(),
          RegisterAttrImpl::Of<AttrImpl<CategoryStringV2>>(),
          RegisterAttrImpl::Of<AttrImpl<CategoryComposition>>(),
          RegisterAttrImpl::Of<AttrImpl<CategoryIdStd>>()};
}

}  // namespace Qz::MapDb
