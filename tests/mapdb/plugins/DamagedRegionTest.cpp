/*
 * Damages a map region one byte at a time and reads it through the public reader, to show that bad
 * data may lead to an error or an odd answer but not to a crash. The test flips a byte in the data
 * file, readAll opens the group file and runs its queries, walk steps through the results, and
 * askMore calls getters that may decode further. The byte is then put back, so damage does not add
 * up from round to round. No answer is compared; a round passes by coming to its end.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "mapdb/attributes/AttrGeometry.h"
#include "mapdb/attributes/AttrStreetAddress.h"
#include "mapdb/attributes/RouteAttrsValue.h"
#include "mapdb/geometry/TextOutputStream.h"
#include "mapdb/plugins/Registry.h"
#include "mapdb/query/OrvikDataset.h"
#include "mapdb/query/OrvikReader.h"
#include "mapdb/text/Query.h"
#include "region/AllSorts.h"
#include "region/Maker.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace Qz::MapDb;

// Some values decode more when they are asked for it.
void askMore(AttrValue& value) {
  TextOutputStream text;
  value.ToPlomb(&text);
  value.GetRelevance("OAK");
  if (auto* const line = dynamic_cast<AttrPolyline*>(&value)) {
    line->GetPoints(0, 1);
    line->GetPolyline();
    line->GetLastPoint();
  } else if (auto* const record = dynamic_cast<RouteAttrsValue*>(&value)) {
    constexpr uint32_t someTime = 500'000'000;
    const Restriction* restrictions = nullptr;
    BinPoint point;
    for (const bool toEnd : {false, true}) {
      record->GetRestrictions(&restrictions, toEnd, someTime);
      record->GetEndPoint(point, toEnd);
    }
  } else if (auto* const address = dynamic_cast<AttrMultiLanguageStreetAddress*>(&value)) {
    address->GetAdminLeft();
    address->GetAdminRight();
  }
}

void walk(OrvikReader& reader, ResultSet& results) {
  // At most 20 results of a query are looked at, which bounds a round even when damaged data would
  // go on giving more.
  for (int left = 20; left > 0 && results.Next(true); --left) {
    const FeatureId id = results.GetFeatureId();
    const auto attributes =
        static_cast<uint32_t>(reader.ListAttrNames(reader.GetFeatType(id)).size());
    for (uint32_t attribute = 0; attribute < attributes; ++attribute)
      if (AttrValue* const value = reader.GetFeatureAttribute(id, attribute)) askMore(*value);
    const BinRing* rings = nullptr;
    results.GetGeometry(rings, true);
  }
}

// Opens a region and asks for everything in it; the answers don't matter.
void readAll(OrvikEnv* environment, const std::string& path) {
  StreetQuery street(QueryType::Prefix);
  street.name = "OAK";
  // The table below keeps bare pointers into these two strings, so they must live until its last
  // query has run.
  const std::string streets = street.ToQuery();
  const std::string cities = CityQuery(QueryType::Prefix, {"USA", "CAL", "SPRING", ""}).ToQuery();
  const struct {
    const char *type, *attribute, *pattern;
  } queries[] = {{"ST", "Street Name", streets.c_str()},
                 {"AD", "Admin Info", cities.c_str()},
                 {"AD", "Zip Code", "94040"},
                 {"PF", "Name", "caf"},
                 {"PF", "Category String", "300"},
                 {"AirPort", "Airport Code", "s"},
                 {"CC", "ShapePoint", "1"}};

  OrvikDataset dataset(environment);
  // A refused file is a good outcome too: the damaged byte may lie in something that opening
  // checks.
  if (dataset.OpenGrpFile(path, ORVIK_OPEN_MODE::File) != 0) return;
  OrvikReader* const reader = dataset.GetOrvikReader();
  if (!reader) return;
  ResultSet results;
  for (const FeatType& type : reader->GetFeatTypeList()) {
    reader->Query(results, type, false);
    walk(*reader, results);
  }
  for (const auto& query : queries) {
    reader->Query(results, query.type, true, query.attribute, query.pattern);
    walk(*reader, results);
  }
  reader->Query(results, "PF", {-122000000, 37400000}, 0, true, 1e6, 2, "Name", "cafe");
  walk(*reader, results);
}

// The group file only compares the digest at the end of a data file, so all before it may change.
TEST(DamagedRegion, NeverReadsWhatIsNotThere) {
  constexpr int stride = 17, digest = 16;
  const support::TemporaryFolder folder;
  const region::MadeRegion map(AllSorts, folder.path(), {region::Index::Blocks, true});
  ASSERT_EQ(map.error(), "");
  OrvikEnv* const environment = CreateEnvWithStaticPlugins();
  const std::string path = folder.path("demo.orvik"), good = support::readFile(path);
  std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
  const auto write = [&file](size_t at, char byte) {
    file.seekp(static_cast<std::streamoff>(at));
    // The region is opened by its path and not through this stream, so the byte must leave the
    // stream's buffer before readAll runs.
    file.put(byte).flush();
    ASSERT_TRUE(file.good());
  };
  const int flips[] = {0x01, 0x80, 0xff};
  size_t count = 0;
  for (size_t at = 0; at < good.size() - digest; at += stride) {
    // XOR with a number other than 0 is sure to change the byte. The three patterns take turns:
    // byte 0 has its lowest bit flipped, byte 17 its highest, byte 34 all eight, and byte 51 the
    // lowest again.
    write(at, static_cast<char>(good[at] ^ flips[count++ % 3]));
    readAll(environment, map.groupPath());
    write(at, good[at]);
  }
  environment->Release();
}

}  // namespace
