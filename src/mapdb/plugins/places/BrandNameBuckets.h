#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "mapdb/attributes/AttrImplBase.h"
#include "mapdb/text/PrefixArray.h"

namespace Qz::MapDb {

// Some neighbouring keys of an index, both ends included, and how many items they stand for.
struct KeyRange {
  uint32_t match;
  uint32_t first;
  uint32_t last;
};

// False, with the keys of no use, when they are full.
bool AddKeyOnce(uint32_t key, AttrKeys& keys);

// Adds the keys of the rarest ranges, and of those that are less than 30 times as frequent. False
// when there are too many.
bool AddRarestKeys(std::vector<KeyRange> ranges, AttrKeys& keys);

// Finds names of places by the beginnings of their words. The rest of the name from each of its
// words on lies between two of a table's sorted texts; the number of the lower one is its key. A
// second table with longer texts takes over where the first one would give too many keys.
class BrandNameBuckets {
 public:
  // Tables of the block, which must outlive this; without a second one its offset is 0. The counts
  // are those of usable texts.
  bool Set(const std::vector<uint8_t>& block, uint32_t firstOffset, uint32_t firstCount,
           uint32_t secondOffset, uint32_t secondCount);

  bool Validate() const { return first_.Validate(); }

  // Names are compared as they are, or in capitals. False when there are too many keys.
  bool KeysForName(std::string_view name, bool toUpper, AttrKeys& keys) const;
  bool KeysForQuery(const char* query, bool toUpper, AttrKeys& keys) const;

 private:
  uint32_t SecondSize() const { return second_.Validate() ? second_.Size() : 0; }

  PrefixArray first_, second_;
};

}  // namespace Qz::MapDb
