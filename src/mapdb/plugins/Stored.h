#pragma once

#include <cstdint>
#include <cstring>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "mapdb/codecs/BitSpan.h"
#include "mapdb/codecs/MultiTrie.h"
#include "mapdb/common/OutputStream.h"
#include "mapdb/common/StreamCursor.h"
#include "mapdb/query/QueryParam.h"
#include "mapdb/query/ReadAttr.h"

// What several plugins find in fields and in common data.
namespace Qz::MapDb {

// The text that begins at the next whole byte, up to its ending zero, which is passed.
inline std::string_view ReadZeroEnded(BitSpan& bits) {
  if (!bits.align() || bits.left() < 8) return bits.fail(), std::string_view();
  const uint8_t* const text = bits.data() + bits.position() / 8;
  const void* const end = std::memchr(text, 0, bits.left() / 8);
  if (!end) return bits.fail(), std::string_view();
  const auto size = static_cast<size_t>(static_cast<const uint8_t*>(end) - text);
  bits.skip((size + 1) * 8);
  return {reinterpret_cast<const char*>(text), size};
}

inline bool WriteZeroEnded(OutputStream& out, const std::string& text) {
  return out.WriteBytes(text.c_str(), text.size() + 1);
}

// Writes whole bytes from the next one on. The bits written, with those that completed the byte
// before; -1 on failure.
inline int32_t WriteAligned(OutputStream& out, std::string_view bytes) {
  const uint32_t padding = out.ByteAlign();
  return out.WriteBytes(bytes.data(), bytes.size())
             ? static_cast<int32_t>(padding + 8 * bytes.size())
             : -1;
}

inline BinPoint ReadPoint(BitSpan& bits) {
  const int32_t longitude = bits.readSigned(32);
  return {longitude, bits.readSigned(32)};
}

// The number of items; the first one is null when there is none.
template <typename Item>
uint32_t GiveAll(const std::vector<Item>& items, const Item** first) {
  *first = items.empty() ? nullptr : items.data();
  return static_cast<uint32_t>(items.size());
}

// A trie with its size in front, searched in a copy of its bytes.
template <typename Trie>
struct StoredTrie {
  std::vector<uint8_t> bytes;
  Trie trie;

  // False for an empty one, too.
  bool Load(StreamCursor& in) {
    bytes = in.bytes(in.read<uint32_t>());
    return !in.failed() && trie.Init(bytes.data(), bytes.size());
  }
};

inline bool LoadTries(StreamCursor& in, MultiLzTrieSearch& tries) {
  const std::vector<uint8_t> bytes = in.bytes(in.read<uint32_t>());
  return !in.failed() && tries.Init(bytes.data(), bytes.size());
}

// A count and as many texts, each with an ending zero; in rising order, and each once. Their places
// in this order are the numbers by which fields name them.
template <typename Text>
std::vector<Text> ReadSortedTexts(StreamCursor& in) {
  constexpr uint32_t mostTexts = 0x10000;  // a damaged count would take the whole file for texts
  uint32_t left = in.read<uint32_t>();
  if (left > mostTexts) in.skip(UINT64_MAX);
  std::set<Text> texts;
  for (; left > 0 && !in.failed(); --left) texts.insert(Text(in.text().c_str()));
  return {texts.begin(), texts.end()};
}

// Common data that this system only reads: who wants to write it is told so.
struct ReadOnlyCommonData {
  int32_t Write(OutputStream*) { return -1; }
};

// Looks up an attribute of a feature for AttrValue::FromFeature. 0 with the value; 1 when features
// of its type have no such attribute; another result code when this one has none.
template <typename Family>
uint32_t FindAttribute(OrvikReader* reader, const FeatureId& id, const char* name, Family*& value) {
  value = nullptr;
  const uint32_t attr = reader ? reader->GetAttrId(reader->GetFeatType(id), name) : noAttrId;
  if (attr == noAttrId) return 1;
  value = ReadAttr<Family>(reader, id, attr);
  return value ? ResultCode::success : ResultCode::unreadable;
}

}  // namespace Qz::MapDb
