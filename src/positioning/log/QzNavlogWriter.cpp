#include "positioning/log/QzNavlogWriter.h"

#include "positioning/common/Invariant.h"

namespace CPNL {

namespace {

constexpr size_t block = 11264;

}  // namespace

QzLogNode QzLogBracket(std::string_view name, std::string_view attributes) {
  std::string text = "<" + std::string(name);
  if (!attributes.empty()) (text += ' ') += attributes;
  return QzLogNode(text + ">", "</" + std::string(name) + ">");
}

QzNavlogWriter::QzNavlogWriter(const std::string& path) : m_File(path, block) {
  Expect(m_File.IsOpen(), "the log file is open");
}

void QzNavlogWriter::WriteToLog(const QzLogNode& node, int level) {
  Open(node, level);
  for (const QzLogNode& child : node.m_vChildren) WriteToLog(child, level + 1);
  Close(node, level);
}

void QzNavlogWriter::Open(const QzLogNode& node, int level) { WriteLine(node.m_strText, level); }

void QzNavlogWriter::Close(const QzLogNode& node, int level) {
  if (!node.m_strTail.empty()) WriteLine(node.m_strTail, level);
}

void QzNavlogWriter::WriteLine(std::string_view text, int level) {
  std::string line(static_cast<size_t>(level - 1), '\t');
  line += text;
  line += '\n';
  m_File.Write(line);
}

}  // namespace CPNL
