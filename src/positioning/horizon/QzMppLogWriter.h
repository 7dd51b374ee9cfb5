#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "positioning/horizon/MppMessage.h"
#include "positioning/log/LogFile.h"

namespace CPNL {

// The trace log: every message with its fields in plain numbers. While no file is open it does
// nothing.
class QzMppLogWriter {
 public:
  QzMppLogWriter();
  ~QzMppLogWriter() { Close(); }

  // Ends the file before. Without a name the new one is named after the time.
  void CreateLogFile(std::string_view name);
  void Close();
  bool IsOpen() const { return m_pFile && m_pFile->IsOpen(); }

  // The comment may be empty.
  void Write(const MppMessage& message, std::string_view comment);
  // A comment on a line of its own.
  void WriteComment(std::string_view text);
  // The summary of a cycle.
  void WriteKmlInfo(std::string_view values);

 private:
  uint32_t m_nStartTick;
  std::unique_ptr<LogFile> m_pFile;
};

}  // namespace CPNL
