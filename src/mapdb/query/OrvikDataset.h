#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "mapdb/common/OrvikLastError.h"
#include "mapdb/files/IoLayer.h"
#include "mapdb/files/OrvikFileManager.h"

namespace Qz::MapDb {

class OrvikEnv;
class OrvikReader;

// One opened database and the readers that it lends. Any thread may borrow a reader; the reader
// then belongs to that thread until it is given back. The sizes and the group file are set before
// the dataset is shared.
class OrvikDataset {
 public:
  // Holds a reference to the environment.
  explicit OrvikDataset(OrvikEnv* env, std::string name = "");
  ~OrvikDataset();
  OrvikDataset(const OrvikDataset&) = delete;
  OrvikDataset& operator=(const OrvikDataset&) = delete;

  // Bytes that each new reader may cache.
  size_t fileCacheBytes = 0;
  size_t featureCacheBytes = 0;
  size_t attrIndexCacheBytes = 0;
  ORVIK_OPEN_MODE openMode = ORVIK_OPEN_MODE::Memory;

  const std::string& GetName() const { return name_; }

  // Result codes. Loose files are for a standalone reader's own dataset.
  uint32_t OpenGrpFile(const std::string& path, ORVIK_OPEN_MODE mode);
  uint32_t OpenFile(const std::string& path, ORVIK_OPEN_MODE mode);
  uint32_t OpenFileByFileID(uint16_t fileId);
  uint32_t OpenFileByTag(const char* tag);  // null: all
  uint32_t OpenFileByFSID(uint16_t featSetId);

  // An idle reader with all that it has cached, or a new one; null when it cannot be set up. It is
  // the dataset's: give it back, with destroy when its memory is wanted. Unknown readers are
  // ignored.
  OrvikReader* GetOrvikReader();
  void ReleaseOrvikReader(const OrvikReader* reader, bool destroy);

  std::unique_ptr<IoHandle> GenHandle(const IoHandle* previous);

  // The regions, told by their tags, whose files may open on demand. All of them at first.
  size_t SetActiveRegion(const std::vector<std::string>& tags);
  std::vector<std::string> GetActiveRegion() const;

  const OrvikFileManager& GetFileManager() const { return files_; }
  OrvikLastError GetLastErrorInfo() const;

 private:
  struct Lent {
    bool inUse;
    std::unique_ptr<OrvikReader> reader;
  };

  OrvikEnv* const env_;
  const std::string name_;

  mutable std::mutex filesLock_;  // guards the next three while files open
  OrvikLastError lastError_;
  IoLayer ioLayer_;
  OrvikFileManager files_;

  std::mutex readersLock_;  // never held while files open
  std::vector<Lent> readers_;
};

// The datasets of the process, by name.
class OrvikDatasetPool {
 public:
  static OrvikDatasetPool* GetInstance();

  // The pool owns its datasets. One that bears the name already is destroyed.
  OrvikDataset* CreateDataset(const std::string& name, OrvikEnv* env);
  OrvikDataset* CreateDataset(OrvikEnv* env);  // under a new name
  OrvikDataset* GetDataset(const std::string& name);
  // Destroys the dataset with all its readers, which nobody may use any more.
  void Remove(const std::string& name);

 private:
  std::mutex lock_;  // taken before any lock of a dataset
  std::map<std::string, std::unique_ptr<OrvikDataset>> datasets_;
};

}  // namespace Qz::MapDb
