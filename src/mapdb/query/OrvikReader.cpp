/*
 * Gives callers the queries and file checks of a reader. The Query overloads differ only in how
 * they fill a QueryParam: StartQuery first opens the files for the tags, then lets the overload's
 * lambda fill the parameters, and last binds the result set to this reader. Information about
 * types, attributes and files comes from the dataset's file manager, with empty answers when there
 * is no dataset. The checks by path open a file on their own and need no dataset.
 */
#include "mapdb/query/OrvikReader.h"

#include "mapdb/common/FileInputStream.h"
#include "mapdb/common/QzDirUtil.h"
#include "mapdb/common/ResultCode.h"
#include "mapdb/common/StreamCursor.h"
#include "mapdb/query/OrvikDataset.h"

namespace Qz::MapDb {

namespace {

// The stream is open when there is no failure.
uint32_t openDataFile(const std::string& path, FileInputStream& stream, OrvikHeader& header) {
  if (!QzDirUtil::IsExist(path)) return ResultCode::noSuchFile;
  if (ResultCode::failed(stream.Open(path))) return ResultCode::cannotOpen;
  uint8_t stored[OrvikHeader::storedSize];
  // The header sits at the very start, and a file that cannot supply all its bytes is reported as
  // too short.
  if (!StreamCursor(stream, 0).copy(stored, sizeof stored)) return ResultCode::tooShort;
  header = OrvikHeader::Load(stored);
  return ResultCode::success;
}

// Goes from cheap to costly: the magic number, then the file size, then, if full, the digest over
// the content. The digest must be the last thing in the file, so with a digestOffset of 1000 and
// the 16 bytes of an MD5 the size must be exactly 1016; a longer file is turned down as well. The
// sum is made in 64 bits so that it cannot wrap at 32.
uint32_t verify(FileInputStream& stream, const OrvikHeader& header, bool full) {
  Md5Result computed, stored;
  if (header.magic != OrvikHeader::magicNumber) return ResultCode::badData;
  if (stream.GetFileSize() != header.digestOffset + uint64_t{stored.size()})
    return ResultCode::tooShort;
  if (!full) return ResultCode::success;
  if (!MD5Encoder::Calculate(stream, header.digestOffset, computed) ||
      !StreamCursor(stream, header.digestOffset).copy(stored.data(), stored.size()))
    return ResultCode::tooShort;
  return computed == stored ? ResultCode::success : ResultCode::badData;
}

}  // namespace

OrvikReader::OrvikReader(OrvikEnv* env, bool standalone) : OrvikReaderImpl(env, this, standalone) {}

template <typename Initialize>
uint32_t OrvikReader::StartQuery(ResultSet& results, const char* tags, Initialize initialize) {
  // Any failure to open becomes unreadable, and the result set is left as it was.
  if (ResultCode::failed(OpenFileByTags(tags))) return ResultCode::unreadable;
  QueryParam param;
  const uint32_t result = initialize(param);
  // Bound even when initialize failed, so the result set no longer refers to an earlier query; the
  // caller learns of the failure from the code returned.
  results.Bind(this, param);
  return result;
}

uint32_t OrvikReader::Query(ResultSet& results, const FeatType& type, const BinRectangle& rectangle,
                            const char* attrName, const char* pattern, const char* tags) {
  // Capturing by reference is enough, as StartQuery runs the lambda before it returns.
  return StartQuery(results, tags, [&](QueryParam& param) {
    return param.Initialize(*this, type, rectangle, attrName, pattern, tags);
  });
}

uint32_t OrvikReader::Query(ResultSet& results, const FeatType& type, const BinBandHull& corridor,
                            const char* attrName, const char* pattern, const char* tags) {
  return StartQuery(results, tags, [&](QueryParam& param) {
    return param.Initialize(*this, type, corridor, attrName, pattern, tags);
  });
}

uint32_t OrvikReader::Query(ResultSet& results, const FeatType& type, bool skipPartial,
                            const char* attrName, const char* pattern, const char* tags) {
  return StartQuery(results, tags, [&](QueryParam& param) {
    return param.Initialize(*this, type, skipPartial, attrName, pattern, tags);
  });
}

uint32_t OrvikReader::Query(ResultSet& results, const FeatType& type, const BinPoint& point,
                            int32_t minScore, bool useFilter, double maxDistance,
                            uint32_t perRoundCount, const char* attrName, const char* pattern,
                            const char* tags) {
  return StartQuery(results, tags, [&](QueryParam& param) {
    // Initialize takes perRoundCount before maxDistance, the reverse of the order above. Both are
    // numbers that convert to each other, so a swap would still compile.
    return param.Initialize(*this, type, point, minScore, useFilter, perRoundCount, maxDistance,
                            attrName, pattern, tags);
  });
}

// Bypasses StartQuery, as there are no tags to open files by; a dataset is all it asks for
// beforehand.
uint32_t OrvikReader::QueryContain(ResultSet& results, const FeatType& type,
                                   const BinPoint& point) {
  if (!GetDataset()) return ResultCode::unreadable;
  QueryParam param;
  const uint32_t result = param.Initialize(*this, type, point, nullptr, nullptr, nullptr);
  results.Bind(this, param);
  return result;
}

// Hands out a copy, so the caller's list does not depend on the file manager. A type without a key
// list gives an empty one.
std::vector<AttributeKey> OrvikReader::ListAttrNames(const FeatType& type) const {
  const std::vector<AttributeKey>* const keys =
      GetDataset() ? GetDataset()->GetFileManager().GetAttrKeyList(type) : nullptr;
  return keys ? *keys : std::vector<AttributeKey>();
}

std::vector<FeatType> OrvikReader::GetFeatTypeList() const {
  return GetDataset() ? GetDataset()->GetFileManager().GetFeatTypeList() : std::vector<FeatType>();
}

uint16_t OrvikReader::GetFileNumber() const {
  return GetDataset() ? static_cast<uint16_t>(GetDataset()->GetFileManager().GetFileNumber()) : 0;
}

std::vector<Note> OrvikReader::GetNotes(uint16_t fileId) {
  std::vector<Note> notes;
  InputStream* const stream = GetInputStream(fileId);
  // The file reads its notes through this reader's stream, so without a stream the list stays
  // empty.
  if (stream) GetDataset()->GetFileManager().GetFile(fileId)->GetNotes(stream, notes);
  return notes;
}

uint32_t OrvikReader::GetFileNotes(const std::string&, std::vector<Note>&) {
  return ResultCode::notSupported;
}

OrvikLastError OrvikReader::GetLastErrorInfo() const {
  return GetDataset() ? GetDataset()->GetLastErrorInfo() : OrvikLastError();
}

// Without full, only the header and the file size are checked, so altered content of the same
// length passes.
uint32_t OrvikReader::VerifyFileIntegrity(const std::string& path, bool full) {
  FileInputStream stream;
  OrvikHeader header;
  const uint32_t result = openDataFile(path, stream, header);
  return ResultCode::failed(result) ? result : verify(stream, header, full);
}

uint32_t OrvikReader::GetFileVersion(const std::string& path, bool& isFirstVersion, uint32_t& word4,
                                     uint32_t& word8, uint32_t& word12) {
  FileInputStream stream;
  OrvikHeader header;
  uint32_t result = openDataFile(path, stream, header);
  // The versions are given out only after the full check, so this call reads the whole file. On
  // failure the output arguments keep their old values.
  if (!ResultCode::failed(result)) result = verify(stream, header, true);
  if (ResultCode::failed(result)) return result;
  word4 = header.versions[0];
  word8 = header.versions[1];
  word12 = header.versions[2];
  isFirstVersion = word4 == OrvikHeader::firstVersion;
  return ResultCode::success;
}

// Needs neither a dataset nor a file, as the four words are constants.
void OrvikReader::GetEngineVersion(uint32_t& a, uint32_t& b, uint32_t& c, uint32_t& d) {
  a = 0x01000000;
  b = 0x02000000;
  c = 0x01000119;
  d = 0;
}

}  // namespace Qz::MapDb
