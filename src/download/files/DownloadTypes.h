#pragma once

#include <cstdint>
#include <list>
#include <memory>
#include <string>

// What the file downloader and its clients tell each other.
namespace Qz::DownLoad {

// Far above any real file, and far enough below 2^63 that sums of sizes hold.
inline constexpr int64_t largestFile = int64_t{1} << 40;

// One file to fetch from m_url/m_name into <storage path>/m_folder/m_localName. The folder must
// exist.
struct FileItem {
  // As a size: the server is asked, and is not believed when it says that the file is empty.
  static constexpr int64_t unknownSize = -1;

  std::string m_name = {};
  std::string m_url = {};
  std::string m_folder = {};
  std::string m_localName = {};
  int64_t m_size = 0;      // 0 or less: the server is asked
  int64_t m_md5Size = 0;   // of the companion "<m_name>.MD5"
  std::string m_md5 = {};  // empty: the companion holds it
  bool m_bCheckMd5 = false;

  // Whether the file stays below the storage path.
  bool hasPlainNames() const;
};

struct DownloadRequest {
  std::list<std::shared_ptr<FileItem>> m_fileList;
  std::string m_storagePath;
};

// How a transfer, or the storing of its bytes, ended. The numbers are stored.
enum class JobResult : int32_t {
  Done = 0,
  Aborted = 1,
  NoConnection = 2,
  WriteFailed = 3,
  Md5Mismatch = 4,
  Failed = 5,
  Canceled = 6,
  Unsupported = 7,
  CouldntConnect = 8,
  HttpError = 9,
  Other = 10,
};

struct TaskStatus {
  enum ETaskStatus : int32_t {
    ETaskWaiting = 0,
    ETaskPreparing = 1,  // the sizes are being learnt
    ETaskDownloading = 2,
    ETaskFinished = 3,
    ETaskUserPaused = 4,
    ETaskRemoved = 5,
    ETaskFailed = 6,
  };
  enum class ErrorType : int32_t { None = 0, SizeQuery = 1, Block = 2, NoSpace = 3 };

  int64_t m_totalSize = 0;  // in bytes, companions included
  int64_t m_downloadedSize = 0;
  double m_progress = 0;  // 0 to 1
  double m_speed = 0;     // bytes a second
  ETaskStatus m_status = ETaskWaiting;
  ErrorType m_errorType = ErrorType::None;
  JobResult m_errorCode = JobResult::Done;
  std::string m_errorUrl;
};

class IDownloadListener {
 public:
  virtual ~IDownloadListener() = default;
  // On a worker, at each change of state and once a second between them. The reports of one task
  // come one at a time and in order. It may steer the downloader.
  virtual void NotifyProcess(long taskId, std::shared_ptr<TaskStatus> status) = 0;
};

}  // namespace Qz::DownLoad
