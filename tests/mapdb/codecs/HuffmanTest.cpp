/*
 * Tests Huffman coding in both directions against tables written out byte by byte. HuffmanCoder
 * turns weights into a tree, HuffmanDataObject writes that tree as a table, HuffmanEncoder turns
 * values into bits, and HuffmanDecoder turns bits back into values once Init has taken a table.
 * The decoder gets no more than the table's bytes, so these tie the two sides together. BuildTree
 * has to run before a tree is written or used for encoding.
 */
#include <gtest/gtest.h>

#include "mapdb/codecs/HuffmanCoder.h"
#include "mapdb/codecs/HuffmanDecoder.h"
#include "support/Bytes.h"

namespace Qz::MapDb {
namespace {

using support::bytes;

// EXPECT_TRUE is used since gtest's ASSERT macros return without a value and fit only void
// functions. If Init fails, the test is marked as failed and the decoder is returned all the same.
template <typename Value>
HuffmanDecoder<Value> decoderOf(const std::string& table) {
  HuffmanDecoder<Value> decoder;
  EXPECT_TRUE(decoder.Init(reinterpret_cast<const uint8_t*>(table.data()), table.size()));
  return decoder;
}

// length receives the number of bits that the code took, which is the span's position after
// reading from bit 0.
template <typename Value>
Value decode(const std::string& table, const std::string& code, size_t& length) {
  BitSpan in(code);
  Value value{};
  EXPECT_TRUE(decoderOf<Value>(table).FromBits(in, value));
  length = in.position();
  return value;
}

// Codes 00, 01, 10, 110, 111 of the values 7, 8, 9, 5, 6.
const char fiveValues[] =
    "60 00 00 00  00 00 00 00  02 00 00 00  20 00 00 00  06 00 00 00  30 00 00 00  48 00 00 00"
    "00 00 00 00"
    "00 00 00 00  30 00 00 08  00 00 00 c0  3c 00 00 0c"
    "48 00 00 00  4c 00 00 00  50 00 00 00  54 00 00 00  58 00 00 00  5c 00 00 00"
    "07 00 00 00  08 00 00 00  09 00 00 00  05 00 00 00  06 00 00 00  00 00 00 00";

TEST(Huffman, WritesTheTableThatItReads) {
  HuffmanCoder<uint32_t> coder;
  coder.weights = {{5, 1}, {6, 1}, {7, 2}, {8, 2}, {9, 2}};
  ASSERT_TRUE(coder.BuildTree());
  std::string table;
  ASSERT_TRUE(HuffmanDataObject::BuildStream(coder.tree, table));
  EXPECT_EQ(table, bytes(fiveValues));

  BitWriter out;
  const HuffmanEncoder encoder(coder.tree);
  // The weights 1, 1, 2, 2, 2 give three bits to 5 and 6 and two bits to 7, 8 and 9, so these
  // values take 3 + 2 + 2 + 3 + 2 = 12 bits.
  for (const uint32_t value : {6, 7, 9, 5, 8}) EXPECT_TRUE(encoder.ToBits(value, out));
  // First bits lowest: 111 00 10 110 01.
  EXPECT_EQ(out.bytes(), bytes("a7 09"));
  EXPECT_EQ(out.position(), 12u);

  BitSpan in(out.bytes());
  const auto decoder = decoderOf<uint32_t>(table);
  for (const uint32_t expected : {6, 7, 9, 5, 8}) {
    uint32_t value = 0;
    EXPECT_TRUE(decoder.FromBits(in, value));
    EXPECT_EQ(value, expected);
  }
}

TEST(Huffman, ReadsACodeThatEndsWithTheDataAndNoneBeyond) {
  const std::string table = bytes(fiveValues);
  const std::string data = bytes("c0");
  BitSpan in(data);
  // Read from its lowest bit, c0 is 0 0 0 0 0 0 1 1. Skipping six bits leaves 11, which is just
  // the beginning of the codes of 5 and 6.
  in.skip(6);
  uint32_t value = 0;
  const auto decoder = decoderOf<uint32_t>(table);
  EXPECT_FALSE(decoder.FromBits(in, value));  // 11 and no third bit
  EXPECT_TRUE(in.failed());

  BitSpan last(data);
  last.skip(5);  // 011
  EXPECT_TRUE(decoder.FromBits(last, value));
  EXPECT_EQ(value, 8u);
  EXPECT_EQ(last.left(), 1u);
}

TEST(Huffman, OneValueTakesNoBits) {
  // Starts at 1 so that the 0 expected below must have been stored by decode.
  size_t length = 1;
  const std::string table = bytes(
      "34 00 00 00  00 00 00 00  01 00 00 00  20 00 00 00  02 00 00 00  28 00 00 00"
      "30 00 00 00  00 00 00 00  00 00 00 00  28 00 00 04  30 00 00 00  31 00 00 00  2a 00 00 00");
  EXPECT_EQ(decode<uint8_t>(table, "", length), 0x2A);
  EXPECT_EQ(length, 0u);

  HuffmanCoder<uint8_t> coder;
  coder.weights = {{0x2A, 3}};
  ASSERT_TRUE(coder.BuildTree());
  std::string written;
  ASSERT_TRUE(HuffmanDataObject::BuildStream(coder.tree, written));
  EXPECT_EQ(written, table);
  BitWriter out;
  EXPECT_TRUE(HuffmanEncoder(coder.tree).ToBits(0x2A, out));
  // A value that is not in the tree is refused and adds no bits.
  EXPECT_FALSE(HuffmanEncoder(coder.tree).ToBits(0x2B, out));
  EXPECT_EQ(out.position(), 0u);
}

TEST(Huffman, AFlatByteTableGivesEachByteItsReversedBits) {
  HuffmanCoder<uint8_t> coder;
  // The counter is an int because a uint8_t would wrap from 255 to 0 and never end the loop.
  for (int i = 0; i < 256; ++i) coder.weights[static_cast<uint8_t>(i)] = 1;
  coder.tree.catchAll = 0;
  ASSERT_TRUE(coder.BuildTree());
  std::string table;
  ASSERT_TRUE(HuffmanDataObject::BuildStream(coder.tree, table));
  EXPECT_EQ(table.size(), 1328u);
  EXPECT_EQ(table.substr(32, 8), bytes("00 00 00 00 28 00 00 20"));
  size_t length = 0;
  // From its lowest bit, 0x82 reads 0 1 0 0 0 0 0 1, which is 0x41 written from the highest bit.
  EXPECT_EQ(decode<uint8_t>(table, bytes("82"), length), 0x41);
  EXPECT_EQ(length, 8u);
}

TEST(Huffman, ValuesBelowTheThresholdShareTheCatchAllCode) {
  HuffmanCoder<uint32_t> coder;
  coder.weights = {{1, 100}, {2, 1}, {3, 1}};
  coder.tree.threshold = 10;
  coder.tree.catchAll = 0xFFFF;
  ASSERT_TRUE(coder.BuildTree());
  std::string table;
  ASSERT_TRUE(HuffmanDataObject::BuildStream(coder.tree, table));
  BitWriter out;
  // 3 weighs 1, less than the threshold of 10, so it is written as the code of 0xFFFF. Together
  // with the value 1 that makes two codes of one bit each.
  HuffmanEncoder(coder.tree).ToBits(3, out);
  ASSERT_EQ(out.position(), 1u);

  BitSpan in(out.bytes());
  uint32_t value = 7;
  EXPECT_FALSE(decoderOf<uint32_t>(table).FromBits(in, value));
  EXPECT_FALSE(in.failed());  // the value follows in plain form
  EXPECT_EQ(in.position(), 1u);
  EXPECT_EQ(value, 7u);

  coder.tree.threshold = 1000;
  // Even the weight of 100 is below the threshold now, and BuildTree fails.
  EXPECT_FALSE(coder.BuildTree());
  coder.weights.clear();
  EXPECT_TRUE(coder.BuildTree());  // the catch-all value alone
}

TEST(Huffman, RefusesTablesOfAnotherSizeAndSurvivesDamage) {
  const std::string table = bytes(fiveValues);
  HuffmanDecoder<uint32_t> decoder;
  const std::string longer = table + '\0';
  EXPECT_FALSE(decoder.Init(reinterpret_cast<const uint8_t*>(longer.data()), longer.size()));
  EXPECT_FALSE(decoder.Init(nullptr, 100));
  uint32_t value = 0;
  BitSpan nothing(table);
  EXPECT_FALSE(decoder.FromBits(nothing, value));

  support::feedDamaged(table, [](const std::string& damaged) {
    HuffmanDecoder<uint32_t> reader;
    reader.Init(reinterpret_cast<const uint8_t*>(damaged.data()), damaged.size());
    const std::string codes = bytes("a7 09 ff 00 5a");
    BitSpan in(codes);
    uint32_t found = 0;
    // The results are ignored, as a damaged table may still decode something. The limit of 20 is
    // needed because codes may take no bits, and then the span would never fail.
    for (int i = 0; i < 20 && !in.failed(); ++i) reader.FromBits(in, found);
  });
}

}  // namespace
}  // namespace Qz::MapDb
