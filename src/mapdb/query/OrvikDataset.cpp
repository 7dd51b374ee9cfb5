/*
 * Opens the files of a database, lends readers over them and keeps the process-wide pool of named
 * datasets. File operations run under filesLock_, while the list of readers has readersLock_, so
 * borrowing an idle reader does not wait for a file to open. A reader given back stays in the list
 * with its caches unless its destruction is asked for.
 */
#include "mapdb/query/OrvikDataset.h"

#include <algorithm>

#include "mapdb/files/OrvikEnv.h"
#include "mapdb/query/OrvikReader.h"

namespace Qz::MapDb {

OrvikDataset::OrvikDataset(OrvikEnv* env, std::string name)
    : env_(env), name_(std::move(name)), files_(env) {
  if (env_) env_->AddRef();
}

OrvikDataset::~OrvikDataset() {
  // The readers go first because they work on this dataset's files, and the environment is let go
  // last because files_ was built with it.
  readers_.clear();
  files_.Reset(ioLayer_);
  if (env_) env_->Release();
}

uint32_t OrvikDataset::OpenGrpFile(const std::string& path, ORVIK_OPEN_MODE mode) {
  const std::lock_guard lock(filesLock_);
  openMode = mode;
  return files_.OpenGrpFile(&lastError_, ioLayer_, path, mode);
}

uint32_t OrvikDataset::OpenFile(const std::string& path, ORVIK_OPEN_MODE mode) {
  const std::lock_guard lock(filesLock_);
  openMode = mode;
  return files_.OpenFile(&lastError_, ioLayer_, path, mode);
}

uint32_t OrvikDataset::OpenFileByFileID(uint16_t fileId) {
  const std::lock_guard lock(filesLock_);
  return files_.OpenFileByFileID(&lastError_, ioLayer_, fileId);
}

uint32_t OrvikDataset::OpenFileByTag(const char* tag) {
  const std::lock_guard lock(filesLock_);
  return files_.OpenFileByTag(&lastError_, ioLayer_, tag);
}

uint32_t OrvikDataset::OpenFileByFSID(uint16_t featSetId) {
  const std::lock_guard lock(filesLock_);
  return files_.OpenFileByFSID(&lastError_, ioLayer_, featSetId);
}

std::unique_ptr<IoHandle> OrvikDataset::GenHandle(const IoHandle* previous) {
  const std::lock_guard lock(filesLock_);
  return ioLayer_.GenHandle(previous);
}

size_t OrvikDataset::SetActiveRegion(const std::vector<std::string>& tags) {
  const std::lock_guard lock(filesLock_);
  return files_.SetActiveRegion(tags);
}

std::vector<std::string> OrvikDataset::GetActiveRegion() const {
  const std::lock_guard lock(filesLock_);
  return files_.GetActiveRegion();
}

// Returns a copy made under the lock. The error is the dataset's latest, so another thread's open
// may have replaced the caller's own.
OrvikLastError OrvikDataset::GetLastErrorInfo() const {
  const std::lock_guard lock(filesLock_);
  return lastError_;
}

OrvikReader* OrvikDataset::GetOrvikReader() {
  {
    const std::lock_guard lock(readersLock_);
    for (Lent& lent : readers_)
      if (!lent.inUse) {
        lent.inUse = true;
        return lent.reader.get();
      }
  }
  // Built and attached without the lock, since attaching may take long. Two threads that both find
  // no idle reader each make one.
  auto reader = std::make_unique<OrvikReader>(env_, false);
  if (!reader->Attach(this)) return nullptr;
  const std::lock_guard lock(readersLock_);
  // Entered as in use from the start. When the vector grows it moves the owning pointers and not
  // the readers, so pointers already lent stay good.
  return readers_.emplace_back(Lent{true, std::move(reader)}).reader.get();
}

void OrvikDataset::ReleaseOrvikReader(const OrvikReader* reader, bool destroy) {
  // Declared before the lock so that it is destroyed after it: the reader's teardown then runs
  // with readersLock_ released.
  std::unique_ptr<OrvikReader> destroyed;
  const std::lock_guard lock(readersLock_);
  const auto lent = std::find_if(readers_.begin(), readers_.end(), [reader](const Lent& candidate) {
    return candidate.reader.get() == reader;
  });
  if (lent == readers_.end()) return;
  lent->inUse = false;
  if (!destroy) return;
  destroyed = std::move(lent->reader);
  readers_.erase(lent);
}

OrvikDatasetPool* OrvikDatasetPool::GetInstance() {
  // Never deleted, so the pool can still be used while other static objects are torn down at exit.
  static OrvikDatasetPool* const pool = new OrvikDatasetPool;
  return pool;
}

OrvikDataset* OrvikDatasetPool::CreateDataset(const std::string& name, OrvikEnv* env) {
  const std::lock_guard lock(lock_);
  // The old one goes last: the name and the environment may be its own.
  std::unique_ptr<OrvikDataset>& dataset = datasets_[name];
  dataset = std::make_unique<OrvikDataset>(env, name);
  return dataset.get();
}

OrvikDataset* OrvikDatasetPool::CreateDataset(OrvikEnv* env) {
  const std::lock_guard lock(lock_);
  // Takes the lowest free number: with anonymous_1 and anonymous_3 present the new one is
  // anonymous_2. A removed name can come back for another dataset.
  for (int number = 1;; ++number) {
    const std::string name = "anonymous_" + std::to_string(number);
    if (datasets_.count(name)) continue;
    return (datasets_[name] = std::make_unique<OrvikDataset>(env, name)).get();
  }
}

OrvikDataset* OrvikDatasetPool::GetDataset(const std::string& name) {
  const std::lock_guard lock(lock_);
  const auto found = datasets_.find(name);
  return found == datasets_.end() ? nullptr : found->second.get();
}

void OrvikDatasetPool::Remove(const std::string& name) {
  const std::lock_guard lock(lock_);
  // Not by key, which may be the dataset's own name.
  if (const auto found = datasets_.find(name); found != datasets_.end()) datasets_.erase(found);
}

}  // namespace Qz::MapDb
