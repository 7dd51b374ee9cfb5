/*
 * Answers one reader's lookups in the map files: it opens a feature set's data file when it is
 * needed, reads encoded records through the caches and decodes single attributes out of them. The
 * dataset opens the files, and Update then takes them over into featSets_, where FindFeatSet looks
 * them up. The fields of a record lie one behind the other without offsets, so walk_ remembers how
 * far the last record was measured, and a Reading keeps that walk and its bytes while a codec
 * reads other features. Index blocks for searches come from a cache first and otherwise from the
 * index itself. A dataset has to be there before anything can be read: a standalone reader owns
 * one, another reader gets it through Attach.
 */
#include "mapdb/query/OrvikReaderImpl.h"

#include <algorithm>
#include <array>
#include <optional>

#include "mapdb/common/ResultCode.h"
#include "mapdb/files/FeatSetBase.h"
#include "mapdb/files/OrvikFileManager.h"
#include "mapdb/index/AttrIdxCache.h"
#include "mapdb/index/SpatialIndex.h"
#include "mapdb/query/OrvikDataset.h"
#include "mapdb/query/QueryParam.h"

namespace Qz::MapDb {

namespace {

constexpr size_t pageSize = 16384;
// The key that stands for no feature. It lies above UINT32_MAX, so the range test in QuadCell
// turns it away together with the key of a feature that has none.
constexpr uint64_t noFeature = ~uint64_t{0};

}  // namespace

// Without standalone, dataset_ stays null until Attach, which is why the methods test it. Both
// caches get a reference to retired_, so it must stay declared before them: it is then built first
// and destroyed last.
OrvikReaderImpl::OrvikReaderImpl(OrvikEnv* env, OrvikReader* reader, bool standalone)
    : reader_(reader),
      ownDataset_(standalone ? std::make_unique<OrvikDataset>(env) : nullptr),
      dataset_(ownDataset_.get()),
      fileCache_(retired_, pageSize),
      featureCache_(retired_) {}

// Defined here and not in the header, where the types behind several of the unique_ptr members are
// only declared. Members go in reverse order of declaration, so the value objects and caches are
// gone before the handle with its streams, and the handle before an owned dataset.
OrvikReaderImpl::~OrvikReaderImpl() = default;

// --- Files

bool OrvikReaderImpl::Attach(OrvikDataset* dataset) {
  // Set first, because Update and SetCacheSize both work on dataset_. It stays set when Attach
  // returns false. In Memory mode the cache sizes are left as they are.
  dataset_ = dataset;
  return Update() == ResultCode::success &&
         (dataset->openMode == ORVIK_OPEN_MODE::Memory ||
          SetCacheSize(dataset->fileCacheBytes, dataset->featureCacheBytes,
                       dataset->attrIndexCacheBytes));
}

uint32_t OrvikReaderImpl::OpenGrpFile(const std::string& path, ORVIK_OPEN_MODE mode,
                                      size_t fileCacheBytes, size_t featureCacheBytes,
                                      size_t attrIndexCacheBytes) {
  if (!ownDataset_) return ResultCode::unreadable;
  // Only a failure stops here. Another code than success goes on, and the caller then sees the
  // result of Update instead. OpenFile is stricter and hands back whatever is not success without
  // calling Update.
  const uint32_t result = ownDataset_->OpenGrpFile(path, mode);
  if (ResultCode::failed(result)) return result;
  if (mode != ORVIK_OPEN_MODE::Memory &&
      !SetCacheSize(fileCacheBytes, featureCacheBytes, attrIndexCacheBytes))
    return ResultCode::unreadable;
  return Update();
}

uint32_t OrvikReaderImpl::OpenFile(const std::string& path, ORVIK_OPEN_MODE mode) {
  if (!ownDataset_) return ResultCode::unreadable;
  const uint32_t result = ownDataset_->OpenFile(path, mode);
  return result == ResultCode::success ? Update() : result;
}

// Brings featSets_ in line with the files that the dataset has open by now. It costs little when
// nothing changed, since the generation is compared first, so it can be called after each opening.
// Success does not mean that every set has a stream: whoever needs a certain one must look at its
// entry, as OpenFileByFSID does.
uint32_t OrvikReaderImpl::Update() {
  if (!dataset_) return ResultCode::unreadable;
  const OrvikFileManager& files = dataset_->GetFileManager();
  const uint32_t generation = files.GetGeneration();
  if (handle_ && generation == generation_) return ResultCode::success;
  // The new handle is made from the old one, which is freed only when the new one takes its place.
  // If none can be made, the old handle and all entries stay usable.
  std::unique_ptr<IoHandle> handle = dataset_->GenHandle(handle_.get());
  if (!handle) return ResultCode::unreadable;
  handle_ = std::move(handle);
  bool isWhole = true;
  featSets_.resize(files.GetFeatSetNumber());
  for (size_t id = 0; id < featSets_.size(); ++id) {
    OpenFeatSet& open = featSets_[id];
    const FeatSetBase* const set = files.GetFeatSet(static_cast<uint16_t>(id));
    InputStream* const stream = set ? handle_->GetIStream(set->GetFileId()) : nullptr;
    if (set && !stream) isWhole = false;
    // An entry that is already open keeps its stream and its value objects, to which callers may
    // hold pointers. This counts on GenHandle to carry the old streams over into the new handle.
    if (open.set || !stream) continue;
    open.stream = stream;
    open.values.resize(set->GetAttrCount());
    // Blocks are cached only for a two-level index on a stream that is not persistent. In the
    // other cases blocks stays null, and ReadEncoded, GetFeatKey and SpatialBlock then ask the
    // index directly.
    if (set->GetSpatialIndex()->GetType() == SpatialIndex::TwoLevel && !stream->IsPersistent())
      open.blocks = static_cast<const SpatialIndexTwoLevel*>(set->GetSpatialIndex());
    // A set pointer is what marks the entry as open, so it is filled in last, once the stream and
    // the room for the values are there.
    open.set = set;
  }
  if (isWhole) generation_ = generation;  // else the next call tries the missing files again
  return ResultCode::success;
}

uint32_t OrvikReaderImpl::OpenFileByTags(const char* tags) {
  if (!dataset_) return ResultCode::unreadable;
  // Without files on demand there is nothing to open by tag, and the tags have no effect.
  if (!dataset_->GetFileManager().HasFilesOnDemand()) return ResultCode::success;
  if (!tags) {
    const uint32_t result = dataset_->OpenFileByTag(nullptr);
    if (ResultCode::failed(result)) return result;
  }
  // The result for a single tag is dropped, so a tag that opens nothing does not keep the others
  // from being opened. Only the request for all files above reports a failure.
  for (const std::string& tag : SplitTags(tags)) dataset_->OpenFileByTag(tag.c_str());
  return Update();
}

uint32_t OrvikReaderImpl::OpenFileByFileID(uint16_t fileId) {
  if (!dataset_) return ResultCode::unreadable;
  if (!dataset_->GetFileManager().GetFile(fileId)) {
    const uint32_t result = dataset_->OpenFileByFileID(fileId);
    if (ResultCode::failed(result)) return result;
  }
  return Update();
}

uint32_t OrvikReaderImpl::OpenFileByFSID(uint16_t featSetId) {
  if (featSetId < featSets_.size() && featSets_[featSetId].set) return ResultCode::success;
  if (!dataset_) return ResultCode::unreadable;
  uint32_t result = dataset_->OpenFileByFSID(featSetId);
  if (!ResultCode::failed(result)) result = Update();
  if (ResultCode::failed(result)) return result;
  // Update succeeds even when a file has no stream yet, so the entry itself is tested. FindFeatSet
  // relies on this: after success it uses the entry without another look.
  return featSetId < featSets_.size() && featSets_[featSetId].set ? ResultCode::success
                                                                  : ResultCode::cannotOpen;
}

uint16_t OrvikReaderImpl::GetFeatSetNumber() const {
  return dataset_ ? dataset_->GetFileManager().GetFeatSetNumber() : 0;
}

const FeatSetBase* OrvikReaderImpl::GetFeatSet(uint16_t featSetId) {
  const OpenFeatSet* const open = FindFeatSet(featSetId);
  return open ? open->set : nullptr;
}

InputStream* OrvikReaderImpl::GetFeatSetStream(uint16_t featSetId) {
  const OpenFeatSet* const open = FindFeatSet(featSetId);
  return open ? open->stream : nullptr;
}

InputStream* OrvikReaderImpl::GetInputStream(uint16_t fileId) {
  return OpenFileByFileID(fileId) == ResultCode::success ? handle_->GetIStream(fileId) : nullptr;
}

bool OrvikReaderImpl::SetCacheSize(size_t fileCacheBytes, size_t featureCacheBytes,
                                   size_t attrIndexCacheBytes) {
  if (!dataset_) return false;
  fileCache_.SetCacheSize(fileCacheBytes);
  featureCache_.SetCacheSize(featureCacheBytes);
  // Zero drops the attribute index cache with all its blocks, and a null pointer then means off. A
  // cache that is already there is resized, not replaced.
  if (attrIndexCacheBytes == 0)
    attrIndexCache_.reset();
  else if (attrIndexCache_)
    attrIndexCache_->SetCacheSize(attrIndexCacheBytes);
  else
    attrIndexCache_ = std::make_unique<AttrIdxCache>(attrIndexCacheBytes);
  return true;
}

// --- Records and attributes

EncodedFeature OrvikReaderImpl::GetEncodedFeature(const FeatureId& id) {
  const OpenFeatSet* const open = FindFeatSet(id.featSet);
  return open ? ReadEncoded(*open, id.index) : EncodedFeature{};
}

// Tries the feature cache, then asks the spatial index for the address and size and reads the
// bytes itself. An empty result, with null data, stands for a missing record as well as for a
// failed read.
EncodedFeature OrvikReaderImpl::ReadEncoded(const OpenFeatSet& open, uint32_t index) {
  EncodedFeature feature;
  InputStream& stream = *open.stream;
  // What is too large for a cache, here a run of features, is read without it.
  if (open.blocks && featureCache_.IsOn() &&
      featureCache_.GetEncodedFeature(stream, open.set->GetId(), *open.blocks, index, feature))
    return feature;
  uint32_t size = 0;
  const uint32_t address = open.set->GetSpatialIndex()->GetFeatAddress(stream, index, size);
  // Address 0 means that the index knows no record for this feature.
  if (address == 0) return feature;
  // A persistent stream hands out its bytes directly, and a copy in the file cache would gain
  // nothing.
  const uint8_t* const data =
      stream.IsPersistent() ? stream.ReadBuf(address, size)
                            : fileCache_.GetRawData(stream, open.set->GetFileId(), address, size);
  if (data) feature = {data, address, size};
  return feature;
}

const uint8_t* OrvikReaderImpl::GetRawData(uint16_t featSetId, uint64_t offset, size_t size) {
  const OpenFeatSet* const open = FindFeatSet(featSetId);
  return open ? fileCache_.GetRawData(*open->stream, open->set->GetFileId(), offset, size)
              : nullptr;
}

// Moves past one field. A negative size, which is how codecs report failure, or one beyond the end
// of the record leaves the walk where it was.
inline bool OrvikReaderImpl::Walk::pass(int32_t bits) {
  if (bits < 0 || static_cast<size_t>(bits) > rest.left()) return false;
  rest.skip(static_cast<size_t>(bits));
  ++next;
  return true;
}

// Codecs may read other features in the middle of a walk: its bytes stay, and so does the walk.
class OrvikReaderImpl::Reading {
 public:
  explicit Reading(OrvikReaderImpl& reader) : reader_(reader) {
    if (isNested_) outer_ = reader.walk_;
  }
  // Only a nested Reading has a walk to put back. The outermost one leaves walk_ as it is, so that
  // the next call for the same feature can go on from there.
  ~Reading() {
    if (outer_) reader_.walk_ = *outer_;
  }
  Reading(const Reading&) = delete;
  Reading& operator=(const Reading&) = delete;

 private:
  OrvikReaderImpl& reader_;
  const bool isNested_ = reader_.retired_.isHeld();  // asked before there is another hold
  const RetiredBuffers::Hold hold_{reader_.retired_};
  std::optional<Walk> outer_;
};

// Makes walk_ stand on the record of this feature. The walk so far is kept when the feature is the
// same and the buffers have not changed generation since; otherwise the bytes may be gone and the
// record is read anew. Callers hold a Reading around this call and all use of the walk.
bool OrvikReaderImpl::StartWalk(const OpenFeatSet& open, const FeatureId& id) {
  if (walk_.mask && walk_.id == id && walk_.generation == retired_.generation()) return true;
  const EncodedFeature feature = ReadEncoded(open, id.index);
  const uint32_t maskIdSize = open.set->GetMaskIdSize();
  // A record begins with a mask id, which picks one of the set's masks; the mask tells which
  // attributes are present. With a mask id of 2 bytes, a record of 10 bytes leaves 8 for the
  // fields. On failure the mask stays null, so the next call does not take the walk for a valid
  // one.
  walk_.mask = feature.data && feature.length >= maskIdSize
                   ? open.set->GetMask(open.set->GetFeatMaskId(feature.data))
                   : nullptr;
  if (!walk_.mask) return false;
  walk_.id = {id.featSet, id.index};
  // Taken after the record was read, so that it belongs to the buffers in which the record now
  // lies.
  walk_.generation = retired_.generation();
  const BitSpan fields(feature.data + maskIdSize, feature.length - maskIdSize);
  walk_.fields = fields;
  walk_.rest = fields;
  walk_.next = 0;
  return true;
}

// Goes on to where the attribute begins. A field that cannot be measured hides all behind it.
bool OrvikReaderImpl::WalkTo(const OpenFeatSet& open, const FeatureId& id, uint32_t number) {
  // Fields can only be measured forwards, so an earlier attribute means starting again. Say a
  // record has attributes 0, 2 and 5. Reading 5 measures 0 and 2, steps over 1, 3 and 4, which
  // take no bits, and leaves next at 6. Asking for 2 afterwards goes back to 0, while asking in
  // ascending order never does.
  if (number < walk_.next) {
    walk_.next = 0;
    walk_.rest = walk_.fields;
  }
  while (walk_.next < number) {
    if (!walk_.has(walk_.next))
      ++walk_.next;
    else if (!walk_.pass(open.set->GetCodec(walk_.next)->BitSize(reader_, id, walk_.rest)))
      return false;
  }
  return true;
}

// Returns the bits that the field takes, or a negative number when the record cannot be read,
// lacks the attribute or cannot be decoded. Zero is no failure: callers test for below 0.
int32_t OrvikReaderImpl::DecodeValue(const OpenFeatSet& open, const FeatureId& id, uint32_t number,
                                     AttrValue& value) {
  const Reading reading(*this);
  if (!StartWalk(open, id) || !walk_.has(number) || !WalkTo(open, id, number)) return -1;
  const int32_t bits = value.FromOrvik(id, walk_.rest);
  // The codec may have read other features meanwhile, but their Readings have put walk_ back, so
  // this still moves the right walk. After 0 the walk stays in front of the field, and a later
  // WalkTo measures it.
  if (bits > 0) walk_.pass(bits);  // 0: a shape outside the query that was not read
  return bits;
}

int32_t OrvikReaderImpl::Decode(const FeatureId& id, uint32_t attrId, AttrValue* value) {
  const OpenFeatSet* const open = value ? FindFeatSet(id.featSet) : nullptr;
  const int32_t number = open ? open->set->GetAttrNumber(attrId) : -1;
  return number < 0 ? -1 : DecodeValue(*open, id, static_cast<uint32_t>(number), *value);
}

// Made once for each attribute of the set and then reused, so two features of one set share the
// object and the second read overwrites the first.
AttrValue* OrvikReaderImpl::ValueOf(OpenFeatSet& open, uint32_t number) {
  AttrValuePtr& value = open.values[number];
  if (!value) value = MakeAttrValue(open.set->GetCodec(number), reader_);
  return value.get();
}

AttrValue* OrvikReaderImpl::GetAttrValue(uint16_t featSetId, uint32_t number) {
  OpenFeatSet* const open = FindFeatSet(featSetId);
  return open && number < open->values.size() ? ValueOf(*open, number) : nullptr;
}

// Uses the object cache when this attribute has one there, and otherwise the shared value of the
// set. The ids it takes are attribute ids; GetAttrNumber turns them into the attribute's number in
// this set, which may differ from set to set.
AttrValue* OrvikReaderImpl::GetFeatureAttribute(const FeatureId& id, uint32_t attrId) {
  OpenFeatSet* const open = attrId < maxAttrs ? FindFeatSet(id.featSet) : nullptr;
  const int32_t found = open ? open->set->GetAttrNumber(attrId) : -1;
  if (found < 0) return nullptr;
  const uint32_t number = static_cast<uint32_t>(found);
  // Filling an object may read the attribute of other features, which must not take it away.
  AttrObjectItem* const item = filling_ ? nullptr : objects_.GetAttrObject(reader_, id, number);
  if (item) {
    if (!item->IsValid()) {
      filling_ = true;
      // The item is marked valid whatever the decoding gives, and an absent attribute is noted in
      // it. Features without the attribute are thus not decoded again while the item lasts.
      item->SetStatus(true);
      item->SetNullAttr(DecodeValue(*open, id, number, *item->GetObject()) < 0);
      filling_ = false;
    }
    return item->GetAttrValue();
  }
  AttrValue* const value = ValueOf(*open, number);
  return DecodeValue(*open, id, number, *value) >= 0 ? value : nullptr;
}

bool OrvikReaderImpl::GetFeatureAttributes(const FeatureId& id, const uint32_t* attrIds,
                                           size_t count, AttrValue** values) {
  // The limit keeps the list below within its fixed array. When it is exceeded or the set cannot
  // be opened, values is not touched at all; after that, places without a value hold null.
  OpenFeatSet* const open = count <= maxAttrs ? FindFeatSet(id.featSet) : nullptr;
  if (!open) return false;
  std::fill_n(values, count, nullptr);
  const Reading reading(*this);
  if (!StartWalk(*open, id)) return false;

  // In the order of the record, so that it is walked once.
  struct Wanted {
    uint32_t number;
    size_t place;
  };
  std::array<Wanted, maxAttrs> wanted;
  size_t wantedCount = 0;
  for (size_t i = 0; i < count; ++i) {
    // An id that the set does not know, or that this feature lacks, is passed over. Its place
    // stays null and the call can still return true.
    const int32_t number = open->set->GetAttrNumber(attrIds[i]);
    if (number >= 0 && walk_.has(static_cast<uint32_t>(number)))
      wanted[wantedCount++] = {static_cast<uint32_t>(number), i};
  }
  std::sort(wanted.begin(), wanted.begin() + wantedCount,
            [](const Wanted& a, const Wanted& b) { return a.number < b.number; });
  for (size_t i = 0; i < wantedCount; ++i) {
    const auto [number, place] = wanted[i];
    AttrValue* const value = ValueOf(*open, number);
    values[place] = value;
    // An id asked for twice is decoded once, and both places point to the same object. Numbers 7,
    // 2, 7 are sorted to 2, 7, 7: the last one only gets the pointer, since its field has been
    // passed already.
    if (i > 0 && wanted[i - 1].number == number) continue;
    if (!WalkTo(*open, id, number) || !walk_.pass(value->FromOrvik(id, walk_.rest))) {
      // Values decoded before the failure stay in place. The failed one and those behind it in the
      // record are null.
      values[place] = nullptr;
      return false;
    }
  }
  return true;
}

bool OrvikReaderImpl::IsAttrExist(const FeatureId& id, uint32_t attrId) {
  const OpenFeatSet* const open = FindFeatSet(id.featSet);
  const int32_t number = open ? open->set->GetAttrNumber(attrId) : -1;
  const Reading reading(*this);
  return number >= 0 && StartWalk(*open, id) && walk_.has(static_cast<uint32_t>(number));
}

// Reads only what the file manager knows of the sets, so no data file is opened for it. Sets
// without the attribute are left out, and true is returned even when no set took part.
bool OrvikReaderImpl::AddAttrObjectCache(const FeatType& type, const char* attrName,
                                         int32_t capacity) {
  if (!dataset_ || !attrName) return false;
  for (uint16_t id = 0; id < GetFeatSetNumber(); ++id) {
    const FeatSetItem* const item = dataset_->GetFileManager().GetFeatSetItem(id);
    if (!item || item->type != type) continue;
    const uint32_t number = item->featSet->GetAttrId(attrName);
    if (const AttrImplBase* const codec = item->featSet->GetCodec(number))
      objects_.AddCacheByFeatSetId(id, number, codec, capacity);
  }
  return true;
}

// --- What is known of types, sets and features

FeatType OrvikReaderImpl::GetFeatType(const FeatureId& id) {
  if (!FindFeatSet(id.featSet)) return FeatType();
  return dataset_->GetFileManager().GetFeatSetItem(id.featSet)->type;
}

const char* OrvikReaderImpl::GetFileName(const FeatureId& id) {
  InputStream* const stream = GetFeatSetStream(id.featSet);
  if (!stream) return nullptr;
  const std::string& path = stream->GetFilePath();
  size_t separator = path.rfind('\\');
  if (separator == std::string::npos) separator = path.rfind('/');
  // The pointer leads into the stream's own path string and is good only as long as that is. For
  // "maps/a.dat" it points at "a.dat"; a path without a separator, or with its only one at the
  // very start, gives null.
  return separator == std::string::npos || separator == 0 ? nullptr : &path[separator + 1];
}

uint32_t OrvikReaderImpl::GetAttrId(const FeatType& type, const char* attrName) const {
  const AttributeKey* const key =
      dataset_ ? dataset_->GetFileManager().FindAttrKey(type, attrName) : nullptr;
  return key ? key->id : noAttrId;
}

const char* OrvikReaderImpl::GetAttrName(const FeatType& type, uint32_t attrId) const {
  const AttributeKey* const key =
      dataset_ ? dataset_->GetFileManager().FindAttrKey(type, attrId) : nullptr;
  return key ? key->name : nullptr;
}

// Looks only at sets that are open here already and opens none, so null can also mean that no file
// of this type has been touched yet. The value object is made if need be, just to ask for its
// name.
const char* OrvikReaderImpl::GetAttrTypeName(const FeatType& type, uint32_t attrId) {
  for (uint16_t id = 0; id < featSets_.size(); ++id) {
    OpenFeatSet& open = featSets_[id];
    const int32_t number = open.set ? open.set->GetAttrNumber(attrId) : -1;
    if (number >= 0 && dataset_->GetFileManager().GetFeatSetItem(id)->type == type)
      return ValueOf(open, static_cast<uint32_t>(number))->TypeName();
  }
  return nullptr;
}

uint32_t OrvikReaderImpl::CheckAttrIndex(const FeatType& type, uint32_t attrId) {
  if (!dataset_) return ResultCode::unreadable;
  for (uint16_t id = 0; id < GetFeatSetNumber(); ++id) {
    // Every set is opened before its type is looked at, so a set of another type that cannot be
    // opened also ends the search with a failure, unless an index was found before it.
    const FeatSetBase* const set = GetFeatSet(id);
    if (!set) return ResultCode::unreadable;
    if (dataset_->GetFileManager().GetFeatSetItem(id)->type == type &&
        set->GetAttrIndex(static_cast<uint32_t>(set->GetAttrNumber(attrId))))
      return 0;
  }
  return 2;
}

bool OrvikReaderImpl::GetCoverage(const FeatType& type, BinRectangle& rectangle, const char* tags) {
  // The files come first, so that the coverage is asked for with those of the tags already open.
  return !ResultCode::failed(OpenFileByTags(tags)) &&
         dataset_->GetFileManager().GetCoverage(type, rectangle);
}

void OrvikReaderImpl::Coverage(uint16_t featSetId, BinRectangle& rectangle) {
  if (const FeatSetBase* const set = GetFeatSet(featSetId)) rectangle = set->GetCoverage();
}

// --- Spatial keys and index blocks

uint64_t OrvikReaderImpl::GetFeatKey(const FeatureId& id) {
  const OpenFeatSet* const open = FindFeatSet(id.featSet);
  if (!open) return noFeature;
  const SpatialIndexTwoLevel* const index = open->blocks;
  // Without cached blocks, or for an index behind the last feature, the spatial index answers by
  // itself. Otherwise the feature's number gives the block and the position in it, and the short
  // key found there is widened to 64 bits, so that both ways yield comparable keys.
  if (!index || !featureCache_.IsOn() || id.index >= index->GetFeatureCount())
    return open->set->GetSpatialIndex()->GetFeatKey(*open->stream, id.index);
  SecondLevelBlock block;
  SpatialKeyDwordItem item;
  const bool found = SpatialBlock(*open, index->GetBlockNumber(id.index), block) &&
                     block.UnPackItem(index->GetPosition(id.index), item);
  return found ? SpatialIndex::WidenKey(item.key) : noFeature;
}

uint32_t OrvikReaderImpl::CheckFeatId(const FeatureId& id) {
  if (!FindFeatSet(id.featSet)) return ResultCode::unreadable;
  // A feature without a spatial key still exists: its key is 2^64 - 2, not the all ones of a
  // missing feature.
  return id.index != noFeatIndex && GetFeatKey(id) != noFeature ? ResultCode::success
                                                                : ResultCode::noSuchFeature;
}

bool OrvikReaderImpl::QuadCell(const FeatureId& id, BinPoint& southWest, BinPoint& northEast,
                               unsigned& level, bool flag, int depthLimit) {
  const FeatSetBase* const set = GetFeatSet(id.featSet);
  const uint64_t key = set ? GetFeatKey(id) : noFeature;
  // Only keys of 32 bits name a cell. The test also guards the pointer: without a set the key is
  // noFeature, and set is not used.
  return key <= UINT32_MAX && set->GetSpatialIndex()->GetKeyGenerator().QueryQuadcell(
                                  key, southWest, northEast, level, flag, depthLimit);
}

void OrvikReaderImpl::GetSpatialKeyGeneratorBox(uint16_t featSetId, BinPoint& southWest,
                                                BinPoint& northEast) {
  const FeatSetBase* const set = GetFeatSet(featSetId);
  if (!set) return;
  const KeyLib::Box& box = set->GetSpatialIndex()->GetKeyGenerator().GetBox();
  // The box of the key generator may reach beyond what a BinPoint can hold, so each corner is
  // drawn in to its limits, with the longitude as x and the latitude as y.
  const auto corner = [](const KeyLib::PointLL& place) {
    return BinPoint(std::clamp(place.lon, -BinPoint::maxX, BinPoint::maxX),
                    std::clamp(place.lat, -BinPoint::maxY, BinPoint::maxY));
  };
  southWest = corner(box.sw);
  northEast = corner(box.ne);
}

bool OrvikReaderImpl::SpatialBlock(const OpenFeatSet& open, uint32_t blockNumber,
                                   SecondLevelBlock& block) {
  if (open.blocks && featureCache_.IsOn() &&
      featureCache_.Get2ndLvSpatialIndexBlock(*open.stream, open.set->GetId(), *open.blocks,
                                              blockNumber, block))
    return true;
  // Reached when the cache is off, does not apply or could not supply the block. Only a two-level
  // index has such blocks, so the type must be tested before the cast.
  const SpatialIndex* const index = open.set->GetSpatialIndex();
  return index->GetType() == SpatialIndex::TwoLevel &&
         static_cast<const SpatialIndexTwoLevel*>(index)->GetBlock(*open.stream, blockNumber,
                                                                   block);
}

bool OrvikReaderImpl::Get2ndLvSpatialIndexBlock(uint16_t featSetId, uint32_t blockNumber,
                                                SecondLevelBlock& block) {
  const OpenFeatSet* const open = FindFeatSet(featSetId);
  return open && SpatialBlock(*open, blockNumber, block);
}

AttrIndex2ndLvBlock* OrvikReaderImpl::Get2ndLvAttrIndexBlock(uint16_t featSetId, uint32_t number,
                                                             uint32_t firstLevelIndex) {
  const OpenFeatSet* const open = FindFeatSet(featSetId);
  const AttributeIndex* const index = open ? open->set->GetAttrIndex(number) : nullptr;
  if (!index) return nullptr;
  if (attrIndexCache_ && !open->stream->IsPersistent())
    if (AttrIndex2ndLvBlock* const cached = attrIndexCache_->Get2ndLvAttrIndexBlock(
            *open->stream, *index, featSetId, firstLevelIndex))
      return cached;
  // Replaces the block of the previous call, which ends any pointer to it. When the read fails,
  // the new block stays here unused and the caller gets null.
  secondLevelBlock_ = std::make_unique<AttrIndex2ndLvBlock>();
  return index->Get2ndLvBlock(*open->stream, firstLevelIndex, *secondLevelBlock_)
             ? secondLevelBlock_.get()
             : nullptr;
}

AttrIndex3rdLvBlock* OrvikReaderImpl::Get3rdLvAttrIndexBlock(uint16_t featSetId, uint32_t number,
                                                             uint32_t firstLevelIndex,
                                                             uint32_t secondLevelIndex) {
  const OpenFeatSet* const open = FindFeatSet(featSetId);
  const AttributeIndex* const index = open ? open->set->GetAttrIndex(number) : nullptr;
  if (!index) return nullptr;
  if (attrIndexCache_ && !open->stream->IsPersistent())
    if (AttrIndex3rdLvBlock* const cached = attrIndexCache_->Get3rdLvAttrIndexBlock(
            *open->stream, *index, featSetId, firstLevelIndex, secondLevelIndex))
      return cached;
  // Kept apart from secondLevelBlock_, so that reading a third-level block this way does not free
  // the second-level block that led to it.
  thirdLevelBlock_ = std::make_unique<AttrIndex3rdLvBlock>();
  return index->Get3rdLvBlock(*open->stream, firstLevelIndex, secondLevelIndex, *thirdLevelBlock_)
             ? thirdLevelBlock_.get()
             : nullptr;
}

}  // namespace Qz::MapDb
