#include "download/files/TaskRecord.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "download/files/Folders.h"

namespace Qz::DownLoad {
namespace {

using Layout = TaskRecordFile::Layout;

static_assert(std::endian::native == std::endian::little, "numbers are stored as they are held");

constexpr int64_t largestBlock = 16 << 20;

class Writer {
 public:
  template <typename... Numbers>
  void numbers(Numbers... values) {
    (bytes.append(reinterpret_cast<const char*>(&values), sizeof values), ...);
  }
  void text(const std::string& value) {
    numbers(static_cast<uint32_t>(value.size()));
    bytes += value;
  }

  std::string bytes;
};

// After the first read that fails, all give zero.
class Reader {
 public:
  explicit Reader(std::string_view bytes) : left_(bytes) {}

  template <typename Number>
  Number number() {
    Number value{};
    const std::string_view bytes = take(sizeof value);
    if (isGood_) std::memcpy(&value, bytes.data(), sizeof value);
    return value;
  }
  template <typename Number>
  Number within(Number lowest, Number highest) {
    const auto value = number<Number>();
    return require(lowest <= value && value <= highest) ? value : lowest;
  }
  int64_t size() { return within<int64_t>(0, largestFile); }
  bool flag() { return number<uint8_t>() != 0; }
  std::string text() { return std::string(take(number<uint32_t>())); }
  std::string_view take(size_t count) {
    if (!require(count <= left_.size())) return {};
    const std::string_view taken = left_.substr(0, count);
    left_.remove_prefix(count);
    return taken;
  }

  bool require(bool condition) { return isGood_ = isGood_ && condition; }
  bool isGood() const { return isGood_; }

 private:
  std::string_view left_;
  bool isGood_ = true;
};

void writeItem(Writer& out, const ItemRecord& item) {
  const FileItem& file = item.file;
  for (const auto* text :
       {&item.basePath, &file.m_url, &file.m_name, &file.m_localName, &file.m_folder, &file.m_md5})
    out.text(*text);
  out.numbers(file.m_size, file.m_md5Size, uint8_t{file.m_bCheckMd5});
  out.numbers(item.status, uint32_t{item.isMd5Done}, item.blockSize);
  out.numbers(item.data.nextOffset, item.companion.nextOffset);
  out.numbers(item.data.receivedBytes, item.companion.receivedBytes);
  for (const BlockProgress* part : {&item.data, &item.companion})
    out.numbers(uint64_t{part->retryOffsets.size() + part->jobOffsets.size()});
  for (const auto* offsets : {&item.data.retryOffsets, &item.data.jobOffsets,
                              &item.companion.retryOffsets, &item.companion.jobOffsets})
    for (const int64_t offset : *offsets) out.numbers(offset);
}

void readOffsets(Reader& in, uint64_t count, int64_t size, BlockProgress& part) {
  for (; count > 0 && in.isGood(); --count)
    part.retryOffsets.push_back(in.within<int64_t>(0, size - 1));
}

ItemRecord readItem(Reader& in, Layout layout) {
  ItemRecord item;
  FileItem& file = item.file;
  for (auto* text :
       {&item.basePath, &file.m_url, &file.m_name, &file.m_localName, &file.m_folder, &file.m_md5})
    *text = in.text();
  file.m_size = in.within(-largestFile, largestFile);
  file.m_md5Size = in.within(-largestFile, largestFile);
  file.m_bCheckMd5 = in.flag();
  in.require(file.hasPlainNames());

  item.status = static_cast<EItemStatus>(in.within<int32_t>(EItemIdle, EItemFinished));
  if (item.status == EItemActive) item.status = EItemInactive;
  item.isMd5Done = in.flag();
  in.take(3);
  item.blockSize = in.within<int64_t>(1, largestBlock);
  const int64_t unit = layout == Layout::Version14 ? item.blockSize : 1;  // it counted blocks
  item.data.nextOffset = in.within<int64_t>(0, largestFile / unit) * unit;
  item.companion.nextOffset = in.within<int64_t>(0, largestFile / unit) * unit;
  item.data.receivedBytes = in.size();
  item.companion.receivedBytes = in.size();
  if (layout == Layout::Version14) return item;

  const auto dataCount = in.number<uint64_t>();
  const auto companionCount = in.number<uint64_t>();
  readOffsets(in, dataCount, file.m_size, item.data);
  readOffsets(in, companionCount, file.m_md5Size, item.companion);
  return item;
}

TaskRecord readTask(Reader& in, Layout layout) {
  TaskRecord task;
  TaskStatus& status = task.status;
  in.take(2 * sizeof(int64_t));  // the sizes: the items know better
  status.m_progress = in.number<double>();
  status.m_status = static_cast<TaskStatus::ETaskStatus>(
      in.within<int32_t>(TaskStatus::ETaskWaiting, TaskStatus::ETaskFailed));
  status.m_errorType = in.number<TaskStatus::ErrorType>();
  status.m_errorCode = in.number<JobResult>();
  status.m_errorUrl = in.text();
  if (layout == Layout::Current) task.storagePath = in.text();
  task.taskId = in.number<int32_t>();
  for (auto count = in.number<uint32_t>(); count > 0 && in.isGood(); --count)
    task.items.push_back(readItem(in, layout));
  task.addUpSizes();
  return task;
}

}  // namespace

std::string ItemRecord::Path() const {
  return joinPath(file.m_folder.empty() ? basePath : joinPath(basePath, file.m_folder),
                  file.m_localName);
}

int64_t ItemRecord::GetItemSize() const {
  return std::max<int64_t>(file.m_size, 0) + std::max<int64_t>(file.m_md5Size, 0);
}

void TaskRecord::addUpSizes() {
  status.m_totalSize = status.m_downloadedSize = 0;
  for (const ItemRecord& item : items) {
    status.m_totalSize += item.GetItemSize();
    status.m_downloadedSize += item.GetDownloadedSize();
  }
}

std::string TaskRecordFile::write() const {
  Writer out;
  out.numbers(nextTaskId, static_cast<uint32_t>(tasks.size()));
  for (const TaskRecord& task : tasks) {
    const TaskStatus& status = task.status;
    out.numbers(status.m_totalSize, status.m_downloadedSize, status.m_progress, status.m_status,
                status.m_errorType, status.m_errorCode);
    out.text(status.m_errorUrl);
    out.text(task.storagePath);
    out.numbers(task.taskId, static_cast<uint32_t>(task.items.size()));
    for (const ItemRecord& item : task.items) writeItem(out, item);
  }
  return out.bytes;
}

bool TaskRecordFile::read(std::string_view bytes, Layout layout) {
  Reader in(bytes);
  const auto nextId = in.within<int32_t>(0, INT32_MAX);
  auto count = in.number<uint32_t>();
  if (!in.isGood()) return false;
  nextTaskId = nextId;
  for (; count > 0; --count) {
    TaskRecord task = readTask(in, layout);
    if (!in.isGood()) break;
    tasks.push_back(std::move(task));
  }
  return true;
}

}  // namespace Qz::DownLoad
