#include <gmock/gmock.h>

#include "mapdb/text/Query.h"

namespace {

using namespace Qz::MapDb;

TEST(CityQuery, GoesThroughItsText) {
  const CityQuery query(QueryType::Prefix, Admin("US", "CA", "SAN", ""));
  EXPECT_EQ(query.ToQuery(), "2,US!SAN!CA!");
  for (const char* text : {"2,US!SAN!CA!", "2,us!san!ca"}) {
    CityQuery parsed(QueryType::Exact);
    ASSERT_TRUE(parsed.ParseQuery(text));
    EXPECT_EQ(parsed.type, QueryType::Prefix);
    EXPECT_EQ(parsed.admin, query.admin);
  }
  for (const char* bad :
       {"2,US!SAN", "2", "2,US!SAN,TA!CA!", "", static_cast<const char*>(nullptr)})
    EXPECT_FALSE(CityQuery(QueryType::Exact).ParseQuery(bad));
}

TEST(StreetQuery, GoesThroughItsText) {
  StreetQuery query(QueryType::Exact);
  EXPECT_EQ(query.ToQuery(), "1,,,,90,180,90,180,0,0");
  query.name = "MAIN ST";
  query.adminId = {3, 1045};
  query.adminKey = 0xFFFFFFFF;
  query.nameKind = StreetQuery::Pinyin;
  query.SetBox({{-122419416, 37774929}, {5, -90000000}});
  const std::string text = query.ToQuery();
  EXPECT_EQ(text, "1,3,1045,MAIN ST,37.7749,-122.419,-90,5e-06,4294967295,1");

  StreetQuery parsed(QueryType::Prefix);
  ASSERT_TRUE(parsed.ParseQuery(text.c_str()));
  EXPECT_EQ(parsed.type, QueryType::Exact);
  EXPECT_EQ(parsed.adminId, query.adminId);
  EXPECT_EQ(parsed.name, query.name);
  EXPECT_EQ(parsed.box, BinRectangle({-122419000, 37774900}, {5, -90000000}));
  EXPECT_EQ(parsed.adminKey, query.adminKey);
  EXPECT_EQ(parsed.nameKind, StreetQuery::Pinyin);

  ASSERT_TRUE(parsed.ParseQuery("2,,,A,95,200,x,,,"));
  EXPECT_EQ(parsed.adminId, query.adminId);  // not given
  EXPECT_EQ(parsed.box, BinRectangle({180000000, 90000000}, {0, 0}));
  EXPECT_FALSE(parsed.ParseQuery("2,,,A,B,0,0,0,0,0,0"));
  EXPECT_FALSE(parsed.ParseQuery("2,,,A"));
  EXPECT_FALSE(parsed.ParseQuery(nullptr));
}

}  // namespace
