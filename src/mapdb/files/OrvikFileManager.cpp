/*
 * Opens the data files of a map database, either those a group file names or loose ones, and
 * numbers their feature sets across files. A group open reserves a file slot and feature-set slots
 * for each record at once; files on demand fill theirs later through OpenTaggedFile. Before a
 * feature set enters its slot, its attributes are mapped to ids common to all files, so the key
 * table must be filled first. Publish then shows the file to readers, who load the slots without a
 * lock. Reset empties the catalogue.
 */
#include "mapdb/files/OrvikFileManager.h"

#include <sys/stat.h>

#include <algorithm>
#include <cstring>
#include <string_view>

#include "mapdb/common/QzDirUtil.h"
#include "mapdb/common/ResultCode.h"
#include "mapdb/files/GroupMgr.h"
#include "mapdb/files/IoLayer.h"

namespace Qz::MapDb {

namespace {

// The folder of a path with its ending "/"; both kinds of separators count.
std::string folderOf(const std::string& path) {
  // Both "maps/a.grp" and "maps\a.grp" give "maps/"; a bare "a.grp" gives "./".
  const size_t separator = path.find_last_of("\\/");
  return separator == std::string::npos ? "./" : path.substr(0, separator) + '/';
}

// A group file may only name files below its own folder.
bool staysInside(std::string_view name) {
  constexpr std::string_view separators = "\\/";
  if (name.empty() || separators.find(name.front()) != std::string_view::npos) return false;
  // Compares whole parts of the path: "a/../b" fails at its second part, while "a..b" passes. The
  // two min calls let the last part, which has no separator behind it, end the loop.
  while (!name.empty()) {
    const size_t end = std::min(name.find_first_of(separators), name.size());
    if (name.substr(0, end) == "..") return false;
    name.remove_prefix(std::min(end + 1, name.size()));
  }
  return true;
}

// What changes when a file is written or replaced; nothing when there is no file.
std::optional<std::array<int64_t, 4>> stampOf(const std::string& path) {
  struct stat status;
  if (stat(path.c_str(), &status) != 0) return {};
  return {{static_cast<int64_t>(status.st_ino), status.st_size, status.st_mtim.tv_sec,
           status.st_mtim.tv_nsec}};
}

// Shared by all managers of the process. It is raised before use, so the first file published gets
// 1, and 0 marks a manager that has not published yet.
std::atomic<uint32_t> lastGeneration{0};

}  // namespace

uint32_t OrvikFileManager::OpenGrpFile(OrvikLastError* lastError, IoLayer& ioLayer,
                                       const std::string& path, ORVIK_OPEN_MODE mode) {
  if (!files_.empty()) return ResultCode::alreadyOpen;
  const uint32_t result = OpenGroup(lastError, ioLayer, path, mode);
  // A record can fail after earlier ones have filled slots and published files, so everything is
  // dropped rather than left half open. The refusal above comes first and leaves an open catalogue
  // as it is.
  if (ResultCode::failed(result)) Reset(ioLayer);
  return result;
}

uint32_t OrvikFileManager::OpenGroup(OrvikLastError* lastError, IoLayer& ioLayer,
                                     const std::string& path, ORVIK_OPEN_MODE mode) {
  GroupMgr group;
  if (group.OpenFile(path) != ResultCode::success) return ResultCode::badGroupFile;
  // Must be set before the records are opened: UpdateAttrMapping reads it, and would otherwise add
  // the attributes of the data files to the key table instead of checking them against it.
  groupOpened_ = true;
  FillGlobalKeyTable(group.attributes);
  for (const FileRecord& record : group.files.GetRecords()) {
    const uint32_t result = OpenRecord(lastError, ioLayer, record, folderOf(path), mode);
    if (ResultCode::failed(result)) return result;
  }
  // Takes its tags from infosByTag_, so it has to follow the last record.
  SetAllRegionActive();
  return ResultCode::success;
}

uint32_t OrvikFileManager::OpenRecord(OrvikLastError* lastError, IoLayer& ioLayer,
                                      const FileRecord& record, const std::string& folder,
                                      ORVIK_OPEN_MODE mode) {
  // A total of exactly noFeatSet still fits, because the highest id is then one below it.
  if (record.kind > FileRecord::OnDemand || !staysInside(record.name) ||
      featSets_.size() + record.featSetCount > noFeatSet)
    return ResultCode::badGroupFile;
  auto info = std::make_unique<OrvikTagFileInfo>();
  // infos_ and files_ both grow by one per record, so this id is an index into either.
  info->fileId = static_cast<uint16_t>(files_.size());
  info->mode = mode;
  info->kind = record.kind;
  info->tag = record.tag;
  info->path = folder + record.name;
  info->digest = record.digest;
  info->firstFeatSet = GetFeatSetNumber();
  info->featSetCount = record.featSetCount;

  // The slots are reserved even for a file that opens later, so ids depend on the order of the
  // records and not on that of opening. With records of 3 and 2 feature sets, the second file has
  // ids 3 and 4 from the start. Growing a deque at its end leaves its elements in place, which
  // atomics need as they cannot be moved.
  files_.emplace_back(nullptr);
  for (uint16_t i = 0; i < record.featSetCount; ++i) featSets_.emplace_back(nullptr);
  ioLayer.ReserveFile(mode, info->path);

  if (record.kind == FileRecord::OnDemand) {
    hasFilesOnDemand_ = true;
    // A missing file on demand does not fail the group, and the status is not final:
    // OpenTaggedFile looks for the file again.
    if (!QzDirUtil::IsExist(info->path)) info->status = OrvikTagFileInfo::Missing;
  } else {
    auto file = std::make_unique<OrvikFile>(info->fileId, OrvikFile::AtOnce, info->tag);
    const uint32_t result = file->OpenFile(lastError, env_, ioLayer, info->path, mode);
    if (result != ResultCode::success) return result;
    // AddFeatSets stands last because it fills slots; it runs only once the digest and the number
    // of feature sets fit.
    if (file->GetChecksum() != record.digest || file->GetItems().size() < record.featSetCount ||
        !AddFeatSets(*file, info->firstFeatSet, info->featSetCount))
      return ResultCode::badGroupFile;
    Publish(ioLayer, std::move(file));
    info->status = OrvikTagFileInfo::Open;
  }
  // The plain pointer stays good after the move below, since the info itself keeps its address
  // while infos_ grows.
  infosByTag_[info->tag].push_back(info.get());
  infos_.push_back(std::move(info));
  return ResultCode::success;
}

uint32_t OrvikFileManager::OpenFile(OrvikLastError* lastError, IoLayer& ioLayer,
                                    const std::string& path, ORVIK_OPEN_MODE mode) {
  if (groupOpened_) return ResultCode::alreadyOpen;
  if (path.empty()) return ResultCode::badArgument;
  if (!env_) return ResultCode::noEnvironment;
  const uint16_t fileId = static_cast<uint16_t>(files_.size());
  auto file = std::make_unique<OrvikFile>(fileId, OrvikFile::Alone, "");
  // The file is opened before any slot is added, so a loose file that fails uses up neither a file
  // id nor feature-set ids.
  if (file->OpenFile(lastError, env_, ioLayer, path, mode) != ResultCode::success ||
      featSets_.size() + file->GetItems().size() > noFeatSet)
    return ResultCode::cannotOpen;
  // Read before the slots are added, as it is the id of the first new one.
  const uint16_t firstSlot = GetFeatSetNumber();
  for (size_t i = 0; i < file->GetItems().size(); ++i) featSets_.emplace_back(nullptr);
  files_.emplace_back(nullptr);
  AddFeatSets(*file, firstSlot, static_cast<uint16_t>(file->GetItems().size()));
  ioLayer.ReserveFile(mode, path);
  Publish(ioLayer, std::move(file));
  return ResultCode::success;
}

// Gives the feature sets consecutive ids: firstSlot 3 and count 2 yield 3 and 4. The id and the
// mapping are written before the release store, so a reader that finds the item in its slot finds
// both done. A failed mapping is reported but does not keep the feature set out of its slot;
// OpenRecord alone acts on the result.
bool OrvikFileManager::AddFeatSets(const OrvikFile& file, uint16_t firstSlot, uint16_t count) {
  bool mapped = true;
  for (uint16_t i = 0; i < count && i < file.GetItems().size(); ++i) {
    const FeatSetItem& item = *file.GetItems()[i];
    item.featSet->SetId(static_cast<uint16_t>(firstSlot + i));
    if (UpdateAttrMapping(item) != ResultCode::success) mapped = false;
    featSets_[firstSlot + i].store(&item, std::memory_order_release);
  }
  return mapped;
}

// The generation first: a reader that sees the file also sees that it needs a new handle.
void OrvikFileManager::Publish(IoLayer& ioLayer, std::unique_ptr<OrvikFile> file) {
  ioLayer.AcceptFile(file->GetFileId());
  generation_.store(++lastGeneration, std::memory_order_release);
  files_[file->GetFileId()].store(file.get(), std::memory_order_release);
  // Takes over the file that the slot already points to; moving the owner does not move the file.
  owned_.push_back(std::move(file));
}

// The common end of the three ways to open on demand. Each return leaves in info->status why the
// file is or is not open.
uint32_t OrvikFileManager::OpenTaggedFile(OrvikLastError* lastError, IoLayer& ioLayer,
                                          OrvikTagFileInfo* info) {
  if (info->status == OrvikTagFileInfo::Open) return ResultCode::nothingToOpen;
  if (!IsRegionActive(info->tag)) {
    info->status = OrvikTagFileInfo::NotOpen;
    return ResultCode::regionNotActive;
  }
  const auto stamp = stampOf(info->path);
  if (!stamp) {
    info->status = OrvikTagFileInfo::Missing;
    return ResultCode::noSuchFile;
  }
  // Set ahead of the attempt, so that each failing return below leaves it behind; success replaces
  // it at the end.
  info->status = OrvikTagFileInfo::Failed;
  // An empty refused never equals the stamp, which has a value here. Once the file is replaced its
  // stamp differs and it is tried again.
  if (stamp == info->refused) return ResultCode::cannotOpen;
  auto file =
      std::make_unique<OrvikFile>(info->fileId, static_cast<int32_t>(info->kind), info->tag);
  const uint32_t result = file->OpenFile(lastError, env_, ioLayer, info->path, info->mode);
  if (result != ResultCode::success || file->GetChecksum() != info->digest) {
    // These two results may go away without the file changing, so no stamp is kept and the next
    // call tries again. Others, and a wrong digest after a successful open, bar this file. The
    // stamp was taken before reading, so a file replaced meanwhile is not barred.
    const bool mayPass = result == ResultCode::cannotOpen || result == ResultCode::noPlugin;
    if (!mayPass) info->refused = stamp;
    return ResultCode::cannotOpen;
  }
  AddFeatSets(*file, info->firstFeatSet, info->featSetCount);
  Publish(ioLayer, std::move(file));
  info->status = OrvikTagFileInfo::Open;
  return ResultCode::success;
}

uint32_t OrvikFileManager::OpenFileByFileID(OrvikLastError* lastError, IoLayer& ioLayer,
                                            uint16_t fileId) {
  if (!groupOpened_) return ResultCode::nothingToOpen;
  if (fileId >= infos_.size()) return ResultCode::badArgument;
  return OpenTaggedFile(lastError, ioLayer, infos_[fileId].get());
}

uint32_t OrvikFileManager::OpenFileByFSID(OrvikLastError* lastError, IoLayer& ioLayer,
                                          uint16_t featSetId) {
  if (!groupOpened_ || GetFeatSetItem(featSetId)) return ResultCode::nothingToOpen;
  // Both halves of the test are needed: with firstFeatSet 3 and featSetCount 2, id 1 gives a
  // difference of -2, which is also less than 2.
  for (const auto& info : infos_)
    if (featSetId >= info->firstFeatSet && featSetId - info->firstFeatSet < info->featSetCount)
      return OpenTaggedFile(lastError, ioLayer, info.get());
  return ResultCode::badArgument;
}

// A null tag stands for all tags. One file that opens is enough for success; if none does, the
// result is nothingToOpen even when files failed, and GetTagFileStatus tells them apart.
uint32_t OrvikFileManager::OpenFileByTag(OrvikLastError* lastError, IoLayer& ioLayer,
                                         const char* tag) {
  if (!groupOpened_) return ResultCode::nothingToOpen;
  if (tag && !GetFileIdByTag(tag)) return ResultCode::badArgument;
  uint32_t result = ResultCode::nothingToOpen;
  for (const auto& [name, infos] : infosByTag_)
    if (!tag || name == tag)
      for (OrvikTagFileInfo* const info : infos)
        if (OpenTaggedFile(lastError, ioLayer, info) == ResultCode::success)
          result = ResultCode::success;
  return result;
}

// Plain pointers go before their owners: the slots before owned_, infosByTag_ before infos_.
// Pointers handed out by GetFile are dead afterwards. The generation stays until the next file is
// published.
void OrvikFileManager::Reset(IoLayer& ioLayer) {
  featSets_.clear();
  files_.clear();
  owned_.clear();
  keyRows_.clear();
  infosByTag_.clear();
  infos_.clear();
  activeRegions_.clear();
  groupOpened_ = hasFilesOnDemand_ = false;
  ioLayer.Clear();
}

// Replaces the whole list without checking the tags, so unknown and repeated ones count in the
// result. Files already open stay open.
size_t OrvikFileManager::SetActiveRegion(const std::vector<std::string>& tags) {
  activeRegions_ = tags;
  return activeRegions_.size();
}

void OrvikFileManager::SetAllRegionActive() {
  activeRegions_.clear();
  for (const auto& entry : infosByTag_) activeRegions_.push_back(entry.first);
}

bool OrvikFileManager::IsRegionActive(const std::string& tag) const {
  return std::find(activeRegions_.begin(), activeRegions_.end(), tag) != activeRegions_.end();
}

uint32_t OrvikFileManager::GetTagFileStatus(uint16_t fileId) const {
  return fileId < infos_.size() ? infos_[fileId]->status.load() : OrvikTagFileInfo::Unknown;
}

const std::vector<OrvikTagFileInfo*>* OrvikFileManager::GetFileIdByTag(
    const std::string& tag) const {
  const auto found = infosByTag_.find(tag);
  return found == infosByTag_.end() ? nullptr : &found->second;
}

// The acquire load pairs with the release store in Publish, so a pointer that is not null leads to
// a fully opened file.
const OrvikFile* OrvikFileManager::GetFile(uint16_t fileId) const {
  return fileId < files_.size() ? files_[fileId].load(std::memory_order_acquire) : nullptr;
}

const FeatSetItem* OrvikFileManager::GetFeatSetItem(uint16_t featSetId) const {
  return featSetId < featSets_.size() ? featSets_[featSetId].load(std::memory_order_acquire)
                                      : nullptr;
}

const FeatSetBase* OrvikFileManager::GetFeatSet(uint16_t featSetId) const {
  const FeatSetItem* const item = GetFeatSetItem(featSetId);
  return item ? item->featSet.get() : nullptr;
}

bool OrvikFileManager::GetCoverage(const FeatType& type, BinRectangle& rectangle) const {
  bool found = false;
  for (uint16_t id = 0; id < GetFeatSetNumber(); ++id) {
    const FeatSetItem* const item = GetFeatSetItem(id);
    if (!item || item->type != type) continue;
    // The first box is assigned, not joined, because the caller's rectangle may hold anything.
    // Without a match it is left untouched.
    if (found)
      rectangle.Union(item->featSet->GetCoverage());
    else
      rectangle = item->featSet->GetCoverage();
    found = true;
  }
  return found;
}

// Binary search over byName. lower_bound stops at the first name that is not smaller, so equality
// still has to be checked.
const AttributeKey* OrvikFileManager::KeyRow::find(const char* name) const {
  const auto found = std::lower_bound(
      byName.begin(), byName.end(), name,
      [this](uint8_t id, const char* wanted) { return std::strcmp(keys[id].name, wanted) < 0; });
  return found != byName.end() && std::strcmp(keys[*found].name, name) == 0 ? &keys[*found]
                                                                            : nullptr;
}

// Known names, and new ones once the row is full, are passed over silently.
void OrvikFileManager::KeyRow::add(const char* name) {
  if (keys.size() >= FeatSetBase::mappedAttrs || find(name)) return;
  AttributeKey& key = keys.emplace_back();
  // One byte less than the array, which starts zeroed, so the name always ends in a zero.
  std::strncpy(key.name, name, sizeof key.name - 1);
  key.id = static_cast<uint32_t>(keys.size()) - 1;
  // Keeps byName sorted while ids stay in order of arrival: with "name" 0 and "area" 1 it holds 1,
  // 0, and adding "lanes" as 2 makes it 1, 2, 0.
  const auto place = std::upper_bound(
      byName.begin(), byName.end(), name,
      [this](const char* added, uint8_t id) { return std::strcmp(added, keys[id].name) < 0; });
  byName.insert(place, static_cast<uint8_t>(key.id));
}

const OrvikFileManager::KeyRow* OrvikFileManager::FindRow(const FeatType& type) const {
  for (const KeyRow& row : keyRows_)
    if (row.type == type) return &row;
  return nullptr;
}

OrvikFileManager::KeyRow& OrvikFileManager::FindOrAddRow(const FeatType& type) {
  for (KeyRow& row : keyRows_)
    if (row.type == type) return row;
  // Adding to the end of a deque leaves pointers and references to other rows valid.
  return keyRows_.emplace_back(KeyRow{type, {}, {}});
}

// Ids follow the order of the list. Two entries of one type share a row: names A, B and then B, C
// give A 0, B 1, C 2.
void OrvikFileManager::FillGlobalKeyTable(const FeatAttrList& list) {
  for (const FeatAttribute& entry : list.GetEntries()) {
    KeyRow& row = FindOrAddRow(entry.type);
    for (uint32_t i = 0; i < entry.names.GetNameCount(); ++i) row.add(entry.names.GetName(i));
  }
}

uint32_t OrvikFileManager::UpdateAttrMapping(const FeatSetItem& item) {
  // The ids of a group file are fixed; only loose files add to them.
  if (!groupOpened_) {
    KeyRow& row = FindOrAddRow(item.type);
    for (uint32_t a = 0; a < item.featSet->GetAttrCount(); ++a)
      row.add(item.featSet->GetAttrName(a));
  }
  const KeyRow* const row = FindRow(item.type);
  if (!row) return ResultCode::unreadable;
  uint32_t result = ResultCode::success;
  // Maps the file's own attribute number to the common id; a miss does not stop the rest. In a
  // full row a missing name may be one that add passed over, so it is no error there.
  for (uint32_t a = 0; a < item.featSet->GetAttrCount(); ++a) {
    const AttributeKey* const key = row->find(item.featSet->GetAttrName(a));
    if (key)
      item.featSet->MapAttr(a, key->id);
    else if (row->keys.size() < FeatSetBase::mappedAttrs)
      result = ResultCode::unreadable;
  }
  return result;
}

std::vector<FeatType> OrvikFileManager::GetFeatTypeList() const {
  std::vector<FeatType> types;
  for (const KeyRow& row : keyRows_) types.push_back(row.type);
  return types;
}

const std::vector<AttributeKey>* OrvikFileManager::GetAttrKeyList(const FeatType& type) const {
  const KeyRow* const row = FindRow(type);
  return row ? &row->keys : nullptr;
}

const AttributeKey* OrvikFileManager::FindAttrKey(const FeatType& type, uint32_t id) const {
  const KeyRow* const row = FindRow(type);
  return row && id < row->keys.size() ? &row->keys[id] : nullptr;
}

const AttributeKey* OrvikFileManager::FindAttrKey(const FeatType& type, const char* name) const {
  const KeyRow* const row = name ? FindRow(type) : nullptr;
  return row ? row->find(name) : nullptr;
}

}  // namespace Qz::MapDb
