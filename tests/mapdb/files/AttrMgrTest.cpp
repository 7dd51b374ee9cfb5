/*
 * Checks how attribute codecs are registered and looked up by name and version, how plugin
 * libraries lead to an environment, and how a codec treats a value that starts in the middle of a
 * byte. The registry test fills an AttrMgr by hand, while the library tests go through OrvikEnv,
 * which gives null when no plugin can be loaded. The codec test measures, decodes and copies one
 * written field, then measures and decodes it again with its end cut off.
 */
#include <gtest/gtest.h>

#include <cstring>

#include "mapdb/attributes/AttrMgr.h"
#include "mapdb/attributes/PluginLoader.h"
#include "mapdb/common/Bits.h"
#include "mapdb/common/OrvikConfig.h"
#include "mapdb/common/OrvikMemoryFile.h"
#include "mapdb/files/OrvikEnv.h"
#include "mapdb/query/TestPlugins.h"
#include "support/Folders.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace Qz::MapDb;

TEST(AttrMgrTest, FindsTheLowestRevisionThatReadsAVersion) {
  AttrMgr registry;
  EncodingInfo wanted;
  std::strcpy(wanted.name, "Name");
  EXPECT_EQ(registry.FindEncoding(wanted), nullptr);

  RegisterAttrImpl record{};
  std::strcpy(record.name, "Name");
  // The newer version goes in first, so a lookup that relied on the order of registration would
  // show. One record serves for both versions, which works only if the registry keeps its own
  // copy.
  for (const uint32_t version : {0x3010100u, 0x3000001u}) {
    record.version = version;
    EXPECT_TRUE(registry.Register(&record));
    EXPECT_FALSE(registry.Register(&record));
  }
  EXPECT_EQ(registry.GetCount(), 2u);

  // A found of 0 stands for no match. Asking for 0x3000000 gets 0x3000001, as a higher last byte
  // will do, but 0x3010000 does not get 0x3010100, where the second byte from the end differs.
  const struct {
    uint32_t version, found;
  } cases[] = {{0x3000000, 0x3000001}, {0x3000001, 0x3000001}, {0x3010100, 0x3010100},
               {0x3010000, 0},         {0x3000002, 0},         {0x3010101, 0}};
  for (const auto& test : cases) {
    wanted.version = test.version;
    const RegisterAttrImpl* const found = registry.FindEncoding(wanted);
    EXPECT_EQ(found ? found->version : 0, test.found) << std::hex << test.version;
  }
  std::strcpy(wanted.name, "Nam");
  EXPECT_EQ(registry.FindEncoding(wanted), nullptr);
}

TEST(AttrMgrTest, OnlySharedLibrariesCountAsPlugins) {
  const support::TemporaryFolder folder;
  EXPECT_EQ(OrvikEnv::CreateOrvikEnvWithPluginPath(folder.path().c_str()), nullptr);
  for (const char* const name : {"a.so", "b.so.1", "c.txt"})
    support::writeFile(folder.path(name), "x");
  EXPECT_EQ(PluginLoader::SearchPlugin(folder.path()), std::vector{folder.path("a.so")});
  // The search now returns a.so, but its content is a single letter, so loading it fails.
  EXPECT_EQ(OrvikEnv::CreateOrvikEnvWithPluginPath(folder.path().c_str()), nullptr) << "no library";

  const std::string path = folder.path("config.xml");
  support::writeFile(path, R"(<OrvikEnv><AttrMgr path="a"/><AttrMgr path="b"/></OrvikEnv>)");
  OrvikConfigFile config;
  ASSERT_TRUE(config.Load(path));
  AttrMgrSetting setting;
  EXPECT_TRUE(setting.Parse(config.GetConfigHandle("OrvikEnv.AttrMgr")));
  EXPECT_EQ(setting.GetPluginPaths(), (std::vector<std::string>{"a", "b"}));
  EXPECT_EQ(OrvikEnv::CreateOrvikEnv(path.c_str()), nullptr);
}

TEST(AttrMgrTest, ALibrarysPluginsAreRegistered) {
  const support::TemporaryFolder folder;
  std::filesystem::copy_file(support::buildPath("tests/mapdb/libloadable_plugin.so"),
                             folder.path("a.so"));
  const std::string config = folder.path("config.xml");
  support::writeFile(config, "<OrvikEnv><AttrMgr path=\"" + folder.path() + "\"/></OrvikEnv>");
  EncodingInfo wanted;
  std::strcpy(wanted.name, "Loaded");
  wanted.version = 0x3000000;
  // Both environments exist before the first pass, so the second must still find the plugin after
  // the first has been released.
  for (OrvikEnv* const env : {OrvikEnv::CreateOrvikEnvWithPluginPath(folder.path().c_str()),
                              OrvikEnv::CreateOrvikEnv(config.c_str())}) {
    ASSERT_TRUE(env);
    EXPECT_TRUE(env->GetAttrMgr().FindEncoding(wanted));
    env->Release();
  }
}

// What AttrPlugin.h gives every plugin: at any bit, and nothing past the end.
TEST(AttrPluginTest, MeasuresDecodesAndCopiesAlike) {
  const AttrImpl<test_plugins::Number> codec;
  const AttrValuePtr value = MakeAttrValue(&codec, nullptr);
  const auto& number = static_cast<test_plugins::Number&>(*value);
  for (const size_t start : {0, 3, 7}) {
    BitWriter record;
    record.write(0, static_cast<unsigned>(start));
    record.write(0xBEEF, 16);
    BitSpan field(record.bytes().data(), record.bytes().size());
    field.skip(start);
    // The same field goes into three calls, so none of them may move the caller's position.
    EXPECT_EQ(codec.BitSize(nullptr, FeatureId(), field), 16);
    EXPECT_EQ(value->FromOrvik(FeatureId(), field), 16);
    EXPECT_EQ(number.GetNumber(), 0xBEEFu);
    OrvikMemoryFile copy(64);
    EXPECT_EQ(codec.CopyValue(&copy, field), 16);
    // The copy begins at bit 0 whatever start was, with the low byte first.
    EXPECT_EQ(std::memcmp(copy.GetBuffer(), "\xEF\xBE", 2), 0);
    EXPECT_TRUE(value->EqualToPlomb("48879", 5));
    EXPECT_FALSE(value->EqualToPlomb("48879", 0));

    // One byte less leaves too few bits for each start: with 3, the 19 bits fill three bytes, and
    // two bytes leave 13 after the skip.
    BitSpan cut(record.bytes().data(), record.bytes().size() - 1);
    cut.skip(start);
    EXPECT_EQ(codec.BitSize(nullptr, FeatureId(), cut), -1);
    EXPECT_EQ(value->FromOrvik(FeatureId(), cut), -1);
    EXPECT_EQ(number.GetNumber(), 0u) << "nothing of the last feature stays";
  }
}

}  // namespace
