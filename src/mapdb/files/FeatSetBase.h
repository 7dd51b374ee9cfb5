#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "mapdb/attributes/AttrMgr.h"
#include "mapdb/codecs/FeatureId.h"
#include "mapdb/geometry/BinRectangle.h"

namespace Qz::MapDb {

class AttributeIndex;
class InputStream;
class OrvikLastError;
class SpatialIndex;

// All features of one type in one data file: their attributes with the codecs that read them, and
// their indexes. An attribute has a number here, its position in the set's tables, and a global id
// that is the same in all feature sets of the type. Set up while its file opens; afterwards all
// readers use it at the same time and nothing changes.
class FeatSetBase {
 public:
  static constexpr uint32_t mappedAttrs = 128;  // only the first attributes have a global id

  FeatSetBase(uint16_t fileId, const AttrMgr* registry);
  ~FeatSetBase();
  FeatSetBase(const FeatSetBase&) = delete;
  FeatSetBase& operator=(const FeatSetBase&) = delete;

  // Reads the set whose header lies at the offset; a result code.
  uint32_t Initialize(OrvikLastError* lastError, InputStream* stream, uint32_t offset);
  void Clean();

  uint16_t GetFileId() const { return fileId_; }
  uint16_t GetId() const { return id_; }
  void SetId(uint16_t id) { id_ = id; }
  const BinRectangle& GetCoverage() const { return coverage_; }

  uint32_t GetAttrCount() const { return static_cast<uint32_t>(attributes_.size()); }
  uint32_t GetAttrId(const char* name) const;  // the number, 0xFFFFFFFF when there is none
  const char* GetAttrName(uint32_t number) const { return attributes_[number].name; }
  // Null for a number that the set does not have.
  const AttrImplBase* GetCodec(uint32_t number) const {
    return number < attributes_.size() ? attributes_[number].codec : nullptr;
  }
  const AttributeIndex* GetAttrIndex(uint32_t number) const {
    return number < attributes_.size() ? attributes_[number].index.get() : nullptr;
  }
  const SpatialIndex* GetSpatialIndex() const { return spatialIndex_.get(); }

  // The number of a global id; -1 for none.
  int32_t GetAttrNumber(uint32_t globalId) const {
    return globalId < mappedAttrs ? numberOfGlobal_[globalId] : -1;
  }
  void MapAttr(uint32_t number, uint32_t globalId);

  // A record begins with the number of its mask, which tells the attributes that follow.
  uint32_t GetMaskIdSize() const { return maskIdSize_; }
  uint32_t GetFeatMaskId(const uint8_t* record) const {
    uint32_t id = record[0];
    for (uint32_t i = 1; i < maskIdSize_; ++i) id |= uint32_t{record[i]} << (8 * i);
    return id;
  }
  // The bits of a mask, attribute a being bit a % 8 of byte a / 8; null for a number that the file
  // has no mask for.
  const uint8_t* GetMask(uint32_t maskId) const {
    return maskId < maskCount_ ? masks_.data() + size_t{maskId} * maskSize_ : nullptr;
  }

 private:
  struct Attribute {
    char name[32] = {};
    EncodingInfo encoding;
    AttrImplBase* codec = nullptr;
    void (*destroy)(AttrImplBase*) = nullptr;
    std::unique_ptr<AttributeIndex> index;
  };

  uint32_t Load(OrvikLastError* lastError, InputStream& stream, uint32_t offset);
  bool ReadTables(InputStream& stream, uint32_t offset);
  uint32_t MakeCodec(OrvikLastError* lastError, InputStream& stream, uint32_t number);

  const AttrMgr* registry_;
  uint16_t fileId_;
  uint16_t id_ = noFeatSet;
  BinRectangle coverage_;
  std::unique_ptr<SpatialIndex> spatialIndex_;
  std::vector<Attribute> attributes_;
  std::vector<uint8_t> masks_;
  uint32_t maskCount_ = 0;
  uint32_t maskSize_ = 0;    // bytes
  uint32_t maskIdSize_ = 1;  // bytes
  std::array<int32_t, mappedAttrs> numberOfGlobal_;
};

}  // namespace Qz::MapDb
