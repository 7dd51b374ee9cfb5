/*
 * Feeds hand-built records to the plugins from RegisterRelationsAttrs and compares the decoded
 * attributes with what was packed. Most tests hand run a table of rows: plugin name, version,
 * record bytes, expected text, a check on the decoded value and, for some encodings, the common
 * bytes its records rely on. The layouts appear here only as packed bytes, so a row and its check
 * have to change together. The last test goes the other way, from text to value and back to text.
 */
#include "mapdb/attributes/AttrPriority.h"
#include "mapdb/attributes/AttrRoad.h"
#include "mapdb/attributes/AttrRoadRelations.h"
#include "mapdb/attributes/AttrSpeed.h"
#include "mapdb/codecs/HuffmanCoder.h"
#include "mapdb/plugins/PluginTable.h"
#include "mapdb/plugins/Registry.h"
#include "mapdb/records/LangTag.h"
#include "region/Tables.h"

namespace {

using namespace plugin_table;
using testing::ElementsAre;

// Takes the row by value and returns the changed copy, so a flag can be set inside a braced table.
Row writes(Row row) {
  row.writes = true;
  return row;
}
Row fails(Row row) {
  row.fails = true;
  return row;
}

// The records that a list getter gives.
template <typename Family, typename Record>
std::vector<Record> records(AttrValue& value, uint32_t (Family::*get)(const Record**) const) {
  // The getter hands out a pointer and a count. The cast to a reference throws std::bad_cast if
  // the plugin made a value of another class, so a wrong type cannot pass as an empty list.
  const Record* first = nullptr;
  const uint32_t count = (dynamic_cast<Family&>(value).*get)(&first);
  // A getter must give a null pointer exactly when it has no records. For an empty list the range
  // below is then null to null, which makes an empty vector.
  EXPECT_EQ(first != nullptr, count > 0);
  return {first, first + count};
}

std::string words(std::initializer_list<uint32_t> numbers) {
  std::string bytes;
  for (const uint32_t number : numbers) AppendLittle(bytes, number);
  return bytes;
}

TEST(RelationPlugins, ReadJunctions) {
  // Numbers in the hex are little-endian: 02000000 is a count of 2 and 07000000 the id 7. The row
  // with the count ffffffff carries bytes for a single record and must be refused, not read past
  // its end.
  run(RegisterRelationsAttrs(),
      {{"TB",
        0x3000000,
        aligned("02000000 07000000 01 00 08000000 03 01"),
        {},
        [](AttrValue& value) {
          // The second booth is checked because it is found only if the first took exactly six
          // bytes: four for the id, one for the role and one for the end.
          const auto booths = records(value, &AttrTB::GetTBInfo);
          ASSERT_EQ(booths.size(), 2u);
          EXPECT_EQ(booths[1].id, 8u);
          EXPECT_EQ(booths[1].role, 3);
          EXPECT_EQ(booths[1].end, 1);
        }},
       {"TB",
        0x3000000,
        aligned("00000000"),
        {},
        [](AttrValue& value) { EXPECT_TRUE(records(value, &AttrTB::GetTBInfo).empty()); }},
       fails({"TB", 0x3000000, aligned("ffffffff 07000000 01 00")}),
       {"BF",
        0x3000000,
        aligned("01000000 07000000 01 00 05 01000000 02000000"),
        {},
        [](AttrValue& value) {
          const auto forks = records(value, &AttrBF::GetBFInfo);
          ASSERT_EQ(forks.size(), 1u);
          EXPECT_EQ(forks[0].value, 5u);
          // The second coordinate is stored first: 01000000 02000000 comes out as (2, 1).
          EXPECT_EQ(forks[0].point, BinPoint(2, 1));
        }},
       {"TS",
        0x3000000,
        aligned("01000000 07000000 01 00 05 01000000 feffffff"),
        {},
        [](AttrValue& value) {
          // Coordinates are signed: feffffff is -2.
          EXPECT_EQ(records(value, &AttrTS::GetTSInfo).at(0).point, BinPoint(-2, 1));
        }},
       {"GS",
        0x3000000,
        aligned("01 07000000 01 01 02"),
        {},
        [](AttrValue& value) {
          // The count takes one byte here, not four as in the rows above.
          EXPECT_EQ(records(value, &AttrGS::GetGSInfo).at(0).gradeLevel, 2);
        }},
       {"CT",
        0x3000000,
        aligned("02000000 07000000 01 01 05 03000000 aabbcc"
                "         08000000 01 01 06 00000000"),
        {},
        [](AttrValue& value) {
          // A period is a four-byte length and that many bytes. The first way has three, the
          // second has a length of zero and so an empty period.
          const auto ways = records(value, &AttrCT::GetCTInfo);
          ASSERT_EQ(ways.size(), 2u);
          EXPECT_THAT(ways[0].period, ElementsAre(0xaa, 0xbb, 0xcc));
          EXPECT_EQ(ways[1].type, 6);
          EXPECT_TRUE(ways[1].period.empty());
        }},
       // The name holds a zero: it ends there, and the tag follows behind all of its bytes.
       {"JV",
        0x3000001,
        aligned("01000000 07000000 03 01 01000000 02000000 01"
                "31 4a504700 04 41004242 03 454e47 00"),
        {},
        [](AttrValue& value) {
          const auto views = records(value, &AttrJV::GetJVInfo);
          ASSERT_EQ(views.size(), 1u);
          EXPECT_EQ(views[0].point, BinPoint(2, 1));
          ASSERT_EQ(views[0].items.size(), 1u);
          // The item's bytes in order: 31 is the kind '1', 4a504700 the zero-ended "JPG", 04 the
          // length of the name, 41004242 its bytes, 03 and 454e47 the tag "ENG", and 00 the length
          // of an empty text.
          const JVItem& item = views[0].items[0];
          EXPECT_EQ(item.kind, '1');
          EXPECT_EQ(item.format, "JPG");
          EXPECT_EQ(item.name, (SingleName{"A", "ENG"}));
          EXPECT_EQ(item.text, "");
        }}});
}

TEST(RelationPlugins, ReadLaneConnectivity) {
  // Makes a check that compares the lane text of each record, in order. The expected list is
  // captured by value because the check runs after this call has returned.
  const auto lanes = [](std::vector<std::string> expected) {
    return [expected](AttrValue& value) {
      std::vector<std::string> found;
      for (const LCInfo& record : records(value, &AttrLC::GetLCInfo)) found.push_back(record.lanes);
      EXPECT_EQ(found, expected);
    };
  };
  // Largest record; bases and widths of records, pairs, id, role, end and lane.
  const std::string common = words({99, 1, 0, 100, 0, 0, 0, 1, 3, 8, 2, 1, 3});
  // In the common words all six bases come before all six widths, and a value is its base plus the
  // bits read. One bit holding 1 on a base of 1 gives two records; 7 on a base of 100 gives the id
  // 107. The four pairs of the first record are 1 and 3, 2 and 0, 0 and 4, 0 and 0; a lane of 0 is
  // written as nothing, hence "1/3,2/,/4,/".
  run(RegisterRelationsAttrs(),
      {{"LaneConnectivity",
        0x3000000,
        aligned("01000000 07000000 01 00 07 312f312c322f32"),
        {},
        lanes({"1/1,2/2"})},
       {"LaneConnectivity",
        0x3010000,
        bits({{1, 1},
              {7, 8},
              {3, 2},
              {1, 1},
              {4, 3},
              {1, 3},
              {3, 3},
              {2, 3},
              {0, 3},
              {0, 3},
              {4, 3},
              {0, 3},
              {0, 3},
              {8, 8},
              {1, 2},
              {0, 1},
              {0, 3}}),
        {},
        lanes({"1/3,2/,/4,/", ""}),
        common},
       // Two records that take no bits at all, and more of them than there can be.
       {"LaneConnectivity",
        0x3010000,
        bits({}),
        {},
        lanes({"1/1", "1/1"}),
        words({0, 2, 1, 9, 0, 0, 1, 0, 0, 0, 0, 0, 0})},
       fails({"LaneConnectivity",
              0x3010000,
              bits({}),
              {},
              {},
              words({0, 4000000000, 1, 9, 0, 0, 1, 0, 0, 0, 0, 0, 0})})});
  const std::vector<RegisterAttrImpl> plugins = RegisterRelationsAttrs();
  // Two versions share the name, so the search has to compare both.
  const auto plugin = std::find_if(plugins.begin(), plugins.end(), [](const auto& candidate) {
    return std::string(candidate.name) == "LaneConnectivity" && candidate.version == 0x3010000;
  });
  ASSERT_NE(plugin, plugins.end());
  // The tenth word is the width of the id. With 33 bits it no longer fits 32, and the codec must
  // refuse the common part before it reads a record.
  EXPECT_FALSE(Codec(*plugin, words({0, 0, 0, 0, 0, 0, 0, 0, 0, 33, 0, 0, 0})));
}

TEST(RelationPlugins, ReadSignposts) {
  const auto isSign = [](AttrValue& value) {
    const auto signs = records(value, &AttrSR::GetSRInfo);
    ASSERT_EQ(signs.size(), 2u);
    EXPECT_EQ(signs[0].id, 200u);
    // The id spans two bytes, seven bits each with the high part first: 0x81 gives 1, 72 follows,
    // and 1 * 128 + 72 is 200.
    EXPECT_EQ(signs[0].kind, 2);
    // Each text carries its own length: "Main" is 4 and "95//E" is 5. Texts of one sort are joined
    // with a bar.
    EXPECT_EQ(signs[0].officialNames, "%ON=4,Main|%ON=1,M");
    EXPECT_EQ(signs[0].placeNames, "");
    EXPECT_EQ(signs[0].routeNumbers, "%&R=5,95//E|%&R=2,95");
    EXPECT_EQ(signs[1].exitNumbers, "%@X=1,9");
  };
  // Every text in its slot, numbered with two bits; a table of one tag takes none.
  const std::string slots = support::bytes("4d000000 61696e00 00000000  390000 350000 000000");
  // A single tag with a weight is enough to build the tree, so the texts below spend no bits on
  // their language.
  HuffmanCoder<LangTag> tags;
  tags.tree.catchAll = "?";
  tags.weights[LangTag()] = 1;
  tags.BuildTree();
  std::string tagTable;
  HuffmanDataObject::BuildStream(tags.tree, tagTable);
  const std::string numbers = region::groupTable(2);
  const auto size = [](const std::string& table) { return static_cast<uint32_t>(table.size()); };
  // The words are the byte size of the counts, the bits that choose one of them, the slots for
  // names and for numbers, the sizes of the three tables, and then the counts. The first count, 2
  // | 2 << 24, stands for two official names and two route numbers; the second, 1 << 18, for one
  // exit number. Names have slots of four bytes and numbers of three; the empty slot 2 ends a
  // text.
  const std::string common =
      words({8, 1, 3, 3, size(tagTable), size(numbers), size(numbers), 2 | 2 << 24, 1 << 18}) +
      slots + tagTable + numbers + numbers;
  const std::vector<std::pair<uint32_t, unsigned>> signs = {
      {0x81, 8}, {72, 8}, {2, 2}, {0, 1},           // id, kind and counts
      {0, 2},    {1, 2},  {2, 2}, {0, 2}, {2, 2},   // "M" "ain", "M"
      {1, 1},    {2, 2},  {0, 2}, {1, 2}, {2, 2},   // to the east, "9" "5"
      {0, 1},    {0, 2},  {1, 2}, {2, 2},           // "9" "5"
      {9, 8},    {0, 2},  {1, 1}, {0, 2}, {2, 2}};  // "9"
  // The stored length counts its own 16 bits too. The signs take 60, so it comes to 76.
  uint32_t length = 16;
  for (const auto& [value, width] : signs) length += width;
  auto record = signs;
  record.insert(record.begin(), {length, 16});
  // Index 4 is the one-bit choice of counts in the first sign, behind the length, two id bytes and
  // the kind. It moves if a field is put in front of it. The length stays right, so only the
  // counts disagree with the texts.
  auto badMask = record;
  badMask[4].first = 1;  // counts that the texts behind do not fit

  // A length of 16 is a record with no signs, while 15 cannot even cover the length field and is
  // refused. The row with 27 has a correct length, 16 + 8 + 2 + 1, but its common part lists no
  // counts.
  run(RegisterRelationsAttrs(),
      {{"SR", 0x3010000, bits(record), {}, isSign, common},
       {"SR",  // no sign has a number
        0x3010000,
        bits({{30, 16}, {9, 8}, {0, 2}, {0, 2}, {2, 2}}),
        {},
        [](AttrValue& value) {
          // With one entry in the counts no bits are needed to choose it: 16 + 8 + 2 + 2 + 2 makes
          // the 30.
          EXPECT_EQ(records(value, &AttrSR::GetSRInfo).at(0).officialNames, "%ON=1,M");
        },
        words({4, 0, 3, 0, size(tagTable), size(numbers), 0, 1}) + slots.substr(0, 12) + tagTable +
            numbers},
       {"SR",
        0x3010000,
        bits({{16, 16}}),
        {},
        [](AttrValue& value) { EXPECT_TRUE(records(value, &AttrSR::GetSRInfo).empty()); },
        words({0, 0, 0, 0, 0, 0, 0})},
       fails({"SR", 0x3010000, bits({{15, 16}}), {}, {}, common}),
       fails({"SR",
              0x3010000,
              bits({{27, 16}, {1, 8}, {0, 2}, {1, 1}}),
              {},
              {},
              words({0, 0, 0, 0, 0, 0, 0})}),
       fails({"SR", 0x3010000, bits(badMask), {}, {}, common}),
       {"SR",
        0x3000000,
        alignedBytes(words({1, 7}) + '\2' + std::string("%ON=1,M\0\0\0%@X=1,9\0\0", 19)),
        {},
        [](AttrValue& value) {
          // This version stores zero-ended texts one after another, and empty ones keep their
          // place. The literal needs its explicit size of 19, as a plain conversion would stop at
          // the first zero.
          const auto found = records(value, &AttrSR::GetSRInfo);
          ASSERT_EQ(found.size(), 1u);
          EXPECT_EQ(found[0].officialNames, "%ON=1,M");
          EXPECT_EQ(found[0].exitNumbers, "%@X=1,9");
        }}});
}

TEST(RelationPlugins, ReadRoadProperties) {
  std::vector<Row> rows = {
      {"RoadAngle",
       0x3000000,
       bits({{255, 8}, {3, 8}}),
       {},
       [](AttrValue& value) {
         // A byte holds half the angle, so 255 reads as 510 and 3 as 6.
         EXPECT_EQ(dynamic_cast<AttrRoadAngle&>(value).GetForwardAngle(), 510);
         EXPECT_EQ(dynamic_cast<AttrRoadAngle&>(value).GetBackwardAngle(), 6);
       }},
      writes({"RoadDistance", 0x3000000, bits({{125, 32}}), "125"}),
      writes({"DirectedEdge",
              0x3000000,
              bits({{3, 16}, {17, 32}, {1, 8}}),
              {},
              [](AttrValue& value) {
                EXPECT_EQ(dynamic_cast<AttrDirectedEdge&>(value).GetDirectedEdgeId(),
                          (DirectedEdgeId{{3, 17}, 1}));
              }}),
      {"RT",
       0x3000000,
       bits({{4, 8}, {'U', 8}, {'S', 8}, {'A', 8}}),
       {},
       [](AttrValue& value) {
         EXPECT_EQ(dynamic_cast<AttrRoadType&>(value).GetType(), 4);
         EXPECT_STREQ(dynamic_cast<AttrRoadType&>(value).GetCountry(), "USA");
       }},
      {"RT",
       0x3000000,
       bits({{4, 32}}),
       {},
       [](AttrValue& value) { EXPECT_FALSE(dynamic_cast<AttrRoadType&>(value).GetCountry()); }},
      {"DF",
       0x3000100,
       bits({{0x0e, 8}}),
       {},
       [](AttrValue& value) {
         auto& flow = dynamic_cast<AttrDF&>(value);
         // The low two bits of 0x0e are the direction, 2; the two bits above them are the flags
         // tested next.
         EXPECT_EQ(flow.GetDirection(), 2u);
         EXPECT_TRUE(flow.IsThroughTraffic() && flow.IsHov());
       }},
      {"SpeedLimit",
       0x3000000,
       bits({{2, 8}, {50, 8}, {1, 8}, {80, 8}, {3, 8}}),
       {},
       [](AttrValue& value) {
         const auto limits = records(value, &AttrSpeedLimit::GetSpeedLimits);
         ASSERT_EQ(limits.size(), 2u);
         EXPECT_EQ(limits[1].limit, 80);
         EXPECT_EQ(limits[1].direction, 3);
       }},
      writes({"EdgeId", 0x3000000, aligned("414200"), "AB"}),
      {"LaneInfo",
       0x3000000,
       bits({{255, 8}}),
       {},
       [](AttrValue& value) { EXPECT_EQ(dynamic_cast<AttrLaneInfo&>(value).LaneCount(), -1); }},
      fails({"LaneInfo", 0x3000000, bits({{128, 8}})}),
      {"LaneInfo",
       0x3000000,
       bits({{3, 8}, {1, 1}}),
       {},
       [](AttrValue& value) {
         // The set bit after the count says that no lanes are described: all that is known is
         // their number. The third lane still exists, with the direction 3, and three lanes have
         // two dividers of 0.
         EXPECT_EQ(records(value, &AttrLaneInfo::GetLaneInformation).at(2).direction, 3);
         EXPECT_THAT(records(value, &AttrLaneInfo::GetLaneDivider), ElementsAre(0, 0));
       }},
      {"LaneInfo",
       0x3000000,
       bits({{2, 8},
             {0, 1},
             {9, 6},
             {0x20001, 18},
             {5, 6},
             {1, 2},
             {0, 6},
             {2, 18},
             {0, 6},
             {2, 2}}),
       {},
       [](AttrValue& value) {
         // Each lane takes 32 bits: 6 for a divider, 18 for turns, 6 for the kind and 2 for the
         // direction. Two dividers are stored, but two lanes have one between them, so the list
         // holds only the 9.
         const auto lanes = records(value, &AttrLaneInfo::GetLaneInformation);
         ASSERT_EQ(lanes.size(), 2u);
         EXPECT_EQ(lanes[0].turns, 0x20001u);
         EXPECT_EQ(lanes[0].kind, 5);
         EXPECT_EQ(lanes[1].direction, 2);
         EXPECT_THAT(records(value, &AttrLaneInfo::GetLaneDivider), ElementsAre(9));
       }},
  };
  for (const char* const code : {"BorderPointType", "LaneCategory", "NewRoad", "FC", "RST", "SC"})
    rows.push_back(writes({code, 0x3000000, bits({{7, 8}}), "7"}));
  // Applies to "SC", which must stay last in the list above. Its text is the stored 7, but the
  // speed it stands for is 17.
  rows.back().check = [](AttrValue& value) {
    EXPECT_EQ(dynamic_cast<AttrSpeed&>(value).GetSpeed(), 17);
  };
  run(RegisterRelationsAttrs(), rows);
}

TEST(RelationPlugins, ReadTmcIds) {
  // The location fills the low 16 bits and is written with five digits, 1234 as 01234; the 5 from
  // bit 18 is written as 05, and the letter sits at bit 24. The top bit needs an unsigned 1.
  const uint32_t reference = 1234 | 1 << 16 | 5 << 18 | 'D' << 24 | 1u << 31;
  const uint32_t place = 12 | 12 << 4 | 1 << 10 | 17 << 12;  // C12-00017
  const auto texts = [](const std::vector<TmcId>& ids) {
    return std::vector<std::string>(ids.size(), ids.empty() ? "" : ids[0].text);
  };
  run(RegisterRelationsAttrs(),
      {writes({"RawTMCID", 0x3000000, aligned("412b00"), "A+"}),
       writes({"TMCRefId", 0x3000000, bits({{reference, 32}}), "D05+01234"}),
       writes({"TMCID",
               0x3000000,
               bits({{3, 2}, {place, 29}, {place | 1 << 28, 29}, {place | 1 << 28, 29}}),
               {},
               [&](AttrValue& value) {
                 // Bit 28 marks an id as forward. It is set in two of the three ids, so two land
                 // here and one in the backward list. The common word 89 is the size of this
                 // record in bits, 2 + 3 * 29.
                 EXPECT_THAT(texts(records(value, &AttrTmcId::GetFwdTmcIds)),
                             ElementsAre("C12-00017", "C12-00017"));
                 EXPECT_THAT(texts(records(value, &AttrTmcId::GetBkdTmcIds)),
                             ElementsAre("C12-00017"));
               },
               words({89})}),
       fails({"TMCID", 0x3000000, bits({{1, 2}, {place, 29}}), {}, {}, words({31})})});
}

TEST(RelationPlugins, ReadTheirText) {
  // "300" is accepted for FC but kept in one byte, so it comes back as 300 - 256 = 44. A TMC
  // reference needs a valid sign and all five digits of its location; a distance of 0 is refused.
  const struct {
    const char *encoding, *text, *written;  // null: refused
  } cases[] = {{"FC", "300", "44"},
               {"RoadDistance", "125", "125"},
               {"RoadDistance", "0", nullptr},
               {"TMCRefId", "D05+01234", "D05+01234"},
               {"TMCRefId", "D05X01234", nullptr},
               {"TMCRefId", "D05+0123", nullptr},
               {"EdgeId", "17", "17"}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.text);
    // Goes on after a match, so a case runs for each plugin with that name, whatever its version.
    for (const RegisterAttrImpl& plugin : RegisterRelationsAttrs()) {
      if (std::string(plugin.name) != test.encoding) continue;
      // Declared before the value, so it is destroyed after the value that was made from it.
      const Codec codec(plugin, "");
      const AttrValuePtr value = MakeAttrValue(codec.get(), nullptr);
      EXPECT_EQ(value->FromPlomb(test.text, std::strlen(test.text)), test.written != nullptr);
      // A refused text has no expected output, and comparing a string with a null pointer would be
      // undefined.
      if (test.written) {
        EXPECT_EQ(textOf(*value), test.written);
      }
    }
  }
}

}  // namespace
