#include "services/MISLogFile.h"

#include <string>
#include <string_view>

#include "foundation/util/FileSystem.h"
#include "foundation/util/Util.h"

namespace Qz::MISReport::MISLogFile {
namespace {

using Common::Util;
using DerUvo::Events::SendMISLog;

constexpr std::string_view separator = "+|+";
constexpr int mostPieces = 64;  // of one record, so that a file of rubbish is soon read

std::string path() { return Util::GetFileFullPath("tmp", "mislog.bin", ""); }

// A value may hold the separator too; cut there, its record does not parse. Gives the place of the
// separator that ends the record, or npos.
size_t parseRecord(const std::string& bytes, size_t start, SendMISLog& record) {
  size_t end = bytes.find(separator, start);
  for (int pieces = 1; end != bytes.npos && pieces <= mostPieces; ++pieces) {
    if (record.parseFromString(bytes.substr(start, end - start))) return end;
    end = bytes.find(separator, end + 1);
  }
  return bytes.npos;
}

}  // namespace

Records load() {
  const std::string bytes = Util::ReadFileFromPath(path());
  Records records;
  for (size_t start = 0;;) {
    SendMISLog record;
    size_t end = parseRecord(bytes, start, record);
    if (end == bytes.npos)
      end = bytes.find(separator, start);
    else if (end > start)
      records.push_back(record);
    if (end == bytes.npos) return records;
    start = end + separator.size();
  }
}

void save(const Records& records) {
  std::string bytes;
  for (const SendMISLog& record : records)
    if (std::string one; record.serializeToString(&one)) bytes.append(one).append(separator);
  if (bytes.empty())
    Foundation::SimpleFileSystem::RemoveFile(path());
  else
    Util::ReplaceFileAtPath(path(), bytes);
}

}  // namespace Qz::MISReport::MISLogFile
