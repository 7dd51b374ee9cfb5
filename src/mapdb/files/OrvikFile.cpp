/*
 * Opens a data file and keeps its header, its digest and its feature sets. OpenFile reads the
 * header, Initialize follows it to the feature-set table and sets up each entry, and the path is
 * stored last as the sign of success. The stream used for opening is closed when OpenFile returns,
 * so GetNotes and GetFeatureSets read through one that the caller brings.
 */
#include "mapdb/files/OrvikFile.h"

#include "mapdb/common/LittleEndian.h"
#include "mapdb/common/ResultCode.h"
#include "mapdb/common/StreamCursor.h"
#include "mapdb/files/IoLayer.h"
#include "mapdb/files/OrvikEnv.h"

namespace Qz::MapDb {

namespace {

constexpr uint16_t mostNotes = 64;
constexpr size_t longestNoteName = 15;
constexpr size_t longestNoteValue = 239;
constexpr uint16_t mostListedFeatSets = 36;

// An empty text counts as an error just like one that is too long, so a note needs both a name and
// a value.
bool readNoteText(StreamCursor& cursor, size_t longest, std::string& text) {
  text = cursor.text();
  return !cursor.failed() && !text.empty() && text.size() <= longest;
}

}  // namespace

OrvikHeader OrvikHeader::Load(const uint8_t* bytes) {
  // The numbers count 32-bit words: word(4), the notes offset, lies at byte 16, and word(6) ends
  // at byte 28, the stored size.
  const auto word = [bytes](int number) { return LoadLittle<uint32_t>(bytes + 4 * number); };
  return {word(0), {word(1), word(2), word(3)}, word(4), word(5), word(6)};
}

FeatSetInfo FeatSetInfo::Load(const uint8_t* bytes) {
  // The geometry kind is the byte right after the type's text, while the offset has its fixed
  // place at byte 16.
  return {FeatType::Load(bytes), bytes[FeatType::storedSize], LoadLittle<uint32_t>(bytes + 16)};
}

OrvikFile::OrvikFile(uint16_t fileId, int32_t kind, std::string tag)
    : fileId_(fileId), kind_(kind), tag_(std::move(tag)) {}

uint32_t OrvikFile::OpenFile(OrvikLastError* lastError, OrvikEnv* env, IoLayer& ioLayer,
                             const std::string& path, ORVIK_OPEN_MODE mode) {
  path_.clear();
  if (path.empty() || !env) return ResultCode::unreadable;
  std::unique_ptr<InputStream> stream;
  // With false the file is not added to the dataset's list; the stream belongs to this call alone.
  uint32_t result = ioLayer.OpenStream(stream, path, mode, false);
  if (ResultCode::failed(result)) return result;
  uint8_t header[OrvikHeader::storedSize] = {};  // a shorter file leaves zeros
  if (!stream->Read(header, sizeof header, 0)) return ResultCode::unreadable;
  header_ = OrvikHeader::Load(header);
  result = Initialize(lastError, *stream, env);
  if (result != ResultCode::success) {
    // Initialize may have added some feature sets before it failed, and they must not stay behind.
    ReleaseFeatSet();
    return result;
  }
  Md5Result checksum;
  // A digest that cannot be read is no failure: the file still opens, and checksum_ keeps the
  // value it had, none on a first opening.
  if (StreamCursor(*stream, header_.digestOffset).copy(checksum.data(), checksum.size()))
    checksum_ = checksum;
  path_ = path;
  return ResultCode::success;
}

uint32_t OrvikFile::Initialize(OrvikLastError* lastError, InputStream& stream, OrvikEnv* env) {
  // A file too short for its header has zeros here and ends at this check.
  if (header_.featSetsOffset == 0) return ResultCode::badData;
  StreamCursor table(stream, header_.featSetsOffset);
  const uint16_t count = table.read<uint16_t>();
  if (count == 0) return ResultCode::badData;
  // The count is widened before it is multiplied. Three entries of 20 bytes make 60, and entry 2
  // starts at byte 40.
  const std::vector<uint8_t> entries = table.bytes(uint64_t{count} * FeatSetInfo::storedSize);
  if (table.failed()) return ResultCode::unreadable;
  for (uint32_t i = 0; i < count; ++i) {
    const FeatSetInfo info = FeatSetInfo::Load(&entries[i * FeatSetInfo::storedSize]);
    auto featSet = std::make_unique<FeatSetBase>(fileId_, &env->GetAttrMgr());
    const uint32_t result = featSet->Initialize(lastError, &stream, info.offset);
    if (result != ResultCode::success) return result;
    items_.push_back(std::make_unique<FeatSetItem>(
        FeatSetItem{info.geometryKind, fileId_, std::move(featSet), info.type, tag_}));
  }
  return ResultCode::success;
}

// Having no notes is a success with an empty list. One bad note discards those already read, so
// the caller gets all of them or none.
uint32_t OrvikFile::GetNotes(InputStream* stream, std::vector<Note>& notes) const {
  notes.clear();
  if (!stream) return ResultCode::unreadable;
  if (header_.notesOffset == 0) return ResultCode::success;
  StreamCursor cursor(*stream, header_.notesOffset);
  const uint16_t count = cursor.read<uint16_t>();
  if (cursor.failed() || count > mostNotes) return ResultCode::badData;
  notes.resize(count);
  for (Note& note : notes)
    if (!readNoteText(cursor, longestNoteName, note.name) ||
        !readNoteText(cursor, longestNoteValue, note.value)) {
      notes.clear();
      return ResultCode::badData;
    }
  return ResultCode::success;
}

uint32_t OrvikFile::GetFeatureSets(InputStream* stream, std::vector<FeatSetInfo>& infos) const {
  infos.clear();
  if (!stream) return ResultCode::unreadable;
  if (header_.featSetsOffset == 0) return ResultCode::success;
  StreamCursor cursor(*stream, header_.featSetsOffset);
  const uint16_t count = cursor.read<uint16_t>();
  // The limit is checked before the entries are read, which keeps the table to at most 36 times
  // 20, or 720 bytes.
  if (cursor.failed() || count > mostListedFeatSets) return ResultCode::badData;
  const std::vector<uint8_t> entries = cursor.bytes(count * FeatSetInfo::storedSize);
  if (cursor.failed()) return ResultCode::badData;
  for (size_t at = 0; at < entries.size(); at += FeatSetInfo::storedSize)
    infos.push_back(FeatSetInfo::Load(&entries[at]));
  return ResultCode::success;
}

}  // namespace Qz::MapDb
