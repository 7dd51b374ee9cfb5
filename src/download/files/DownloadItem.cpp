#include "download/files/DownloadItem.h"

#include <algorithm>
#include <filesystem>
#include <iomanip>
#include <sstream>

#include "foundation/util/Util.h"

namespace Qz::DownLoad {
namespace {

using Common::Util;
using Kind = DownloadJob::Kind;
namespace fs = std::filesystem;

std::string urlOf(const FileItem& file, Kind kind = Kind::Data) {
  return Util::ConcatenateUrlPath(file.m_url, file.m_name) +
         (kind == Kind::Companion ? ".MD5" : "");
}

bool exists(const std::string& path) {
  std::error_code error;
  return fs::exists(path, error);
}

bool open(std::fstream& stream, const std::string& path, const BlockProgress& progress) {
  const auto keep = progress.receivedBytes > 0 ? std::ios::in : std::ios::trunc;
  stream.open(path, std::ios::binary | std::ios::out | keep);
  if (!stream) DownloadItem::log.info("ActiveItem: ", path, " fail, can not open file");
  return stream.good();
}

bool isComplete(const BlockProgress& progress, int64_t size) {
  return progress.nextOffset >= size && progress.retryOffsets.empty() &&
         progress.jobOffsets.empty();
}

// A digest is often followed by a line end, or by the file's name.
std::string firstWord(std::istream&& text) {
  std::string word;
  text >> std::setw(64) >> word;
  return word;
}

// A process that was killed among the renamings has done some of them.
bool giveFinalName(const std::string& from, const std::string& to, int64_t size) {
  std::error_code error, ignored;
  fs::rename(from, to, error);
  if (!error || (!exists(from) && fs::file_size(to, ignored) == static_cast<uintmax_t>(size)))
    return true;
  DownloadItem::log.info("FinishItem: rename ", from, " to ", to, " error:", error.value());
  return false;
}

}  // namespace

JobResult DownloadItem::CalcItemSize(FileItem& file, std::string& failedUrl) {
  if (file.m_size <= 0) {
    failedUrl = urlOf(file);
    const JobResult result = DownloadJob::QuerySize(failedUrl, file.m_size == 0, file.m_size);
    if (result != JobResult::Done) return result;
  }
  if (file.m_bCheckMd5 && file.m_md5.empty() && file.m_md5Size <= 0) {
    failedUrl = urlOf(file, Kind::Companion);
    const JobResult result = DownloadJob::QuerySize(failedUrl, false, file.m_md5Size);
    // Only a server that says it has no digest ends the checking; a hiccup doesn't.
    if (result != JobResult::HttpError) return result;
    file.m_bCheckMd5 = false;
  }
  return JobResult::Done;
}

bool DownloadItem::WantsCompanion() const {
  const FileItem& file = m_record.file;
  return file.m_bCheckMd5 && file.m_md5.empty() && file.m_md5Size > 0 && !m_record.isMd5Done;
}

bool DownloadItem::ActiveItem() {
  const bool hasLostBytes =
      (m_record.data.receivedBytes > 0 && !exists(m_record.TemporaryPath())) ||
      (m_record.companion.receivedBytes > 0 && !exists(m_record.TemporaryCompanionPath()));
  if (Status() == EItemMd5Error || hasLostBytes) ReDownloadItem();

  const bool isOpen = open(m_fileStream, m_record.TemporaryPath(), m_record.data) &&
                      (!WantsCompanion() ||
                       open(m_md5Stream, m_record.TemporaryCompanionPath(), m_record.companion));
  if (isOpen)
    m_record.status = EItemActive;
  else
    Close(Status());
  return isOpen;
}

void DownloadItem::DeactiveItem() {
  if (Status() == EItemActive) Close(EItemInactive);
}

void DownloadItem::Close(EItemStatus status) {
  m_fileStream.close();
  m_md5Stream.close();
  for (BlockProgress* part : {&m_record.data, &m_record.companion}) {
    part->retryOffsets.insert(part->retryOffsets.begin(), part->jobOffsets.begin(),
                              part->jobOffsets.end());
    part->jobOffsets.clear();
  }
  m_isBeingChecked = false;
  m_record.status = status;
}

void DownloadItem::ReDownloadItem() {
  m_record.data = m_record.companion = {};
  m_record.isMd5Done = false;
  m_record.status = EItemIdle;
}

std::shared_ptr<DownloadJob> DownloadItem::CreateJob() {
  if (WantsCompanion())
    if (auto job = CreateBlockJob(Kind::Companion)) return job;
  if (auto job = CreateBlockJob(Kind::Data)) return job;
  const bool hasAll =
      isComplete(m_record.data, m_record.file.m_size) &&
      (!WantsCompanion() || isComplete(m_record.companion, m_record.file.m_md5Size));
  return hasAll && !m_isBeingChecked ? CreateCheckJob() : nullptr;
}

std::shared_ptr<DownloadJob> DownloadItem::CreateBlockJob(Kind kind) {
  BlockProgress& progress = kind == Kind::Data ? m_record.data : m_record.companion;
  const int64_t size = kind == Kind::Data ? m_record.file.m_size : m_record.file.m_md5Size;
  if (progress.retryOffsets.empty() && progress.nextOffset >= size) return nullptr;

  auto job = std::make_shared<DownloadJob>();
  job->m_kind = kind;
  job->m_url = urlOf(m_record.file, kind);
  job->m_fileSize = size;
  job->m_length = m_record.blockSize;
  if (progress.retryOffsets.empty()) {
    job->m_offset = progress.nextOffset;
    progress.nextOffset += m_record.blockSize;
  } else {
    job->m_offset = progress.retryOffsets.front();
    progress.retryOffsets.pop_front();
  }
  progress.jobOffsets.push_back(job->m_offset);
  return job;
}

std::shared_ptr<DownloadJob> DownloadItem::CreateCheckJob() {
  const FileItem& file = m_record.file;
  m_isBeingChecked = true;
  auto job = std::make_shared<DownloadJob>();
  job->m_kind = Kind::Check;
  job->m_url = urlOf(file);
  job->m_fileSize = file.m_size;
  job->m_path = m_record.TemporaryPath();
  job->m_checksMd5 = file.m_bCheckMd5;
  job->m_expectedMd5 = file.m_md5.empty()
                           ? firstWord(std::ifstream(m_record.TemporaryCompanionPath()))
                           : firstWord(std::istringstream(file.m_md5));
  return job;
}

JobResult DownloadItem::MergeDownloadedBlock(const DownloadJob& job, JobResult result) {
  if (Status() != EItemActive) return JobResult::Aborted;
  if (job.m_kind != Kind::Check) return MergeBlock(job);

  if (result == JobResult::Done) {
    Close(EItemFinished);
    log.info("MergeFileContent: finish downloading " + m_record.file.m_name + ":" +
             std::to_string(m_record.file.m_size) +
             " downloaded:" + std::to_string(m_record.data.receivedBytes));
  } else {
    Close(EItemMd5Error);
    m_record.data = m_record.companion = {};
  }
  return result;
}

JobResult DownloadItem::MergeBlock(const DownloadJob& job) {
  const bool isData = job.m_kind == Kind::Data;
  BlockProgress& progress = isData ? m_record.data : m_record.companion;
  const auto inFlight = std::ranges::find(progress.jobOffsets, job.m_offset);
  if (inFlight == progress.jobOffsets.end()) return JobResult::Aborted;

  // Flushed, since the record will say that the block is there.
  std::fstream& stream = isData ? m_fileStream : m_md5Stream;
  if (!stream.seekp(job.m_offset).write(job.m_body.data(), std::ssize(job.m_body)).flush()) {
    const std::string ending = isData ? "" : ".MD5";
    log.info(std::string(isData ? "MergeFileContent" : "MergeMD5FileContent") +
             "(fail): write file " + m_record.file.m_name + ending + "(" +
             m_record.file.m_localName + ending + ") content at " + std::to_string(job.m_offset));
    Close(EItemWriteError);
    return JobResult::WriteFailed;
  }
  progress.jobOffsets.erase(inFlight);
  progress.receivedBytes += std::ssize(job.m_body);
  if (!isData && isComplete(progress, job.m_fileSize)) m_record.isMd5Done = true;
  return JobResult::Done;
}

bool DownloadItem::FinishItem() {
  const FileItem& file = m_record.file;
  if (file.m_bCheckMd5 && file.m_md5Size > 0)
    giveFinalName(m_record.TemporaryCompanionPath(), m_record.CompanionPath(), file.m_md5Size);
  if (giveFinalName(m_record.TemporaryPath(), m_record.Path(), file.m_size)) return true;
  ReDownloadItem();
  return false;
}

void DownloadItem::RemoveItem() {
  DeactiveItem();
  std::error_code ignored;
  fs::remove(m_record.TemporaryCompanionPath(), ignored);
  fs::remove(m_record.TemporaryPath(), ignored);
}

}  // namespace Qz::DownLoad
