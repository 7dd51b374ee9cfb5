#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <shared_mutex>
#include <string>
#include <vector>

#include "http/QzUrl.h"

// The records of the process's latest transfers, from which the state of the network is judged.
// Any thread may call.
class QzUrlStatistics {
 public:
  // Seconds, bytes and bytes a second.
  struct Figures {
    double totalTime = 0;
    double sizeDownload = 0;
    double speedDownload = 0;
    double sizeUpload = 0;
    double speedUpload = 0;
  };

  struct TxRecord : Figures {
    int32_t id = 0;   // counts from 1
    std::string url;  // whole: log it through urlForLog
    QzUrl::ErrorCode errorCode = QzUrl::OK;
    long responseCode = 0;
    int32_t timeStamp = 0;  // of its end, in seconds since 1970

    // A cancelled transfer is no error.
    static bool isErrorRecord(const TxRecord& record) {
      return record.errorCode != QzUrl::OK && record.errorCode != QzUrl::CANCELED;
    }
  };

  // The one that transfers report to: made at the first call and never destroyed.
  static std::shared_ptr<QzUrlStatistics> GetInstance();

  // In pairs, for each handle.
  void Begin(void* handle, const std::string& url);
  void End(void* handle, const std::string& url, QzUrl::ErrorCode code, long responseCode,
           const Figures& figures);

  // The oldest first.
  std::vector<TxRecord> RequestBuffer() const;
  // Transfers in progress.
  size_t Requests() const;
  // Sent and received by all transfers that have ended.
  uint64_t BytesTransferred() const;
  // Against its name, true when every record held is an error.
  bool NetworkReachable() const;
  // Shrinking keeps the oldest records.
  void SetRequestBufferSize(unsigned size);

 private:
  mutable std::shared_mutex m_mutex;  // guards all that follows
  std::map<void*, std::string> m_requestsInProgress;
  std::deque<TxRecord> m_requestBuffer;
  size_t m_capacity = 100;
  int32_t m_nextRecordId = 1;
  uint64_t m_bytesTransferred = 0;
};
