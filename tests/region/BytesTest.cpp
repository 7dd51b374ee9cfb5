#include <gtest/gtest.h>

#include "region/RoutingRecord.h"
#include "region/Tables.h"
#include "support/Bytes.h"

// Bytes made by hand from the format, so that the maker and the readers of these tables cannot make
// the same mistake.
namespace {

using support::bytes;

TEST(RegionBytes, ATableOfOneValue) {
  EXPECT_EQ(region::CodeTable({bytes("07 34 12")}).data(),
            bytes("34000000 00000000 01000000 20000000 02000000 28000000 30000000 00000000"
                  "00000000 28000004 30000000 33000000 07341200"));
}

TEST(RegionBytes, TheTableOfAllBytes) {
  const std::string table = region::allBytes().data();
  ASSERT_EQ(table.size(), 1328u);
  EXPECT_EQ(table.substr(0, 48),
            bytes("30050000 00000000 01000000 20000000 01010000 28000000 2c040000 00000000"
                  "00000000 28000020 2c040000 2d040000"));
  region::Bytes code;
  region::allBytes().pack(code, "A");
  EXPECT_EQ(code.data(), bytes("82"));  // 01000001 from its other end
}

TEST(RegionBytes, ARoutingRecord) {
  region::RoutingRecord record;
  record.from = {true, false, 0, -3, 90, 0, {}};
  record.to = {true, true, 0, 2, 271, 0, {}};
  record.length = 250;
  region::Bytes out;
  record.packHead(out, 5);
  record.packOptions(out);
  EXPECT_EQ(out.data(), bytes("05000000 b3 16 0f 01 0000 0000 fa000000 03000000 02000000"
                              "00000000 00000000"));

  record.to.restrictions = {region::restrictionWord(3, 7, 1, false)};
  record.from.level = 1;
  record.upLinkStatus = 5;
  record.upLinkSet = 2;
  record.upLinkIndex = 258;
  region::Bytes options;
  record.packOptions(options);
  EXPECT_EQ(options.data(), bytes("01 1f000008 00000000 0100 0000 05 0200 02010000"));
}

TEST(RegionBytes, AListTrie) {
  // Root, a, b, c, b: of 8, 24, 24, 1 and 1 bits each.
  const std::string trie = region::listTrie({"ab", "ac", "b"});
  ASSERT_EQ(trie.size(), 8u + (5 * 58 + 7) / 8);
  EXPECT_EQ(trie.substr(0, 8), bytes("03000000 18 18 3a00"));
  EXPECT_EQ(trie.substr(8, 7), bytes("00 000000 030000"));
}

}  // namespace
