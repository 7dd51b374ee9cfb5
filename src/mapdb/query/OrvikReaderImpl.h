#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "mapdb/attributes/AttrImplBase.h"
#include "mapdb/codecs/FeatureId.h"
#include "mapdb/common/ResultCode.h"
#include "mapdb/files/AttrObjectCache.h"
#include "mapdb/files/CacheManager.h"
#include "mapdb/files/FileCache.h"
#include "mapdb/files/IoLayer.h"
#include "mapdb/geometry/BinRectangle.h"
#include "mapdb/query/IteratorManager.h"

namespace Qz::MapDb {

class AttrIdxCache;
class AttrIndex2ndLvBlock;
class AttrIndex3rdLvBlock;
class FeatSetBase;
class OrvikDataset;
class OrvikEnv;
class OrvikReader;
class SecondLevelBlock;
class SpatialIndexTwoLevel;

// The query engine of one reader: its open streams, caches, iterators and the value objects that it
// decodes into. Data files open when they are first touched. Used by one thread at a time.
class OrvikReaderImpl {
 public:
  OrvikReaderImpl(const OrvikReaderImpl&) = delete;
  OrvikReaderImpl& operator=(const OrvikReaderImpl&) = delete;

  // Result codes. Only a standalone reader, which owns its dataset, opens a database itself.
  uint32_t OpenGrpFile(const std::string& path, ORVIK_OPEN_MODE mode, size_t fileCacheBytes,
                       size_t featureCacheBytes, size_t attrIndexCacheBytes);
  uint32_t OpenFile(const std::string& path, ORVIK_OPEN_MODE mode);
  uint32_t OpenFileByTags(const char* tags);  // null: all files
  uint32_t OpenFileByFileID(uint16_t fileId);
  uint32_t OpenFileByFSID(uint16_t featSetId);

  // Joins the dataset that lends this reader; false when it cannot be set up.
  bool Attach(OrvikDataset* dataset);
  bool SetCacheSize(size_t fileCacheBytes, size_t featureCacheBytes, size_t attrIndexCacheBytes);

  OrvikReader* GetReader() const { return reader_; }
  OrvikDataset* GetDataset() const { return dataset_; }
  IteratorManager& GetIteratorManager() { return iterators_; }

  // Feature sets and this reader's streams of their files, which open when needed; null when there
  // is none.
  uint16_t GetFeatSetNumber() const;
  const FeatSetBase* GetFeatSet(uint16_t featSetId);
  InputStream* GetFeatSetStream(uint16_t featSetId);
  InputStream* GetInputStream(uint16_t fileId);

  // The value belongs to the reader, which overwrites it when it next reads this attribute of a
  // feature of the same set. Null when the feature has none.
  AttrValue* GetFeatureAttribute(const FeatureId& id, uint32_t attrId);
  // Decodes into the caller's value, which the attribute's codec must have made.
  bool GetFeatureAttribute(const FeatureId& id, uint32_t attrId, AttrValue* value) {
    return Decode(id, attrId, value) >= 0;
  }
  // The same; the bits that the field takes, negative when the feature has none.
  int32_t Decode(const FeatureId& id, uint32_t attrId, AttrValue* value);
  // Fills one value for each id, null for an absent attribute.
  bool GetFeatureAttributes(const FeatureId& id, const uint32_t* attrIds, size_t count,
                            AttrValue** values);
  bool IsAttrExist(const FeatureId& id, uint32_t attrId);
  // The object that this attribute is decoded into, by the attribute's number in its set.
  AttrValue* GetAttrValue(uint16_t featSetId, uint32_t number);
  // Keeps up to capacity decoded values of an attribute in each feature set of the type.
  bool AddAttrObjectCache(const FeatType& type, const char* attrName, int32_t capacity);

  EncodedFeature GetEncodedFeature(const FeatureId& id);
  // Bytes of the feature set's data file, zeros behind its end; null on failure. Valid until the
  // next raw read.
  const uint8_t* GetRawData(uint16_t featSetId, uint64_t offset, size_t size);

  FeatType GetFeatType(const FeatureId& id);  // empty when there is no such feature set
  // The name of the feature's data file without its folder; null when it cannot be told.
  const char* GetFileName(const FeatureId& id);
  uint32_t GetAttrId(const FeatType& type, const char* attrName) const;  // noAttrId for none
  const char* GetAttrName(const FeatType& type, uint32_t attrId) const;
  const char* GetAttrTypeName(const FeatType& type, uint32_t attrId);
  // 0 when some feature set of the type has an index for the attribute, 2 when none has.
  uint32_t CheckAttrIndex(const FeatType& type, uint32_t attrId);
  bool GetCoverage(const FeatType& type, BinRectangle& rectangle, const char* tags);
  void Coverage(uint16_t featSetId, BinRectangle& rectangle);

  // Spatial keys: all ones when there is no such feature, 2^64 - 2 for a feature without a key.
  uint64_t GetFeatKey(const FeatureId& id);
  uint32_t CheckFeatId(const FeatureId& id);  // 0 when the feature exists
  // The cell of the spatial index that the feature lies in, as SpatialKeyGenerator::QueryQuadcell.
  bool QuadCell(const FeatureId& id, BinPoint& southWest, BinPoint& northEast, unsigned& level,
                bool flag, int depthLimit);
  // The box of the feature set's spatial keys; unchanged when there is no such set.
  void GetSpatialKeyGeneratorBox(uint16_t featSetId, BinPoint& southWest, BinPoint& northEast);

  // Index blocks for the searchers; null or false when they cannot be read. Each is valid until the
  // next block is asked for: ask again instead of keeping one.
  AttrIndex2ndLvBlock* Get2ndLvAttrIndexBlock(uint16_t featSetId, uint32_t number,
                                              uint32_t firstLevelIndex);
  AttrIndex3rdLvBlock* Get3rdLvAttrIndexBlock(uint16_t featSetId, uint32_t number,
                                              uint32_t firstLevelIndex, uint32_t secondLevelIndex);
  bool Get2ndLvSpatialIndexBlock(uint16_t featSetId, uint32_t blockNumber, SecondLevelBlock& block);

 protected:
  OrvikReaderImpl(OrvikEnv* env, OrvikReader* reader, bool standalone);
  ~OrvikReaderImpl();

 private:
  // A feature set as this reader sees it.
  struct OpenFeatSet {
    const FeatSetBase* set = nullptr;  // null until its file is open here
    InputStream* stream = nullptr;
    const SpatialIndexTwoLevel* blocks = nullptr;  // the spatial index when its blocks are cached
    std::vector<AttrValuePtr> values;              // by attribute number, made when first needed
  };

  // A record with the walk over its attributes so far.
  struct Walk {
    FeatureId id;
    uint64_t generation = 0;  // of the buffers that the record lies in
    const uint8_t* mask = nullptr;
    BitSpan fields;
    BitSpan rest;       // from the attribute on that may come next
    uint32_t next = 0;  // its number

    bool has(uint32_t number) const { return mask[number / 8] >> number % 8 & 1; }
    bool pass(int32_t bits);  // false when the record does not hold them
  };
  class Reading;

  OpenFeatSet* FindFeatSet(uint16_t featSetId) {
    const bool isOpen = featSetId < featSets_.size() && featSets_[featSetId].set;
    return isOpen || OpenFileByFSID(featSetId) == ResultCode::success ? &featSets_[featSetId]
                                                                      : nullptr;
  }
  uint32_t Update();  // takes over what the dataset opened since
  bool StartWalk(const OpenFeatSet& open, const FeatureId& id);
  bool WalkTo(const OpenFeatSet& open, const FeatureId& id, uint32_t number);
  int32_t DecodeValue(const OpenFeatSet& open, const FeatureId& id, uint32_t number,
                      AttrValue& value);
  EncodedFeature ReadEncoded(const OpenFeatSet& open, uint32_t index);
  AttrValue* ValueOf(OpenFeatSet& open, uint32_t number);
  bool SpatialBlock(const OpenFeatSet& open, uint32_t blockNumber, SecondLevelBlock& block);

  OrvikReader* const reader_;
  std::unique_ptr<OrvikDataset> ownDataset_;  // of a standalone reader
  OrvikDataset* dataset_ = nullptr;
  std::unique_ptr<IoHandle> handle_;
  uint32_t generation_ = 0;  // of the dataset's files when the handle was made
  RetiredBuffers retired_;
  FileCache fileCache_;
  CacheManager featureCache_;
  std::unique_ptr<AttrIdxCache> attrIndexCache_;  // null: off
  std::unique_ptr<AttrIndex2ndLvBlock> secondLevelBlock_;
  std::unique_ptr<AttrIndex3rdLvBlock> thirdLevelBlock_;
  std::vector<OpenFeatSet> featSets_;  // by feature-set id
  AttrObjectCache objects_;
  bool filling_ = false;  // one of these objects
  Walk walk_;             // callers read one feature's attributes one after the other
  IteratorManager iterators_;
};

}  // namespace Qz::MapDb
