/*
 * Draws one small region as text, packs item 0 of chosen columns and compares the bytes with
 * literals. Packing is checked here without the reader, so an error that writer and reader share
 * can't cancel out as it might in a round trip. The drawing has to parse first, and what it lists
 * first of each type is what the literals describe.
 */
#include <gtest/gtest.h>

#include "region/Drawing.h"
#include "region/Sets.h"
#include "support/Bytes.h"

// Fields written by hand, bit for bit from the format.
namespace {

TEST(RegionFields, ArePackedAsTheirCodecsReadThem) {
  region::Region region;
  ASSERT_EQ(region::readDrawing(R"(
      A---B---C   x
          |
          D

      city "LAKE" zip=94040
      road AB "OAK ST" number="I 80" left=1-99 right=2-98 lanes=s,r limit=50
      sign ABC "ELM" exit="7"
      fork ABD
      place x "CAFE" phone=4085551234 street="OAK ST" house=200)",
                                region),
            "");
  const region::Sets sets(region, region::Index::Flat, false);

  const struct {
    const char *type, *column, *bytes;
  } cases[] = {// A flag, two bits, three counts; then for each street its index and house numbers.
               {"RF", "Address",
                "09 00 08 00 00 00 00 08 38 40 0c 00 00 20 00 00 00 e0 ff ff ff 3f 00 00 00 00 00"},
               {"RF", "Speed Limit", "01 32 01"},
               {"RF", "Lane Information", "02 00 02 00 80 80 00 00 80 00"},
               {"RF", "SR", "01000000 01000000 01 254f4e3d332c454c4d00 00 00 2540583d312c3700 00"},
               {"ST", "Street Name", "e5 05 a5 09 2a ab 00 00"},
               {"AD", "Admin Info", "05000400 01 00 00 00 00000000 0100 0100"},
               {"AD", "Zip Code", "01000000 393430343000"},
               {"PF", "Name", "01 01 01 4341464500 00"},
               {"PF", "Phone Number", "40 85 55 12 34"},
               {"PF", "Address", "d7 e0 29 68 09 64 8a aa 40 24"}};
  for (const auto& test : cases) {
    SCOPED_TRACE(std::string(test.type) + '.' + test.column);
    const region::Column* found = nullptr;
    // A type in the table must exist, since the result of find is used at once. A misspelt column
    // leaves found null and ends the test, with the trace naming type and column.
    for (const region::Column& column : sets.find(test.type)->columns)
      if (column.name == test.column) found = &column;
    ASSERT_NE(found, nullptr);
    region::Bytes out;
    found->pack(out, 0);
    EXPECT_EQ(out.data(), support::bytes(test.bytes));
  }
}

}  // namespace
