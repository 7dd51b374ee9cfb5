#pragma once

#include <cstddef>
#include <fstream>
#include <string>
#include <string_view>

namespace CPNL {

// A text file that is written in blocks, so that a stream of short lines doesn't cost a write each.
// For one thread at a time. Without a file every write does nothing.
class LogFile {
 public:
  LogFile() = default;
  // Creates or empties the file. Text waits in memory until more than `block` bytes have come.
  LogFile(const std::string& path, size_t block);
  ~LogFile() { Flush(); }
  LogFile(const LogFile&) = delete;
  LogFile& operator=(const LogFile&) = delete;

  bool IsOpen() const { return m_File.is_open(); }
  void Write(std::string_view text);
  void Flush();

 private:
  std::ofstream m_File;
  std::string m_strPending;
  size_t m_nBlock = 0;
};

}  // namespace CPNL
