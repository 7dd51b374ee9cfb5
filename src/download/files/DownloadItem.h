#pragma once

#include <fstream>
#include <memory>

#include "download/files/DownloadJob.h"
#include "download/files/TaskRecord.h"
#include "foundation/util/TaggedLog.h"

namespace Qz::DownLoad {

// One file of a task. It hands out a job for each block of the companion and of the file, writes
// what they bring into temporary files, and hands out one last job that checks the whole. Its
// task's lock guards it.
class DownloadItem {
 public:
  static constexpr Common::TaggedLog log{"DownloadItem"};

  explicit DownloadItem(ItemRecord record) : m_record(std::move(record)) {}

  // Learns the sizes that the file lacks from the server; the URL tells where that failed.
  static JobResult CalcItemSize(FileItem& file, std::string& failedUrl);

  const ItemRecord& Record() const { return m_record; }
  EItemStatus Status() const { return m_record.status; }
  void SetSizes(const FileItem& sized) { m_record.file = sized; }

  // Opens the temporary files. What failed its check, or has lost them, starts over.
  bool ActiveItem();
  // Closes them; the blocks in flight will be handed out again.
  void DeactiveItem();

  // Of an active item; none while all that is left is in flight.
  std::shared_ptr<DownloadJob> CreateJob();
  // Takes in a job that has ended with Done or Md5Mismatch.
  JobResult MergeDownloadedBlock(const DownloadJob& job, JobResult result);

  // Gives the files their final names; after a failure the item has to be fetched again.
  bool FinishItem();
  // Deletes the temporary files.
  void RemoveItem();

 private:
  void ReDownloadItem();
  bool WantsCompanion() const;
  std::shared_ptr<DownloadJob> CreateBlockJob(DownloadJob::Kind kind);
  std::shared_ptr<DownloadJob> CreateCheckJob();
  JobResult MergeBlock(const DownloadJob& job);
  void Close(EItemStatus status);

  ItemRecord m_record;
  bool m_isBeingChecked = false;
  std::fstream m_fileStream, m_md5Stream;
};

}  // namespace Qz::DownLoad
