#include <gtest/gtest.h>

#include "mapdb/records/ValidityPeriod.h"
#include "support/Bytes.h"

namespace Qz::MapDb {
namespace {

using support::bytes;

// Periods as they are stored, by the text that they have.
const std::pair<std::string, std::string> periods[] = {
    {"[(h7){h2}]", "01 00 07  01 00 02"},
    {"[(h22){h8}]", "01 00 16  01 00 08"},
    {"[(h7m30)(h9)]", "03 00 07 1e  11 00 09"},
    {"[(m50){m20}]", "02 00 32  02 00 14"},
    {"[(M5){M1}]", "00 02 05  00 02 01"},
    {"[(M11)(M2)]", "00 02 0b  10 02 02"},
    {"[(d31){d1}]", "00 10 1f  00 10 01"},
    {"[(d31){-M1d1}]", "00 10 1f  00 12 ff ff"},
    {"[(d31){M1-d1}]", "00 10 1f  00 12 01 ff"},
    {"[(t1){d1}]", "00 20 01  00 10 01"},
    {"[(t2h8)(t6h17)]", "01 20 02 08  11 20 06 11"},
    {"[(M3l11){w1}]", "00 82 03 0b  00 08 01"},
    {"[(M2f55){d1}]", "00 42 02 37  00 10 01"},
    {"[(M2d29){d1}]", "00 12 02 1d  00 10 01"},
    {"[(M2d30){d1}]", "00 12 02 1e  00 10 01"},
    {"[(y2024M6d1)(y2024M6d10)]", "00 13 18 06 01  10 13 18 06 0a"},
    {"[(W2){w1}]", "00 04 02  00 08 01"},
    {"[(M77){d1}]", "00 02 4d  00 10 01"},
};

std::string stored(const std::string& text) {
  for (const auto& [name, hex] : periods)
    if (name == text) return bytes(hex);
  ADD_FAILURE() << text;
  return {};
}

std::string join(const std::string& left, char kind, const std::string& right) {
  return std::string{kind, static_cast<char>(left.size())} + left + right;
}

ValidityPeriod periodOf(const std::string& data) {
  return {reinterpret_cast<const uint8_t*>(data.data()), data.size()};
}

TEST(ValidityPeriod, WritesItsText) {
  for (const auto& [text, hex] : periods) {
    const std::string data = bytes(hex);
    EXPECT_EQ(periodOf(data).ToString(), text);
    EXPECT_EQ(periodOf(data + "more").ByteSize(), data.size());
  }
  EXPECT_EQ(ValidityPeriod().ToString(), "");
  const std::string tree = join(stored("[(h7){h2}]"), '\x80', stored("[(t1){d1}]"));
  EXPECT_EQ(periodOf(tree).ToString(), "[[(h7){h2}]-[(t1){d1}]]");
}

TEST(ValidityPeriod, ContainsTimes) {
  struct Case {
    const char* period;
    std::vector<TimePoint> in, out;
  };
  const Case cases[] = {
      {"[(h7){h2}]",
       {{2024, 3, 1, 7, 30}, {2024, 3, 1, 8, 59}},
       {{2024, 3, 1, 7, 0}, {2024, 3, 1, 9, 0}, {2024, 3, 1, 6, 59}}},
      {"[(h22){h8}]",
       {{2024, 3, 1, 23, 0}, {2024, 3, 1, 5, 0}, {2024, 1, 1, 5, 0}},
       {{2024, 3, 1, 6, 0}, {2024, 3, 1, 21, 0}}},
      {"[(h7m30)(h9)]",
       {{2024, 3, 1, 7, 31}, {2024, 3, 1, 8, 59}},
       {{2024, 3, 1, 7, 10}, {2024, 3, 1, 9, 1}}},
      {"[(m50){m20}]",
       {{2024, 3, 1, 0, 5}, {2024, 3, 1, 8, 55}},
       {{2024, 3, 1, 0, 20}, {2024, 3, 1, 8, 49}}},
      {"[(M5){M1}]",
       {{2024, 5, 1, 0, 1}, {2024, 5, 31, 23, 59}},
       {{2024, 3, 15, 0, 0}, {2024, 6, 1, 0, 0}}},
      {"[(M11)(M2)]",
       {{2024, 11, 5, 0, 0}, {2024, 1, 20, 0, 0}},
       {{2024, 2, 1, 0, 0}, {2024, 10, 31, 0, 0}}},
      {"[(d31){d1}]", {{2024, 3, 31, 12, 0}}, {{2024, 4, 15, 0, 0}, {2024, 4, 30, 12, 0}}},
      {"[(t1){d1}]", {{2024, 6, 30, 10, 0}}, {{2024, 7, 1, 10, 0}, {2024, 6, 29, 10, 0}}},
      {"[(t2h8)(t6h17)]",
       {{2024, 7, 1, 8, 1}, {2024, 7, 5, 16, 59}, {2024, 7, 3, 3, 0}},
       {{2024, 7, 1, 7, 59}, {2024, 7, 5, 17, 0}, {2024, 7, 6, 12, 0}}},
      {"[(M3l11){w1}]",  // from the last Sunday of March
       {{2024, 3, 31, 1, 0}, {2024, 4, 6, 23, 0}},
       {{2024, 3, 30, 0, 0}, {2024, 4, 7, 1, 0}}},
      {"[(M2f55){d1}]", {{2024, 2, 29, 12, 0}}, {{2023, 2, 23, 12, 0}, {2025, 3, 1, 12, 0}}},
      {"[(M2d29){d1}]", {{2024, 2, 29, 12, 0}}, {{2023, 2, 28, 12, 0}, {2023, 3, 1, 12, 0}}},
      {"[(M2d30){d1}]", {}, {{2024, 2, 29, 12, 0}, {2024, 3, 1, 12, 0}}},
      {"[(y2024M6d1)(y2024M6d10)]",
       {{2024, 6, 1, 0, 1}, {2024, 6, 9, 23, 59}},
       {{2023, 6, 5, 0, 0}, {2024, 5, 31, 0, 0}, {2024, 6, 10, 0, 1}, {2025, 6, 5, 0, 0}}},
      {"[(W2){w1}]",
       {{2024, 1, 8, 1, 0}, {2024, 1, 14, 1, 0}},
       {{2024, 1, 7, 1, 0}, {2024, 1, 15, 1, 0}}},
      {"[(M77){d1}]", {}, {{2024, 6, 1, 1, 0}}},
      {"[(d31){M1-d1}]", {{2024, 4, 5, 0, 0}}, {{2024, 2, 5, 0, 0}}},  // back from 31 February
  };
  for (const Case& test : cases) {
    const std::string data = stored(test.period);
    for (const TimePoint& time : test.in)
      EXPECT_TRUE(periodOf(data).IsContain(time))
          << test.period << ' ' << time.month << '-' << time.day;
    for (const TimePoint& time : test.out)
      EXPECT_FALSE(periodOf(data).IsContain(time))
          << test.period << ' ' << time.month << '-' << time.day;
  }
  EXPECT_FALSE(ValidityPeriod().IsContain({2024, 1, 1, 0, 0}));
}

TEST(ValidityPeriod, MeetsIntervalsUpToTheNextOccurrence) {
  const std::string data = stored("[(M5){M1}]");
  EXPECT_TRUE(periodOf(data).IsContain({2024, 4, 30, 0, 0}, {2024, 5, 2, 0, 0}));
  EXPECT_FALSE(periodOf(data).IsContain({2024, 4, 20, 0, 0}, {2024, 4, 30, 0, 0}));
}

TEST(ValidityPeriod, FindsTheOccurrencesAroundATime) {
  struct Case {
    const char* period;
    TimePoint reference, first, second;
  };
  const Case cases[] = {
      {"[(M5){M1}]", {2024, 3, 15, 0, 0}, {2023, 5, 1, 0, 0}, {2024, 5, 1, 0, 0}},
      {"[(d31){d1}]", {2024, 4, 15, 0, 0}, {2024, 3, 31, 0, 0}, {2024, 5, 31, 0, 0}},
      {"[(t1){d1}]", {2024, 6, 30, 10, 0}, {2024, 6, 30, 0, 0}, {2024, 7, 7, 0, 0}},
      {"[(M2f55){d1}]", {2024, 2, 28, 0, 0}, {1996, 2, 29, 0, 0}, {2024, 2, 29, 0, 0}},
  };
  for (const Case& test : cases) {
    const std::string data = stored(test.period);
    TimePoint starts[2], ends[2];
    ASSERT_TRUE(
        ValidityPeriod::ExtractAbsoluteTimePeriod(test.reference, BitSpan(data), starts, ends));
    EXPECT_EQ(starts[0], test.first) << test.period;
    EXPECT_EQ(starts[1], test.second) << test.period;
  }
}

TEST(ValidityPeriod, CombinesPeriods) {
  const std::string morning = stored("[(h7){h2}]"), sunday = stored("[(t1){d1}]");
  const TimePoint sundayMorning{2024, 6, 30, 8, 0}, mondayMorning{2024, 7, 1, 8, 0},
      sundayNoon{2024, 6, 30, 12, 0}, mondayNoon{2024, 7, 1, 12, 0};
  const std::tuple<char, bool, bool, bool, bool> cases[] = {{'\x40', true, true, true, false},
                                                            {'\x80', false, true, false, false},
                                                            {'\xc0', true, false, false, false}};
  for (const auto& [kind, a, b, c, d] : cases) {
    const std::string data = join(morning, kind, sunday);
    EXPECT_EQ(periodOf(data).IsContain(sundayMorning), a);
    EXPECT_EQ(periodOf(data).IsContain(mondayMorning), b);
    EXPECT_EQ(periodOf(data).IsContain(sundayNoon), c);
    EXPECT_EQ(periodOf(data).IsContain(mondayNoon), d);
  }
}

TEST(ValidityPeriod, SurvivesDamage) {
  std::string tree;
  for (const auto& [text, hex] : periods)
    tree = tree.empty() ? bytes(hex) : join(tree, '\x40', bytes(hex));
  ASSERT_EQ(periodOf(tree).ByteSize(), tree.size());
  support::feedDamaged(tree, [](const std::string& damaged) {
    const ValidityPeriod period = periodOf(damaged);
    period.IsContain({2024, 1, 31, 0, 0}, {2024, 2, 1, 0, 0});
    period.ToString();
  });
  // Operators all the way down.
  const std::string deep(20000, '\x40');
  EXPECT_EQ(periodOf(deep).ByteSize(), 0u);
}

}  // namespace
}  // namespace Qz::MapDb
