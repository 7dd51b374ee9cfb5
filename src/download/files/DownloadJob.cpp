#include "download/files/DownloadJob.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <filesystem>
#include <fstream>
#include <optional>

#include "foundation/util/MD5.h"
#include "foundation/util/TaggedLog.h"
#include "foundation/util/Util.h"
#include "http/HttpHeaders.h"
#include "http/QzUrl.h"
#include "http/QzUrlPool.h"

namespace Qz::DownLoad {
namespace {

using Common::Util;

constexpr int attempts = 3;
constexpr long wholeFile = 200, partialContent = 206, rangeNotSatisfiable = 416;
// A server that ignores a range would send a whole map.
constexpr size_t largestAnswerToSizeQuery = 65536;

JobResult resultOf(QzUrl::ErrorCode code) {
  switch (code) {
    case QzUrl::OK:
      return JobResult::Done;
    case QzUrl::FAILED:
      return JobResult::Failed;
    case QzUrl::CANCELED:
      return JobResult::Canceled;
    case QzUrl::UNSUPPORTED:
      return JobResult::Unsupported;
    case QzUrl::COULDNT_CONNECT:
      return JobResult::CouldntConnect;
    case QzUrl::HTTP_ERROR:
      return JobResult::HttpError;
    default:
      return JobResult::Other;
  }
}

// The number behind a mark in "Content-Range: bytes 0-99/1234".
std::optional<int64_t> rangeNumberAfter(char mark, const std::vector<std::string>& headers) {
  const std::string_view range = Url::headerValue(headers, "Content-Range").value_or("");
  const size_t at = range.find(mark);
  int64_t number = -1;
  if (at != range.npos) std::from_chars(range.data() + at + 1, range.data() + range.size(), number);
  return number >= 0 && number <= largestFile ? std::optional(number) : std::nullopt;
}

// The record that a file is complete outlives a power cut, so its bytes must too. Those that the
// disk refuses may be lost.
JobResult forceToDisk(const std::string& path) {
  const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return JobResult::WriteFailed;
  const bool isOnDisk = fsync(file) == 0;
  ::close(file);
  return isOnDisk ? JobResult::Done : JobResult::Md5Mismatch;
}

long statusOf(QzUrl& connection) {
  long status = 0;
  connection.ResponseCode(status);
  return status;
}

}  // namespace

JobResult DownloadJob::QuerySize(const std::string& url, bool mayBeEmpty, int64_t& size) {
  auto connection = QzUrlPool::GetInstance()->Get(url);
  std::vector<char> body;
  std::vector<std::string> headers;
  const QzUrl::ErrorCode code =
      connection->Get(url, body, headers, QzUrl::unconditionally, "0-0", largestAnswerToSizeQuery);
  const long status = statusOf(*connection);
  QzUrlPool::GetInstance()->Release(connection);

  // An empty file has no first byte; servers say so in either way.
  const bool isEmpty =
      status == rangeNotSatisfiable || (code == QzUrl::OK && status == wholeFile && body.empty());
  if (isEmpty && mayBeEmpty) {
    size = 0;
    return JobResult::Done;
  }
  if (code != QzUrl::OK) return resultOf(code);
  const std::optional<int64_t> total = rangeNumberAfter('/', headers);
  if (total.value_or(0) == 0) return JobResult::Other;
  size = *total;
  return JobResult::Done;
}

JobResult DownloadJob::Run() {
  JobResult result = JobResult::Aborted;
  if (m_kind == Kind::Check) {
    result = CheckMd5();
  } else {
    auto connection = QzUrlPool::GetInstance()->Get(m_url);
    const auto lend = [this](std::shared_ptr<QzUrl> toAbort) {
      const std::lock_guard lock(m_mutex);
      m_pUrl = std::move(toAbort);
    };
    lend(connection);
    result = Fetch(*connection);
    lend(nullptr);
    QzUrlPool::GetInstance()->Release(connection);
  }
  return m_aborted ? JobResult::Aborted : result;
}

void DownloadJob::Abort() {
  m_aborted = true;
  const std::lock_guard lock(m_mutex);
  if (m_pUrl) m_pUrl->Cancel();
}

JobResult DownloadJob::Fetch(QzUrl& connection) {
  const std::string range =
      std::to_string(m_offset) + "-" + std::to_string(m_offset + m_length - 1);
  JobResult result = JobResult::Aborted;
  for (int left = attempts; left > 0 && !m_aborted; --left) {
    m_body.clear();
    std::vector<std::string> headers;
    const QzUrl::ErrorCode code = connection.Get(m_url, m_body, headers, QzUrl::unconditionally,
                                                 range, static_cast<size_t>(m_length));
    result = resultOf(code);
    if (result == JobResult::Done && !IsBlock(statusOf(connection), headers))
      result = JobResult::Other;
    if (result == JobResult::Done || result == JobResult::Canceled) break;
    Common::TaggedLog{"DownloadJob"}.info("QzUrl Error: errorCode = ", code, " retry = ", left,
                                          " url = ", Url::urlForLog(m_url), " range = ", range);
  }
  return result;
}

// Not a log-in page, the head of the file, or less than was asked for.
bool DownloadJob::IsBlock(long status, const std::vector<std::string>& headers) const {
  if (std::ssize(m_body) != std::min(m_length, m_fileSize - m_offset)) return false;
  if (status == wholeFile) return std::ssize(m_body) == m_fileSize;
  return status == partialContent && rangeNumberAfter(' ', headers) == m_offset;
}

// A file that can't be opened, as while no descriptor is free, is not damaged: it waits for the
// next try.
JobResult DownloadJob::CheckMd5() const {
  std::error_code error;
  if (std::filesystem::file_size(m_path, error) != static_cast<uintmax_t>(m_fileSize))
    return JobResult::Md5Mismatch;
  const JobResult forced = forceToDisk(m_path);
  if (forced != JobResult::Done || !m_checksMd5) return forced;

  MD5 digest;
  std::ifstream file(m_path, std::ios::binary);
  if (!file.is_open()) return JobResult::WriteFailed;
  std::vector<char> chunk(256 * 1024);
  while (file && !m_aborted) {
    file.read(chunk.data(), std::ssize(chunk));
    digest.update(chunk.data(), static_cast<size_t>(file.gcount()));
  }
  if (m_aborted) return JobResult::Aborted;
  if (Util::Equal(m_expectedMd5, digest.toString())) return JobResult::Done;
  Common::TaggedLog{"DownloadItem"}.info("CheckMd5: record md5 (", m_expectedMd5,
                                         ") is not coherence with (", digest.toString(), ")");
  return JobResult::Md5Mismatch;
}

}  // namespace Qz::DownLoad
