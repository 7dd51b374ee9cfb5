#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "mapdb/codecs/FeatureId.h"
#include "mapdb/common/InputStream.h"
#include "mapdb/common/MD5Encoder.h"
#include "mapdb/files/FeatSetBase.h"

namespace Qz::MapDb {

class IoLayer;
class OrvikEnv;
class OrvikLastError;

namespace OrvikSymbol {
inline constexpr const char* ORVIK_FILE_EXTENSION = ".orvik";
inline constexpr const char* ORVIK_GROUP_EXTENSION = ".grp";
inline constexpr const char* PARTIAL_POLYGON = "Partial Polygon";
inline constexpr const char* PARTIAL_POLYLINE = "Partial Polyline";
}  // namespace OrvikSymbol

// The first bytes of a data file.
struct OrvikHeader {
  static constexpr size_t storedSize = 28;
  static constexpr uint32_t magicNumber = 0x4F5256FE;
  static constexpr uint32_t firstVersion = 0x01000000;

  uint32_t magic = 0;
  uint32_t versions[3] = {};
  uint32_t notesOffset = 0;     // 0: no notes
  uint32_t featSetsOffset = 0;  // of the feature-set table
  uint32_t digestOffset = 0;    // 16 bytes before the end

  static OrvikHeader Load(const uint8_t* bytes);
};

// An entry of a data file's feature-set table.
struct FeatSetInfo {
  static constexpr size_t storedSize = 20;

  FeatType type;
  uint8_t geometryKind = 0;  // the kind of iterator that walks it
  uint32_t offset = 0;       // of the feature set's header

  static FeatSetInfo Load(const uint8_t* bytes);
};

// An opened feature set with what a query chooses it by.
struct FeatSetItem {
  uint8_t geometryKind;
  uint16_t fileId;
  std::unique_ptr<FeatSetBase> featSet;
  FeatType type;
  std::string tag;
};

struct Note {
  std::string name;
  std::string value;
};

// One data file: its header and its feature sets. Opened once, by the file manager, and only read
// afterwards; it keeps no stream, so its reads take the caller's.
class OrvikFile {
 public:
  // How the file belongs to its dataset.
  enum Kind : int32_t { AtOnce = 0, OnDemand = 1, Alone = 2 };

  OrvikFile(uint16_t fileId, int32_t kind, std::string tag);

  // A result code; lastError receives the text of a missing plugin. The file's magic, size and
  // digest are not checked: OrvikReader::VerifyFileIntegrity does that.
  uint32_t OpenFile(OrvikLastError* lastError, OrvikEnv* env, IoLayer& ioLayer,
                    const std::string& path, ORVIK_OPEN_MODE mode);
  void ReleaseFeatSet() { items_.clear(); }

  uint32_t GetNotes(InputStream* stream, std::vector<Note>& notes) const;
  uint32_t GetFeatureSets(InputStream* stream, std::vector<FeatSetInfo>& infos) const;
  // The digest that the file carries, as it was read on opening; none when the file is too short.
  const std::optional<Md5Result>& GetChecksum() const { return checksum_; }

  uint16_t GetFileId() const { return fileId_; }
  int32_t GetKind() const { return kind_; }
  const std::string& GetPath() const { return path_; }  // empty until the file is open
  const std::string& GetTag() const { return tag_; }
  const OrvikHeader& GetHeader() const { return header_; }
  const std::vector<std::unique_ptr<FeatSetItem>>& GetItems() const { return items_; }

 private:
  uint32_t Initialize(OrvikLastError* lastError, InputStream& stream, OrvikEnv* env);

  uint16_t fileId_;
  int32_t kind_;
  std::string tag_;
  std::string path_;
  OrvikHeader header_;
  std::optional<Md5Result> checksum_;
  std::vector<std::unique_ptr<FeatSetItem>> items_;
};

}  // namespace Qz::MapDb
