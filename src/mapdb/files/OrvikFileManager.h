#pragma once

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "mapdb/codecs/FeatureId.h"
#include "mapdb/files/OrvikFile.h"
#include "mapdb/geometry/BinRectangle.h"

namespace Qz::MapDb {

class FeatAttrList;
class IoLayer;
class OrvikEnv;
class OrvikLastError;
struct FileRecord;

// One attribute of a feature type. Its id is the same in all data files.
struct AttributeKey {
  char name[32] = {};
  uint32_t id = 0xFFFFFFFF;
};

// What is known of one file of the group file.
struct OrvikTagFileInfo {
  enum Status : uint32_t { Unknown = 0, Open = 1, NotOpen = 2, Missing = 3, Failed = 4 };

  uint16_t fileId = 0;
  ORVIK_OPEN_MODE mode = ORVIK_OPEN_MODE::None;
  uint32_t kind = 0;
  std::string tag;
  std::string path;
  Md5Result digest{};
  uint16_t firstFeatSet = 0;
  uint16_t featSetCount = 0;
  std::atomic<uint32_t> status{NotOpen};
  // Inode, size and time of the file that was found damaged: that one is not read again.
  std::optional<std::array<int64_t, 4>> refused;
};

// The catalogue of one database: its data files, its feature sets and the ids of all attributes.
// It holds either the files of one group file or loose ones.
//
// Opening and Reset happen under the dataset's lock. Everything else may be called by all readers
// at any time: once a group file is open the tables keep their size, and a feature set is complete
// before its slot shows it.
class OrvikFileManager {
 public:
  explicit OrvikFileManager(OrvikEnv* env) : env_(env) {}

  // Result codes.
  uint32_t OpenGrpFile(OrvikLastError* lastError, IoLayer& ioLayer, const std::string& path,
                       ORVIK_OPEN_MODE mode);
  uint32_t OpenFile(OrvikLastError* lastError, IoLayer& ioLayer, const std::string& path,
                    ORVIK_OPEN_MODE mode);
  uint32_t OpenFileByFileID(OrvikLastError* lastError, IoLayer& ioLayer, uint16_t fileId);
  uint32_t OpenFileByTag(OrvikLastError* lastError, IoLayer& ioLayer, const char* tag);
  uint32_t OpenFileByFSID(OrvikLastError* lastError, IoLayer& ioLayer, uint16_t featSetId);
  void Reset(IoLayer& ioLayer);

  // Only files of active regions open on demand. Changed under the dataset's lock.
  size_t SetActiveRegion(const std::vector<std::string>& tags);
  const std::vector<std::string>& GetActiveRegion() const { return activeRegions_; }
  void SetAllRegionActive();
  bool IsRegionActive(const std::string& tag) const;

  uint32_t GetTagFileStatus(uint16_t fileId) const;
  // The files that bear a tag, in file order; null for an unknown tag.
  const std::vector<OrvikTagFileInfo*>* GetFileIdByTag(const std::string& tag) const;
  bool HasFilesOnDemand() const { return hasFilesOnDemand_; }
  // Changes with each file that opens, to a number that no other catalogue of the process has had.
  uint32_t GetGeneration() const { return generation_.load(std::memory_order_acquire); }

  size_t GetFileNumber() const { return files_.size(); }
  const OrvikFile* GetFile(uint16_t fileId) const;  // null while it is not open
  uint16_t GetFeatSetNumber() const { return static_cast<uint16_t>(featSets_.size()); }
  const FeatSetItem* GetFeatSetItem(uint16_t featSetId) const;  // null while its file is not open
  const FeatSetBase* GetFeatSet(uint16_t featSetId) const;
  // The box around the open feature sets of a type; false when there is none.
  bool GetCoverage(const FeatType& type, BinRectangle& rectangle) const;

  std::vector<FeatType> GetFeatTypeList() const;
  // In the order of their ids; null for an unknown type.
  const std::vector<AttributeKey>* GetAttrKeyList(const FeatType& type) const;
  const AttributeKey* FindAttrKey(const FeatType& type, uint32_t id) const;
  const AttributeKey* FindAttrKey(const FeatType& type, const char* name) const;

 private:
  struct KeyRow {
    FeatType type;
    std::vector<AttributeKey> keys;  // by id
    std::vector<uint8_t> byName;     // the ids in the order of the names

    const AttributeKey* find(const char* name) const;
    void add(const char* name);
  };
  // What readers may look at while another thread fills it.
  template <typename Thing>
  using Slots = std::deque<std::atomic<Thing*>>;

  uint32_t OpenGroup(OrvikLastError* lastError, IoLayer& ioLayer, const std::string& path,
                     ORVIK_OPEN_MODE mode);
  uint32_t OpenRecord(OrvikLastError* lastError, IoLayer& ioLayer, const FileRecord& record,
                      const std::string& folder, ORVIK_OPEN_MODE mode);
  uint32_t OpenTaggedFile(OrvikLastError* lastError, IoLayer& ioLayer, OrvikTagFileInfo* info);
  bool AddFeatSets(const OrvikFile& file, uint16_t firstSlot, uint16_t count);
  void Publish(IoLayer& ioLayer, std::unique_ptr<OrvikFile> file);
  void FillGlobalKeyTable(const FeatAttrList& list);
  uint32_t UpdateAttrMapping(const FeatSetItem& item);
  const KeyRow* FindRow(const FeatType& type) const;
  KeyRow& FindOrAddRow(const FeatType& type);

  OrvikEnv* env_;
  bool groupOpened_ = false;
  bool hasFilesOnDemand_ = false;
  std::atomic<uint32_t> generation_{0};
  std::vector<std::unique_ptr<OrvikFile>> owned_;
  Slots<const OrvikFile> files_;       // by file id
  Slots<const FeatSetItem> featSets_;  // by feature-set id
  std::deque<KeyRow> keyRows_;
  std::vector<std::unique_ptr<OrvikTagFileInfo>> infos_;  // by file id
  std::map<std::string, std::vector<OrvikTagFileInfo*>> infosByTag_;
  std::vector<std::string> activeRegions_;
};

}  // namespace Qz::MapDb
