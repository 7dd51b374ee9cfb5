#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace Qz::MapDb {

// A sorted list of byte strings in a block of common data, searched where it lies. Any thread.
//
// The list is a table of two 32-bit words for each string and one entry more: what GetMatch gives,
// and where the string begins in the block; it ends where the next one begins. Searches by text
// need the strings in byte order, those by code in the order of the code that they begin with.
class PrefixArray {
 public:
  // The block stays the caller's and must outlive the list. Count 0 unsets the list, though Size()
  // stays. False, and the list unset, when the block does not hold all that the table says.
  bool Set(const uint8_t* block, size_t blockSize, uint32_t tableOffset, uint32_t count);

  bool Validate() const { return entries_ && count_ > 0; }  // an unset list has no strings
  uint32_t Size() const { return count_; }
  bool IsValidIndex(int64_t i) const { return i >= 0 && i <= count_; }

  std::string_view Prefix(uint32_t i) const;  // empty when there is none
  std::string_view Prefix(uint32_t i, size_t most) const { return Prefix(i).substr(0, most); }
  // The first two bytes of the string as a little-endian number, 0xFFFF for none.
  uint16_t PrefixForPinyin(uint32_t i) const;
  uint32_t GetMatch(uint32_t i) const;  // of the entry behind the last string too; else 0

  int32_t Find(uint16_t code) const;                 // a string that begins with the code, or -1
  uint32_t LowerBound(std::string_view text) const;  // the first string not below the text
  uint32_t UpperBound(std::string_view text) const;  // the first string above the text
  uint32_t Find(std::string_view text) const;  // the last string not above the text; 0 for none

 private:
  uint32_t Word(uint32_t entry, unsigned number) const;
  // The strings that the test holds for; they stand in front.
  template <typename Test>
  uint32_t CountWhile(Test isBefore) const;

  uint32_t count_ = 0;
  const uint8_t* entries_ = nullptr;
  const uint8_t* block_ = nullptr;
};

}  // namespace Qz::MapDb
