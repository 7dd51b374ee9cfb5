#include "hybrid/network/QzUrlMonitor.h"

#include <algorithm>
#include <optional>

#include "foundation/tasks/OwnableTask.h"
#include "http/HttpHeaders.h"

namespace Qz::Hybrid {
namespace {

using TxRecord = QzUrlStatistics::TxRecord;
using Records = std::vector<TxRecord>;  // the newest first

constexpr Common::TaggedLog transferLog{"QzUrlMonitor_NetworkUsage"};
constexpr uint32_t checkPeriodMs = 500;

// The mean speed of the latest downloads, if it is of no use.
std::optional<double> crawlingSpeed(const Records& records, int32_t now) {
  constexpr size_t examined = 5;
  constexpr int32_t withinSeconds = 9;
  constexpr double tinyBytes = 100, leastBytesPerSecond = 10;
  double sum = 0;
  int count = 0;
  for (size_t i = 0; i < std::min(records.size(), examined); ++i) {
    const TxRecord& record = records[i];
    if (record.timeStamp < now - withinSeconds || record.sizeDownload <= tinyBytes ||
        record.url.empty())
      continue;
    sum += record.speedDownload;
    ++count;
  }
  if (count == 0 || sum / count >= leastBytesPerSecond) return std::nullopt;
  return sum / count;
}

// How many transfers could not connect lately, if they are too many.
std::optional<int> failedConnections(const Records& records, int32_t now) {
  constexpr int32_t withinSeconds = 39;
  constexpr int tooMany = 4;
  int count = 0;
  for (const TxRecord& record : records) {
    if (record.timeStamp < now - withinSeconds) break;
    if (!record.url.empty() && record.errorCode == QzUrl::COULDNT_CONNECT) ++count;
  }
  return count >= tooMany ? std::optional(count) : std::nullopt;
}

void logFailure(const Records& records, int32_t now, double speed, int failures) {
  std::ostringstream lines;
  for (const TxRecord& record : records)
    lines << "timestamp: " << record.timeStamp << " url: " << Url::urlForLog(record.url)
          << " downloadSize: " << record.sizeDownload << " downloadSpeed: " << record.speedDownload
          << " respCode: " << record.responseCode << " err: " << record.errorCode << '\n';
  QzUrlMonitor::log("Status changed to false.");
  QzUrlMonitor::log.toFile("QzURL status changed to false. Related records:  current_time = ", now,
                           " fail_speed = ", speed, " fail_count = ", failures, '\n', lines.str());
}

}  // namespace

void QzUrlMonitor::Init(std::shared_ptr<Foundation::TaskManager> taskManager) {
  const std::lock_guard lock(lock_);
  taskManager_ = std::move(taskManager);
}

void QzUrlMonitor::StartMonitor() {
  const std::lock_guard lock(lock_);
  isStopRequested_ = false;
  if (isIdle_) PostCheck();
}

void QzUrlMonitor::StopMonitor() {
  const std::lock_guard lock(lock_);
  isStopRequested_ = true;
}

void QzUrlMonitor::PostCheck() {
  isIdle_ = isStopRequested_ || !taskManager_;
  if (!isIdle_)
    taskManager_->RunTask(__FILE__, __LINE__,
                          Common::OwnableTask([this] { Record(); }, weak_from_this()),
                          checkPeriodMs, Foundation::TaskPriority::Medium, false);
}

void QzUrlMonitor::Record() {
  CheckRecords();
  const std::lock_guard lock(lock_);
  PostCheck();
}

void QzUrlMonitor::CheckRecords() {
  Records records = QzUrlStatistics::GetInstance()->RequestBuffer();
  if (records.empty()) return;
  std::ranges::reverse(records);
  const int32_t now = Common::Util::GetTimestamp();
  const std::optional<double> speed = crawlingSpeed(records, now);
  const std::optional<int> failures = failedConnections(records, now);
  isHealthy_ = !speed && !failures;
  if (!isHealthy_) logFailure(records, now, speed.value_or(-1), failures.value_or(-1));
  listener_.QzUrlStatusChanged(isHealthy_);
  LogUsage(records);
}

void QzUrlMonitor::LogUsage(const Records& newestFirst) {
  if (newestFirst.front().id == lastLoggedId_) return;
  std::ostringstream text;
  for (const TxRecord& record : newestFirst) {
    if (record.id == lastLoggedId_) break;
    text << " id: " << record.id << " timestamp: " << record.timeStamp
         << " url: " << Url::urlForLog(record.url) << " uploadSize: " << record.sizeUpload
         << " downloadSize: " << record.sizeDownload << " totalTime: " << record.totalTime
         << " respCode: " << record.responseCode << " err: " << record.errorCode;
  }
  lastLoggedId_ = newestFirst.front().id;
  transferLog.toFile(text.str());
}

}  // namespace Qz::Hybrid
