#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "download/files/DownloadTypes.h"

// What "taskRecord.bin" keeps of the downloads, so that they go on after a restart.
namespace Qz::DownLoad {

enum EItemStatus : int32_t {
  EItemIdle = 0,
  EItemActive = 1,  // its files are open
  EItemInactive = 2,
  EItemMd5Error = 3,
  EItemWriteError = 4,
  EItemFinished = 5,  // complete and checked, but perhaps not under its final name yet
};

// How far a file, or its companion, has come: all below `nextOffset` but the listed blocks.
struct BlockProgress {
  int64_t nextOffset = 0;
  int64_t receivedBytes = 0;
  std::deque<int64_t> retryOffsets;
  std::deque<int64_t> jobOffsets;  // in flight; they are read back as blocks to retry
};

struct ItemRecord {
  FileItem file;
  std::string basePath;
  EItemStatus status = EItemIdle;
  bool isMd5Done = false;
  int64_t blockSize = 65536;
  BlockProgress data, companion;

  // The final name of the file; the others are this with an ending.
  std::string Path() const;
  std::string TemporaryPath() const { return Path() + ".tmp"; }
  std::string CompanionPath() const { return Path() + ".MD5"; }
  std::string TemporaryCompanionPath() const { return CompanionPath() + ".tmp"; }

  int64_t GetItemSize() const;
  int64_t GetDownloadedSize() const { return data.receivedBytes + companion.receivedBytes; }
};

struct TaskRecord {
  TaskStatus status;
  std::string storagePath;
  int32_t taskId = -1;
  std::vector<ItemRecord> items;

  // Sets the sizes of the status to the sums over the items.
  void addUpSizes();
};

struct TaskRecordFile {
  enum class Layout { Current, Version14 };

  int32_t nextTaskId = 0;
  std::vector<TaskRecord> tasks;

  std::string write() const;
  // False, and nothing is read, without a whole header. It stops before the first task that is cut
  // off or makes no sense.
  bool read(std::string_view bytes, Layout layout = Layout::Current);
};

}  // namespace Qz::DownLoad
