#pragma once

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <map>
#include <queue>
#include <string>
#include <vector>

#include "mapdb/codecs/HuffmanDecoder.h"
#include "mapdb/common/Bits.h"

// The writers' side of the Huffman tables: HuffTree finds the codes of weighted values,
// HuffmanEncoder writes a value's code, HuffmanDataObject the table that HuffmanDecoder reads.

namespace Qz::MapDb {

struct HuffmanCode {
  uint32_t bits = 0;  // the first bit is the highest of the length
  unsigned length = 0;
};

// The canonical codes of the values of one weight map. Values below the threshold share the code of
// the catch-all value.
template <typename Value>
class HuffTree {
 public:
  uint32_t threshold = 0;
  Value catchAll{};

  // From a range of (value, weight) pairs in rising order of value. False when there are no codes:
  // nothing but catch-all weight, or a code of more than 32 bits.
  template <typename Iterator>
  bool BuildTree(Iterator first, Iterator last) {
    codes_.clear();
    encodeMap_.clear();
    if (!Build(first, last)) return false;
    SetDepths();
    return AssignSortedCode();
  }

  void Reset() {
    codes_.clear();
    encodeMap_.clear();
    threshold = 0;
  }

  struct Code {
    HuffmanCode code;
    Value value;
  };
  const std::vector<Code>& Codes() const { return codes_; }  // in canonical order
  const std::map<Value, HuffmanCode>& EncodeMap() const { return encodeMap_; }

 private:
  struct Node {
    uint64_t weight;
    const Value* value;  // null inside the tree
    uint32_t left = 0, right = 0;
    unsigned depth = 0;
  };

  template <typename Iterator>
  bool Build(Iterator first, Iterator last) {
    nodes_.clear();
    uint64_t others = 0;
    for (; first != last; ++first) {
      if (first->second < threshold)
        others += first->second;
      else
        nodes_.push_back({first->second, &first->first});
    }
    if (others != 0 && nodes_.empty()) return false;
    if (others != 0 || nodes_.empty()) nodes_.push_back({others, &catchAll});

    const auto later = [this](uint32_t a, uint32_t b) { return ComesBefore(b, a); };
    std::priority_queue<uint32_t, std::vector<uint32_t>, decltype(later)> queue(later);
    for (uint32_t i = 0; i < nodes_.size(); ++i) queue.push(i);
    const auto take = [&queue] {
      const uint32_t top = queue.top();
      queue.pop();
      return top;
    };
    while (queue.size() > 1) {
      const uint32_t left = take(), right = take();
      nodes_.push_back({nodes_[left].weight + nodes_[right].weight, nullptr, left, right});
      queue.push(static_cast<uint32_t>(nodes_.size() - 1));
    }
    return true;
  }

  // The order in which nodes are joined; never a tie, for no two leaves hold the same value.
  bool ComesBefore(uint32_t a, uint32_t b) const {
    const Node &x = nodes_[a], &y = nodes_[b];
    if (x.weight != y.weight) return x.weight < y.weight;
    if (!x.value != !y.value) return !x.value;
    if (x.value) return *y.value < *x.value;
    return a != b && ComesBefore(x.left, y.left);
  }

  void SetDepths() {
    for (size_t i = nodes_.size(); i-- > 0;)  // a parent stands behind its children
      if (!nodes_[i].value)
        nodes_[nodes_[i].left].depth = nodes_[nodes_[i].right].depth = nodes_[i].depth + 1;
  }

  bool AssignSortedCode() {
    std::vector<const Node*> leaves;
    for (const Node& node : nodes_)
      if (node.value) leaves.push_back(&node);
    std::stable_sort(leaves.begin(), leaves.end(), [](const Node* a, const Node* b) {
      return a->depth != b->depth ? a->depth < b->depth : a->weight > b->weight;
    });
    HuffmanCode code{0, std::max(leaves.front()->depth, 1u)};
    if (leaves.back()->depth > 32) return false;
    for (const Node* leaf : leaves) {
      if (!codes_.empty()) ++code.bits;
      if (leaf->depth > code.length) {
        code.bits <<= leaf->depth - code.length;
        code.length = leaf->depth;
      }
      codes_.push_back({code, *leaf->value});
      encodeMap_.emplace(*leaf->value, code);
    }
    nodes_.clear();
    return true;
  }

  std::vector<Node> nodes_;  // while building
  std::vector<Code> codes_;
  std::map<Value, HuffmanCode> encodeMap_;
};

template <typename Value>
struct HuffmanCoder {
  HuffTree<Value> tree;
  std::map<Value, uint32_t> weights;

  bool BuildTree() { return tree.BuildTree(weights.begin(), weights.end()); }
};

// Writes codes of a built tree, which must outlive it.
template <typename Value>
class HuffmanEncoder {
 public:
  explicit HuffmanEncoder(const HuffTree<Value>& tree) : tree_(tree) {}

  // Writes the value's code, or the catch-all code for a value without one. False when the value is
  // the catch-all value, and when nothing could be written. The only value of a tree takes no bits.
  bool ToBits(const Value& value, BitWriter& out) const {
    const auto& codes = tree_.EncodeMap();
    if (codes.size() == 1) return codes.begin()->first == value;
    auto found = codes.find(value);
    if (found == codes.end()) found = codes.find(tree_.catchAll);
    if (found == codes.end()) return false;
    const HuffmanCode& code = found->second;
    out.write(ReverseBits(code.bits) >> (32 - code.length), code.length);
    return !(value == tree_.catchAll);
  }

 private:
  const HuffTree<Value>& tree_;
};

class HuffmanDataObject {
 public:
  // Appends the table of a built tree. False for a tree without codes and for more values than the
  // 26 bits of a pointer position allow.
  template <typename Value>
  static bool BuildStream(const HuffTree<Value>& tree, std::string& out) {
    using Stored = StoredValue<Value>;
    const auto& codes = tree.Codes();
    if (codes.empty()) return false;
    uint64_t rowCount = 1;
    for (size_t i = 1; i < codes.size(); ++i)
      rowCount += codes[i].code.length != codes[i - 1].code.length;

    const uint64_t count = codes.size();
    const uint64_t pointers = HuffmanTable::headerSize + HuffmanTable::rowSize * rowCount;
    const uint64_t values = pointers + 4 * (count + 1);
    if (values >= uint64_t{1} << HuffmanTable::bitsOfPosition) return false;
    const uint64_t size = (pointers + count * (4 + Stored::storedSize)) / 4 * 4 + 8;

    std::string table(size, '\0');
    auto* const bytes = reinterpret_cast<uint8_t*>(table.data());
    const auto put = [bytes](uint64_t position, uint64_t value) {
      StoreLittle(bytes + position, static_cast<uint32_t>(value));
    };
    const uint64_t header[] = {size,      0,        rowCount, HuffmanTable::headerSize,
                               count + 1, pointers, values};
    for (size_t i = 0; i < std::size(header); ++i) put(4 * i, header[i]);

    uint64_t row = HuffmanTable::headerSize, pointer = pointers, value = values;
    unsigned length = 0;
    for (const auto& entry : codes) {
      if (entry.code.length != length) {
        length = entry.code.length;
        put(row, entry.code.bits << (32 - length));
        put(row + 4, pointer | uint64_t{length} << HuffmanTable::bitsOfPosition);
        row += HuffmanTable::rowSize;
      }
      if (entry.value == tree.catchAll) put(28, pointer);
      put(pointer, value);
      Stored::store(bytes + value, entry.value);
      pointer += 4;
      value += Stored::storedSize;
    }
    put(pointer, value);
    out += table;
    return true;
  }
};

}  // namespace Qz::MapDb
