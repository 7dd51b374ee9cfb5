#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <vector>

#include "region/Bytes.h"
#include "region/Region.h"

namespace region {

// The tables of the shared codecs, each in its simplest form.

// A table of values that fields name by a code. All codes have the same length; that of a single
// value takes no bits.
class CodeTable {
 public:
  explicit CodeTable(std::set<std::string> values);  // all of the same size

  std::string data() const;
  void pack(Bytes& out, const std::string& value) const;

 private:
  std::vector<std::string> values_;
  unsigned codeLength_ = 0;
};
CodeTable allBytes();

// Whole numbers as fields of this many bits.
std::string groupTable(unsigned width);
// Links to features of one set as fields of 32 bits: linkCode().
std::string linkTable(uint16_t targetSet);
uint32_t linkCode(uint16_t ownSet, uint32_t ownIndex, uint16_t targetSet, uint32_t target);

// Numbers of 7 bits a byte, as some fields hold them.
void packNumber(Bytes& out, uint32_t number);
void packSigned(Bytes& out, int32_t number);
void packText(Bytes& out, const std::string& text);  // after its length; may begin at any bit

void packPoint(Bytes& out, const Point& point);
void packLine(Bytes& out, const std::vector<Point>& points);

// A trie for searches by prefix. It numbers its words 1, 2, 3 ... in their order.
std::string listTrie(const std::set<std::string>& words);

}  // namespace region
