#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "mapdb/codecs/GroupDecoder.h"
#include "mapdb/codecs/HuffmanCoder.h"

namespace Qz::MapDb {

// The writers' side of the group code: takes the numbers that will be written, forms groups of
// similar size and frequency, then writes the numbers and the table for GroupDecoder.
class GroupCoder {
 public:
  void AddData(int32_t value, uint32_t count) { histogram_[value] += count; }

  // A group stops growing at countLimit numbers, unless up to a power of two; no number in it is
  // more than ratioLimit times as large as its first; it joins a neighbour whose average count
  // differs by less than tolerance.
  bool BuildCode(uint32_t countLimit, float ratioLimit, float tolerance);

  // Writes a number that was added before the code was built; false for any other.
  bool ToBits(int32_t value, BitWriter& out) const;

  // Appends the table.
  bool BuildStream(std::string& out) const {
    return HuffmanDataObject::BuildStream(rows_.tree, out);
  }

  void GetEncodableDataCount(uint32_t& groups, uint32_t& values) const;

  // Forgets the code and keeps the numbers.
  void Reset();

 private:
  void AddGroup(std::map<int32_t, uint32_t>::const_iterator first,
                std::map<int32_t, uint32_t>::const_iterator end);

  std::map<int32_t, uint32_t> histogram_;
  std::map<int32_t, GroupLookupTableRow> groupOf_;  // of every number that has a code
  HuffmanCoder<GroupLookupTableRow> rows_;
};

}  // namespace Qz::MapDb
