#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "mapdb/codecs/EnumTrie.h"

namespace Qz::MapDb {

// A set of enumerated tries by 32-bit key, such as the cities of each state: u32 count, then for
// each trie u32 key, u32 length and its bytes, of which this keeps a copy. Filled once, then only
// read. Results: 1 done, -1 no trie under the key, -2 no such word or id.
class MultiLzTrieSearch {
 public:
  MultiLzTrieSearch() = default;
  MultiLzTrieSearch(const MultiLzTrieSearch&) = delete;
  MultiLzTrieSearch& operator=(const MultiLzTrieSearch&) = delete;

  // False unless the tries fill the length exactly; those before the fault stay.
  bool Init(const uint8_t* bytes, size_t length);

  int GetKeyByString(uint32_t key, std::string_view word, int32_t& id) const;  // id -1 with -2
  int GetStringByKey(uint32_t key, uint32_t id, std::string& word) const;
  int GetPrefixIdRange(uint32_t key, std::string_view prefix, IdRange& range) const;
  int GetPrefix(uint32_t key, std::string_view prefix, std::vector<std::string>& words) const;
  int GetPrefixIds(uint32_t key, std::string_view query, std::vector<uint32_t>& ids) const;

  // The nodes and the words of a trie, 0 without the key.
  uint32_t GetSizeByIndex(uint32_t key) const;
  uint32_t GetStringNumByIndex(uint32_t key) const;

  // The trie itself for other searches, null without the key; it lives as long as this.
  const BinEnumTrie* InitTrie(uint32_t key) const;

 private:
  struct Item {
    std::vector<uint8_t> bytes;
    BinEnumTrie trie;
  };
  std::map<uint32_t, Item> tries_;
};

}  // namespace Qz::MapDb
