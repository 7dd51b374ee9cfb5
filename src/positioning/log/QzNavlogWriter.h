#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "positioning/log/LogFile.h"

namespace CPNL {

// One element of a log: a line, the elements within it and, for some kinds, a closing line.
struct QzLogNode {
  std::string m_strText;
  std::string m_strTail;  // empty: none
  std::vector<QzLogNode> m_vChildren;

  explicit QzLogNode(std::string text, std::string tail = {})
      : m_strText(std::move(text)), m_strTail(std::move(tail)) {}
  void AddChild(QzLogNode child) { m_vChildren.push_back(std::move(child)); }
};

// <name attributes> to </name>.
QzLogNode QzLogBracket(std::string_view name, std::string_view attributes = {});

// Writes elements into a file, each line indented by its level; the outermost one is 1. For one
// thread at a time. Without a file every write does nothing.
class QzNavlogWriter {
 public:
  // Creates or empties the file.
  explicit QzNavlogWriter(const std::string& path);

  void WriteToLog(const QzLogNode& node, int level = 1);
  // The same in pieces, for elements with too many children to hold them all.
  void Open(const QzLogNode& node, int level = 1);
  void Close(const QzLogNode& node, int level = 1);

 private:
  void WriteLine(std::string_view text, int level);

  LogFile m_File;
};

}  // namespace CPNL
