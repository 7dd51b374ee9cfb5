#include <gmock/gmock.h>

#include "mapdb/common/LittleEndian.h"
#include "mapdb/text/PrefixArray.h"
#include "support/Bytes.h"

namespace {

using namespace Qz::MapDb;

// The table stands behind the four bytes of a header, the texts behind the table.
constexpr uint32_t table = 4;

std::string blockOf(const std::vector<std::string>& texts) {
  std::string block = "head", bytes;
  const size_t start = table + 8 * (texts.size() + 1);
  for (size_t i = 0; i <= texts.size(); ++i) {
    AppendLittle(block, static_cast<uint32_t>(100 + i));
    AppendLittle(block, static_cast<uint32_t>(start + bytes.size()));
    if (i < texts.size()) bytes += texts[i];
  }
  return block + bytes;
}

bool set(PrefixArray& array, const std::string& block, uint32_t count) {
  return array.Set(reinterpret_cast<const uint8_t*>(block.data()), block.size(), table, count);
}

TEST(PrefixArray, SearchesTheTextsOfABlock) {
  const std::string block = blockOf({"AB", "AC", "B", "\xE4\xB8"});
  PrefixArray array;
  EXPECT_EQ(array.Find("A"), 0u);
  EXPECT_EQ(array.Prefix(0), "");
  ASSERT_TRUE(set(array, block, 4));
  EXPECT_TRUE(array.Validate());
  EXPECT_EQ(array.Prefix(1), "AC");
  EXPECT_EQ(array.Prefix(1, 1), "A");
  EXPECT_EQ(array.Prefix(4), "");
  EXPECT_EQ(array.GetMatch(4), 104u);
  EXPECT_TRUE(array.IsValidIndex(4));
  EXPECT_FALSE(array.IsValidIndex(-1));
  const struct {
    const char* text;
    uint32_t lower, upper, found;
  } cases[] = {{"", 0, 0, 0},   {"AB", 0, 1, 0}, {"ABC", 1, 1, 0},
               {"AC", 1, 2, 1}, {"Z", 3, 3, 2},  {"\xFF", 4, 4, 3}};
  for (const auto& c : cases) {
    EXPECT_EQ(array.LowerBound(c.text), c.lower) << c.text;
    EXPECT_EQ(array.UpperBound(c.text), c.upper) << c.text;
    EXPECT_EQ(array.Find(c.text), c.found) << c.text;
  }

  ASSERT_TRUE(set(array, block, 0));
  EXPECT_EQ(array.Size(), 4u);
  EXPECT_FALSE(array.Validate());
  EXPECT_EQ(array.UpperBound("Z"), 0u);
  EXPECT_EQ(array.Prefix(0), "");
}

TEST(PrefixArray, SearchesByTheLeadingNumber) {
  const std::string block = blockOf({std::string("\x07\x00x", 3), "\x01\x01", "\x00\x02"});
  PrefixArray array;
  ASSERT_TRUE(set(array, block, 3));
  EXPECT_EQ(array.Find(uint16_t{0x0007}), 0);
  EXPECT_EQ(array.Find(uint16_t{0x0101}), 1);
  EXPECT_EQ(array.Find(uint16_t{0x0100}), -1);
  EXPECT_EQ(array.Find(uint16_t{0xFFFF}), -1);
}

TEST(PrefixArray, RefusesWhatTheBlockDoesNotHold) {
  const std::string good = blockOf({"AB", "AC", "B"});
  PrefixArray array;
  EXPECT_FALSE(set(array, good, 1000));
  EXPECT_FALSE(set(array, good, UINT32_MAX));
  support::feedDamaged(good, [&](const std::string& block) {
    if (!set(array, block, 3)) return;
    array.Find("AC");
    array.Find(uint16_t{0x4142});
  });
}

}  // namespace
