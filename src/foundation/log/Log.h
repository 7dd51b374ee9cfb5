#pragma once

#include <ostream>
#include <sstream>
#include <string>

namespace Qz::Foundation {

// One line of the renderer's log: insert its parts, and it is written when the record ends.
class Log {
 public:
  Log() = default;
  ~Log();
  Log(const Log&) = delete;
  Log& operator=(const Log&) = delete;

  template <class Value>
  Log& operator<<(const Value& value) {
    m_text << value;
    return *this;
  }
  Log& operator<<(std::ostream& (*manipulator)(std::ostream&)) {
    m_text << manipulator;
    return *this;
  }
  Log& operator<<(Log& (*manipulator)(Log&)) { return manipulator(*this); }
  // Prints the numbers that follow in hexadecimal.
  Log& hex() { return *this << std::hex; }

  // Writes a text to the platform's log.
  static void log(const std::string& text);

 private:
  std::ostringstream m_text;
};

inline Log& hex(Log& record) { return record.hex(); }

}  // namespace Qz::Foundation
