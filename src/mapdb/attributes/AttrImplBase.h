#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>

#include "mapdb/attributes/AttrValue.h"
#include "mapdb/codecs/BitSpan.h"
#include "mapdb/codecs/FeatureId.h"

namespace Qz::MapDb {

class InputStream;
class OrvikReader;

// The keys that a search text stands for in an attribute index, in the order in which they are
// searched. A text can match more keys than there is room for; the later ones are left out.
class AttrKeys {
 public:
  static constexpr size_t mostKeys = 1000;

  bool add(uint32_t key) {  // false when the list is full
    if (count_ == mostKeys) return false;
    keys_[count_++] = key;
    return true;
  }
  void clear() { count_ = 0; }
  bool full() const { return count_ == mostKeys; }
  size_t size() const { return count_; }
  uint32_t operator[](size_t i) const { return keys_[i]; }
  const uint32_t* begin() const { return keys_.data(); }
  const uint32_t* end() const { return keys_.data() + count_; }

 private:
  std::array<uint32_t, mostKeys> keys_;
  size_t count_ = 0;
};

// The codec of one attribute of one feature set: it holds the attribute's shared tables and makes
// the values. Set up once while the file opens; afterwards all readers call its const operations at
// the same time. Most plugins get theirs from AttrPlugin.h.
class AttrImplBase {
 public:
  AttrImplBase() = default;
  AttrImplBase(const AttrImplBase&) = delete;
  AttrImplBase& operator=(const AttrImplBase&) = delete;
  virtual ~AttrImplBase() = default;

  virtual const char* TypeName() const = 0;
  virtual const char* EncodingName() const = 0;  // at most 31 characters
  // The upper 24 bits name a layout, the low 8 a compatible revision.
  virtual uint32_t EncodingVersion() const = 0;

  virtual uint32_t Initialize() { return 0; }  // any other result fails the feature set
  // Reads the shared tables; the bytes read, negative on failure.
  virtual int32_t ReadCommonData(InputStream* stream, uint32_t offset) = 0;

  virtual AttrValue* CreateAttribute(OrvikReader* reader) const = 0;
  virtual void DestroyAttribute(AttrValue* value) const { delete value; }

  // The bits that the field at the span's position takes, as AttrValue::FromOrvik tells them;
  // negative when that cannot be told. The reader may be null.
  virtual int32_t BitSize(OrvikReader* reader, const FeatureId& id, BitSpan field) const = 0;
  // Copies the packed field; the number of bits written, -1 on failure.
  virtual int32_t CopyValue(OutputStream* out, BitSpan field) const;

  // The keys of a search text in the attribute's index; false counts as none.
  virtual bool KeysForQuery(const char* /*pattern*/, AttrKeys& /*keys*/) const { return true; }

  // For writers of databases.
  virtual bool KeysForAttribute(OrvikReader*, const FeatureId&, AttrKeys& /*keys*/) const {
    return true;
  }
  virtual bool AddToCommonData(OrvikReader*, const FeatureId&, AttrValue*) { return true; }
  virtual int32_t WriteCommonData(OutputStream* /*out*/) { return 0; }
};

// A value that goes back to the codec that made it, which outlives it.
struct AttrValueDeleter {
  const AttrImplBase* codec = nullptr;
  void operator()(AttrValue* value) const { codec->DestroyAttribute(value); }
};
using AttrValuePtr = std::unique_ptr<AttrValue, AttrValueDeleter>;

inline AttrValuePtr MakeAttrValue(const AttrImplBase* codec, OrvikReader* reader) {
  return AttrValuePtr(codec->CreateAttribute(reader), {codec});
}

}  // namespace Qz::MapDb
