/*
 * Gathers attribute and value pairs in a list and copies them into a fresh event on request. Call
 * ClearRecords before starting another entry, or the earlier pairs turn up in it again.
 */
#include "reporting/MisLogRecorder.h"

namespace Qz::Misc {

using DerUvo::Events::SendMISLog;

void MisLogRecorder::Record(RecordItem item) {
  const std::lock_guard guard(m_mutex);
  m_records.push_back(std::move(item));
}

std::shared_ptr<SendMISLog> MisLogRecorder::BuildMISLogRequest() const {
  const std::lock_guard guard(m_mutex);
  if (m_records.empty()) return nullptr;
  auto entry = std::make_shared<SendMISLog>();
  entry->setType(m_logType).setPriority(m_logPriority);
  // An attribute recorded twice gives two items.
  for (const auto& [attr, value] : m_records) entry->addLogitems().setAttr(attr).setValue(value);
  return entry;
}

void MisLogRecorder::ClearRecords() {
  const std::lock_guard guard(m_mutex);
  m_records.clear();
}

}  // namespace Qz::Misc
