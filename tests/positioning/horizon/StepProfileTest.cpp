/*
 * Checks how a profile of values along a path is turned into short messages that carry two values
 * and the distance between them. Stretch adds values end to end, sends what is new and hands the
 * queued messages over as plain numbers, so each call shows only its own messages.
 */
#include <gtest/gtest.h>

#include <array>
#include <utility>

#include "positioning/horizon/StepProfile.h"

namespace CPNL {

namespace {

using Told = std::array<int, 4>;  // offset, distance, both values

class Stretch {
 public:
  explicit Stretch(StepProfile::Kind kind = {2, StepProfile::none, 0}) : m_Profile(kind) {}

  std::vector<Told> send(const std::vector<std::pair<int, int>>& valuesAndLengths) {
    for (const auto& [value, length] : valuesAndLengths) {
      // The offset runs on across calls, so a second send() continues where the first ended.
      m_Profile.Add(m_nOffset, value, length);
      m_nOffset += length;
    }
    m_Profile.Send(m_vQueue);
    return take();
  }
  std::vector<Told> repeat(double describedEnd, double edgeRest) {
    m_Profile.Repeat(describedEnd, edgeRest, m_vQueue);
    return take();
  }

 private:
  std::vector<Told> take() {
    std::vector<Told> told;
    for (const ProfileShortMsg& message : std::exchange(m_vQueue, {}))
      told.push_back({static_cast<int>(message.m_dOffset), message.m_nDistance, message.m_nValue0,
                      message.m_nValue1});
    return told;
  }

  StepProfile m_Profile;
  int m_nOffset = 0;
  std::vector<ProfileShortMsg> m_vQueue;
};

using List = std::vector<Told>;

TEST(StepProfile, TellsChangesInPairs) {
  Stretch road;
  // Equal neighbours merge: 5 lasts for 100 + 200 = 300, where 7 begins.
  EXPECT_EQ(road.send({{5, 100}, {5, 200}, {7, 1000}}), (List{{0, 300, 5, 7}}));
  EXPECT_EQ(road.repeat(1e6, 0), List{});
  // What was told last isn't told again; "none" is told as 0.
  EXPECT_EQ(road.send({{7, 50}, {StepProfile::none, 60}, {8, 10}, {9, 20}}),
            (List{{1350, 60, 0, 8}, {1420, 0, 9, 1023}}));
}

TEST(StepProfile, RepeatsALastingValueAsFarAsThePathIsDescribed) {
  Stretch road;
  EXPECT_EQ(road.send({{9, 1000}}), (List{{0, 898, 9, 9}}));
  // Repeats come every 2 * 898 = 1796, so 1795 is still too short. With no edge left, the repeat
  // is a single value without a distance.
  EXPECT_EQ(road.repeat(1795, 1000), List{});
  EXPECT_EQ(road.repeat(1796, 1000), (List{{1796, 898, 9, 9}}));
  EXPECT_EQ(road.repeat(3592, 0), (List{{3592, 0, 9, 1023}}));
  EXPECT_EQ(road.repeat(4489, 0), List{});
}

TEST(StepProfile, SomeValuesMeanNothingSpecial) {
  const struct {
    StepProfile::Kind kind;
    int value;
    Told told;
  } cases[] = {
      {{2, StepProfile::none, 0}, 0, {0, 898, 0, 0}},
      {{16, 4, 4}, 4, {0, 0, 4, 1023}},
      {{17, 30, 0}, 30, {0, 0, 30, 1023}},
      {{17, 30, 0}, 0, {0, 898, 0, 0}},
  };
  for (const auto& test : cases) {
    Stretch road(test.kind);
    // A value equal to the kind's second number is told alone; the others here are told as lasting
    // over 898. None of them is repeated.
    EXPECT_EQ(road.send({{test.value, 1000}}), List{test.told});
    EXPECT_EQ(road.repeat(1e6, 0), List{});
  }
}

}  // namespace

}  // namespace CPNL
