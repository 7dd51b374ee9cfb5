#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <tuple>
#include <vector>

#include "mapdb/codecs/BufferedTrie.h"
#include "mapdb/codecs/GroupDecoder.h"
#include "mapdb/codecs/ResourcePiece.h"
#include "mapdb/common/InputStream.h"
#include "mapdb/common/OutputStream.h"

// Names as rows of words: frequent words are numbers in a trie of the column's common data, rare
// ones stand in the name. Each decoder is filled once and then only read, by any number of threads.

namespace Qz::MapDb {

// The common data of the road-name code: u32 size of the word trie, u32 of the key table, u32 of
// the header table, u32 most bytes of one coded name, then the three.
class RoadNameCodecParam {
 public:
  // What stands before a name: its words, and the word before which a hyphen stands; 0 for none.
  struct CodeHeader {
    static constexpr uint32_t storedSize = 4;

    uint16_t wordCount = 0;
    uint16_t hyphen = 0;

    static CodeHeader Load(const uint8_t* bytes);
    void Store(uint8_t* bytes) const;
    bool operator==(const CodeHeader&) const = default;
    bool operator<(const CodeHeader& other) const {
      return std::tie(wordCount, hyphen) < std::tie(other.wordCount, other.hyphen);
    }
  };

  // The bytes consumed or written, or -1; a failed Load leaves the pieces empty.
  int64_t Load(InputStream* stream, uint64_t position);
  int64_t Save(OutputStream* stream) const;
  void Reset();

  uint32_t GetMaxCodeBytes() const { return maxCodeBytes_; }
  void SetMaxCodeBytes(uint32_t bytes) { maxCodeBytes_ = bytes; }
  const ResourcePiece& GetWordTrieResource() const { return wordTrie_; }
  const ResourcePiece& GetKeyCoderResource() const { return keyCoder_; }
  const ResourcePiece& GetHeaderCoderResource() const { return headerCoder_; }
  void SetWordTrieResource(const ResourcePiece& piece) { wordTrie_ = piece; }
  void SetKeyCoderResource(const ResourcePiece& piece) { keyCoder_ = piece; }
  void SetHeaderCoderResource(const ResourcePiece& piece) { headerCoder_ = piece; }

 private:
  uint32_t maxCodeBytes_ = 0;
  ResourcePiece wordTrie_;
  ResourcePiece keyCoder_;
  ResourcePiece headerCoder_;
};

// Reads road names: a header, a key for each word, then the words that are not in the trie.
class RoadNameDecoder {
 public:
  bool Init(const RoadNameCodecParam& param);

  // False, with a failed span and a text to be ignored, when there is no name.
  bool Decode(BitSpan& in, std::string& text) const;
  // The size of the name at the front of the span, or BitSpan::noSize.
  size_t BitSize(BitSpan in) const;

  const RoadNameCodecParam& GetCodecParam() const { return param_; }

 private:
  bool ReadKeys(BitSpan& in, RoadNameCodecParam::CodeHeader& header,
                std::vector<int32_t>& keys) const;

  RoadNameCodecParam param_;
  BufferedLzTrie words_;
  GroupDecoder keys_;
  HuffmanDecoder<RoadNameCodecParam::CodeHeader> headers_;
};

namespace NameToolkit {

// The common data of the other name code: u32 most bits of one coded name, 0 when names are not
// coded at all; u32 size of the word trie, u32 of the key table, then both.
struct CoderParam {
  uint32_t maxBits = 0;
  ResourcePiece trie;
  ResourcePiece keyCoder;

  // The bytes consumed, or -1.
  int64_t Load(InputStream* stream, uint64_t position);
};

// Reads names that are rows of keys, with the words that are not in the trie behind their keys; key
// -1 ends a name.
class Decoder {
 public:
  bool Init(const CoderParam& param);

  // As RoadNameDecoder's. A name takes no bits when names are not coded.
  bool Decode(BitSpan& in, std::string& text) const;
  size_t BitSize(BitSpan in) const;

  const CoderParam& GetCoderParam() const { return param_; }

 private:
  // Calls back with each word's key, the span standing behind it.
  template <typename Word>
  bool ForEachWord(BitSpan& in, Word word) const;

  CoderParam param_;
  BufferedLzTrie words_;
  GroupDecoder keys_;
};

}  // namespace NameToolkit
}  // namespace Qz::MapDb
