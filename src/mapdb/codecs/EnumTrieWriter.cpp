#include "mapdb/codecs/EnumTrieWriter.h"

#include "mapdb/common/LittleEndian.h"

namespace Qz::MapDb {
namespace {

constexpr uint32_t mostDistance = (1u << 22) - 1;
constexpr uint32_t mostDescendants = 0xFFFF;

}  // namespace

namespace LzTrie {

// Adds the nodes of all words in the range, which are alike up to the depth. Every node gets the
// sum of its words' values.
void EnumTrie::AddLevel(Words::const_iterator first, Words::const_iterator last, size_t depth) {
  size_t previous = SIZE_MAX;
  while (first != last) {
    const size_t index = entries_.size();
    if (previous != SIZE_MAX) entries_[previous].sibling = static_cast<uint32_t>(index - previous);
    previous = index;

    EnumEntry entry;
    entry.code = static_cast<uint8_t>((*first->first)[depth]);
    entry.isEnd = first->first->size() == depth + 1;
    auto next = first;
    for (; next != last && static_cast<uint8_t>((*next->first)[depth]) == entry.code; ++next)
      entry.descendants += next->second;
    const auto below = first + entry.isEnd;
    entry.isContinued = below != next;
    entries_.push_back(entry);
    AddLevel(below, next, depth + 1);
    first = next;
  }
}

void EnumTrie::AddWords(const Words& words) {
  entries_.clear();
  wordCount_ = static_cast<uint32_t>(words.size());
  AddLevel(words.begin(), words.end(), 0);
}

bool EnumTrie::Build(const std::set<std::string>& words) {
  Words counted;
  for (const std::string& word : words)
    if (!word.empty()) counted.emplace_back(&word, 1);
  AddWords(counted);

  for (EnumEntry& entry : entries_) {
    entry.descendants = entry.sibling == 0 ? 0 : entry.descendants - entry.isEnd;
    if (entry.descendants > mostDescendants || entry.sibling > mostDistance) return false;
  }
  // A first node without a sibling names one past the end, with all words below itself.
  if (!entries_.empty() && entries_[0].sibling == 0 && entries_.size() <= mostDistance) {
    entries_[0].sibling = GetSize();
    entries_[0].descendants = (wordCount_ - entries_[0].isEnd) & mostDescendants;
  }
  return true;
}

bool EnumTrie::Build(const std::map<std::string, int32_t>& weights) {
  Words weighted;
  for (const auto& [word, weight] : weights)
    if (!word.empty()) weighted.emplace_back(&word, static_cast<uint32_t>(weight));
  AddWords(weighted);
  return true;
}

void EnumTrie::Write(std::string& out) const {
  AppendLittle(out, GetSize());
  AppendLittle(out, wordCount_);
  for (const EnumEntry& entry : entries_) {
    uint8_t bytes[EnumEntry::storedSize];
    entry.Store(bytes);
    out.append(reinterpret_cast<const char*>(bytes), sizeof bytes);
  }
}

}  // namespace LzTrie

int32_t MultiLzTrieCreate::BuildMultiTrie(const std::map<uint32_t, std::set<std::string>>& tries,
                                          std::string& output) {
  const size_t start = output.size();
  AppendLittle(output, static_cast<uint32_t>(tries.size()));
  for (const auto& [key, words] : tries) {
    LzTrie::EnumTrie trie;
    if (!trie.Build(words)) return -1;
    std::string bytes;
    trie.Write(bytes);
    AppendLittle(output, key);
    AppendLittle(output, static_cast<uint32_t>(bytes.size()));
    output += bytes;
  }
  return static_cast<int32_t>(output.size() - start);
}

}  // namespace Qz::MapDb
