#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "mapdb/common/InputStream.h"

namespace Qz::MapDb {

// One reader's open streams, by file id. Used on the reader's thread.
class IoHandle {
 public:
  // Null for an unknown file and for one that could not be opened.
  InputStream* GetIStream(uint16_t fileId) const {
    return fileId < streams_.size() ? streams_[fileId].get() : nullptr;
  }
  std::shared_ptr<InputStream> GetShared(size_t fileId) const {
    return fileId < streams_.size() ? streams_[fileId] : nullptr;
  }
  void AppendStream(std::shared_ptr<InputStream> stream) { streams_.push_back(std::move(stream)); }

 private:
  std::vector<std::shared_ptr<InputStream>> streams_;
};

// The files of one dataset in the order of their ids. Changed and asked for handles only under the
// dataset's lock.
class IoLayer {
 public:
  // Null for a mode that has no stream.
  static std::unique_ptr<InputStream> CreateStream(ORVIK_OPEN_MODE mode);

  // Opens a file for the caller alone; on request it becomes a file of the dataset too. On failure
  // the stream is null.
  uint32_t OpenStream(std::unique_ptr<InputStream>& stream, const std::string& path,
                      ORVIK_OPEN_MODE mode, bool registerFile);
  void RegisterFile(ORVIK_OPEN_MODE mode, const std::string& path,
                    std::shared_ptr<InputStream> stream = nullptr);
  // Keeps the id for a file that nobody has checked yet. It gets no streams until it is accepted:
  // another file may still take its name.
  void ReserveFile(ORVIK_OPEN_MODE mode, const std::string& path);
  void AcceptFile(uint16_t fileId) { files_[fileId].isAccepted = true; }

  // The streams of all files for one reader, persistent ones shared; null when a mode has none. The
  // reader's previous handle gives over those that are open already.
  std::unique_ptr<IoHandle> GenHandle(const IoHandle* previous = nullptr);

  void Clear() { files_.clear(); }

 private:
  struct IoRec {
    ORVIK_OPEN_MODE mode;
    std::string path;
    std::shared_ptr<InputStream> persistent;
    bool isAccepted;
  };

  std::deque<IoRec> files_;
};

}  // namespace Qz::MapDb
