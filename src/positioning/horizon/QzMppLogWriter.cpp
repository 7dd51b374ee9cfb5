/*
 * Writes horizon messages as lines of an XML trace file. Creating a file ends the one before, then
 * writes a description of the message layouts and a measurement head as XML comments, and opens
 * the root element that Close ends. The writing methods in between add one line each and do
 * nothing without an open file.
 */
#include "positioning/horizon/QzMppLogWriter.h"

#include <array>

#include "positioning/geometry/QzMath.h"
#include "positioning/log/LogText.h"
#include "positioning/log/NAVLogWriter.h"
#include "positioning/log/QzCommonFunc.h"

namespace CPNL {

using LogText::Join;

namespace {

constexpr size_t block = 1024;

// Built from the same layouts that Write uses, so the description follows any change of the
// messages' fields.
std::string FormatDescription() {
  std::string text = "\n<!--  format description\n\t<MPP>\n";
  for (const MppMessageLayout& layout : MppMessageLayouts()) {
    text += Join("\t\t<", layout.m_strTag, "  ", layout.m_strName, "> ");
    for (const MppMessageItem& item : layout.m_vItems) text += Join(item.m_strName, ",");
    // The comma after the last item becomes the opening bracket of the end tag.
    text.back() = '<';
    text += Join("/", layout.m_strTag, ">\n");
  }
  return text +
         "\t\t<KMLInfo> timetag,tickCount,navStatus,mmLat,mmLon,ehLat,ehLon,speed,horizon,mppCount "
         "</KMLInfo>\n\t</MPP>\n-->\n";
}

// As measuring programs begin their files.
std::string MeasurementHead() {
  // Looked up with weekday 0 as Sunday and month 1 as January; at() throws for a value out of
  // range.
  constexpr std::array weekdays = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
  constexpr std::array months = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                 "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
  QzTime now;
  QzCommonFunc::GetDateTime(now);
  const std::string date = Join(weekdays.at(static_cast<size_t>(now.m_nWeekday)), " ",
                                months.at(static_cast<size_t>(now.m_nMonth - 1)), " ", now.m_nDay,
                                " ", now.m_nHour, ":", now.m_nMinute, ":", now.m_nSecond,
                                now.m_nHour < 12 ? " AM " : " PM ", now.m_nYear, "\n");
  return Join("Asc:date: ", date,
              "Asc:base hex  timestamps absolute\nAsc:internal events logged\n"
              "Asc:Begin Triggerblock ",
              date, "Asc:0.0000 Start of measurement\n");
}

// Coordinates are told as coordinates, not as they are sent.
int64_t Readable(const MppMessage& message, const MppMessageItem& item, int64_t value) {
  if (item.m_Field != MppField::Value) return value;
  const bool latitude = message.Get(MppField::ProfileType) == 2;
  return (value - (latitude ? 900000000 : 1800000000)) / 100;
}

}  // namespace

// Time stamps count from here, not from the opening of a file, so a second file goes on from the
// first.
QzMppLogWriter::QzMppLogWriter() : m_nStartTick(QzMath::GetTickCount()) {}

void QzMppLogWriter::CreateLogFile(std::string_view name) {
  Close();
  const std::string& base = NAVLogWriter::GetInstance().GetNavlog_Path();
  const std::string folder = (base.empty() ? "." : base) + "/MppLog";
  QzCommonFunc::CreateDir(folder);
  // A given name is used as it is, with no extension added.
  const std::string file =
      name.empty() ? Join("MppLog", QzCommonFunc::GetDateTimeName(), ".xml") : std::string(name);
  m_pFile = std::make_unique<LogFile>(folder + "/" + file, block);
  m_pFile->Write(Join("<?xml version=\"1.0\" encoding=\"UTF-8\" ?>", FormatDescription(), "<!--\n",
                      MeasurementHead(), "-->\n<MPP>\n"));
}

// May be called repeatedly: after the first call there is no file left to end.
void QzMppLogWriter::Close() {
  if (m_pFile) m_pFile->Write("</MPP>");
  m_pFile.reset();
}

void QzMppLogWriter::Write(const MppMessage& message, std::string_view comment) {
  if (!IsOpen()) return;
  const MppMessageLayout& layout = message.Layout();
  // Unsigned subtraction stays right when the tick counter wraps once.
  const uint32_t elapsed = QzMath::GetTickCount() - m_nStartTick;
  std::string line =
      Join("  <", layout.m_strTag, " TC=\"", LogText::Decimals{elapsed / 1000.0, 3}, "\">");
  const auto values = message.Values();
  // Values and layout items are paired by index, so both must have the same order.
  for (size_t i = 0; i < values.size(); ++i)
    line += Join(Readable(message, layout.m_vItems[i], values[i]), ",");
  line.back() = '<';
  line += Join("/", layout.m_strTag, ">");
  if (!comment.empty()) line += Join("<!-- ", comment, " -->");
  m_pFile->Write(line + "\n");
}

// The text is not escaped, and XML allows no double hyphen within a comment, so callers must keep
// it out.
void QzMppLogWriter::WriteComment(std::string_view text) {
  if (IsOpen()) m_pFile->Write(Join("  <!-- ", text, " -->\n"));
}

void QzMppLogWriter::WriteKmlInfo(std::string_view values) {
  if (IsOpen()) m_pFile->Write(Join("  <KMLInfo>", values, "</KMLInfo>\n"));
}

}  // namespace CPNL
