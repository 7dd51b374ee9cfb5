#pragma once

#include <cstddef>
#include <cstdint>
#include <set>
#include <vector>

#include "mapdb/attributes/AttrImplBase.h"

namespace Qz::MapDb {

// How one attribute of a feature set is stored: a record of the file's encoding table.
struct EncodingInfo {
  static constexpr size_t storedSize = 44;

  char name[32] = {};  // ends with a zero
  uint32_t version = 0;
  uint32_t commonDataOffset = 0;
  uint32_t indexOffset = 0;  // 0: the attribute has no index

  static EncodingInfo Load(const uint8_t* bytes);
};

// One plugin: what it reads and how its codecs are made. Plugin libraries fill an array of these,
// so the fields and their order are fixed.
struct RegisterAttrImpl {
  char name[32];  // ends with a zero
  uint32_t version;
  AttrImplBase* (*create)();
  void (*destroy)(AttrImplBase*);

  // The record of a codec class that is linked into the program.
  template <typename Codec>
  static RegisterAttrImpl Of() {
    return Of([]() -> AttrImplBase* { return new Codec; },
              [](AttrImplBase* codec) { delete codec; });
  }
  static RegisterAttrImpl Of(AttrImplBase* (*create)(), void (*destroy)(AttrImplBase*));

  bool operator<(const RegisterAttrImpl& other) const;  // by name, then version
};

// All plugins of an environment. Filled while the environment is made; afterwards any thread may
// look plugins up.
class AttrMgr {
 public:
  // False when the name and version are there already; the first one stays.
  bool Register(const RegisterAttrImpl* record);
  unsigned Register(const RegisterAttrImpl* records, size_t count);  // the number of new ones

  // The plugin of that name with the lowest version not below the given one, of the same layout; or
  // null. Valid as long as the registry.
  const RegisterAttrImpl* FindEncoding(const EncodingInfo& encoding) const;

  size_t ListEncoding(std::vector<RegisterAttrImpl>& records) const;
  size_t GetCount() const { return records_.size(); }

 private:
  std::set<RegisterAttrImpl> records_;
};

}  // namespace Qz::MapDb
