/*
 * Checks the value types of the map's records, each of which reads itself from a text and writes
 * itself back. Most of the work is done by one helper, which sends good texts through both
 * directions and expects bad ones to be refused. The other tests cover what a round trip can't
 * show: values that are changed, sorted, clamped or dropped while reading, and what an object
 * holds after a failure.
 */
#include <gtest/gtest.h>

#include "mapdb/plomb/PlombAddress.h"
#include "mapdb/plomb/PlombFeatureIds.h"
#include "mapdb/plomb/PlombGeometry.h"
#include "mapdb/plomb/PlombMultiName.h"

namespace Qz::MapDb {
namespace {

template <typename Object>
void expectTexts(std::initializer_list<const char*> good, std::initializer_list<const char*> bad) {
  // Each text gets a new object, so nothing left from the one before can help it. Good texts must
  // already be in the form that ToString writes; a text that is accepted but written differently
  // needs a test of its own.
  for (const char* text : good) {
    Object object;
    EXPECT_TRUE(object.FromString(text)) << text;
    EXPECT_EQ(object.ToString(), text);
  }
  for (const char* text : bad) EXPECT_FALSE(Object().FromString(text)) << text;
}

TEST(PlombValues, WriteTheTextThatTheyRead) {
  expectTexts<PlombFeatureId>({"3,1045", "65535,2147483647"}, {"3", "3,4,5", ""});
  expectTexts<PlombMultiFeatureIds>({"3,1045!3,1046"}, {"", "3,1!4"});
  expectTexts<PlombDoubleFeatureIds>({"3,1045,1046", "3,,9", "3,7,"}, {"3,7", ""});
  expectTexts<PlombUplinkRef>({"3,1045:2"}, {"3,1045", "3:2", "3,1:2:3"});
  expectTexts<PlombDirectedEdge>({"3,1045:1", "3,1045:0"}, {"3,1045"});
  expectTexts<PlombDownLinks>({"3,1045:1^3,1046:0"}, {"", "3,1045:1^"});
  expectTexts<PlombPoint>({"10.5,20.25"}, {"10.5", ""});
  expectTexts<PlombLineString>({"10.5,20.25,10.6,20.3"}, {"", "1,2,3"});
  // Coordinates come in pairs, so an odd number of them in a ring is refused.
  expectTexts<PlombPolygon>({"1,2,3,4,5,6|1.5,2.5,2,3,2.5,2.5"}, {"", "1,2|3"});
  expectTexts<PlombBoundingBox>({"10,20,11,21"}, {"1,2,3,4,5,6", "1,2"});
  expectTexts<PlombPartialPolyline>({"7;0,12"}, {"", "7;0", "7;0,1,2", "7;0,1;2"});
  // Both lists at the end may be empty, but their separators must be there, and in 0,3|4 the 4
  // lacks its partner.
  expectTexts<PlombPartialPolygon>({"7;255;10,20,11,21;2,5;0,3|4,9", "7;255;10,20,11,21;;"},
                                   {"", "7;255;10,20,11,21;;0,3|4", "7;255;10,20;;"});
  expectTexts<PlombZipCode>({"10100!20200"}, {});
  expectTexts<PlombStreetAddress>(
      {"3,1045,1046;1;1,99,2,100;101,199,,", "3,1045,1046;1;,,,", "3,7,;0"},
      {"3,1045,1046", "3,1045,1046;1;1,99,2", "3;1"});
  expectTexts<PlombMultiStreetAddress>(
      {"3,77|1|3,1045,1046;1;1,99,2,100^3,2001,;2;5,9,,", "3,77|0|5,12,13"}, {"3,77|0", "3|1|"});
  expectTexts<PlombPointAddress>({"12A:10.5,20.25!14:10.5001,20.2501"}, {"", "12A", "A:1,2"});
}

TEST(PlombValues, NumbersThatAreNoneAreZero) {
  PlombFeatureId id;
  EXPECT_TRUE(id.FromString("x,y"));
  EXPECT_EQ(id.Get(), (FeatureId{0, 0}));
  PlombMultiPoints points;
  // Four fields make two points, the empty last one counting as 0. Three fields leave a point
  // incomplete; the text is refused and the points read before are kept.
  EXPECT_TRUE(points.FromString("1,2,3,"));
  EXPECT_EQ(*points.GetPoint(1), PlombPoint(3, 0));
  EXPECT_FALSE(points.FromString("1,2,3"));
  EXPECT_EQ(points.GetPointCount(), 2u);  // as they were
  EXPECT_EQ(points.GetPoint(2), nullptr);
}

TEST(PlombDoubleFeatureIds, ReadsAFeatureSetForEachId) {
  PlombDoubleFeatureIds ids;
  EXPECT_TRUE(ids.FromString("3,7,4,9"));
  EXPECT_EQ(ids.Get1stFeatureId(), (FeatureId{3, 7}));
  EXPECT_EQ(ids.Get2ndFeatureId(), (FeatureId{4, 9}));
  // The first id is missing, so one feature set is enough for the shorter form: set, empty first
  // id, second id.
  EXPECT_TRUE(ids.FromString(",,4,9"));
  EXPECT_EQ(ids.ToString(), "4,,9");
}

TEST(PlombLinearRing, KnowsItsDirection) {
  for (const auto& [text, isClockwise] :
       {std::pair{"0,0,1,0,1,1", true}, {"1,1,1,0,0,0", false}, {"1,1,2,2", true}}) {
    PlombLinearRing ring;
    ASSERT_TRUE(ring.FromString(text));
    EXPECT_EQ(ring.IsClockwise(), isClockwise) << text;
  }
}

TEST(PlombZipCode, HoldsEachCodeOnce) {
  PlombZipCode codes;
  // The codes also come out sorted.
  EXPECT_TRUE(codes.FromString("20200!10100!20200"));
  EXPECT_EQ(codes.ToString(), "10100!20200");
}

TEST(PlombPointAddress, FindsTheNumbersOfAHouse) {
  PlombPointAddress addresses;
  // Two of the four entries remain: 12A has no position, and 70000 is dropped.
  EXPECT_TRUE(addresses.FromString("12-14A:10.5,20.25!12A!70000:1,2!5:95,-200"));
  ASSERT_EQ(addresses.GetPointAddressCount(), 2u);
  PointAddressInfo info;
  EXPECT_TRUE(addresses.GetOnePointAddress(0, info));
  // The first pair tells where each number ends in the text: 12 at offset 2 and 14 at offset 5.
  // The position turns the text's latitude and longitude into x and y in millionths of a degree.
  EXPECT_EQ(info, (PointAddressInfo{{20250000, 10500000}, {{2, 5}, {12, 14}}, "12-14A"}));
  EXPECT_TRUE(addresses.GetOnePointAddress(1, info));
  // Latitude 95 and longitude -200 are brought back to the limits 90 and -180.
  EXPECT_EQ(info.position, BinPoint(-180000000, 90000000));
  EXPECT_FALSE(addresses.GetOnePointAddress(2, info));

  PANumber number;
  // The 8 stands after 251 characters and ends at 252. The 99999 behind it is left out without
  // making the call fail.
  EXPECT_TRUE(PlombPointAddress::ParsePAString("7" + std::string(250, ' ') + "8 99999", number));
  EXPECT_EQ(number, (PANumber{{1, 252}, {7, 8}}));
  // The one number ends at 256, too far along to be kept, so none is found.
  EXPECT_FALSE(PlombPointAddress::ParsePAString(std::string(255, ' ') + "1", number));
}

TEST(PlombMultiName, WritesNamesByGroup) {
  PlombMultiName names;
  // The three offsets tell where the second, third and fourth group begin; here each group has one
  // name.
  ASSERT_TRUE(names.Init({{"Main St", "ENG"}, {"Elm", ""}, {"", "ENG"}, {"12A", ""}}, 1, 2, 3));
  // A length counts the language mark too: Main St:ENG has 11 characters.
  const std::string text = "%ON=11,Main St:ENG|%AN=3,Elm|%&R=4,:ENG|%@X=3,12A";
  EXPECT_EQ(names.ToString(), text);
  EXPECT_TRUE(names.FromString(text));
  // Reading turns the names into capitals, while writing leaves them as they are.
  EXPECT_EQ(names.GetNames(),
            (std::vector<SingleName>{{"MAIN ST", "ENG"}, {"ELM", ""}, {"", "ENG"}, {"12A", ""}}));
  EXPECT_EQ(names.GetNumOffsetAN(), 1u);
  EXPECT_EQ(names.GetNumOffsetRN(), 2u);
  EXPECT_EQ(names.GetNumOffsetEX(), 3u);

  // Offsets must not decrease. Unlike the points above, the names are emptied by the failure.
  EXPECT_FALSE(names.Init({{"a", ""}, {"b", ""}, {"c", ""}}, 2, 1, 3));
  EXPECT_EQ(names.ToString(), "");
}

TEST(PlombMultiName, ReadsNamesWithAWrongLength) {
  // Missing, negative and excessive lengths are accepted here, though the general splitter refuses
  // a length that is too long.
  for (const char* text : {"%ON", "%ON=", "%ON=5", "%ON=-5,x|", "%ON=99,ab|cd", "%on=1,a%ON=,b"}) {
    PlombMultiName names;
    EXPECT_TRUE(names.FromString(text));
    EXPECT_LE(names.GetNames().size(), 2u) << text;
  }
}

}  // namespace
}  // namespace Qz::MapDb
