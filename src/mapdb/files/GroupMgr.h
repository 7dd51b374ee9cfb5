#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "mapdb/codecs/FeatureId.h"
#include "mapdb/common/MD5Encoder.h"

namespace Qz::MapDb {

class InputStream;
class OrvikMemoryFile;

// One data file of a database. Its position in the group file is its file id.
struct FileRecord {
  static constexpr size_t storedSize = 148;
  static constexpr size_t textSize = 64;  // of the name and the tag, with an ending zero

  enum Kind : uint16_t { AtOnce = 0, OnDemand = 1 };

  std::string name;  // relative to the group file's folder
  Md5Result digest{};
  uint16_t featSetCount = 0;
  uint16_t kind = AtOnce;
  std::string tag;  // the region it belongs to
};

// Reading replaces the contents and answers false when the list is not all there or is empty;
// writing appends and answers the number of bytes, 0 on failure. So do the two lists below.
class FileRecordList {
 public:
  bool FromFile(InputStream& stream, uint32_t offset);
  uint32_t WriteToFile(OrvikMemoryFile& file) const;

  bool AddTail(const FileRecord& record);  // false when the name is taken
  bool UpdateMd5(uint32_t fileId, const Md5Result& digest);
  bool UpdateFileTag(uint32_t fileId, const std::string& tag);

  const std::vector<FileRecord>& GetRecords() const { return records_; }

 private:
  std::vector<FileRecord> records_;
};

// The attribute names of a feature type, at most 31 characters each.
class AttrNameList {
 public:
  static constexpr size_t textSize = 32;
  static constexpr uint32_t noGroup = 0xFFFFFFFF;

  bool FromFile(InputStream& stream, uint32_t offset);
  uint32_t WriteToFile(OrvikMemoryFile& file) const;

  uint32_t AddName(const std::string& name);  // its index, old or new
  uint32_t FindName(const std::string& name) const;
  void RemoveName(const std::string& name);
  void Clear() { names_.clear(); }

  uint32_t GetNameCount() const { return static_cast<uint32_t>(names_.size()); }
  const char* GetName(uint32_t index) const {
    return index < names_.size() ? names_[index].c_str() : nullptr;
  }

 private:
  std::vector<std::string> names_;
};

struct FeatAttribute {
  FeatType type;
  AttrNameList names;
};

class FeatAttrList {
 public:
  bool FromFile(InputStream& stream, uint32_t offset);
  uint32_t WriteToFile(OrvikMemoryFile& file) const;

  // Adds the names that the type lacks.
  void AddAttrNameList(const FeatType& type, const AttrNameList& names);
  // Of the first entry of the type, or null.
  AttrNameList* GetAttrNameList(const FeatType& type);
  const std::vector<FeatAttribute>& GetEntries() const { return entries_; }

 private:
  std::vector<FeatAttribute> entries_;
};

// The group file of a database: its data files, and the attribute names whose order numbers the
// attributes of the whole database. Read once and thrown away.
class GroupMgr {
 public:
  uint32_t OpenFile(const std::string& path);  // a result code
  bool WriteToFile(const std::string& path) const;
  bool IsOpen() const { return opened_; }

  FileRecordList files;
  FeatAttrList attributes;

 private:
  bool opened_ = false;
};

}  // namespace Qz::MapDb
