#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <string>
#include <tuple>
#include <vector>

#include "mapdb/common/Bits.h"
#include "mapdb/common/LittleEndian.h"

namespace Qz::MapDb {

// One position of an LZ trie's sequence: a node, or a pointer to a run elsewhere.
struct LzItem {
  char symbol = 0;
  bool hasChild = false;
  bool isEnd = false;
  uint32_t down = 0;   // positions to the next sibling
  uint32_t words = 0;  // ending here or below, where there is a sibling

  bool isPointer = false;
  uint32_t runLength = 0;
  uint32_t offset = 0;

  // The range of node numbers that it belongs to.
  unsigned kind() const { return (down ? 3 : 0) + (hasChild ? (isEnd ? 2 : 0) : 1); }
  auto key() const { return std::tuple(isPointer, runLength, offset, kind(), symbol, down, words); }
};

inline LzItem lzRun(uint32_t length, uint32_t offset) {
  LzItem item;
  item.isPointer = true;
  item.runLength = length;
  item.offset = offset;
  return item;
}

// The bytes of the trie, its root at the first position.
inline std::string lzTrieBytes(uint32_t words, const std::vector<LzItem>& sequence) {
  constexpr unsigned fieldWidth = 14;
  std::vector<LzItem> nodes = sequence;
  const auto isBefore = [](const LzItem& a, const LzItem& b) { return a.key() < b.key(); };
  std::sort(nodes.begin(), nodes.end(), isBefore);
  const auto isSame = [](const LzItem& a, const LzItem& b) { return a.key() == b.key(); };
  nodes.erase(std::unique(nodes.begin(), nodes.end(), isSame), nodes.end());

  std::array<uint32_t, 6> bounds{};
  std::array<std::array<uint32_t, 256>, 6> symbols{};
  uint32_t trieNodes = 0, longest = 0;
  BitWriter bits;
  for (const LzItem& node : nodes) {
    if (node.isPointer) {
      longest = std::max(longest, node.runLength);
      bits.write(node.offset, fieldWidth);
      continue;
    }
    ++trieNodes;
    for (unsigned i = node.kind(); i < bounds.size(); ++i) ++bounds[i];
    for (unsigned i = static_cast<uint8_t>(node.symbol); i < 256; ++i) ++symbols[node.kind()][i];
    if (node.down) {
      bits.write(node.down, fieldWidth);
      bits.write(node.words, fieldWidth);
    }
  }
  std::string out;
  AppendLittle(out, words);
  AppendLittle(out, trieNodes);
  AppendLittle(out, bounds[2]);
  AppendLittle(out, static_cast<uint32_t>(nodes.size()) - trieNodes);
  out.append(4, static_cast<char>(fieldWidth));
  AppendLittle(out, longest + 1);
  for (const uint32_t bound : bounds) AppendLittle(out, bound);
  for (const auto& table : symbols)
    for (const uint32_t count : table) AppendLittle(out, count);
  for (uint32_t length = 0; length <= longest; ++length)  // pointers of that length or less
    AppendLittle(out, static_cast<uint32_t>(
                          std::count_if(nodes.begin(), nodes.end(), [length](const LzItem& node) {
                            return node.isPointer && node.runLength <= length;
                          })));
  for (const LzItem& item : sequence)
    bits.write(static_cast<uint32_t>(std::lower_bound(nodes.begin(), nodes.end(), item, isBefore) -
                                     nodes.begin()),
               fieldWidth);
  return out + bits.bytes();
}

}  // namespace Qz::MapDb
