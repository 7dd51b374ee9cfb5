#include "mapdb/codecs/MultiTrie.h"

#include "mapdb/codecs/BitSpan.h"

namespace Qz::MapDb {

bool MultiLzTrieSearch::Init(const uint8_t* bytes, size_t length) {
  tries_.clear();
  BitSpan in(bytes, bytes ? length : 0);
  for (uint32_t count = in.read(32); count > 0 && !in.failed(); --count) {
    const uint32_t key = in.read(32), size = in.read(32);
    const uint8_t* const trie = in.bytes(size);
    if (!trie) return false;
    Item& item = tries_[key];
    item.bytes.assign(trie, trie + size);
    if (!item.trie.Init(item.bytes.data(), size)) return false;
  }
  return !in.failed() && in.left() == 0;
}

const BinEnumTrie* MultiLzTrieSearch::InitTrie(uint32_t key) const {
  const auto found = tries_.find(key);
  return found == tries_.end() ? nullptr : &found->second.trie;
}

int MultiLzTrieSearch::GetKeyByString(uint32_t key, std::string_view word, int32_t& id) const {
  const BinEnumTrie* const trie = InitTrie(key);
  if (!trie) return -1;
  id = EnumTrieSearcher(*trie).GetIdFromString(word);
  return id == -1 ? -2 : 1;
}

int MultiLzTrieSearch::GetStringByKey(uint32_t key, uint32_t id, std::string& word) const {
  const BinEnumTrie* const trie = InitTrie(key);
  if (!trie) return -1;
  word = EnumTrieSearcher(*trie).GetStringFromId(id);
  return word.empty() ? -2 : 1;
}

int MultiLzTrieSearch::GetPrefixIdRange(uint32_t key, std::string_view prefix,
                                        IdRange& range) const {
  const BinEnumTrie* const trie = InitTrie(key);
  if (trie) range = EnumTrieSearcher(*trie).GetPrefixIdRange(prefix);
  return trie ? 1 : -1;
}

int MultiLzTrieSearch::GetPrefix(uint32_t key, std::string_view prefix,
                                 std::vector<std::string>& words) const {
  const BinEnumTrie* const trie = InitTrie(key);
  if (trie) EnumTrieSearcher(*trie).Prefix(prefix, words);
  return trie ? 1 : -1;
}

int MultiLzTrieSearch::GetPrefixIds(uint32_t key, std::string_view query,
                                    std::vector<uint32_t>& ids) const {
  const BinEnumTrie* const trie = InitTrie(key);
  if (trie) EnumTrieSearcher(*trie).GetCasePrefixIDs(query, ids);
  return trie ? 1 : -1;
}

uint32_t MultiLzTrieSearch::GetSizeByIndex(uint32_t key) const {
  const BinEnumTrie* const trie = InitTrie(key);
  return trie ? trie->GetEntryCount() : 0;
}

uint32_t MultiLzTrieSearch::GetStringNumByIndex(uint32_t key) const {
  const BinEnumTrie* const trie = InitTrie(key);
  return trie ? trie->GetWordCount() : 0;
}

}  // namespace Qz::MapDb
