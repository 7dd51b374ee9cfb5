/*
 * Checks the block in which time zones and periods are stored once and the records that refer to
 * them by number. CommonTimeInfoGen collects the items, writes the block and then tells the number
 * of an item; CommonTimeInfoRdr is set up with such a block and resolves the numbers in a record.
 * Numbers start at 1, and 0 means that there is no such item.
 */
#include <gtest/gtest.h>

#include "mapdb/common/Bits.h"
#include "mapdb/helpers/CommonTimeInfo.h"
#include "support/Bytes.h"

namespace Qz::MapDb {
namespace {

std::vector<uint8_t> period(const char* hex) {
  const std::string bytes = support::bytes(hex);
  return {bytes.begin(), bytes.end()};
}

const std::vector<uint8_t> often = period("a1 a2"), once = period("b1"), last = period("b2 b3");

TEST(CommonTimeInfo, FrequentItemsComeFirst) {
  CommonTimeInfoGen generator;
  const TimeRelatedInfo first{{3600, 60, once}, {{7, once}, {8, often}, {9, last}}};
  const TimeRelatedInfo second{first.zone, {{5, often}}};
  EXPECT_EQ(generator.GetTimeZoneIndex(first.zone), 0);
  // The last entry has no restrictions and leaves nothing behind: its zone is missing from the
  // block below.
  for (const TimeRelatedInfo& info : {first, second, TimeRelatedInfo{{1, 2, {}}, {}}})
    generator.AddTimeRelatedInfo(info);
  const std::string block = generator.GenCommonData();
  // Offsets frame the items: 0, 2, 4 and 5 enclose three periods, 0 and 9 one zone. The zone is
  // 3600 as 10 0e 00 00, then 60, then its own period.
  EXPECT_EQ(block, support::bytes("04 00 00 00  02 00 00 00"
                                  "00 00 00 00  02 00 00 00  04 00 00 00  05 00 00 00"
                                  "00 00 00 00  09 00 00 00"
                                  "a1 a2  b2 b3  b1"
                                  "10 0e 00 00  3c 00 00 00  b1"));
  // The key is not compared, as this period was added under 8 and 5.
  EXPECT_EQ(generator.GetTimeRestrictionIndex({0, often}), 1);
  EXPECT_EQ(generator.GetTimeRestrictionIndex({0, last}), 2);
  EXPECT_EQ(generator.GetTimeRestrictionIndex({0, once}), 3);
  EXPECT_EQ(generator.GetTimeRestrictionIndex({0, period("c1")}), 0);
}

TEST(CommonTimeInfo, RecordsReferToTheBlock) {
  CommonTimeInfoGen generator;
  generator.AddTimeRelatedInfo({{-60, 0, {}}, {{7, often}, {8, last}}});
  const std::string block = generator.GenCommonData();
  const auto record = [](uint32_t zone, uint32_t secondPeriod) {
    BitWriter out;
    // Three leading bits keep the numbers off byte borders; the eight numbers that follow make the
    // 128 bits expected below.
    out.write(5, 3);
    for (const uint32_t number : {2u, zone, 7u, 0u, 1u, 8u, 0u, secondPeriod})
      out.write(number, 16);
    return out.bytes();
  };
  const auto decode = [](const std::string& table, const std::string& bytes,
                         TimeRelatedInfo* info) {
    // A copy of exactly the table's size, without the zero that ends a string's data.
    const std::vector<uint8_t> exact(table.begin(), table.end());
    CommonTimeInfoRdr reader;
    reader.Init(exact.data(), exact.size());
    BitSpan in(bytes);
    in.skip(3);
    return reader.GetTimeRelatedInfo(in, info) ? in.position() - 3 : 0;
  };

  TimeRelatedInfo info;
  EXPECT_EQ(decode(block, record(1, 1), &info), 128u);
  EXPECT_EQ(decode(block, record(1, 1), nullptr), 128u);
  EXPECT_EQ(info.zone.offset, -60);
  ASSERT_EQ(info.restrictions.size(), 2u);
  EXPECT_EQ(info.restrictions[1].key, 8u);
  EXPECT_EQ(info.restrictions[0].period, info.restrictions[1].period);

  // Zone 0 and period 0 refer to nothing, and there is neither a zone 2 nor a period 3.
  for (const auto& [zone, secondPeriod] : {std::pair(0, 1), {2, 1}, {1, 0}, {1, 3}})
    EXPECT_EQ(decode(block, record(zone, secondPeriod), &info), 0u);
  EXPECT_EQ(decode(CommonTimeInfoGen().GenCommonData(), record(1, 1), &info), 0u);
  support::feedDamaged(block,
                       [&](const std::string& damaged) { decode(damaged, record(1, 2), &info); });
}

}  // namespace
}  // namespace Qz::MapDb
