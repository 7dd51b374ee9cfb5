#include <gtest/gtest.h>

#include "mapdb/attributes/AttrShortcutLinks.h"
#include "mapdb/codecs/VString.h"
#include "mapdb/common/Bits.h"
#include "mapdb/plugins/Registry.h"
#include "mapdb/query/ReadAttr.h"
#include "mapdb/query/SmallDatabase.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace Qz::MapDb;

// A damaged file stores as a road's address a list of roads, which asks for their addresses.
TEST(ReadAttr, EndsWhereAnAttributeAsksForItself) {
  BitWriter field;
  VarUInt32(1).ToBits(field);
  field.write(1, 1);
  for (const unsigned bits : {16, 32}) field.write(0, bits);  // this road
  for (const uint32_t number : {0, 300}) VarUInt32(number).ToBits(field);
  field.write(0, 1);
  const support::TemporaryFolder folder;
  support::writeFile(folder.path("data"),
                     small_database::dataFile({{.type = "RF",
                                                .columns = {{"Address", "ScExpand", 0x3000100}},
                                                .features = {{0, field.bytes()}}}}));
  OrvikEnv* const environment = CreateEnvWithStaticPlugins();
  {
    OrvikReader reader(environment, true);
    ASSERT_EQ(reader.OpenFile(folder.path("data"), ORVIK_OPEN_MODE::File), 0u);
    EXPECT_EQ(ReadAttr<AttrDownLinks>(&reader, {0, 0}, "Address"), nullptr);
    auto* const roads = ReadAttr<AttrScExpand>(&reader, {0, 0}, "Address");
    ASSERT_TRUE(roads);
    const BaseEdgeSummary* streets = nullptr;
    ASSERT_EQ(roads->GetEdgeSummarys(&streets), 1u);
    EXPECT_EQ(streets->length, 300u);
  }
  environment->Release();
}

}  // namespace
