/*
 * Works through the crash logs listed in an index file and sends them to the server over the event
 * bus. The first check fills a queue and broadcasts one log; each response then settles the log at
 * the front and sets off the next. The front of the queue is thus the only link between an answer
 * and its file. The entry points take the lock, and the helpers below them expect it to be held.
 */
#include "services/CrashLogController.h"

#include "foundation/tasks/OwnableTask.h"
#include "foundation/util/FileSystem.h"
#include "foundation/util/PlainName.h"
#include "foundation/util/Settings.h"
#include "foundation/util/TaggedLog.h"
#include "foundation/util/Util.h"

namespace Qz::Misc {
namespace {

using namespace Events::Internal;
using Common::Util;
using Foundation::SimpleFileSystem;

constexpr Common::TaggedLog log{"CrashLogController"};
constexpr char indexName[] = "crashLog.Index";

// The path comes back even when the folder cannot be made, so construction goes on and the failure
// is only logged.
std::string CheckAndCreateCrashLogDirectory(const std::string& path) {
  if (SimpleFileSystem::IsDirectory(path)) return path;
  if (const int result = SimpleFileSystem::MakeDirectory(path))
    log("CheckAndCreateCrashLogDirectory() fail  err = ", result, " path = ", path);
  return path;
}

bool isReportingEnabled() {
  std::string value;
  Common::SecretSettingFileHelper::GetInstance()->GetValue("EnableCrashLog", value);
  // Only the exact value "0" switches reporting off; an empty value leaves it on.
  return value != "0";
}

// A name that leads out of the folder would have any file sent and deleted.
bool isPendingLog(const std::string& name) {
  return name.find("crash") != name.npos && name.find("_uploaded") == name.npos &&
         Foundation::isPlainName(name);
}

}  // namespace

CrashLogController::CrashLogController()
    : folder_(CheckAndCreateCrashLogDirectory(
          SimpleFileSystem::ConcatenatePath(SimpleFileSystem::GetDataCachePath(), "CrashLog"))),
      isEnabled_(isReportingEnabled()) {}

std::shared_ptr<CrashLogController> CrashLogController::GetInstance() {
  static const auto* const instance =
      new std::shared_ptr<CrashLogController>(std::make_shared<CrashLogController>());
  return *instance;
}

void CrashLogController::Init(const std::shared_ptr<Foundation::TaskManager>& taskManager) {
  if (!taskManager) return;
  // weak_from_this() is empty until a shared pointer owns the controller, so this cannot be called
  // from the constructor.
  taskManager->RunTask(__FILE__, __LINE__,
                       Common::OwnableTask([this] { CheckCrashLogToUpload(); }, weak_from_this()),
                       0, Foundation::TaskPriority::Medium, false);
}

// ---- Uploading. An answer names no file, so only one is ever under way.

void CrashLogController::CheckCrashLogToUpload() {
  const std::lock_guard lock(lock_);
  // The exchange sets the flag and yields its former value, so a second task leaves here. The flag
  // is set even when reporting is off.
  if (std::exchange(hasChecked_, true)) return;
  if (isEnabled_ && HasPendingCrashLog())
    UploadNext();
  else
    log.info("No Crash Log or CrashReport disabled by user!");
}

bool CrashLogController::HasPendingCrashLog() {
  const std::optional<Index> index = GetStorageFromFile();
  if (!index) log.info("Index file parse error!");
  // A name listed twice is queued twice. Once the first is accepted and its file deleted, the
  // second finds no content and merely leaves the index.
  for (int i = 0; index && i < index->fileNameCount(); ++i)
    if (const std::string name = index->getFileName(i); isPendingLog(name))
      pending_.push_back(name);
  return !pending_.empty();
}

// Stops at the first log that was broadcast and leaves it in front for the response handler. Logs
// without content are popped on the way: with an empty log before a full one, the first is dropped
// and the second sent.
void CrashLogController::UploadNext() {
  while (!pending_.empty() && !UploadFileToServer(pending_.front())) pending_.pop_front();
}

bool CrashLogController::UploadFileToServer(const std::string& name) {
  log.info("Upload file: ", PathOf(name));
  const std::string content = Util::ReadFileFromPath(PathOf(name));
  if (content.empty()) {
    RemoveFromIndexFile(name);
    return false;
  }
  broadcast(CrashLogUploadRequest()
                .setFileName(name.substr(0, name.find('.')))
                .setFilePostfix("txt")
                .setLogData(content)
                .setSendTime(Util::GetTimestamp()));
  return true;
}

void CrashLogController::handle(const CrashLogUploadResponse& response) {
  const std::lock_guard lock(lock_);
  // An answer while nothing is under way must not reach the pop below, which needs an element.
  if (pending_.empty()) return;
  if (response.hasStatus() && response.getStatus() == CrashLogUploadStatus_Accepted) {
    log("Upload file succeed!");
    // The name is a reference into the queue, so the pop has to come after this call.
    RemoveFromIndexFile(pending_.front());
  }
  pending_.pop_front();
  UploadNext();
}

// ---- The index

void CrashLogController::AddToIndexFile(const std::string& name) {
  const std::lock_guard lock(lock_);
  // The name does not join pending_, so once the check has run it waits for the next process.
  WriteStorageToFile(GetStorageFromFile().value_or(Index()).appendFileName(name));
}

// The file goes first: a name without a file is dropped at the next start, and never sent twice.
void CrashLogController::RemoveFromIndexFile(const std::string& name) {
  SimpleFileSystem::RemoveFile(PathOf(name));
  std::optional<Index> index = GetStorageFromFile();
  // Searches from the back and removes one entry per call: taking a out of a, b, a leaves a, b. A
  // damaged index starts the loop at -1, which skips it.
  for (int i = index ? index->fileNameCount() - 1 : -1; i >= 0; --i)
    if (index->getFileName(i) == name) return WriteStorageToFile(index->removeFileName(i));
}

std::optional<CrashLogIndexStorage> CrashLogController::GetStorageFromFile() const {
  Index index;
  if (!index.parseFromString(Util::ReadFileFromPath(PathOf(indexName)))) return std::nullopt;
  return index;
}

void CrashLogController::WriteStorageToFile(const Index& index) const {
  std::string bytes;
  if (index.serializeToString(&bytes)) Util::ReplaceFileAtPath(PathOf(indexName), bytes);
}

std::string CrashLogController::PathOf(const std::string& name) const {
  return SimpleFileSystem::ConcatenatePath(folder_, name);
}

}  // namespace Qz::Misc
