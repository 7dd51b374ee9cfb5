#pragma once

#include <cstdint>
#include <vector>

#include "mapdb/codecs/BaseTrie.h"
#include "mapdb/codecs/BitSpan.h"
#include "mapdb/codecs/ResourcePiece.h"

// Vocabularies as bit-packed tries that are searched where they lie, in a shared buffer that they
// keep alive. Opened once, then only read, by any number of threads. A trie that is closed, or
// whose Open failed, has no words.

namespace Qz::MapDb {

// Nodes of one width, depth first and a root in front: u32 words, u8 width A of the down field,
// u8 width B of the descendant field, u16 width of a node, the nodes. A node: 8 bits symbol, A bits
// next sibling or 0, B bits words ending here or below, 1 bit "the next node is its child", 1 bit
// "a word ends here".
class BufferedListTrie : public BaseTrie<BufferedListTrie> {
 public:
  bool Open(const ResourcePiece& piece);
  void Close() { *this = BufferedListTrie(); }

  uint32_t GetWordCount() const { return wordCount_; }

  class Entry {
   public:
    explicit Entry(const BufferedListTrie& trie) : trie_(&trie) { MoveTo(0); }

    bool GoRight() { return hasChild_ && MoveTo(index_ + 1); }
    bool GoDown() { return HasDown() && MoveTo(down_); }
    bool HasDown() const { return down_ > index_; }  // back would be a circle
    uint8_t GetSymbol() const { return symbol_; }
    bool IsEnd() const { return isEnd_; }
    uint32_t GetDescendantNum() const { return descendants_; }

   private:
    bool MoveTo(uint32_t index);

    const BufferedListTrie* trie_;
    uint32_t index_ = 0;
    uint32_t down_ = 0;
    uint32_t descendants_ = 0;
    uint8_t symbol_ = 0;
    bool hasChild_ = false;
    bool isEnd_ = false;
  };
  Entry GetEntry() const { return Entry(*this); }

 private:
  ResourcePiece piece_;
  uint32_t wordCount_ = 0;
  uint32_t nodeCount_ = 0;
  uint8_t downWidth_ = 0;
  uint8_t descendantWidth_ = 0;
  uint16_t nodeWidth_ = 0;
};

// A sequence of node numbers. Equal nodes share a number, and pointer numbers stand for runs that
// occur elsewhere in the sequence; a node's symbol and flags follow from the range its number lies
// in. The layout stands with the constants in the source.
class BufferedLzTrie : public BaseTrie<BufferedLzTrie> {
 public:
  bool Open(const ResourcePiece& piece);
  void Close() { *this = BufferedLzTrie(); }

  uint32_t GetWordCount() const { return wordCount_; }

  class Entry {
   public:
    explicit Entry(const BufferedLzTrie& trie) : trie_(&trie) { Update(); }

    bool GoRight();
    bool GoDown();
    bool HasDown() const { return trie_->HasDown(node_); }
    uint8_t GetSymbol() const { return trie_->GetSymbol(node_); }
    bool IsEnd() const { return trie_->IsEnd(node_); }
    uint32_t GetDescendantNum() const { return trie_->GetDescendantNum(node_); }

   private:
    struct Place {
      uint32_t position = 0;
      uint32_t left = 0;  // nodes up to the end of the copied run, this one included; 0: in no run
    };

    bool Update();

    const BufferedLzTrie* trie_;
    Place at_;
    std::vector<Place> returns_;  // the pointers of the runs that the walk is in
    uint32_t steps_ = 0;
    uint32_t node_ = 0;
  };
  Entry GetEntry() const { return Entry(*this); }

 private:
  bool IsTrieNode(uint32_t node) const { return node < trieNodes_; }
  bool HasDown(uint32_t node) const { return node >= firstWithDown_ && node < trieNodes_; }
  bool HasRight(uint32_t node) const;
  bool IsEnd(uint32_t node) const;
  uint8_t GetSymbol(uint32_t node) const;
  uint32_t GetDown(uint32_t node) const;
  uint32_t GetDescendantNum(uint32_t node) const;
  uint32_t GetOffset(uint32_t pointer) const;
  uint32_t GetCompressedLength(uint32_t pointer) const;
  uint32_t GetSortedIndex(uint32_t position) const;  // noNode when there is no such position

  unsigned RangeOf(uint32_t node) const;
  uint32_t CountNodes(uint32_t position, uint32_t end, uint32_t& steps, unsigned depth = 0) const;
  uint32_t CountSiblings(uint32_t position, uint32_t& steps, unsigned depth) const;

  ResourcePiece piece_;
  uint32_t wordCount_ = 0;
  uint32_t trieNodes_ = 0;
  uint32_t firstWithDown_ = 0;
  uint32_t pointers_ = 0;
  uint32_t runLengths_ = 0;
  uint32_t positions_ = 0;
  uint32_t bounds_[6] = {};
  uint8_t downWidth_ = 0;
  uint8_t descendantWidth_ = 0;
  uint8_t offsetWidth_ = 0;
  uint8_t sequenceWidth_ = 0;
  uint64_t offsets_ = 0;  // bits from the start, as the next two
  uint64_t sequence_ = 0;
  uint64_t siblings_ = 0;
};

}  // namespace Qz::MapDb
