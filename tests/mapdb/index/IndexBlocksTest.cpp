/*
 * Packs sorted items and feature indexes into blocks and reads them back. Both kinds of block
 * store a straight line through their values and keep just the distances from it, so a value is
 * found by its position without unpacking those before it. The tests compare a few blocks with
 * bytes worked out by hand, send long random series through writer and reader, and feed the
 * readers damaged copies, which they may refuse but must survive.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "mapdb/index/AttrIndexBlock.h"
#include "mapdb/index/SecondLevelBlock.h"
#include "support/Bytes.h"

namespace Qz::MapDb {
namespace {

using testing::ElementsAreArray;
using Items = std::vector<SpatialKeyDwordItem>;

// Gives a view of the string's own bytes, not a copy, so the string must outlive the pointer.
const uint8_t* raw(const std::string& bytes) {
  return reinterpret_cast<const uint8_t*>(bytes.data());
}

// Unpacks a block from the first item to the last. It also runs on damaged blocks: whatever count
// a block reports, each item below it must unpack, and a refused block reports 0.
Items itemsOf(const SecondLevelBlock& block) {
  Items items(block.GetCount());
  for (uint32_t i = 0; i < items.size(); ++i) EXPECT_TRUE(block.UnPackItem(i, items[i]));
  return items;
}

TEST(SecondLevelBlock, packsItemsAgainstALine) {
  const Items items{{10, 100}, {13, 104}, {16, 112}};  // the last one ends the block
  SecondLevelBlock writer;
  ASSERT_TRUE(writer.Fill(items.data(), 3, 2));
  // Slopes 3 and 6: keys without a residual, addresses 0 and 2 below the line.
  const std::string expected = support::bytes(
      "0a000000 64000000 10000000 70000000 02000000 01000000 02000000 00000000 00000000 08");
  const std::vector<uint8_t> bytes = writer.Encode();
  EXPECT_THAT(bytes, ElementsAreArray(raw(expected), expected.size()));

  SecondLevelBlock block;
  ASSERT_TRUE(block.SetInBuffer(bytes.data(), bytes.size()));
  EXPECT_EQ(itemsOf(block), Items(items.begin(), items.end() - 1));
  // With slope 6 the line is at 106 for item 1; the stored distance 2 brings it down to 104.
  EXPECT_EQ(block.GetAddress(1), items[1].address);
  // An address may be asked for one past the last item, so that record i reaches from address i to
  // address i + 1. The item itself can't be unpacked there.
  EXPECT_EQ(block.GetAddress(2), 112u) << "the end of the last record";
  SpatialKeyDwordItem item;
  EXPECT_FALSE(block.UnPackItem(2, item));
}

TEST(SecondLevelBlock, holdsWhatFitsItsSize) {
  std::mt19937 random(1);
  Items items(3000);
  SpatialKeyDwordItem last{5, 1000};
  for (SpatialKeyDwordItem& item : items) {
    item = last;
    // A step of 0 to 6 makes some neighbours share a key, which is where lower and upper bound
    // differ.
    last.key += random() % 7;
    last.address += 20 + random() % 300;
  }
  // This item closes the series. The loop stops at 3000 and so does not expect it back.
  items.push_back({0xFFFFFFFF, last.address});
  uint32_t at = 0;
  for (int blocks = 0; at < 3000; ++blocks) {
    SecondLevelBlock writer(22, 1024, 1);
    ASSERT_TRUE(writer.Fill(&items[at], 3000 - at));
    const std::vector<uint8_t> bytes = writer.Encode();
    ASSERT_LE(bytes.size(), 1024u);
    SecondLevelBlock block;
    ASSERT_TRUE(block.SetInBuffer(bytes.data(), bytes.size()));
    const Items found = itemsOf(block);
    ASSERT_TRUE(std::equal(found.begin(), found.end(), items.begin() + at));
    // The first and last key test the ends of the search; the one after the middle key may be
    // missing from the block.
    for (const uint32_t key : {found[0].key, found.back().key, found[found.size() / 2].key + 1}) {
      const auto below = [key](const SpatialKeyDwordItem& item) { return item.key < key; };
      const auto upTo = [key](const SpatialKeyDwordItem& item) { return item.key <= key; };
      EXPECT_EQ(block.LowerBound(0, block.GetCount(), key),
                std::count_if(found.begin(), found.end(), below));
      EXPECT_EQ(block.UpperBound(0, block.GetCount(), key),
                std::count_if(found.begin(), found.end(), upTo));
    }
    at += block.GetCount();
    // Stops the loop if the blocks hold far too little.
    ASSERT_LT(blocks, 50);
  }
}

TEST(SecondLevelBlock, survivesDamage) {
  SecondLevelBlock writer;
  const Items items{{1, 9}, {4, 90}, {4, 91}, {70, 300}, {71, 301}};
  ASSERT_TRUE(writer.Fill(items.data(), 5, 4));
  const std::vector<uint8_t> good = writer.Encode();
  support::feedDamaged({good.begin(), good.end()}, [](const std::string& bytes) {
    SecondLevelBlock block;
    const bool valid = block.SetInBuffer(raw(bytes), bytes.size());
    EXPECT_EQ(valid, block.GetCount() > 0);
    // A block can't claim more items than its input has bits, at most 80 for 10 bytes. This also
    // bounds the vector that itemsOf allocates.
    EXPECT_LE(block.GetCount(), 8 * bytes.size());
    itemsOf(block);
  });
}

TEST(FeatIndexCompress, givesBackWhatItPacked) {
  std::vector<uint32_t> rising(2000), any(300);
  std::mt19937 random(1);
  for (size_t i = 1; i < rising.size(); ++i) rising[i] = rising[i - 1] + random() % 50;
  for (uint32_t& index : any) index = random();
  // Besides rising series these are a single value, a falling pair, equal values and random order,
  // so the distances from the line must be able to go either way.
  for (const std::vector<uint32_t>& indexes :
       {std::vector<uint32_t>{100, 103, 109, 112}, {7}, {7, 3}, {5, 5, 5, 5, 5}, rising, any})
    for (const uint32_t maxBytes : {17u, 64u, 4096u}) {
      std::vector<std::vector<uint8_t>> blocks;
      const size_t largest = FeatIndexCompress::Compress(
          indexes.data(), static_cast<uint32_t>(indexes.size()), maxBytes, blocks);
      // The limit itself is excluded: 17 allows blocks of 16 bytes.
      EXPECT_LT(largest, maxBytes);
      std::vector<uint32_t> found;
      for (const std::vector<uint8_t>& bytes : blocks) {
        AttrIndex3rdLvBlock block;
        ASSERT_TRUE(block.FromBuffer(bytes.data(), bytes.size()));
        // Sixteen bytes are the size of the block without residual bits in the next test. With no
        // room for residuals, a block takes no more than two elements.
        EXPECT_TRUE(maxBytes > 17 || block.GetElemNumber() <= 2);
        for (uint32_t i = 0; i < block.GetElemNumber(); ++i) found.push_back(block.GetFeatIndex(i));
      }
      EXPECT_EQ(found, indexes);
    }
}

TEST(AttrIndex3rdLvBlock, readsResidualsAndSurvivesDamage) {
  // 10, 13, 22, 40 against the line 10, 20, 30: distances 7 and 8, so bias 7 and one bit each.
  const std::string good = support::bytes("0a000000 28000000 07000000 01 040000 40");
  AttrIndex3rdLvBlock block;
  ASSERT_TRUE(block.FromBuffer(raw(good), good.size()));
  EXPECT_EQ(block.GetFeatIndex(0), 10u);
  // The line gives 20 and 30 for the inner elements. Less bias and residual that is 20 - 7 - 0 =
  // 13 and 30 - 7 - 1 = 22.
  EXPECT_EQ(block.GetFeatIndex(1), 13u);
  EXPECT_EQ(block.GetFeatIndex(2), 22u);
  EXPECT_EQ(block.GetFeatIndex(3), 40u);
  const std::string even = support::bytes("0a000000 28000000 07000000 00 040000");  // no bits
  ASSERT_TRUE(block.FromBuffer(raw(even), even.size()));
  // Without residual bits the bias alone is taken off: 30 - 7 = 23.
  EXPECT_EQ(block.GetFeatIndex(2), 23u);
  support::feedDamaged(good, [](const std::string& bytes) {
    AttrIndex3rdLvBlock damaged;
    if (!damaged.FromBuffer(raw(bytes), bytes.size())) return;
    const uint32_t count = damaged.GetElemNumber();
    // A damaged count may be huge, so about a hundred elements are sampled: a count of 1000 gives
    // steps of 11 and 91 reads. The last element is read separately, as the steps may miss it.
    for (uint32_t i = 0; i < count; i += 1 + count / 100) damaged.GetFeatIndex(i);
    damaged.GetFeatIndex(count - 1);
  });
}

}  // namespace
}  // namespace Qz::MapDb
