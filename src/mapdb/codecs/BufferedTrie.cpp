#include "mapdb/codecs/BufferedTrie.h"

#include <cstring>

#include "mapdb/common/LittleEndian.h"

namespace Qz::MapDb {
namespace {

constexpr unsigned widestField = 32;

// At least the 57 bits from there on; what lies behind the end counts as 0.
uint64_t bitsAt(const ResourcePiece& piece, size_t bit) {
  const uint8_t* const bytes = piece.data() + bit / 8;
  const size_t left = piece.length() - bit / 8;
  uint8_t last[sizeof(uint64_t)] = {};
  if (left < sizeof last) std::memcpy(last, bytes, left);
  return LoadLittle<uint64_t>(left < sizeof last ? last : bytes) >> bit % 8;
}

uint32_t lowest(uint64_t bits, unsigned count) {
  return static_cast<uint32_t>(bits & ((uint64_t{1} << count) - 1));
}

}  // namespace

bool BufferedListTrie::Open(const ResourcePiece& piece) {
  constexpr size_t headerSize = 8;
  constexpr unsigned symbolAndFlags = 10;
  Close();
  if (piece.length() < headerSize) return false;
  const uint8_t* const header = piece.data();
  const uint8_t downWidth = header[4], descendantWidth = header[5];
  const auto nodeWidth = LoadLittle<uint16_t>(header + 6);
  const auto wordCount = LoadLittle<uint32_t>(header);
  const uint64_t bits = uint64_t{piece.length() - headerSize} * 8;
  const bool hasNodes = nodeWidth >= symbolAndFlags + downWidth + descendantWidth;
  const auto nodeCount = static_cast<uint32_t>(hasNodes ? bits / nodeWidth : 0);
  if (downWidth > widestField || descendantWidth > widestField || wordCount > nodeCount)
    return false;

  piece_ = piece;
  wordCount_ = wordCount;
  nodeCount_ = nodeCount;
  downWidth_ = downWidth;
  descendantWidth_ = descendantWidth;
  nodeWidth_ = nodeWidth;
  return true;
}

bool BufferedListTrie::Entry::MoveTo(uint32_t index) {
  constexpr size_t nodes = 64;  // bits before the nodes
  constexpr unsigned symbolWidth = 8;
  if (index >= trie_->nodeCount_) return false;
  const size_t node = nodes + size_t{index} * trie_->nodeWidth_;
  const uint64_t front = bitsAt(trie_->piece_, node);
  symbol_ = static_cast<uint8_t>(front);
  down_ = lowest(front >> symbolWidth, trie_->downWidth_);
  const uint64_t back = bitsAt(trie_->piece_, node + symbolWidth + trie_->downWidth_);
  descendants_ = lowest(back, trie_->descendantWidth_);
  hasChild_ = back >> trie_->descendantWidth_ & 1;
  isEnd_ = back >> (trie_->descendantWidth_ + 1) & 1;
  index_ = index;
  return true;
}

// The bytes of an LZ trie: u32 words, u32 T trie nodes, u32 D first node with a sibling, u32 P
// pointers; u8 widths of the down, descendant, offset and sequence fields; u32 K run lengths; six
// u32 bounds; six tables of 256 u32; K u32 run lengths. Then bits: down and descendant field of the
// nodes D to T - 1, the offset of each pointer, the sequence.
namespace {

constexpr uint32_t bounds = 24;
constexpr uint32_t symbolTables = 48;
constexpr uint32_t tableSize = 1024;
constexpr uint32_t runLengths = 6192;
constexpr uint32_t noNode = UINT32_MAX;

// Node numbers below bound i, and not below the one before, are of kind i.
struct Kind {
  bool hasChild, isEnd;
};
constexpr Kind kinds[] = {{true, false}, {false, true}, {true, true}, {true, false},
                          {false, true}, {true, true},  {true, false}};

// The first index in [0, count) that the test holds for, or count; it holds for all behind.
template <typename Test>
uint32_t firstOf(uint32_t count, Test test) {
  uint32_t low = 0;
  while (low < count) {
    const uint32_t middle = low + (count - low) / 2;
    if (test(middle))
      count = middle;
    else
      low = middle + 1;
  }
  return low;
}

}  // namespace

bool BufferedLzTrie::Open(const ResourcePiece& piece) {
  Close();
  if (piece.length() < runLengths) return false;
  const uint8_t* const header = piece.data();
  const auto word = [header](uint32_t at) { return LoadLittle<uint32_t>(header + at); };
  BufferedLzTrie trie;
  trie.piece_ = piece;
  trie.wordCount_ = word(0);
  trie.trieNodes_ = word(4);
  trie.firstWithDown_ = word(8);
  trie.pointers_ = word(12);
  trie.downWidth_ = header[16];
  trie.descendantWidth_ = header[17];
  trie.offsetWidth_ = header[18];
  trie.sequenceWidth_ = header[19];
  trie.runLengths_ = word(20);
  for (unsigned i = 0; i < std::size(trie.bounds_); ++i) trie.bounds_[i] = word(bounds + 4 * i);

  const uint8_t widest =
      std::max({trie.downWidth_, trie.descendantWidth_, trie.offsetWidth_, trie.sequenceWidth_});
  if (widest > widestField || trie.sequenceWidth_ == 0 || trie.firstWithDown_ > trie.trieNodes_ ||
      trie.runLengths_ > (piece.length() - runLengths) / 4)
    return false;
  trie.siblings_ = (runLengths + uint64_t{trie.runLengths_} * 4) * 8;
  trie.offsets_ = trie.siblings_ + uint64_t{trie.trieNodes_ - trie.firstWithDown_} *
                                       (trie.downWidth_ + trie.descendantWidth_);
  trie.sequence_ = trie.offsets_ + uint64_t{trie.pointers_} * trie.offsetWidth_;
  const uint64_t bits = uint64_t{piece.length()} * 8;
  if (trie.sequence_ > bits) return false;
  trie.positions_ = static_cast<uint32_t>((bits - trie.sequence_) / trie.sequenceWidth_);
  if (!HoldsWords(trie.GetEntry(), trie.wordCount_, trie.positions_)) return false;
  *this = trie;
  return true;
}

unsigned BufferedLzTrie::RangeOf(uint32_t node) const {
  unsigned range = 0;
  while (range < std::size(bounds_) && node >= bounds_[range]) ++range;
  return range;
}

bool BufferedLzTrie::HasRight(uint32_t node) const { return kinds[RangeOf(node)].hasChild; }
bool BufferedLzTrie::IsEnd(uint32_t node) const { return kinds[RangeOf(node)].isEnd; }

// Each range is in the order of its symbols; its table tells for each symbol how many nodes have it
// or a lower one.
uint8_t BufferedLzTrie::GetSymbol(uint32_t node) const {
  constexpr unsigned lastTable = 5;
  const unsigned table = std::min(RangeOf(node), lastTable);
  const uint32_t place = node - (table == 0 ? 0 : bounds_[table - 1]);
  const uint8_t* const counts = piece_.data() + symbolTables + table * tableSize;
  return static_cast<uint8_t>(firstOf(
      255, [&](uint32_t symbol) { return LoadLittle<uint32_t>(counts + 4 * symbol) > place; }));
}

uint32_t BufferedLzTrie::GetDown(uint32_t node) const {
  const uint64_t at = siblings_ + uint64_t{node - firstWithDown_} * (downWidth_ + descendantWidth_);
  return BitSpan(piece_.data(), piece_.length()).at(static_cast<size_t>(at), downWidth_);
}

uint32_t BufferedLzTrie::GetDescendantNum(uint32_t node) const {
  if (!HasDown(node)) return 0;
  const uint64_t at =
      siblings_ + downWidth_ + uint64_t{node - firstWithDown_} * (downWidth_ + descendantWidth_);
  return BitSpan(piece_.data(), piece_.length()).at(static_cast<size_t>(at), descendantWidth_);
}

uint32_t BufferedLzTrie::GetOffset(uint32_t pointer) const {
  const uint64_t at = offsets_ + uint64_t{pointer - trieNodes_} * offsetWidth_;
  return BitSpan(piece_.data(), piece_.length()).at(static_cast<size_t>(at), offsetWidth_);
}

// Pointers are in the order of their lengths; 0 means that the walk does not come back.
uint32_t BufferedLzTrie::GetCompressedLength(uint32_t pointer) const {
  const uint8_t* const lengths = piece_.data() + runLengths;
  return firstOf(runLengths_ == 0 ? 0 : runLengths_ - 1, [&](uint32_t length) {
    return int64_t{LoadLittle<int32_t>(lengths + 4 * length)} > int64_t{pointer - trieNodes_};
  });
}

uint32_t BufferedLzTrie::GetSortedIndex(uint32_t position) const {
  if (position >= positions_) return noNode;
  const uint64_t at = sequence_ + uint64_t{position} * sequenceWidth_;
  const uint32_t node =
      BitSpan(piece_.data(), piece_.length()).at(static_cast<size_t>(at), sequenceWidth_);
  return node < uint64_t{trieNodes_} + pointers_ ? node : noNode;
}

// A run's length counts nodes, but the way to a sibling counts positions, and one position may be a
// pointer that stands for many nodes. The words dan, dat, dx, ean, eat and ex:
//
//   position  0     1  2  3         4  5  6         7  8
//   holds     root  d  a  2 from 7  x  e  4 from 2  n  t
//   sibling at      5  4                            8
//
// Below e the walk enters the run "4 from 2", which is a, n, t, x, and stands on a with 4 nodes
// left. The sibling x is two positions on, but these stand for three nodes: a itself, and n and t
// behind the pointer. So 1 is left at x, and the run ends with it. The next two functions find that
// 3; the second one is for pointers without a length, which stand for all the rest of a subtree.

// The nodes that the positions up to the end stand for.
uint32_t BufferedLzTrie::CountNodes(uint32_t position, uint32_t end, uint32_t& steps,
                                    unsigned depth) const {
  constexpr unsigned deepest = 256;  // damaged pointers may nest without end
  if (depth > deepest) return 0;
  uint32_t count = 0;
  for (; position < end && ++steps < mostTrieSteps; ++position) {
    const uint32_t node = GetSortedIndex(position);
    if (node == noNode) break;
    const uint32_t length = IsTrieNode(node) ? 1 : GetCompressedLength(node);
    count += length > 0 ? length : CountSiblings(GetOffset(node), steps, depth + 1);
  }
  return count;
}

// The nodes from a position to the end of its last sibling's subtree.
uint32_t BufferedLzTrie::CountSiblings(uint32_t position, uint32_t& steps, unsigned depth) const {
  uint32_t count = 0;
  while (++steps < mostTrieSteps) {
    const uint32_t node = GetSortedIndex(position);
    if (node == noNode) break;
    if (!IsTrieNode(node)) {
      const uint32_t length = GetCompressedLength(node);
      position = length > 0 ? position + 1 : GetOffset(node);
      count += length;
    } else if (HasDown(node)) {
      const uint32_t next = position + GetDown(node);
      count += CountNodes(position, next, steps, depth);
      position = next;
    } else {
      ++count;
      if (!HasRight(node)) break;
      ++position;
    }
  }
  return count;
}

// Follows pointers until the position holds a node.
bool BufferedLzTrie::Entry::Update() {
  while (++steps_ < mostTrieSteps) {
    node_ = trie_->GetSortedIndex(at_.position);
    if (node_ == noNode) break;
    if (trie_->IsTrieNode(node_)) return true;
    const uint32_t length = trie_->GetCompressedLength(node_);
    if (length > 0 && (at_.left == 0 || length < at_.left)) {
      returns_.push_back({at_.position, at_.left == 0 ? 0 : at_.left - length});
      at_.left = length;
    }
    at_.position = trie_->GetOffset(node_);
  }
  node_ = noNode;
  return false;
}

bool BufferedLzTrie::Entry::GoRight() {
  if (node_ == noNode || !trie_->HasRight(node_)) return false;
  if (at_.left == 1 && !returns_.empty()) {
    at_ = returns_.back();
    returns_.pop_back();
  } else if (at_.left > 1) {
    --at_.left;
  }
  ++at_.position;
  return Update();
}

bool BufferedLzTrie::Entry::GoDown() {
  if (!HasDown()) return false;
  const uint32_t down = trie_->GetDown(node_);
  if (at_.left > 0) {
    const uint32_t passed = trie_->CountNodes(at_.position, at_.position + down, steps_);
    // A run that ends here has the same siblings behind it as the place that uses it: go on there.
    at_.left = passed < at_.left ? at_.left - passed : 0;
  }
  at_.position += down;
  return Update();
}

}  // namespace Qz::MapDb
