/*
 * Keeps the list of a dataset's files and opens streams for them. A file's position in the list is
 * its id, and GenHandle builds for each reader a handle with one place per file in the same order.
 * Streams that call themselves persistent are kept here and shared between handles; others pass on
 * only through a reader's previous handle.
 */
#include "mapdb/files/IoLayer.h"

#include "mapdb/common/FileInputStream.h"
#include "mapdb/common/ResultCode.h"

namespace Qz::MapDb {

std::unique_ptr<InputStream> IoLayer::CreateStream(ORVIK_OPEN_MODE mode) {
  if (mode != ORVIK_OPEN_MODE::File) return nullptr;
  return std::make_unique<FileInputStream>();
}

uint32_t IoLayer::OpenStream(std::unique_ptr<InputStream>& stream, const std::string& path,
                             ORVIK_OPEN_MODE mode, bool registerFile) {
  std::unique_ptr<InputStream> created = CreateStream(mode);
  if (!created) return ResultCode::notSupported;
  const uint32_t result = created->Open(path);
  if (ResultCode::failed(result)) created.reset();
  // The file takes the next id even when it could not be opened.
  if (registerFile) RegisterFile(mode, path);
  stream = std::move(created);
  return result;
}

void IoLayer::RegisterFile(ORVIK_OPEN_MODE mode, const std::string& path,
                           std::shared_ptr<InputStream> stream) {
  files_.push_back({mode, path, std::move(stream), true});
}

void IoLayer::ReserveFile(ORVIK_OPEN_MODE mode, const std::string& path) {
  files_.push_back({mode, path, nullptr, false});
}

std::unique_ptr<IoHandle> IoLayer::GenHandle(const IoHandle* previous) {
  auto handle = std::make_unique<IoHandle>();
  for (size_t id = 0; id < files_.size(); ++id) {
    IoRec& file = files_[id];
    // The reader's own open stream comes first, then the shared one, and only then is the file
    // opened anew.
    std::shared_ptr<InputStream> stream = previous ? previous->GetShared(id) : nullptr;
    if (!stream) stream = file.persistent;
    if (!stream && file.isAccepted) {
      stream = CreateStream(file.mode);
      if (!stream) return nullptr;
      if (ResultCode::failed(stream->Open(file.path)))
        stream.reset();
      else if (stream->IsPersistent())
        file.persistent = stream;
    }
    // A null is appended as well, for a file not accepted or not opened, so that positions stay
    // equal to file ids.
    handle->AppendStream(std::move(stream));
  }
  return handle;
}

}  // namespace Qz::MapDb
