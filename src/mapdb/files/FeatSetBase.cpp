#include "mapdb/files/FeatSetBase.h"

#include <bit>
#include <cstring>

#include "mapdb/common/InputStream.h"
#include "mapdb/common/OrvikLastError.h"
#include "mapdb/common/ResultCode.h"
#include "mapdb/common/StreamCursor.h"
#include "mapdb/index/AttributeIndex.h"
#include "mapdb/index/SpatialIndex.h"

namespace Qz::MapDb {

FeatSetBase::FeatSetBase(uint16_t fileId, const AttrMgr* registry)
    : registry_(registry), fileId_(fileId) {
  numberOfGlobal_.fill(-1);
}

FeatSetBase::~FeatSetBase() { Clean(); }

void FeatSetBase::Clean() {
  for (Attribute& attribute : attributes_) {
    attribute.index.reset();
    if (attribute.codec) attribute.destroy(attribute.codec);
  }
  attributes_.clear();
  spatialIndex_.reset();
  masks_.clear();
  maskCount_ = maskSize_ = 0;
}

uint32_t FeatSetBase::Initialize(OrvikLastError* lastError, InputStream* stream, uint32_t offset) {
  if (offset == 0 || !registry_ || !stream || !stream->IsOpen()) return ResultCode::badArgument;
  const uint32_t result = Load(lastError, *stream, offset);
  if (result != ResultCode::success) Clean();
  return result;
}

uint32_t FeatSetBase::Load(OrvikLastError* lastError, InputStream& stream, uint32_t offset) {
  StreamCursor header(stream, offset);
  coverage_.min.x = header.read<int32_t>();
  coverage_.min.y = header.read<int32_t>();
  coverage_.max.x = header.read<int32_t>();
  coverage_.max.y = header.read<int32_t>();
  const uint32_t attributesOffset = header.read<uint32_t>();
  const uint32_t spatialIndexOffset = header.read<uint32_t>();
  if (header.failed() || !ReadTables(stream, attributesOffset)) return ResultCode::unreadable;
  spatialIndex_ = SpatialIndexCreator::CreateInstance(stream, spatialIndexOffset);
  if (!spatialIndex_) return ResultCode::badData;
  for (uint32_t number = 0; number < GetAttrCount(); ++number) {
    const uint32_t result = MakeCodec(lastError, stream, number);
    if (result != ResultCode::success) return result;
  }
  return ResultCode::success;
}

bool FeatSetBase::ReadTables(InputStream& stream, uint32_t offset) {
  StreamCursor header(stream, offset);
  const uint8_t count = header.read<uint8_t>();
  const uint32_t masksOffset = header.read<uint32_t>();
  const uint32_t encodingsOffset = header.read<uint32_t>();
  const uint32_t namesOffset = header.read<uint32_t>();
  if (header.failed()) return false;

  StreamCursor masks(stream, masksOffset);
  maskCount_ = masks.read<uint32_t>();
  masks.skip(1);
  maskSize_ = (count + 7u) / 8;
  maskIdSize_ = maskCount_ == 0 ? 1 : (static_cast<uint32_t>(std::bit_width(maskCount_)) + 7) / 8;
  masks_ = masks.bytes(uint64_t{maskCount_} * maskSize_);

  StreamCursor encodings(stream, encodingsOffset), names(stream, namesOffset);
  encodings.skip(1);
  names.skip(1);
  const std::vector<uint8_t> stored = encodings.bytes(count * EncodingInfo::storedSize);
  attributes_.resize(count);
  for (size_t i = 0; i < count && !encodings.failed(); ++i) {
    attributes_[i].encoding = EncodingInfo::Load(&stored[i * EncodingInfo::storedSize]);
    names.copy(attributes_[i].name, sizeof attributes_[i].name);
    attributes_[i].name[sizeof attributes_[i].name - 1] = 0;
  }
  return !masks.failed() && !encodings.failed() && !names.failed();
}

uint32_t FeatSetBase::MakeCodec(OrvikLastError* lastError, InputStream& stream, uint32_t number) {
  Attribute& attribute = attributes_[number];
  const EncodingInfo& encoding = attribute.encoding;
  const RegisterAttrImpl* const plugin = registry_->FindEncoding(encoding);
  if (!plugin) {
    if (lastError)
      lastError->SetLastErrorInfo(ResultCode::noPlugin,
                                  "[ERROR] Cannot found plugin: [Name]: %s\t[Version]: %x",
                                  encoding.name, encoding.version);
    return ResultCode::noPlugin;
  }
  attribute.codec = plugin->create();
  attribute.destroy = plugin->destroy;
  if (!attribute.codec) return ResultCode::noPlugin;
  const uint32_t result = attribute.codec->Initialize();
  if (result != ResultCode::success)
    return ResultCode::failed(result) ? result : ResultCode::badData;
  if (attribute.codec->ReadCommonData(&stream, encoding.commonDataOffset) < 0)
    return ResultCode::badData;
  if (encoding.indexOffset == 0) return ResultCode::success;
  attribute.index = AttributeIndex::Read(stream, encoding.indexOffset, number, attribute.codec,
                                         spatialIndex_.get());
  return attribute.index ? ResultCode::success : ResultCode::badData;
}

void FeatSetBase::MapAttr(uint32_t number, uint32_t globalId) {
  if (number < mappedAttrs && globalId < mappedAttrs)
    numberOfGlobal_[globalId] = static_cast<int32_t>(number);
}

uint32_t FeatSetBase::GetAttrId(const char* name) const {
  for (uint32_t number = 0; name && number < GetAttrCount(); ++number)
    if (std::strcmp(attributes_[number].name, name) == 0) return number;
  return 0xFFFFFFFF;
}

}  // namespace Qz::MapDb
