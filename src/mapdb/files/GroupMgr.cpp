/*
 * Reads and writes the group file, which lists a database's data files and the attribute names of
 * each feature type. The layout is a header of 16 bytes, the file list, the attribute lists and
 * last an MD5 digest of everything before it. GroupMgr handles the header and the digest and
 * leaves each list to its own class. Reading goes by the offsets in the header, while writing
 * builds the whole file in memory and fills in offsets once they are known. An empty list counts
 * as a failure in both directions.
 */
#include "mapdb/files/GroupMgr.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <set>

#include "mapdb/common/FileInputStream.h"
#include "mapdb/common/LittleEndian.h"
#include "mapdb/common/OrvikMemoryFile.h"
#include "mapdb/common/ResultCode.h"
#include "mapdb/common/StreamCursor.h"

namespace Qz::MapDb {

namespace {

constexpr uint32_t magicNumber = 0x00475250;  // "PRG" and a zero
constexpr uint32_t headerSize = 16;
// A table entry is the type's text followed by the 32-bit offset of its name list.
constexpr size_t featAttrHeaderSize = FeatType::storedSize + 4;
constexpr uint32_t growStep = 64 * 1024;

// A text field of fixed size, whose ending zero may be missing.
std::string loadText(const uint8_t* field, size_t size) {
  const char* const text = reinterpret_cast<const char*>(field);
  // The last byte is never looked at, so a field of 64 bytes gives at most 63 characters even
  // without a zero.
  return {text, strnlen(text, size - 1)};
}

void storeText(uint8_t* field, size_t size, const std::string& text) {
  // Writes no ending zero itself: the caller passes a zeroed field, and the last byte is left
  // untouched. Longer text is cut.
  std::memcpy(field, text.data(), std::min(size - 1, text.size()));
}

// The records behind a count, as one run of bytes; empty when they are not all there.
template <typename Count>
std::vector<uint8_t> readRecords(InputStream& stream, uint32_t offset, size_t recordSize) {
  StreamCursor cursor(stream, offset);
  const Count count = cursor.read<Count>();
  return cursor.bytes(uint64_t{count} * recordSize);
}

bool writeCount16(OrvikMemoryFile& file, size_t count) {
  uint8_t stored[2];
  StoreLittle(stored, static_cast<uint16_t>(count));
  // The count is checked before anything is written. Without the upper limit, 65536 records would
  // be stored as a count of 0.
  return count > 0 && count <= UINT16_MAX && file.WriteBytes(stored, sizeof stored);
}

}  // namespace

// A stored record holds the name at 0, the digest at 64, two 16-bit numbers at 80 and 82, and the
// tag from 84 to 148. WriteToFile uses the same places, so both must change together. After a
// duplicate name the records before it stay in the list, so the contents count only when the
// answer is true.
bool FileRecordList::FromFile(InputStream& stream, uint32_t offset) {
  records_.clear();
  const std::vector<uint8_t> bytes = readRecords<uint16_t>(stream, offset, FileRecord::storedSize);
  std::set<std::string> names;
  for (size_t at = 0; at < bytes.size(); at += FileRecord::storedSize) {
    const uint8_t* const stored = &bytes[at];
    FileRecord record;
    record.name = loadText(stored, FileRecord::textSize);
    std::memcpy(record.digest.data(), stored + 64, record.digest.size());
    record.featSetCount = LoadLittle<uint16_t>(stored + 80);
    record.kind = LoadLittle<uint16_t>(stored + 82);
    record.tag = loadText(stored + 84, FileRecord::textSize);
    if (!names.insert(record.name).second) {
      std::printf("Existing file: %s \n", record.name.c_str());
      return false;
    }
    records_.push_back(std::move(record));
  }
  return !records_.empty();
}

uint32_t FileRecordList::WriteToFile(OrvikMemoryFile& file) const {
  if (!writeCount16(file, records_.size())) return 0;
  for (const FileRecord& record : records_) {
    uint8_t stored[FileRecord::storedSize] = {};
    storeText(stored, FileRecord::textSize, record.name);
    std::memcpy(stored + 64, record.digest.data(), record.digest.size());
    StoreLittle(stored + 80, record.featSetCount);
    StoreLittle(stored + 82, record.kind);
    storeText(stored + 84, FileRecord::textSize, record.tag);
    if (!file.WriteBytes(stored, sizeof stored)) return 0;
  }
  // Two bytes of count and 148 for each record, so two records take 298 bytes.
  return static_cast<uint32_t>(2 + records_.size() * FileRecord::storedSize);
}

bool FileRecordList::AddTail(const FileRecord& record) {
  for (const FileRecord& present : records_)
    if (present.name == record.name) return false;
  // The new record's position becomes its file id, so records are only added at the end.
  records_.push_back(record);
  return true;
}

bool FileRecordList::UpdateMd5(uint32_t fileId, const Md5Result& digest) {
  if (fileId >= records_.size()) return false;
  records_[fileId].digest = digest;
  return true;
}

bool FileRecordList::UpdateFileTag(uint32_t fileId, const std::string& tag) {
  // A tag of 64 characters or more is refused here, because storeText would cut it without notice.
  if (fileId >= records_.size() || tag.size() >= FileRecord::textSize) return false;
  records_[fileId].tag = tag;
  return true;
}

bool AttrNameList::FromFile(InputStream& stream, uint32_t offset) {
  names_.clear();
  // Offset 0 is the group file's header, so no name list can start there.
  if (offset == 0) return false;
  const std::vector<uint8_t> bytes = readRecords<uint8_t>(stream, offset, textSize);
  for (size_t at = 0; at < bytes.size(); at += textSize)
    names_.push_back(loadText(&bytes[at], textSize));
  return !names_.empty();
}

uint32_t AttrNameList::WriteToFile(OrvikMemoryFile& file) const {
  const uint8_t count = static_cast<uint8_t>(names_.size());
  // The count is stored in one byte. With 256 names the cast gives 0, which differs from the real
  // size, and nothing is written.
  if (names_.empty() || count != names_.size() || !file.WriteBytes(&count, 1)) return 0;
  for (const std::string& name : names_) {
    uint8_t stored[textSize] = {};
    storeText(stored, textSize, name);
    if (!file.WriteBytes(stored, sizeof stored)) return 0;
  }
  return static_cast<uint32_t>(1 + names_.size() * textSize);
}

// Names are cut to 31 characters both here and in FindName, so two names that differ only after
// that share one index.
uint32_t AttrNameList::AddName(const std::string& name) {
  const uint32_t found = FindName(name);
  if (found != noGroup) return found;
  names_.push_back(name.substr(0, textSize - 1));
  return GetNameCount() - 1;
}

uint32_t AttrNameList::FindName(const std::string& name) const {
  const auto found = std::find(names_.begin(), names_.end(), name.substr(0, textSize - 1));
  return found == names_.end() ? noGroup : static_cast<uint32_t>(found - names_.begin());
}

void AttrNameList::RemoveName(const std::string& name) {
  const uint32_t found = FindName(name);
  // Every later name moves down by one, so indexes taken before this call may no longer fit.
  if (found != noGroup) names_.erase(names_.begin() + found);
}

bool FeatAttrList::FromFile(InputStream& stream, uint32_t offset) {
  entries_.clear();
  const std::vector<uint8_t> bytes = readRecords<uint16_t>(stream, offset, featAttrHeaderSize);
  for (size_t at = 0; at < bytes.size(); at += featAttrHeaderSize) {
    FeatAttribute entry{FeatType::Load(&bytes[at]), {}};
    // The offset counts from the start of the file, not from this table. One type without readable
    // names makes the whole list fail.
    if (!entry.names.FromFile(stream, LoadLittle<uint32_t>(&bytes[at + FeatType::storedSize])))
      return false;
    entries_.push_back(std::move(entry));
  }
  return !entries_.empty();
}

uint32_t FeatAttrList::WriteToFile(OrvikMemoryFile& file) const {
  const uint32_t start = file.GetCursorPos();
  if (!writeCount16(file, entries_.size())) return 0;
  const uint32_t table = start + 2;
  // The table is written blank to keep its place, because the offset of each name list is known
  // only after the lists before it have been written.
  const std::vector<uint8_t> blank(entries_.size() * featAttrHeaderSize);
  if (!file.WriteBytes(blank.data(), blank.size())) return 0;
  for (size_t i = 0; i < entries_.size(); ++i) {
    uint8_t header[featAttrHeaderSize] = {};
    storeText(header, FeatType::storedSize, entries_[i].type.c_str());
    StoreLittle(header + FeatType::storedSize, file.GetCursorPos());
    // Fills in entry i of the table and then appends its names at the cursor position just stored.
    // This relies on WriteData leaving the cursor at the end of the file. With the table at 400,
    // entry 2 goes to 400 plus two header sizes.
    if (!file.WriteData(static_cast<uint32_t>(table + i * sizeof header), header, sizeof header) ||
        entries_[i].names.WriteToFile(file) == 0)
      return 0;
  }
  return file.GetCursorPos() - start;
}

void FeatAttrList::AddAttrNameList(const FeatType& type, const AttrNameList& names) {
  AttrNameList* present = GetAttrNameList(type);
  // The pointer leads into entries_ and holds only until another entry is added. The loop below
  // adds names alone, so it stays valid.
  if (!present) present = &entries_.emplace_back(FeatAttribute{type, {}}).names;
  for (uint32_t i = 0; i < names.GetNameCount(); ++i) present->AddName(names.GetName(i));
}

AttrNameList* FeatAttrList::GetAttrNameList(const FeatType& type) {
  for (FeatAttribute& entry : entries_)
    if (entry.type == type) return &entry.names;
  return nullptr;
}

uint32_t GroupMgr::OpenFile(const std::string& path) {
  FileInputStream stream;
  if (ResultCode::failed(stream.Open(path))) return ResultCode::cannotOpen;
  StreamCursor header(stream, 0);
  const uint32_t magic = header.read<uint32_t>();
  const uint32_t filesOffset = header.read<uint32_t>();
  const uint32_t attributesOffset = header.read<uint32_t>();
  const uint32_t digestOffset = header.read<uint32_t>();
  if (header.failed()) return ResultCode::unreadable;
  if (magic != magicNumber) return ResultCode::badData;

  Md5Result computed, stored;
  // The stored digest starts where the digested bytes end, so digestOffset is both the length to
  // compute over and the place to read from. This comes before the lists are read, so a damaged
  // file is refused before its contents are used.
  if (!MD5Encoder::Calculate(stream, digestOffset, computed) ||
      !StreamCursor(stream, digestOffset).copy(stored.data(), stored.size()))
    return ResultCode::tooShort;
  if (computed != stored) return ResultCode::badData;

  if (!files.FromFile(stream, filesOffset) || !attributes.FromFile(stream, attributesOffset))
    return ResultCode::badGroupFile;
  opened_ = true;
  return ResultCode::success;
}

bool GroupMgr::WriteToFile(const std::string& path) const {
  OrvikMemoryFile file(growStep);
  uint8_t header[headerSize] = {};
  // The blank header keeps the first 16 bytes free, so the file list starts at headerSize. With
  // two files it takes 298 bytes, and the attributes start at 314.
  if (!file.WriteBytes(header, sizeof header) || files.WriteToFile(file) == 0) return false;
  const uint32_t attributesOffset = file.GetCursorPos();
  if (attributes.WriteToFile(file) == 0) return false;
  StoreLittle(header, magicNumber);
  StoreLittle(header + 4, headerSize);
  StoreLittle(header + 8, attributesOffset);
  StoreLittle(header + 12, file.GetCursorPos());
  Md5Result digest;
  // The header must be in place before the digest is computed, since the digest covers it. The
  // digest is then appended at the offset that the header already names.
  return file.WriteData(0, header, sizeof header) &&
         MD5Encoder::Calculate(file.GetBuffer(), file.GetCursorPos(), digest) &&
         file.WriteBytes(digest.data(), digest.size()) && file.WriteToFile(path);
}

}  // namespace Qz::MapDb
