#include <gtest/gtest.h>

#include <vector>

#include "mapdb/codecs/GroupCoder.h"
#include "support/Bytes.h"

namespace Qz::MapDb {
namespace {

using support::bytes;

GroupDecoder groupDecoderOf(const std::string& table) {
  return {reinterpret_cast<const uint8_t*>(table.data()), table.size()};
}

struct Coded {
  std::string table;
  std::string bits;
  size_t size = 0;
  uint32_t groups = 0;
};

Coded code(const std::vector<int32_t>& values, const std::map<int32_t, uint32_t>& histogram) {
  GroupCoder coder;
  for (const auto& [value, count] : histogram) coder.AddData(value, count);
  EXPECT_TRUE(coder.BuildCode(1000, 5.0f, 0.05f));
  Coded coded;
  uint32_t valueCount = 0;
  coder.GetEncodableDataCount(coded.groups, valueCount);
  EXPECT_TRUE(coder.BuildStream(coded.table));
  BitWriter out;
  for (const int32_t value : values) EXPECT_TRUE(coder.ToBits(value, out));
  coded.bits = out.bytes();
  coded.size = out.position();
  return coded;
}

TEST(GroupCoder, FormsGroupsOfSimilarNumbers) {
  struct Case {
    std::map<int32_t, uint32_t> histogram;
    uint32_t groups;
    size_t bits;  // of the first number
  };
  const Case cases[] = {
      {{{7, 3}}, 1, 0},                         // alone: no bits at all
      {{{10, 1}, {11, 1}, {12, 1}}, 1, 2},      // no number left to fill the power of two
      {{{-3, 1}, {2, 1}}, 2, 1},                // never from negative to positive
      {{{0, 1}, {1, 1}}, 2, 1},                 // nothing joins 0
      {{{1, 1}, {6, 1}}, 2, 1},                 // more than five times as large
      {{{8, 1000}, {9, 1000}, {10, 1}}, 2, 2},  // the count limit, then a power of two
      {{{8, 1000}, {9, 1000}, {10, 2000}, {11, 2000}}, 2, 2},  // not as frequent as the next two
  };
  for (const Case& test : cases) {
    const int32_t first = test.histogram.begin()->first;
    const Coded coded = code({first}, test.histogram);
    EXPECT_EQ(coded.groups, test.groups) << first;
    EXPECT_EQ(coded.size, test.bits) << first;
  }
}

TEST(GroupCoder, ReadsBackWhatItWrites) {
  std::map<int32_t, uint32_t> histogram;
  std::vector<int32_t> values;
  for (int32_t i = -40; i < 400; i += 3) {
    values.push_back(i * i * i);
    histogram[values.back()] += static_cast<uint32_t>(i & 15) + 1;
  }
  const Coded coded = code(values, histogram);
  const GroupDecoder decoder = groupDecoderOf(coded.table);
  std::vector<int32_t> read(values.size());
  BitSpan in(coded.bits);
  EXPECT_TRUE(decoder.FromBitsSeq(in, read.size(), read.data()));
  EXPECT_EQ(read, values);
  EXPECT_EQ(in.position(), coded.size);

  BitSpan tooShort(coded.bits);
  read.resize(read.size() + 9);
  EXPECT_FALSE(decoder.FromBitsSeq(tooShort, read.size(), read.data()));
}

// One group of 32 plain bits from 0 on, and two groups {10, 2 bits} and {-1, 0 bits}.
const char plainBytes[] =
    "3c 00 00 00  00 00 00 00  01 00 00 00  20 00 00 00  02 00 00 00  28 00 00 00  30 00 00 00"
    "00 00 00 00  00 00 00 00  28 00 00 04  30 00 00 00  38 00 00 00"
    "00 00 00 00  20 00 00 00  00 00 00 00";
const char twoGroups[] =
    "48 00 00 00  00 00 00 00  01 00 00 00  20 00 00 00  03 00 00 00  28 00 00 00  34 00 00 00"
    "00 00 00 00  00 00 00 00  28 00 00 04  34 00 00 00  3c 00 00 00  44 00 00 00"
    "0a 00 00 00  02 00 00 00  ff ff ff ff  00 00 00 00  00 00 00 00";

TEST(GroupDecoder, ReadsStoredTables) {
  const std::string plain = bytes(plainBytes), two = bytes(twoGroups);
  int32_t value = 0;
  const std::string number = bytes("fe ff ff ff");
  BitSpan whole(number);
  EXPECT_TRUE(groupDecoderOf(plain).FromBits(whole, value));
  EXPECT_EQ(value, -2);

  const std::string codes = bytes("0e");  // 0 and 11, then 1
  BitSpan in(codes);
  EXPECT_TRUE(groupDecoderOf(two).FromBits(in, value));
  EXPECT_EQ(value, 13);
  EXPECT_TRUE(groupDecoderOf(two).FromBits(in, value));
  EXPECT_EQ(value, -1);
  EXPECT_EQ(in.position(), 4u);

  EXPECT_FALSE(GroupDecoder().FromBits(in, value));
}

TEST(GroupDecoder, TellsOnlyOfCodesThatStandForNoGroup) {
  std::string table = bytes(twoGroups);
  int32_t value = 0;
  const std::string codes = bytes("ff");
  const auto printed = [&](size_t skipped) {
    BitSpan in(codes);
    in.skip(skipped);
    testing::internal::CaptureStdout();
    EXPECT_FALSE(groupDecoderOf(table).FromBits(in, value));
    EXPECT_TRUE(in.failed());
    return testing::internal::GetCapturedStdout();
  };
  EXPECT_EQ(printed(8), "");  // no bits are left
  table[28] = 0x2c;           // the code 1 becomes the catch-all code
  EXPECT_EQ(printed(0), "\n[GroupDecoder] Can not decode input stream. . . ");
}

TEST(GroupDecoder, SurvivesDamage) {
  support::feedDamaged(bytes(twoGroups), [](const std::string& damaged) {
    const GroupDecoder decoder = groupDecoderOf(damaged);
    const std::string codes = bytes("0e 55 ff 00");
    BitSpan in(codes);
    int32_t values[8];
    decoder.FromBitsSeq(in, 8, values);
  });
}

}  // namespace
}  // namespace Qz::MapDb
