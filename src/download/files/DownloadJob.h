#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "download/files/DownloadTypes.h"

class QzUrl;

namespace Qz::DownLoad {

// One slow step of a download, which runs on a worker without any lock: a block is fetched, or a
// complete file is checked. Only Abort may come from another thread meanwhile.
class DownloadJob {
 public:
  enum class Kind { Data, Companion, Check };

  // Asks the server for the size of a file; `size` is set when the result is Done.
  static JobResult QuerySize(const std::string& url, bool mayBeEmpty, int64_t& size);

  JobResult Run();
  void Abort();
  bool IsAborted() const { return m_aborted; }

  long m_taskId = -1;
  size_t m_itemId = 0;
  Kind m_kind = Kind::Data;
  std::string m_url;
  int64_t m_fileSize = 0;
  // Of a block. The range that is asked for has the full length, the last one's too.
  int64_t m_offset = 0, m_length = 0;
  std::vector<char> m_body;  // after Done: exactly the block
  // Of a check.
  std::string m_path;
  bool m_checksMd5 = false;
  std::string m_expectedMd5;

 private:
  JobResult Fetch(QzUrl& connection);
  bool IsBlock(long status, const std::vector<std::string>& headers) const;
  JobResult CheckMd5() const;

  std::atomic<bool> m_aborted = false;
  std::mutex m_mutex;  // guards the next
  std::shared_ptr<QzUrl> m_pUrl;
};

}  // namespace Qz::DownLoad
