#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "foundation/util/Util.h"
#include "messages/public/NavigationSDKBase/MISLogData.h"
#include "messages/public/NavigationSDKBase/MISLogEvents.h"

namespace Qz::Misc {

// Collects the attributes of one entry of the usage log as they become known. Any thread may call.
class MisLogRecorder {
 public:
  MisLogRecorder(DerUvo::Events::MISLogType type, DerUvo::Events::MISLogPriority priority)
      : m_logType(type), m_logPriority(priority) {}

  // Keeps the value as a text stream writes it: numbers with a fraction get six digits.
  template <typename T>
  void RecordMISLog(DerUvo::Events::MISLogAttr attr, const T& value) {
    Record({attr, Common::Util::ConvertToString(value)});
  }
  // A new event with all records in their order, or empty when there are none. They stay.
  std::shared_ptr<DerUvo::Events::SendMISLog> BuildMISLogRequest() const;
  void ClearRecords();

 private:
  struct RecordItem {
    DerUvo::Events::MISLogAttr attr;
    std::string value;
  };

  void Record(RecordItem item);

  const DerUvo::Events::MISLogType m_logType;
  const DerUvo::Events::MISLogPriority m_logPriority;
  mutable std::mutex m_mutex;
  std::vector<RecordItem> m_records;  // guarded by m_mutex
};

}  // namespace Qz::Misc
