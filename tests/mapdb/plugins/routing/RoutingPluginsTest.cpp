#include <sstream>

#include "mapdb/attributes/AttrShortcutLinks.h"
#include "mapdb/attributes/RouteAttrsValue.h"
#include "mapdb/codecs/VString.h"
#include "mapdb/helpers/CommonTimeInfo.h"
#include "mapdb/plugins/CoderHelper.h"
#include "mapdb/plugins/PluginTable.h"
#include "mapdb/plugins/Registry.h"
#include "mapdb/records/TimePoint.h"

namespace {

using namespace plugin_table;

std::string words(std::initializer_list<uint32_t> numbers) {
  std::string bytes;
  for (const uint32_t number : numbers) AppendLittle(bytes, number);
  return bytes;
}

// Every day from 7:00 for two hours, and for four.
const std::string morningBytes = support::bytes("01 00 07  01 00 02");
const std::string longMorning = support::bytes("01 00 07  01 00 04");
uint32_t at(int hour, int minute) { return TimePoint{2024, 6, 3, hour, minute}.ToSeconds(); }

std::string text(const DirectedEdgeId& edge) {
  std::ostringstream out;
  out << static_cast<int16_t>(edge.id.featSet) << ':' << static_cast<int32_t>(edge.id.index)
      << (edge.direction ? '+' : '-');
  return out.str();
}

// Restrictions by their keys.
std::string restrictions(RouteAttrsValue& record, bool toEnd, uint32_t time) {
  const Restriction* list = nullptr;
  std::string keys;
  for (uint32_t count = record.GetRestrictions(&list, toEnd, time); count > 0; --count)
    keys += " " + std::to_string(RestrictionKey(*list++));
  return keys;
}

// All that a routing record tells, without what is not there.
std::string text(RouteAttrsValue& record) {
  std::ostringstream out;
  out << "class " << +record.GetFunctionClass() << " type " << +record.GetRoadType() << '/'
      << +record.GetSubRoadType() << " speed " << +record.GetSpeed() << '/'
      << +record.GetSpeedCategory() << " flow " << +record.GetTrafficDirectionFlow() << " length "
      << record.GetLength();
  const auto number = [&out](const char* name, uint32_t value) {
    if (value != 0) out << ' ' << name << ' ' << value;
  };
  number("highway", record.GetHighwayLength());
  number("bridge", record.GetBridgeLength());
  number("tunnel", record.GetTunnelLength());
  number("side", record.GetDriveSideFlag());
  number("through", record.IsThroughTraffic());
  number("toll", record.IsToll());
  number("ferry", record.IsFerry());
  number("hov", record.IsHov());
  number("unpaved", record.IsUnpavedRoad());
  DirectedEdgeId edge;
  for (const bool toEnd : {false, true}) {
    out << (toEnd ? " | to" : " | from");
    if (record.GetConnectedDirEdge(edge, toEnd)) out << ' ' << text(edge);
    number("angle", record.GetTurnCost(toEnd));
    number("level", record.GetGradeLevel(toEnd));
    const std::string keys = restrictions(record, toEnd, 0);
    if (!keys.empty()) out << " forbidden" << keys;
  }
  if (record.GetUpLink(edge, true)) out << " | forward up " << text(edge);
  if (record.GetUpLink(edge, false)) out << " | backward up " << text(edge);
  number("down", record.GetDownLinkCount());
  if (record.GetDownLink(edge)) out << " first " << text(edge);
  return out.str();
}

std::function<void(AttrValue&)> tells(std::string expected) {
  return [expected = std::move(expected)](AttrValue& value) {
    EXPECT_EQ(text(dynamic_cast<RouteAttrsValue&>(value)), expected);
  };
}

// A speed category 9, class 3, type 4, sub type 1, open both ways, through traffic.
constexpr uint32_t road = 9 | 3 << 5 | 4 << 8 | 1 << 13 | 3 << 20 | 1 << 22;

TEST(RoutingPlugins, ReadPlainRoads) {
  const std::string common =
      words({3, road, road | 1 << 17 | 1 << 18 | 1 << 23,
             // A toll motorway tunnel with a car-pool lane, unpaved, on the left.
             1 | 5 << 5 | 0 << 8 | 11 << 13 | 1 << 20 | 1 << 24 | 1 << 25 | 2 << 26 | 1 << 28});
  // Edges 2 sets below and 3 features back, and 1 set above and 5 features on.
  const std::string links = support::bytes(
      "9b 16 b4 08 02 00 01 00 e8 03 00 00 03 00 00 00 05 00 00 00 00 00 00 00 00 00 00 00");
  const std::string alone = support::bytes(
      "00 00 00 00 00 00 00 00 64 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00 00");
  const auto timed = [](const std::string& periods, uint32_t count) {
    return words({count}) + words({3600, 0, 0}) + periods;
  };
  const std::string morning = words({7, 6}) + morningBytes;
  const std::string options = support::bytes("01 00 02 00  05  03 00 09 00 00 00");
  const auto list = [](std::initializer_list<uint32_t> keys, bool isTimed) {
    std::string bytes;
    for (const uint32_t key : keys) AppendLittle(bytes, MakeRestriction(1, key, 2, isTimed));
    return bytes;
  };

  const std::string all = words({1}) + links + "\x12" + list({7, 8}, true) + list({9}, false) +
                          timed(morning + morning, 2) + options;
  const std::string escaped = words({1}) + links + support::bytes("ff 0f 00") +
                              list({1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15}, false) +
                              words({0}) + options;
  const std::string head = "class 3 type 4/1 speed 14/9 flow 3 length ";
  const std::string ends = " through 1 | from 0:7+ angle 90 level 1";
  run(RegisterRoutingAttrs(),
      {
          {.encoding = "RouteAttrs",
           .version = 0x3010000,
           .field = alignedBytes(words({0}) + alone),
           .text = "",
           .check = tells(head + "100 through 1 | from | to"),
           .common = common,
           .writes = true},
          {.encoding = "RouteAttrs",
           .version = 0x3010000,
           .field = alignedBytes(words({2}) + alone),
           .check = tells("class 5 type 0/11 speed 35/1 flow 1 length 100 highway 100 tunnel 100 "
                          "side 2 toll 1 ferry 1 hov 1 unpaved 1 | from | to"),
           .common = common,
           .writes = true},
          {.encoding = "RouteAttrs",
           .version = 0x3010000,
           .field = alignedBytes(all),
           .check =
               [&](AttrValue& value) {
                 tells(head + "1000" + ends +
                       " forbidden 9 | to 3:15- angle 180 level 2 forbidden 7 8 | forward up 3:9- "
                       "| backward up 3:9+")(value);
                 auto& record = dynamic_cast<RouteAttrsValue&>(value);
                 // Its two periods are those in which it is allowed; 8 has none.
                 EXPECT_EQ(restrictions(record, true, at(8, 0)), "");
                 EXPECT_EQ(restrictions(record, true, at(12, 0)), " 7 7");
                 EXPECT_EQ(restrictions(record, false, at(8, 0)), " 9");
                 EXPECT_EQ(record.GetTimeRelatedInfo()->zone.offset, 3600);
               },
           .common = common,
           .writes = true},
          {.encoding = "RouteAttrs",
           .version = 0x3010000,
           .field = alignedBytes(escaped),
           .check =
               tells(head + "1000" + ends +
                     " | to 3:15- angle 180 level 2 forbidden 1 2 3 4 5 6 7 8 9 10 11 12 13 14 "
                     "15 | forward up 3:9- | backward up 3:9+"),
           .common = common,
           .writes = true},
          // Numbers of features and sets count round.
          {.encoding = "RouteAttrs",
           .version = 0x3010000,
           .field = alignedBytes(words({0}) + links),
           .check = tells(head + "1000 through 1 | from -2:-1+ angle 90 | to 1:7- angle 180"),
           .common = common,
           .id = {0, 2}},
          // A word that the table lacks; four billion periods.
          {.encoding = "RouteAttrs",
           .version = 0x3010000,
           .field = alignedBytes(words({3}) + alone),
           .common = common,
           .fails = true},
          {.encoding = "RouteAttrs",
           .version = 0x3010000,
           .field = alignedBytes(words({1}) + links + '\0' + timed(morning, 0xFFFFFFFF)),
           .common = common,
           .fails = true},
      });
}

TEST(RoutingPlugins, ReadPlainShortcuts) {
  constexpr uint32_t plainWord = 30 | 3 << 8 | 4 << 10,
                     fullWord = plainWord | 0x7FF << 13 | 2 << 24;
  const std::string common = words({2, plainWord, fullWord});
  const std::string links = support::bytes(
      "00 00 00 00 00 00 00 00 f4 01 00 00 00 00 00 00 00 00 00 00 06 00 00 00 00 00 00 00");
  const std::string downLink = support::bytes("01 00 07 00 00 00 01");
  const std::string points = words({1000, 2000, 3000, 4000});
  const std::string options = "\x10" + words({MakeRestriction(0, 5, 1, true), 0}) +
                              support::bytes("01 00 00 00  02  04 00 08 00 00 00") +
                              words({300, 200, 100});
  const std::string head = "class 4 type ";
  run(RegisterRoutingAttrs(),
      {
          {.encoding = "FcShortcutAttrs",
           .version = 0x3010000,
           .field = alignedBytes(words({0}) + links + downLink + points),
           .check =
               [&](AttrValue& value) {
                 tells(head +
                       "4/1 speed 30/255 flow 3 length 500 | from | to down 6 first 1:7+")(value);
                 BinPoint point;
                 auto& record = dynamic_cast<RouteAttrsValue&>(value);
                 EXPECT_TRUE(record.GetEndPoint(point, false) && point == BinPoint(1000, 2000));
                 EXPECT_TRUE(record.GetEndPoint(point, true) && point == BinPoint(3000, 4000));
               },
           .common = common,
           .writes = true},
          {.encoding = "FcShortcutAttrs",
           .version = 0x3010000,
           .field = alignedBytes(words({1}) + links + downLink + options + points),
           .check =
               [&](AttrValue& value) {
                 tells(
                     head +
                     "0/4 speed 30/255 flow 3 length 500 highway 300 bridge 200 tunnel 100 side 2 "
                     "through 1 toll 1 ferry 1 hov 1 | from level 1 forbidden 5 | to | backward "
                     "up 4:8- down 6 first 1:7+")(value);
                 EXPECT_EQ(restrictions(dynamic_cast<RouteAttrsValue&>(value), false, at(8, 0)),
                           " 5");
               },
           .common = common,
           .writes = true},
      });
}

// The tables of a compressed column, made by the codecs' own writers, and its records.
struct CompressedColumn {
  explicit CompressedColumn(const std::vector<uint32_t>& usual) {
    words.tree.catchAll = 0xFFFFFFFF;
    words.tree.threshold = 2;  // rarer words stand behind the catch-all code
    for (const uint32_t word : usual) words.weights[word] = 5;
    words.weights[0x12345678] = 1;
    EXPECT_TRUE(words.BuildTree());
    for (auto* const encoder : {&connections, &upLinks, &downLinks}) {
      for (uint32_t i = 1; i < 9; ++i) encoder->AddFeatureID(own, {2, own.index + i});
      encoder->AddFeatureID(own, {3, 40});
      EXPECT_TRUE(encoder->BuildCode());
    }
    for (auto* const coder : {&lengths, &counts}) {
      for (const int32_t number : {6, 100, 200, 300, 500, 1000}) coder->AddData(number, 2);
      EXPECT_TRUE(coder->BuildCode(64, 2, 0.5f));
    }
    info.zone = {3600, 0, {}};
    info.restrictions = {{7, {morningBytes.begin(), morningBytes.end()}},
                         {7, {longMorning.begin(), longMorning.end()}}};
    times.AddTimeRelatedInfo(info);
    timeBlock = times.GenCommonData();
  }

  std::string common(bool ofShortcuts) const {
    std::vector<std::string> tables(6);
    HuffmanDataObject::BuildStream(words.tree, tables[0]);
    connections.Output(tables[1]);
    upLinks.Output(tables[2]);
    downLinks.Output(tables[3]);
    lengths.BuildStream(tables[4]);
    counts.BuildStream(tables[5]);
    if (!ofShortcuts) tables = {tables[0], tables[1], tables[2], tables[4]};
    std::string sizes, bytes;
    for (const std::string& table : tables) {
      AppendLittle(sizes, static_cast<uint32_t>(table.size()));
      bytes += table;
    }
    AppendLittle(bytes, static_cast<uint32_t>(timeBlock.size()));
    return sizes + bytes + timeBlock;
  }

  // The parts of a record.
  void word(BitWriter& out, uint32_t word, uint32_t flags) const {
    EXPECT_TRUE(HuffmanEncoder<uint32_t>(words.tree).ToBits(word, out));
    if (!words.tree.EncodeMap().contains(word)) out.write(word, 32);
    out.write(flags, 4);
  }
  void edge(BitWriter& out, const DirectedEdgeId& edge, const FeatIdEncoder& encoder) const {
    EXPECT_TRUE(CoderHelper::ConnFeatIdToBits(edge, out, encoder, own));
  }
  void length(BitWriter& out, int32_t length) const { EXPECT_TRUE(lengths.ToBits(length, out)); }
  void timed(BitWriter& out) const {
    out.write(1, 1);
    out.write(static_cast<uint32_t>(info.restrictions.size()), 16);
    out.write(times.GetTimeZoneIndex(info.zone), 16);
    for (const auto& restriction : info.restrictions) {
      out.write(restriction.key, 32);
      out.write(times.GetTimeRestrictionIndex(restriction), 16);
    }
  }

  const FeatureId own{2, 10};
  HuffmanCoder<uint32_t> words;
  FeatIdEncoder connections, upLinks, downLinks;
  GroupCoder lengths, counts;
  TimeRelatedInfo info;
  CommonTimeInfoGen times;
  std::string timeBlock;
};

TEST(RoutingPlugins, ReadCompressedRoads) {
  constexpr uint32_t plainWord = 9 | 3 << 5 | 4 << 8 | 1 << 13 | 3 << 19;
  constexpr uint32_t linkedWord = plainWord | 1 << 17 | 0x3F << 23 | 1 << 30;
  constexpr uint32_t rareWord = 2 | 4 << 5 | 1 << 8 | 12 << 13 | 1 << 19 | 1u << 31;
  const CompressedColumn column({plainWord, linkedWord, 77});
  const std::string common = column.common(false);
  // A column whose roads are all alike: their word takes no bits.
  CompressedColumn alike({plainWord});
  alike.words.weights = {{plainWord, 5}};
  ASSERT_TRUE(alike.words.BuildTree());

  const auto plain = [&](const CompressedColumn& its) {
    return [&](BitWriter& out) {
      out.align();
      its.word(out, plainWord, 1);
      its.length(out, 100);
    };
  };
  const Field rare = [&](BitWriter& out) {
    out.align();
    column.word(out, rareWord, 2 << 1 | 8);
    column.length(out, 300);
  };
  const Field linked = [&](BitWriter& out) {
    out.align();
    column.word(out, linkedWord, 0);
    column.edge(out, {{2, 13}, 1}, column.connections);
    column.edge(out, {{3, 40}, 0}, column.connections);
    column.length(out, 1000);
    out.write(0x12, 8);
    CoderHelper::RestToBits({MakeRestriction(0, 7, 1, true), MakeRestriction(0, 8, 1, true)}, out);
    CoderHelper::RestToBits({MakeRestriction(0, 9, 1, false)}, out);
    column.timed(out);
    out.write(1, 16);
    out.write(2, 16);
    out.write(63, 6);
    out.write(16, 6);
    EXPECT_TRUE(CoderHelper::UpLinkToBits({6, {3, 40}}, out, column.upLinks, column.own));
  };
  const std::string head = "class 3 type 4/1 speed 14/9 flow 3 length ";
  run(RegisterRoutingAttrs(),
      {
          {.encoding = "RouteAttrsEx",
           .version = 0x3020001,
           .field = plain(column),
           .text = "\r\n\tFeatureID=(2,10)\r\n\tRoad Type=4\r\n\tRoad SubType=1\r\n\tSpeed=14\n"
                   "FunctionClass=3\r\n\tLength=100\r\n\tIs Forward open=1\r\n\t"
                   "Is backward open=1\r\n\tForward turn cost=0\r\n\tBackward turn cost=0\r\n\t",
           .check = tells(head + "100 through 1 | from | to"),
           .common = common,
           .copies = false},
          {.encoding = "RouteAttrsEx",
           .version = 0x3020001,
           .field = plain(alike),
           .check = tells(head + "100 through 1 | from | to"),
           .common = alike.common(false),
           .copies = false},
          {.encoding = "RouteAttrsEx",
           .version = 0x3020001,
           .field = rare,
           .check = tells("class 4 type 1/12 speed 32/2 flow 1 length 300 highway 300 bridge 300 "
                          "side 2 hov 1 unpaved 1 | from | to"),
           .common = common,
           .copies = false},
          {.encoding = "RouteAttrsEx",
           .version = 0x3020001,
           .field = linked,
           .check =
               [&](AttrValue& value) {
                 tells(head +
                       "1000 toll 1 | from 2:13+ angle 354 level 1 forbidden 9 | to 3:40- angle 90 "
                       "level 2 forbidden 7 8 | forward up 3:40+ | backward up 3:40-")(value);
                 auto& record = dynamic_cast<RouteAttrsValue&>(value);
                 // Its periods are those in which it is forbidden, now or within two hours.
                 EXPECT_EQ(restrictions(record, true, at(4, 30)), "");
                 EXPECT_EQ(restrictions(record, true, at(5, 30)), " 7 7");
                 EXPECT_EQ(restrictions(record, true, at(10, 0)), " 7");
                 EXPECT_EQ(restrictions(record, true, at(12, 0)), "");
               },
           .common = common,
           .copies = false},
      });
}

TEST(RoutingPlugins, ReadCompressedShortcuts) {
  constexpr uint32_t plainWord = 30 | 4 << 8 | 3 << 13;
  constexpr uint32_t fullWord = plainWord | 1 << 11 | 0x3FF << 17 | 1 << 27 | 1 << 29;
  const CompressedColumn column({plainWord, fullWord});
  const std::string common = column.common(true);
  const auto end = [&](BitWriter& out) {
    column.edge(out, {{2, 11}, 1}, column.downLinks);
    for (const uint32_t coordinate : {1000, 2000, 3000, 4000}) out.write(coordinate, 32);
  };
  const Field plain = [&](BitWriter& out) {
    out.align();
    column.word(out, plainWord, 1);
    column.length(out, 500);
    end(out);
  };
  const Field all = [&](BitWriter& out) {
    out.align();
    column.word(out, fullWord, 0);
    column.edge(out, {{2, 13}, 1}, column.connections);
    column.edge(out, {{3, 40}, 0}, column.connections);
    for (const int32_t length : {1000, 300, 200, 100}) column.length(out, length);
    EXPECT_TRUE(column.counts.ToBits(6, out));
    out.write(0x11, 8);
    CoderHelper::RestToBits({MakeRestriction(0, 7, 1, true)}, out);
    CoderHelper::RestToBits({MakeRestriction(0, 9, 1, false)}, out);
    column.timed(out);
    out.write(1, 16);
    out.write(2, 16);
    out.write(8, 6);
    out.write(16, 6);
    EXPECT_TRUE(CoderHelper::UpLinkToBits({1, {3, 40}}, out, column.upLinks, column.own));
    end(out);
  };
  run(RegisterRoutingAttrs(),
      {
          {.encoding = "FcShortcutAttrsEx",
           .version = 0x3020001,
           .field = plain,
           .check = tells("class 4 type 4/1 speed 30/255 flow 3 length 500 through 1 | from | to "
                          "first 2:11+"),
           .common = common,
           .copies = false},
          {.encoding = "FcShortcutAttrsEx",
           .version = 0x3020001,
           .field = all,
           .check =
               [&](AttrValue& value) {
                 tells(
                     "class 4 type 0/12 speed 30/255 flow 3 length 1000 highway 300 bridge 200 "
                     "tunnel 100 toll 1 ferry 1 | from 2:13+ angle 45 level 1 forbidden 9 | to "
                     "3:40- angle 90 level 2 forbidden 7 | forward up 3:40- down 6 first 2:11+")(
                     value);
                 auto& record = dynamic_cast<RouteAttrsValue&>(value);
                 EXPECT_EQ(restrictions(record, true, at(8, 30)), "");
                 EXPECT_EQ(restrictions(record, true, at(12, 0)), " 7 7");
               },
           .common = common,
           .copies = false},
      });
}

TEST(RoutingPlugins, ReadShortcutLinks) {
  const Field expansion = [](BitWriter& out) {
    VarUInt32(3).ToBits(out);
    out.write(0b101, 3);
    for (const uint32_t index : {5, 6, 7}) {
      out.write(2, 16);
      out.write(index, 32);
    }
    VarUInt32(1).ToBits(out);
    VarUInt32(300).ToBits(out);
    out.write(1, 1);
    VarUInt32(3).ToBits(out);  // no such road
    VarUInt32(200).ToBits(out);
  };
  const auto expands = [](const std::string& expected) {
    return [expected](AttrValue& value) {
      const auto& list = dynamic_cast<AttrScExpand&>(value);
      const DirectedEdgeId* edges;
      const BaseEdgeSummary* summaries;
      std::string found;
      for (uint32_t i = 0; i < list.GetExpandShortcuts(&edges); ++i) found += text(edges[i]) + " ";
      for (uint32_t i = 0; i < list.GetEdgeSummarys(&summaries); ++i)
        found += std::to_string(summaries[i].length) + " ";
      EXPECT_EQ(found, expected);
    };
  };
  run(RegisterRoutingAttrs(),
      {
          {.encoding = "DownLinks",
           .version = 0x3000001,
           .field = aligned("02 00 00 00  03 00 15 04 00 00 01  03 00 16 04 00 00 00"),
           .text = "3,1045:1^3,1046:0",
           .writes = true},
          {.encoding = "DownLinks",
           .version = 0x3000001,
           .field = aligned("00 00 00 00"),
           .check =
               [](AttrValue& value) {
                 const DirectedEdgeId* edges;
                 EXPECT_EQ(dynamic_cast<AttrDownLinks&>(value).GetDownLinks(&edges), 0u);
                 EXPECT_EQ(edges, nullptr);
                 OrvikMemoryFile out(1024);
                 EXPECT_EQ(value.ToOrvik(&out), -1);
               }},
          {.encoding = "DownLinks",
           .version = 0x3000001,
           .field = aligned("ff ff ff ff  03 00"),
           .fails = true},
          {.encoding = "UpLinks",
           .version = 0x3000000,
           .field = bits({{3, 16}, {1045, 32}, {5, 8}}),
           .text = "3,1045:5",
           .writes = true},
          {.encoding = "DriveSide",
           .version = 0x3000000,
           .field = bits({{0x80000002, 32}}),
           .check =
               [](AttrValue& value) {
                 EXPECT_EQ(dynamic_cast<AttrDriveSide&>(value).GetDriveSideFlag(), 0x80000002u);
               }},
          {.encoding = "Existence",
           .version = 0x3000000,
           .field = bits({}),
           .check =
               [](AttrValue& value) { EXPECT_TRUE(dynamic_cast<AttrExistance&>(value).Exist()); }},
          {.encoding = "ScExpand",
           .version = 0x3000100,
           .field = expansion,
           .text = "",
           .check = expands("2:5+ 2:6- 2:7+ 300 ")},
          {.encoding = "ScExpand",
           .version = 0x3000100,
           .field = bits({{0, 8}, {0, 8}, {9, 8}, {0, 1}}),
           .check = expands("")},
      });
}

TEST(RoutingPlugins, TakeLinksFromText) {
  const auto plugins = RegisterRoutingAttrs();
  for (const auto& [name, text] :
       {std::pair("DownLinks", "3,1045:1^3,1046:0"), std::pair("UpLinks", "3,1045:5")})
    for (const RegisterAttrImpl& plugin : plugins) {
      if (std::strcmp(plugin.name, name) != 0) continue;
      const Codec codec(plugin, "");
      const AttrValuePtr value = MakeAttrValue(codec.get(), nullptr);
      ASSERT_TRUE(value->FromPlomb(text, std::strlen(text)));
      EXPECT_TRUE(value->EqualToPlomb(text, std::strlen(text)));
      EXPECT_FALSE(value->FromPlomb("", 0));
    }
}

}  // namespace
