/*
 * Builds byte strings for packed name tables: numbers with the low byte first, length-prefixed and
 * zero-ended texts, prefix codes and word tries. Dictionary joins four Codes with a pool of words
 * and the offsets into it, and its writers add to a BitWriter that the caller owns. The trie
 * helpers return finished bytes, so their results can be joined with those of u32() and sized().
 */
#pragma once

#include <set>
#include <string>
#include <vector>

#include "mapdb/codecs/EnumTrieWriter.h"
#include "mapdb/codecs/HuffmanCoder.h"
#include "mapdb/plugins/PluginTable.h"
#include "mapdb/records/LangTag.h"
#include "region/Tables.h"

// The tables that names are packed with.
namespace name_packing {

using namespace Qz::MapDb;
using Words = std::set<std::string>;

// Keeps the low 16 bits alone: 0x12345 gives the bytes 45 23.
inline std::string u16(uint32_t number) {
  std::string out;
  AppendLittle(out, static_cast<uint16_t>(number));
  return out;
}
// Four bytes for each argument, in the order given. The cast lets a size_t such as block.size() be
// passed directly.
template <typename... Numbers>
std::string u32(Numbers... numbers) {
  std::string out;
  (AppendLittle(out, static_cast<uint32_t>(numbers)), ...);
  return out;
}
// The size leaves out its own four bytes: "AB" gives 02 00 00 00, then the two letters.
inline std::string sized(const std::string& block) { return u32(block.size()) + block; }
inline std::string zeroEnded(const std::vector<std::string>& texts) {
  std::string out;
  for (const std::string& text : texts) out += text + '\0';
  return out;
}

// A code for each value.
template <typename Value>
class Codes {
 public:
  Codes(const std::vector<Value>& values, Value catchAll) {
    coder_.tree.catchAll = catchAll;
    // Equal weights favour no value, and one that is listed twice still has a single entry. They
    // must all be set before BuildTree().
    for (const Value& value : values) coder_.weights[value] = 1;
    coder_.BuildTree();
  }
  std::string table() const {
    std::string out;
    HuffmanDataObject::BuildStream(coder_.tree, out);
    return out;
  }
  void write(BitWriter& out, const Value& value) const {
    HuffmanEncoder<Value>(coder_.tree).ToBits(value, out);
  }

 private:
  HuffmanCoder<Value> coder_;
};

// The words "MAIN " and "STREET", the letters of a few names, two languages, small counts.
struct Dictionary {
  Codes<char> characters{{'\0', ' ', 'A', 'B', 'C', 'I', 'M', 'N', 'S', 'T', '1'}, '?'};
  Codes<uint16_t> words{{0, 1, 2}, 0xFFFF};  // there is no word 2
  Codes<LangTag> tags{{"ENG", "FRE"}, "?"};
  Codes<uint8_t> counts{{0, 1, 2}, 0xFF};
  std::string pool = zeroEnded({"MAIN ", "STREET"});
  // "MAIN " takes five letters and a zero, so "STREET" starts at 6. A change to the pool needs new
  // offsets here.
  std::string offsets = u32(0, 6);

  // A first bit of 0 tells that a word's number follows; run() starts with 1 for spelled letters.
  void word(BitWriter& out, uint16_t number) const {
    out.write(0, 1);
    words.write(out, number);
  }
  void run(BitWriter& out, const std::string& text) const {  // up to a blank
    out.write(1, 1);
    for (const char c : text) characters.write(out, c);
  }
  // The added zero is part of the string, so run()'s loop writes its code too, as the end of the
  // name.
  void lastRun(BitWriter& out, const std::string& text) const { run(out, text + '\0'); }
  void tag(BitWriter& out, const char* tag) const { tags.write(out, tag); }
};

inline std::string enumTrie(const Words& words) {
  LzTrie::EnumTrie trie;
  trie.Build(words);
  std::string out;
  trie.Write(out);
  return out;
}
inline std::string multiTrie(const std::map<uint32_t, Words>& tries) {
  std::string out;
  MultiLzTrieCreate::BuildMultiTrie(tries, out);
  return out;
}
// The compressed form without any run that is shared.
inline std::string lzTrie(const Words& words) {
  LzTrie::EnumTrie trie;
  trie.Build(words);
  std::string positions, nodes;
  for (const EnumEntry& entry : trie.GetTrieEntries()) {
    // Takes the size before the byte is added, so the entries are numbered 0, 1, 2 and each points
    // to its own node. One byte holds numbers up to 255.
    positions += static_cast<char>(positions.size());
    uint8_t stored[EnumEntry::storedSize];
    entry.Store(stored);
    nodes.append(reinterpret_cast<const char*>(stored), sizeof stored);
  }
  return u32(words.size(), positions.size()) + '\x08' + positions + '\x06' + u32(0) + nodes;
}

}  // namespace name_packing
