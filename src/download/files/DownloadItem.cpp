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
    const JobResult result = DownloadJob::querySize(failedUrl, file.m_size == 0, file.m_size);
    if (result != JobResult::Done) return result;
  }
  if (file.m_bCheckMd5 && file.m_md5.empty() && file.m_md5Size <= 0) {
    failedUrl = urlOf(file, Kind::Companion);
    const JobResult result = DownloadJob::querySize(failedUrl, false, file.m_md5Size);
    // Only a server that says it has no digest ends the checking; a hiccup doesn't.
    if (result != JobResult::HttpError) return result;
    file.m_bCheckMd5 = false;
  }
  return JobResult::Done;
}

bool DownloadItem::wantsCompanion() const {
  const FileItem& file = record_.file;
  return file.m_bCheckMd5 && file.m_md5.empty() && file.m_md5Size > 0 && !record_.isMd5Done;
}

bool DownloadItem::ActiveItem() {
  const bool hasLostBytes =
      (record_.data.receivedBytes > 0 && !exists(record_.temporaryPath())) ||
      (record_.companion.receivedBytes > 0 && !exists(record_.temporaryCompanionPath()));
  if (status() == EItemMd5Error || hasLostBytes) ReDownloadItem();

  const bool isOpen =
      open(m_fileStream, record_.temporaryPath(), record_.data) &&
      (!wantsCompanion() || open(m_md5Stream, record_.temporaryCompanionPath(), record_.companion));
  if (isOpen)
    record_.status = EItemActive;
  else
    close(status());
  return isOpen;
}

void DownloadItem::DeactiveItem() {
  if (status() == EItemActive) close(EItemInactive);
}

void DownloadItem::close(EItemStatus status) {
  m_fileStream.close();
  m_md5Stream.close();
  for (BlockProgress* part : {&record_.data, &record_.companion}) {
    part->retryOffsets.insert(part->retryOffsets.begin(), part->jobOffsets.begin(),
                              part->jobOffsets.end());
    part->jobOffsets.clear();
  }
  isBeingChecked_ = false;
  record_.status = status;
}

void DownloadItem::ReDownloadItem() {
  record_.data = record_.companion = {};
  record_.isMd5Done = false;
  record_.status = EItemIdle;
}

std::shared_ptr<DownloadJob> DownloadItem::CreateJob() {
  if (wantsCompanion())
    if (auto job = createBlockJob(Kind::Companion)) return job;
  if (auto job = createBlockJob(Kind::Data)) return job;
  const bool hasAll = isComplete(record_.data, record_.file.m_size) &&
                      (!wantsCompanion() || isComplete(record_.companion, record_.file.m_md5Size));
  return hasAll && !isBeingChecked_ ? createCheckJob() : nullptr;
}

std::shared_ptr<DownloadJob> DownloadItem::createBlockJob(Kind kind) {
  BlockProgress& progress = kind == Kind::Data ? record_.data : record_.companion;
  const int64_t size = kind == Kind::Data ? record_.file.m_size : record_.file.m_md5Size;
  if (progress.retryOffsets.empty() && progress.nextOffset >= size) return nullptr;

  auto job = std::make_shared<DownloadJob>();
  job->kind = kind;
  job->m_url = urlOf(record_.file, kind);
  job->fileSize = size;
  job->m_length = record_.blockSize;
  if (progress.retryOffsets.empty()) {
    job->m_offset = progress.nextOffset;
    progress.nextOffset += record_.blockSize;
  } else {
    job->m_offset = progress.retryOffsets.front();
    progress.retryOffsets.pop_front();
  }
  progress.jobOffsets.push_back(job->m_offset);
  return job;
}

std::shared_ptr<DownloadJob> DownloadItem::createCheckJob() {
  const FileItem& file = record_.file;
  isBeingChecked_ = true;
  auto job = std::make_shared<DownloadJob>();
  job->kind = Kind::Check;
  job->m_url = urlOf(file);
  job->fileSize = file.m_size;
  job->path = record_.temporaryPath();
  job->checksMd5 = file.m_bCheckMd5;
  job->expectedMd5 = file.m_md5.empty() ? firstWord(std::ifstream(record_.temporaryCompanionPath()))
                                        : firstWord(std::istringstream(file.m_md5));
  return job;
}

JobResult DownloadItem::MergeDownloadedBlock(const DownloadJob& job, JobResult result) {
  if (status() != EItemActive) return JobResult::Aborted;
  if (job.kind != Kind::Check) return mergeBlock(job);

  if (result == JobResult::Done) {
    close(EItemFinished);
    log.info("MergeFileContent: finish downloading " + record_.file.m_name + ":" +
             std::to_string(record_.file.m_size) +
             " downloaded:" + std::to_string(record_.data.receivedBytes));
  } else {
    close(EItemMd5Error);
    record_.data = record_.companion = {};
  }
  return result;
}

JobResult DownloadItem::mergeBlock(const DownloadJob& job) {
  const bool isData = job.kind == Kind::Data;
  BlockProgress& progress = isData ? record_.data : record_.companion;
  const auto inFlight = std::ranges::find(progress.jobOffsets, job.m_offset);
  if (inFlight == progress.jobOffsets.end()) return JobResult::Aborted;

  // Flushed, since the record will say that the block is there.
  std::fstream& stream = isData ? m_fileStream : m_md5Stream;
  if (!stream.seekp(job.m_offset).write(job.body.data(), std::ssize(job.body)).flush()) {
    const std::string ending = isData ? "" : ".MD5";
    log.info(std::string(isData ? "MergeFileContent" : "MergeMD5FileContent") +
             "(fail): write file " + record_.file.m_name + ending + "(" + record_.file.m_localName +
             ending + ") content at " + std::to_string(job.m_offset));
    close(EItemWriteError);
    return JobResult::WriteFailed;
  }
  progress.jobOffsets.erase(inFlight);
  progress.receivedBytes += std::ssize(job.body);
  if (!isData && isComplete(progress, job.fileSize)) record_.isMd5Done = true;
  return JobResult::Done;
}

bool DownloadItem::FinishItem() {
  const FileItem& file = record_.file;
  if (file.m_bCheckMd5 && file.m_md5Size > 0)
    giveFinalName(record_.temporaryCompanionPath(), record_.companionPath(), file.m_md5Size);
  if (giveFinalName(record_.temporaryPath(), record_.path(), file.m_size)) return true;
  ReDownloadItem();
  return false;
}

void DownloadItem::RemoveItem() {
  DeactiveItem();
  std::error_code ignored;
  fs::remove(record_.temporaryCompanionPath(), ignored);
  fs::remove(record_.temporaryPath(), ignored);
}

}  // namespace Qz::DownLoad
