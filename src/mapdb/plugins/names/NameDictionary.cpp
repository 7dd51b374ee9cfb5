/*
 * Unpacks names built from a shared list of words and from single characters. Load reads the code
 * tables, the word offsets and the pool of word texts, and must succeed before anything is read.
 * The Read methods then take codes from a bit stream, look words up through offsets_ in pool_, and
 * append to the caller's text, or only move on if there is none.
 */
#include "mapdb/plugins/names/NameDictionary.h"

#include <algorithm>
#include <cstring>
#include <numeric>

#include "mapdb/text/GeocodeStringUtils.h"

namespace Qz::MapDb {
namespace {

// A word may take a single bit. Only damaged data makes such names of it.
constexpr size_t longestName = 0x10000;

}  // namespace

bool NameDictionary::Load(StreamCursor& in, uint32_t wordCount, std::initializer_list<Table> tables,
                          bool hasPoolSize) {
  std::vector<uint32_t> sizes;
  for (size_t i = 0; i < tables.size(); ++i) sizes.push_back(in.read<uint32_t>());
  uint64_t poolSize = hasPoolSize ? in.read<uint32_t>() : 0;

  const std::vector<uint8_t> offsets = in.bytes(uint64_t{wordCount} * 4);
  if (in.failed()) return false;
  offsets_.resize(wordCount);
  for (size_t i = 0; i < wordCount; ++i) offsets_[i] = LoadLittle<uint32_t>(&offsets[i * 4]);

  tables_ = in.bytes(std::accumulate(sizes.begin(), sizes.end(), uint64_t{0}));
  // Without a stored size the pool is taken to end with the last listed word. A copy of the cursor
  // finds that end, so the real one stays at the start of the pool.
  if (!hasPoolSize && wordCount > 0) {
    StreamCursor lastWord = in;
    lastWord.skip(offsets_.back());
    lastWord.text();
    if (lastWord.failed()) return false;
    poolSize = lastWord.position() - in.position();
  }
  pool_ = in.bytes(poolSize);
  if (in.failed()) return false;
  pool_.push_back(0);  // whatever the last word ends with
  // Compared with poolSize, not with the size of pool_, which now has one more byte. ReadWord can
  // then rely on each offset.
  for (const uint32_t offset : offsets_)
    if (offset >= poolSize) return false;

  const uint8_t* at = tables_.data();
  for (size_t i = 0; i < tables.size(); at += sizes[i++])
    if (!Init(tables.begin()[i], at, sizes[i])) return false;
  return true;
}

bool NameDictionary::Init(Table table, const uint8_t* bytes, size_t size) {
  switch (table) {
    case Counts:
      return counts_.Init(bytes, size);
    case Characters:
      return characters_.Init(bytes, size);
    case Tags:
      return tags_.Init(bytes, size);
    case Words:
      return words_.Init(bytes, size);
  }
  return false;
}

const char* NameDictionary::ReadWord(BitSpan& bits) const {
  uint16_t number = 0;
  if (!words_.FromBits(bits, number) || number >= offsets_.size()) return nullptr;
  return reinterpret_cast<const char*>(pool_.data()) + offsets_[number];
}

// The catch-all code stands for the end of the name and is not passed.
char NameDictionary::ReadCharacter(BitSpan& bits) const {
  BitSpan next = bits;
  char character = '\0';
  if (!characters_.FromBits(next, character) && !next.failed()) return '\0';
  // The code of a table's only character takes no bits: a letter would come again for ever.
  const bool isEndless =
      next.position() == bits.position() && character != '\0' && character != ' ';
  bits = next;
  return isEndless ? static_cast<char>(bits.fail()) : character;
}

// A 0 bit announces a word, a 1 bit characters up to a space or the end code. A word without a
// closing space ends the name: "Main " and then "Street" give "Main Street" and the length 11.
// Returns -1 on failure.
int32_t NameDictionary::ReadName(BitSpan& bits, std::string* text) const {
  size_t length = 0;
  for (bool isOver = false; !isOver;) {
    if (bits.read(1) == 0) {
      const char* const word = bits.failed() ? nullptr : ReadWord(bits);
      if (!word) return -1;
      const size_t size = std::strlen(word);
      isOver = size == 0 || word[size - 1] != ' ';
      length += size;
      if (length > longestName) return -1;
      if (text) text->append(word, size);
      continue;
    }
    char character;
    do {
      character = ReadCharacter(bits);
      if (character == '\0') break;
      ++length;
      if (text) *text += character;
    } while (character != ' ');
    isOver = character == '\0';
  }
  return bits.failed() ? -1 : static_cast<int32_t>(length);
}

// Here only an empty word or a zero byte ends the name, so a word's last character doesn't matter.
// Characters are stored plainly, and the first byte tells how many more belong to it.
int32_t NameDictionary::ReadPlainName(BitSpan& bits, std::string* text) const {
  for (size_t length = 0;;) {
    char character[4];
    const char* token = character;
    size_t size = 0;
    if (bits.read(1) == 0) {
      token = bits.failed() ? nullptr : ReadWord(bits);
      if (!token) return -1;
      size = std::strlen(token);
    } else {
      character[0] = static_cast<char>(bits.read(8));
      size = character[0] == '\0' ? 0 : GeocodeStringUtils::NextCharSize({character, 1}, 0);
      if (size > 1) bits.copy(character + 1, size - 1);
      if (bits.failed()) return -1;
    }
    if (size == 0) return static_cast<int32_t>(length);
    length += size;
    if (length > longestName) return -1;
    if (text) text->append(token, size);
  }
}

bool NameDictionary::ReadTag(BitSpan& bits, std::string* tag) const {
  LangTag found;
  if (!tags_.FromBits(bits, found)) return false;
  // Replaces the tag, where the name readers append.
  if (tag) *tag = found.GetCode();
  return true;
}

}  // namespace Qz::MapDb
