#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "mapdb/codecs/FeatIdDecoder.h"
#include "mapdb/codecs/FeatIdEncoder.h"
#include "mapdb/plugins/CoderHelper.h"
#include "support/Bytes.h"

namespace Qz::MapDb {
namespace {

using support::bytes;

FeatIdDecoder decoderOf(const std::string& table) {
  return {reinterpret_cast<const uint8_t*>(table.data()), table.size()};
}

// One target feature set, number 2, and 32 plain bits for each index.
const std::string plainTable =
    bytes("3c 00 00 00  00 00 00 01  02 00 00 00  00 00 00 00  00 00 00 00  00 00 00 00") +
    bytes("3c 00 00 00  00 00 00 00  01 00 00 00  20 00 00 00  02 00 00 00  28 00 00 00") +
    bytes("30 00 00 00  00 00 00 00  00 00 00 00  28 00 00 04  30 00 00 00  38 00 00 00") +
    bytes("00 00 00 00  20 00 00 00  00 00 00 00");

TEST(FeatIdDecoder, CountsFromTheOwnIndexInTheSameFeatureSet) {
  ASSERT_EQ(plainTable.size(), 84u);
  const FeatIdDecoder decoder = decoderOf(plainTable);
  const std::string data = bytes("07 00 00 00 fe ff ff ff");
  BitSpan in(data);
  FeatureId id;
  EXPECT_EQ(decoder.BitSize(in), 32u);
  EXPECT_TRUE(decoder.FromBits(in, {1, 100}, id));
  EXPECT_EQ(id, (FeatureId{2, 7}));
  EXPECT_TRUE(decoder.FromBits(in, {2, 100}, id));
  EXPECT_EQ(id, (FeatureId{2, 98}));
  EXPECT_FALSE(decoder.FromBits(in, {2, 100}, id));
  EXPECT_EQ(decoder.BitSize(in), BitSpan::noSize);
}

TEST(FeatIdPrediction, SaturatesAndTakesInfiniteSlopesForNone) {
  const float infinite = std::numeric_limits<float>::infinity();
  const auto predict = [](uint32_t minBase, uint32_t minTarget, float slope, uint32_t base) {
    return FeatIdPrediction{2, minBase, minTarget, slope}.Predict({1, base});
  };
  EXPECT_EQ(predict(10, 100, 2.5f, 13), 107u);
  EXPECT_EQ(predict(10, 100, -50.f, 13), 0u);
  EXPECT_EQ(predict(10, 100, 2.f, 9), UINT32_MAX);  // the difference wraps
  EXPECT_EQ(predict(10, 100, infinite, 10), 0u);
  EXPECT_EQ(predict(10, 100, std::nanf(""), 12), 0u);
}

TEST(FeatIdEncoder, ReadsBackIdsInSeveralFeatureSets) {
  FeatIdEncoder encoder;
  std::vector<std::pair<FeatureId, FeatureId>> pairs;
  for (uint32_t i = 0; i < 200; ++i) {
    pairs.push_back({{4, i}, {4, i + i % 5}});
    pairs.push_back({{4, i}, {9, 1000 + 3 * i + i % 3}});
  }
  pairs.push_back({{4, 50}, {7, 12}});  // alone in its feature set
  pairs.push_back({{4, 60}, {8, 1}});   // two targets of one base have no line
  pairs.push_back({{4, 60}, {8, 90}});
  for (const auto& [base, target] : pairs) encoder.AddFeatureID(base, target);
  ASSERT_TRUE(encoder.BuildCode());
  std::string table;
  ASSERT_TRUE(encoder.Output(table));
  BitWriter out;
  for (const auto& [base, target] : pairs) ASSERT_TRUE(encoder.ToBits(base, target, out));
  EXPECT_FALSE(encoder.ToBits({4, 1}, {5, 1}, out));

  const FeatIdDecoder decoder = decoderOf(table);
  BitSpan in(out.bytes());
  for (const auto& [base, target] : pairs) {
    FeatureId id;
    ASSERT_TRUE(decoder.FromBits(in, base, id));
    ASSERT_EQ(id, target);
  }
}

TEST(FeatIdEncoder, WritesATableWithoutIds) {
  FeatIdEncoder encoder;
  ASSERT_TRUE(encoder.BuildCode());
  std::string table;
  ASSERT_TRUE(encoder.Output(table));
  const std::string data(8, '\0');
  EXPECT_EQ(decoderOf(table).BitSize(BitSpan(data)), BitSpan::noSize);
}

TEST(FeatIdDecoder, SurvivesDamage) {
  FeatIdEncoder encoder;
  for (uint32_t i = 0; i < 9; ++i) encoder.AddFeatureID({1, i}, {static_cast<uint16_t>(i % 3), i});
  ASSERT_TRUE(encoder.BuildCode());
  std::string table;
  ASSERT_TRUE(encoder.Output(table));
  for (const std::string& good : {table, plainTable})
    support::feedDamaged(good, [](const std::string& damaged) {
      const FeatIdDecoder decoder = decoderOf(damaged);
      const std::string data = bytes("07 31 fe 00 aa 55 ff ff ff");
      BitSpan in(data);
      FeatureId id;
      for (int i = 0; i < 9 && decoder.FromBits(in, {1, 5}, id); ++i) {
      }
    });
}

TEST(CoderHelper, ReadsWhatItWrites) {
  FeatIdEncoder encoder;
  const FeatureId base{1, 10}, near{1, 12}, far{1, 5000};
  for (const FeatureId& id : {near, far}) encoder.AddFeatureID(base, id);
  ASSERT_TRUE(encoder.BuildCode());
  std::string table;
  ASSERT_TRUE(encoder.Output(table));
  const FeatIdDecoder decoder = decoderOf(table);

  BitWriter out;
  EXPECT_TRUE(CoderHelper::DownlinkToBits({near, 1}, out, encoder, base));
  EXPECT_TRUE(CoderHelper::UpLinkToBits({6, far}, out, encoder, base));
  const size_t links = out.position();
  CoderHelper::RestToBits({0x80000005, 7}, out);
  CoderHelper::TurnCostToBits(90, out);

  BitSpan in(out.bytes());
  DirectedEdgeId edge;
  const size_t size = CoderHelper::GetDownlinkBitSize(in, decoder);
  EXPECT_TRUE(CoderHelper::ConnFeatIdFromBits(in, edge, decoder, base));
  EXPECT_EQ(edge, (DirectedEdgeId{near, 1}));
  EXPECT_EQ(in.position(), size);
  UpLink link;
  EXPECT_EQ(CoderHelper::GetUpLinkBitSize(in, decoder), links - in.position());
  EXPECT_TRUE(CoderHelper::UpLinkFromBits(in, link, decoder, base));
  EXPECT_EQ(link.status, 6);
  EXPECT_EQ(link.id, far);
  std::vector<Restriction> restrictions;
  EXPECT_TRUE(CoderHelper::RestFromBits(in, restrictions, 2));
  EXPECT_EQ(restrictions, (std::vector<Restriction>{0x80000005, 7}));
  EXPECT_EQ(CoderHelper::TurnCostFromBits(in), 90);
  EXPECT_FALSE(CoderHelper::RestFromBits(in, restrictions, 0x10000000));
}

TEST(CoderHelper, PadsRestrictionsToTheNextByte) {
  const std::string data(20, '\0');
  for (const auto& [position, size] : {std::pair{8, 64}, {9, 71}, {15, 65}}) {
    BitSpan in(data);
    in.skip(static_cast<size_t>(position));
    EXPECT_EQ(CoderHelper::GetRestBitSize(in, 2), static_cast<size_t>(size));
  }
}

TEST(CoderHelper, RoundsTurnAnglesToSixtyFourSteps) {
  for (const auto& [angle, code, back] : {std::tuple{360, 0, 0}, {90, 16, 90}, {354, 63, 354}}) {
    BitWriter out;
    CoderHelper::TurnCostToBits(angle, out);
    EXPECT_EQ(out.position(), 6u);
    EXPECT_EQ(out.bytes()[0], code);
    BitSpan in(out.bytes());
    EXPECT_EQ(CoderHelper::TurnCostFromBits(in), back);
  }
}

}  // namespace
}  // namespace Qz::MapDb
