/*
 * Encodes values, numbers, texts, points and word lists as bytes. CodeTable is the base of the
 * field tables: data() lays out the table and pack() writes the code of one value, while
 * groupTable() and linkTable() build on tables of a single value. The free pack functions append
 * to the caller's Bytes, with packNumber() beneath those for signed numbers and texts. listTrie()
 * stands apart and flattens sorted words into an array of nodes.
 */
#include "region/Tables.h"

#include <algorithm>

namespace region {

CodeTable::CodeTable(std::set<std::string> values) : values_(values.begin(), values.end()) {
  while (size_t{1} << codeLength_ < values_.size()) ++codeLength_;
}

std::string CodeTable::data() const {
  constexpr uint32_t rowPosition = 32, pointerPosition = 40;

  // Needs at least one value, and the first sets the size for all. There is one pointer more than
  // there are values, which marks the end of the last.
  const auto count = static_cast<uint32_t>(values_.size());
  const auto size = static_cast<uint32_t>(values_[0].size());
  const uint32_t first = pointerPosition + 4 * (count + 1), end = first + count * size;
  Bytes out;
  for (const uint32_t word :
       {end / 4 * 4 + 4, 0u, 1u, rowPosition, count + 1, pointerPosition, first, 0u})
    out.u32(word);
  out.u32(0).u32(std::max(1u, codeLength_) << 26 | pointerPosition);
  for (uint32_t i = 0; i <= count; ++i) out.u32(first + i * size);
  for (const std::string& value : values_) out.append(value);
  while (out.size() < end / 4 * 4 + 4) out.u8(0);
  return out.data();
}

// A code's most significant bit comes first.
void CodeTable::pack(Bytes& out, const std::string& value) const {
  // The code is the value's place in sorted order. The value must be in the table, as a missing
  // one would silently get the code of the next greater value.
  const auto code = std::lower_bound(values_.begin(), values_.end(), value) - values_.begin();
  for (unsigned bit = codeLength_; bit-- > 0;) out.bits(code >> bit & 1, 1);
}

CodeTable allBytes() {
  std::set<std::string> values;
  for (int i = 0; i < 256; ++i) values.emplace(1, static_cast<char>(i));
  return CodeTable(values);
}

std::string groupTable(unsigned width) {
  return CodeTable({Bytes().i32(0).u8(width).u24(0).data()}).data();
}

std::string linkTable(uint16_t targetSet) {
  const std::string numbers = groupTable(32);
  Bytes out;
  out.u32(static_cast<uint32_t>(numbers.size())).u32(0x01000000);
  out.u16(targetSet).u16(0).u32(0).u32(0).f32(0);
  return out.append(numbers).data();
}

// Within a set the link is a distance that may wrap: from 7 to 5 it is 4294967294, which is -2 in
// 32 bits.
uint32_t linkCode(uint16_t ownSet, uint32_t ownIndex, uint16_t targetSet, uint32_t target) {
  return ownSet == targetSet ? target - ownIndex : target;
}

// A set high bit says that more bytes follow: 300 becomes 0x82 0x2C. Leading groups of zeros are
// left out, but 0 itself still takes one byte.
void packNumber(Bytes& out, uint32_t number) {
  for (int shift = 28; shift > 0; shift -= 7)
    if (number >> shift != 0) out.u8((number >> shift & 0x7F) | 0x80);
  out.u8(number & 0x7F);
}

// Interleaves the signs to keep small negative numbers short: 0, -1, 1, -2 become 0, 1, 2, 3.
void packSigned(Bytes& out, int32_t number) {
  packNumber(out, static_cast<uint32_t>(number) << 1 ^ static_cast<uint32_t>(number >> 31));
}

void packText(Bytes& out, const std::string& text) {
  packNumber(out, static_cast<uint32_t>(text.size()));
  for (const char c : text) out.u8(static_cast<uint8_t>(c));
}

void packPoint(Bytes& out, const Point& point) { out.i32(point.x).i32(point.y); }

void packLine(Bytes& out, const std::vector<Point>& points) {
  out.align().u32(static_cast<uint32_t>(points.size()));
  for (const Point& point : points) packPoint(out, point);
}

namespace {

struct TrieNode {
  uint8_t symbol = 0;
  uint32_t sibling = 0;  // 0: none
  uint32_t words = 0;    // that end here or below
  bool hasChildren = false, isEnd = false;
};

using SortedWords = std::vector<std::string>;

// The nodes of the sorted words [first, last) that share a prefix of this length, children first.
void addNodes(SortedWords::const_iterator first, SortedWords::const_iterator last, size_t prefix,
              std::vector<TrieNode>& nodes) {
  // For ab, abc and b the nodes after the root are a, b, c, b. The first b is an end and has a
  // child; a gets the sibling 4, the index of the last b.
  while (first != last) {
    const char symbol = (*first)[prefix];
    const auto next = std::find_if(first, last, [&](const auto& w) { return w[prefix] != symbol; });
    // An index and not a reference, since the recursive call may reallocate the vector.
    const size_t node = nodes.size();
    nodes.push_back({static_cast<uint8_t>(symbol), 0, static_cast<uint32_t>(next - first)});
    nodes[node].isEnd = first->size() == prefix + 1;
    // The word that ends here sorts before its longer ones and must be stepped over, or the
    // recursive call would look for a letter past its end.
    if (nodes[node].isEnd) ++first;
    nodes[node].hasChildren = first != next;
    addNodes(first, next, prefix + 1, nodes);
    if (next != last) nodes[node].sibling = static_cast<uint32_t>(nodes.size());
    first = next;
  }
}

}  // namespace

std::string listTrie(const std::set<std::string>& words) {
  constexpr unsigned wide = 24;  // of a field that counts nodes or words
  const SortedWords sorted(words.upper_bound(""), words.end());
  std::vector<TrieNode> nodes{{0, 0, static_cast<uint32_t>(sorted.size()), !sorted.empty()}};
  addNodes(sorted.begin(), sorted.end(), 0, nodes);

  Bytes out;
  out.u32(static_cast<uint32_t>(sorted.size())).u8(wide).u8(wide).u16(8 + 2 * wide + 2);
  for (const TrieNode& node : nodes)
    out.u8(node.symbol)
        .bits(node.sibling, wide)
        .bits(node.words, wide)
        .bits(node.hasChildren, 1)
        .bits(node.isEnd, 1);
  return out.data();
}

}  // namespace region
