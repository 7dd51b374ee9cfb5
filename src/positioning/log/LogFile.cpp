/*
 * Gathers text in memory and hands it to the stream in one piece, once it exceeds the block size
 * or when Flush is called.
 */
#include "positioning/log/LogFile.h"

namespace CPNL {

LogFile::LogFile(const std::string& path, size_t block)
    : m_File(path, std::ios::binary | std::ios::trunc), m_nBlock(block) {}

void LogFile::Write(std::string_view text) {
  if (!IsOpen()) return;
  m_strPending += text;
  if (m_strPending.size() > m_nBlock) Flush();
}

void LogFile::Flush() {
  if (!IsOpen() || m_strPending.empty()) return;
  m_File << m_strPending << std::flush;
  m_strPending.clear();
}

}  // namespace CPNL
