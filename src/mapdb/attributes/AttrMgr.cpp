/*
 * Keeps plugin records in a set ordered by name, then version. Load turns an entry of a file's
 * encoding table into the key that FindEncoding searches with. Register must have run before, as a
 * lookup only sees what the set holds.
 */
#include "mapdb/attributes/AttrMgr.h"

#include <cstring>

#include "mapdb/common/LittleEndian.h"

namespace Qz::MapDb {

EncodingInfo EncodingInfo::Load(const uint8_t* bytes) {
  EncodingInfo info;
  // The last byte stays zero from the initializer, so the name ends even when all 32 stored bytes
  // are filled.
  std::memcpy(info.name, bytes, sizeof info.name - 1);
  info.version = LoadLittle<uint32_t>(bytes + 32);
  info.commonDataOffset = LoadLittle<uint32_t>(bytes + 36);
  info.indexOffset = LoadLittle<uint32_t>(bytes + 40);
  return info;
}

RegisterAttrImpl RegisterAttrImpl::Of(AttrImplBase* (*create)(), void (*destroy)(AttrImplBase*)) {
  RegisterAttrImpl record{{}, 0, create, destroy};
  AttrImplBase* const codec = create();
  // Copied before destroy, since the text may belong to the codec.
  std::strncpy(record.name, codec->EncodingName(), sizeof record.name - 1);
  record.version = codec->EncodingVersion();
  destroy(codec);
  return record;
}

bool RegisterAttrImpl::operator<(const RegisterAttrImpl& other) const {
  const int order = std::strncmp(name, other.name, sizeof name);
  return order < 0 || (order == 0 && version < other.version);
}

bool AttrMgr::Register(const RegisterAttrImpl* record) {
  if (!record) return false;
  RegisterAttrImpl copy = *record;
  copy.name[sizeof copy.name - 1] = 0;
  return records_.insert(copy).second;
}

unsigned AttrMgr::Register(const RegisterAttrImpl* records, size_t count) {
  unsigned added = 0;
  for (size_t i = 0; records && i < count; ++i) added += Register(&records[i]);
  return added;
}

const RegisterAttrImpl* AttrMgr::FindEncoding(const EncodingInfo& encoding) const {
  RegisterAttrImpl key{{}, encoding.version, nullptr, nullptr};
  std::memcpy(key.name, encoding.name, sizeof key.name);
  // For version 0x3000001 a plugin of 0x3000002 fits, but not 0x3000000, which sorts below the
  // key, nor 0x3000100, whose upper 24 bits differ.
  const auto found = records_.lower_bound(key);
  if (found == records_.end() || std::strncmp(found->name, key.name, sizeof key.name) != 0 ||
      found->version >> 8 != key.version >> 8)
    return nullptr;
  return &*found;
}

size_t AttrMgr::ListEncoding(std::vector<RegisterAttrImpl>& records) const {
  records.assign(records_.begin(), records_.end());
  return records.size();
}

}  // namespace Qz::MapDb
