#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <vector>

#include "mapdb/codecs/HuffmanDecoder.h"
#include "mapdb/common/StreamCursor.h"
#include "mapdb/records/LangTag.h"

namespace Qz::MapDb {

// The common data of packed names: code tables for characters, language tags, group sizes and
// frequent words, and these words. A name is a row of tokens, each behind a flag.
class NameDictionary {
 public:
  enum Table { Counts, Characters, Tags, Words };

  NameDictionary() = default;
  NameDictionary(const NameDictionary&) = delete;
  NameDictionary& operator=(const NameDictionary&) = delete;

  // Reads the sizes of the tables, that of the word pool where it is stored, the offset of each
  // word in the pool, the tables and the pool. The last word ends a pool without a size.
  bool Load(StreamCursor& in, uint32_t wordCount, std::initializer_list<Table> tables,
            bool hasPoolSize = false);

  // These append to the text, which may be null, and give the number of bytes in the name, or -1.
  //
  // Flag 1 begins a run of characters up to a blank, flag 0 a word. A zero ends the name, and so
  // does a word without a blank at its end.
  int32_t ReadName(BitSpan& bits, std::string* text) const;
  // Flag 1 stands before one plain character, flag 0 before a word. A zero or an empty word ends
  // the name.
  int32_t ReadPlainName(BitSpan& bits, std::string* text) const;

  // Replaces the tag, which may be null.
  bool ReadTag(BitSpan& bits, std::string* tag) const;
  bool ReadCount(BitSpan& bits, uint8_t& count) const { return counts_.FromBits(bits, count); }

 private:
  bool Init(Table table, const uint8_t* bytes, size_t size);
  const char* ReadWord(BitSpan& bits) const;  // null for none
  char ReadCharacter(BitSpan& bits) const;

  std::vector<uint32_t> offsets_;
  std::vector<uint8_t> tables_;
  std::vector<uint8_t> pool_;
  HuffmanDecoder<uint8_t> counts_;
  HuffmanDecoder<char> characters_;
  HuffmanDecoder<LangTag> tags_;
  HuffmanDecoder<uint16_t> words_;
};

}  // namespace Qz::MapDb
