#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <thread>

#include "mapdb/common/Bits.h"
#include "mapdb/query/OrvikDataset.h"
#include "mapdb/query/SmallDatabase.h"
#include "mapdb/query/TestPlugins.h"
#include "support/Bytes.h"
#include "support/TemporaryFolder.h"
#include "support/UnreadableFile.h"

namespace {

using namespace small_database;
using namespace test_plugins;
using testing::ElementsAre;

// Feature i has the number 100 + i, no number when i is odd, and a link to the feature before it.
FeatureSet numbers(uint32_t count, bool twoLevels) {
  FeatureSet set{.type = "NO",
                 .columns = {{"Bits", "TestBits"},
                             {"Number", "TestNumber"},
                             {"Linked", "TestLinked"},
                             {"ShapePoint", "TestPoint"}},
                 .masks = {"\x0F", "\x0D"},
                 .twoLevels = twoLevels,
                 .blockSize = 300};
  for (uint32_t i = 0; i < count; ++i) {
    BitWriter record;
    record.write(i % 8, 3);
    if (i % 2 == 0) record.write(100 + i, 16);
    record.align();
    record.write(i >= 2 ? i - 2 : 0, 32);
    record.write(1, 16);
    record.write(i % 1000, 16);
    record.write(i / 1000, 16);
    set.features.push_back({static_cast<uint8_t>(i % 2), record.bytes()});
  }
  return set;
}

const std::vector<TypeNames> declaredTypes = {
    {"NO", {"ShapePoint", "Linked", "Number", "Bits", "More"}}};

class ReaderTest : public testing::Test {
 protected:
  // Writes the data files and their group, and opens it.
  uint32_t open(std::vector<GroupEntry> files,
                const std::vector<TypeNames>& types = declaredTypes) {
    for (const GroupEntry& file : files) support::writeFile(folder.path(file.name), file.bytes);
    support::writeFile(folder.path("map.grp"), groupFile(files, types));
    return dataset.OpenGrpFile(folder.path("map.grp"), ORVIK_OPEN_MODE::File);
  }

  OrvikReader& reader() {
    if (!borrowed) borrowed = dataset.GetOrvikReader();
    return *borrowed;
  }

  // What the attribute of a feature says, "-" when it has none.
  std::string value(const FeatureId& id, const char* name) {
    AttrValue* const found = reader().GetFeatureAttribute(id, reader().GetAttrId("NO", name));
    return found ? std::to_string(dynamic_cast<NumberFamily&>(*found).GetNumber()) : "-";
  }

  support::TemporaryFolder folder;
  Environment environment;
  OrvikDataset dataset{environment};
  OrvikReader* borrowed = nullptr;
};

struct Caches {
  const char* name;
  bool twoLevels;
  size_t file, feature;
};

class ReaderCacheTest : public ReaderTest, public testing::WithParamInterface<Caches> {};

TEST_P(ReaderCacheTest, AttributesAreFoundWhateverTheCachesHold) {
  constexpr uint32_t count = 700;
  const bool twoLevels = GetParam().twoLevels;
  dataset.fileCacheBytes = GetParam().file;
  dataset.featureCacheBytes = GetParam().feature;
  ASSERT_EQ(open({{"a", dataFile({numbers(count, twoLevels)})}}), 0u);

  for (const uint32_t step : {1u, 257u}) {
    for (uint32_t n = 0, i = 0; n < count; ++n, i = (i + step) % count) {
      const FeatureId id{0, twoLevels ? (i / 300) << 24 | i % 300 : i};
      SCOPED_TRACE(i);
      ASSERT_EQ(value(id, "Bits"), std::to_string(i % 8));
      ASSERT_EQ(value(id, "Number"), i % 2 ? "-" : std::to_string(100 + i));
      ASSERT_EQ(value(id, "More"), "-");
      // A link reads the linked feature, of the first block, in the middle of its own decode.
      const bool linked = i < 2 || (i % 2 == 0 && (!twoLevels || i < 302));
      ASSERT_EQ(value(id, "Linked"), linked ? std::to_string(i < 2 ? 101 : 99 + i) : "-");
      ASSERT_EQ(value(id, "Bits"), std::to_string(i % 8));
    }
  }
  EXPECT_EQ(value({0, twoLevels ? 2u << 24 | 100 : count}, "Bits"), "-") << "behind the last";
  EXPECT_EQ(value({1, 0}, "Bits"), "-");
}

INSTANTIATE_TEST_SUITE_P(Caches, ReaderCacheTest,
                         testing::Values(Caches{"None", false, 0, 0},
                                         Caches{"Pages", false, 1 << 20, 0},
                                         Caches{"BlocksWithout", true, 0, 0},
                                         Caches{"BlocksWithOnePage", true, 16384, 0},
                                         Caches{"Blocks", true, 0, 1 << 20},
                                         Caches{"BlocksOneAtATime", true, 0, 6000},
                                         Caches{"BlocksWithoutFeatures", true, 0, 2000}),
                         [](const auto& test) { return test.param.name; });

TEST_F(ReaderTest, FilesThatCouldNotBeOpenedAreTriedAgain) {
  ASSERT_EQ(open({{"a", dataFile({numbers(10, false)})}}), 0u);
  {
    const support::UnreadableFile unreadable(folder.path("a"));
    EXPECT_EQ(value({0, 2}, "Number"), "-");
  }
  EXPECT_EQ(value({0, 2}, "Number"), "102");
}

TEST_F(ReaderTest, SeveralAttributesAreReadAtOnceInAnyOrder) {
  ASSERT_EQ(open({{"a", dataFile({numbers(10, false)})}}), 0u);
  const auto id = [this](const char* name) { return reader().GetAttrId("NO", name); };
  const uint32_t wanted[] = {id("Linked"), id("More"), id("Bits"), noAttrId, id("Linked"), 200};
  AttrValue* found[6];
  ASSERT_TRUE(reader().GetFeatureAttributes({0, 6}, wanted, 6, found));
  EXPECT_EQ(static_cast<Linked*>(found[0])->GetNumber(), 105u);
  EXPECT_EQ(static_cast<Bits*>(found[2])->GetNumber(), 6u);
  EXPECT_EQ(found[4], found[0]);
  for (const int i : {1, 3, 5}) EXPECT_EQ(found[i], nullptr);
  EXPECT_FALSE(reader().GetFeatureAttributes({0, 6}, wanted, 129, found));
  EXPECT_FALSE(reader().GetFeatureAttributes({0, 10}, wanted, 6, found));

  EXPECT_TRUE(reader().IsAttrExist({0, 6}, id("Number")));
  EXPECT_FALSE(reader().IsAttrExist({0, 7}, id("Number")));
  EXPECT_EQ(reader().CheckFeatId({0, 9}), 0u);
  EXPECT_EQ(reader().CheckFeatId({0, 10}), ResultCode::noSuchFeature);
  EXPECT_EQ(reader().CheckFeatId({0, noFeatIndex}), ResultCode::noSuchFeature);
  EXPECT_EQ(reader().CheckFeatId({7, 0}), ResultCode::unreadable);
  EXPECT_STREQ(reader().GetFileName({0, 0}), "a");
  EXPECT_STREQ(reader().GetAttrName("NO", id("Bits")), "Bits");
  EXPECT_EQ(reader().GetAttrName("NO", 5), nullptr);
  EXPECT_STREQ(reader().GetAttrTypeName("NO", id("Bits")), "number");
  EXPECT_EQ(reader().CheckAttrIndex("NO", id("Bits")), 2u);
}

TEST_F(ReaderTest, AFieldLeftUnreadDoesNotShiftTheNext) {
  struct Unread : Bits {
    int32_t FromOrvik(const FeatureId&, BitSpan) override { return 0; }
  } unread;
  ASSERT_EQ(open({{"a", dataFile({numbers(10, false)})}}), 0u);
  ASSERT_EQ(reader().Decode({0, 6}, reader().GetAttrId("NO", "Bits"), &unread), 0);
  EXPECT_EQ(value({0, 6}, "Number"), "106");
}

TEST_F(ReaderTest, ValuesInTheObjectCacheStay) {
  ASSERT_EQ(open({{"a", dataFile({numbers(10, false)})}}), 0u);
  const uint32_t attr = reader().GetAttrId("NO", "Number");
  const auto read = [&](uint32_t i) { return reader().GetFeatureAttribute({0, i}, attr); };
  EXPECT_EQ(read(0), read(2)) << "one object serves all features";
  ASSERT_TRUE(reader().AddAttrObjectCache("NO", "Number", 2));
  AttrValue* const first = read(0);
  AttrValue* const second = read(2);
  EXPECT_NE(first, second);
  EXPECT_EQ(read(0), first);
  EXPECT_EQ(read(4), second) << "the object unused for longest";
  EXPECT_EQ(static_cast<Number*>(first)->GetNumber(), 100u);
  EXPECT_EQ(read(1), nullptr);
  EXPECT_EQ(read(1), nullptr);
}

TEST_F(ReaderTest, AnObjectInTheCacheStaysWhileItIsFilled) {
  // Each feature's number is made of the one before, and the first has none.
  const FeatureSet chain{.type = "NO",
                         .columns = {{"Number", "TestLinked"}},
                         .features = {{1, ""}, {0, words(0, 1)}, {0, words(1, 1)}},
                         .masks = {std::string("\x01"), std::string(1, 0)}};
  ASSERT_EQ(open({{"a", dataFile({chain})}}), 0u);
  ASSERT_TRUE(reader().AddAttrObjectCache("NO", "Number", 1));
  EXPECT_EQ(value({0, 2}, "Number"), "-");
}

TEST_F(ReaderTest, AGroupFileOpensAllOrNothing) {
  const std::string good = dataFile({numbers(4, false)});
  const std::string other = dataFile({numbers(5, false)});
  const std::string empty(16, 0);
  const struct {
    const char* fault;
    GroupEntry entry;
    std::string stored;  // as file "b"
    uint32_t result;
  } cases[] = {{"wrong digest", {"b", other}, good, ResultCode::badGroupFile},
               {"too few sets", {"b", good, 2}, good, ResultCode::badGroupFile},
               {"unknown kind", {"b", good, 1, 2}, good, ResultCode::badGroupFile},
               {"outside", {"sub/../../b", good}, good, ResultCode::badGroupFile},
               {"absolute", {"/b", good}, good, ResultCode::badGroupFile},
               {"no header", {"b", empty}, empty, ResultCode::badData}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.fault);
    support::writeFile(folder.path("a"), other);
    support::writeFile(folder.path("b"), test.stored);
    support::writeFile(folder.path("map.grp"),
                       groupFile({{"a", other}, test.entry}, declaredTypes));
    EXPECT_EQ(dataset.OpenGrpFile(folder.path("map.grp"), ORVIK_OPEN_MODE::File), test.result);
  }
  EXPECT_EQ(open({{"a", good}}, {{"NO", {"Bits"}}}), ResultCode::badGroupFile) << "unlisted names";

  // What failed leaves nothing behind: file 0 is now another one.
  ASSERT_EQ(open({{"b", good}, {"a", other}}), 0u);
  EXPECT_EQ(value({0, 3}, "Bits"), "3");
  EXPECT_EQ(value({0, 4}, "Bits"), "-");
  EXPECT_EQ(value({1, 4}, "Bits"), "4");
  EXPECT_EQ(open({{"a", good}}), ResultCode::alreadyOpen);
}

TEST_F(ReaderTest, AMissingPluginIsNamed) {
  FeatureSet set = numbers(1, false);
  set.columns[0].version = 0x3010000;
  EXPECT_EQ(open({{"a", dataFile({set})}}), ResultCode::noPlugin);
  EXPECT_EQ(dataset.GetLastErrorInfo().GetLastErrorDetail(),
            "[ERROR] Cannot found plugin: [Name]: TestBits\t[Version]: 3010000");
}

TEST_F(ReaderTest, TaggedFilesOpenOnDemandInActiveRegions) {
  const std::string data = dataFile({numbers(4, false)});
  ASSERT_EQ(open({{"a", data}, {"e", data, 1, 1, "east"}, {"w", data, 1, 1, "west"}}), 0u);
  const OrvikFileManager& files = dataset.GetFileManager();
  const auto count = [this](const char* tags) {
    ResultSet results;
    reader().Query(results, "NO", true, nullptr, nullptr, tags);
    int found = 0;
    while (results.Next(false)) ++found;
    return found;
  };
  EXPECT_EQ(files.GetTagFileStatus(1), OrvikTagFileInfo::NotOpen);
  EXPECT_EQ(count(""), 4);
  EXPECT_EQ(count(",east,,north"), 8);
  EXPECT_EQ(files.GetTagFileStatus(1), OrvikTagFileInfo::Open);
  EXPECT_EQ(files.GetTagFileStatus(2), OrvikTagFileInfo::NotOpen);
  EXPECT_EQ(count("north"), 4) << "files without a tag always count";

  dataset.SetActiveRegion({"east"});
  EXPECT_EQ(dataset.OpenFileByTag("west"), ResultCode::nothingToOpen);
  EXPECT_EQ(value({2, 0}, "Bits"), "-");
  dataset.SetActiveRegion({"east", "west"});
  EXPECT_EQ(value({2, 3}, "Bits"), "3") << "a feature opens its file";
  EXPECT_EQ(dataset.OpenFileByFSID(2), ResultCode::nothingToOpen);
  EXPECT_EQ(dataset.OpenFileByTag("north"), ResultCode::badArgument);
  EXPECT_EQ(count(nullptr), 12);
}

TEST_F(ReaderTest, AWrongFileIsReadOnceAndForgottenWhenTheRightOneComes) {
  namespace fs = std::filesystem;
  const std::string right = dataFile({numbers(8, false)}), path = folder.path("e");
  ASSERT_EQ(open({{"e", right, 1, 1, "east"}}), 0u);
  support::writeFile(path, std::string(right.size(), 0));
  EXPECT_EQ(value({0, 7}, "Bits"), "-");

  // Only a second look into the file would show this change.
  const fs::file_time_type written = fs::last_write_time(path);
  support::writeFile(path, right);
  fs::last_write_time(path, written);
  EXPECT_EQ(value({0, 7}, "Bits"), "-");

  support::writeFile(path, dataFile({numbers(4, false)}));
  support::writeFile(folder.path("download"), right);
  fs::rename(folder.path("download"), path);
  EXPECT_EQ(value({0, 7}, "Bits"), "7");
}

TEST_F(ReaderTest, NotesHaveLimits) {
  const auto notes = [this](uint16_t count, const std::string& bytes) {
    std::string block;
    AppendLittle(block, count);
    OrvikReader single(environment, true);
    const std::string path = folder.path("notes");
    support::writeFile(path, dataFile({numbers(1, false)}, block + bytes));
    EXPECT_EQ(single.OpenFile(path, ORVIK_OPEN_MODE::File), 0u);
    std::vector<std::string> found;
    for (const Note& note : single.GetNotes(0)) found.push_back(note.name + "=" + note.value);
    return found;
  };
  const std::string one = std::string("name\0value\0", 11);
  EXPECT_THAT(notes(1, one), ElementsAre("name=value"));
  EXPECT_EQ(notes(1, std::string(15, 'n') + '\0' + std::string(239, 'v') + '\0').size(), 1u);
  EXPECT_THAT(notes(1, std::string(16, 'n') + one), ElementsAre());
  EXPECT_THAT(notes(1, std::string("n\0", 2) + std::string(240, 'v') + '\0'), ElementsAre());
  std::string many;
  for (int i = 0; i < 65; ++i) many += one;
  EXPECT_EQ(notes(64, many).size(), 64u);
  EXPECT_EQ(notes(65, many).size(), 0u);
}

TEST_F(ReaderTest, IntegrityIsCheckedOnDemand) {
  const std::string good = dataFile({numbers(1, false)}), path = folder.path("file");
  std::string changed = good;
  changed[40] ^= 1;
  const struct {
    std::string bytes;
    uint32_t quick, full;
  } cases[] = {{good, 0, 0},
               {changed, 0, ResultCode::badData},
               {good + "x", ResultCode::tooShort, ResultCode::tooShort},
               {"x" + good.substr(1), ResultCode::badData, ResultCode::badData},
               {good.substr(0, 27), ResultCode::tooShort, ResultCode::tooShort}};
  for (const auto& test : cases) {
    support::writeFile(path, test.bytes);
    EXPECT_EQ(OrvikReader::VerifyFileIntegrity(path, false), test.quick);
    EXPECT_EQ(OrvikReader::VerifyFileIntegrity(path, true), test.full);
  }
  EXPECT_EQ(OrvikReader::VerifyFileIntegrity(folder.path("none"), true), ResultCode::noSuchFile);
  support::writeFile(path, good);
  bool first = false;
  uint32_t a = 0, b = 0, c = 0;
  EXPECT_EQ(OrvikReader::GetFileVersion(path, first, a, b, c), 0u);
  EXPECT_TRUE(first && a == 0x01000000 && b == 7 && c == 8);
}

TEST_F(ReaderTest, DatasetsAreFoundByNameAndReadersAreLentAgain) {
  OrvikDatasetPool& pool = *OrvikDatasetPool::GetInstance();
  EXPECT_EQ(pool.CreateDataset(environment)->GetName(), "anonymous_1");
  EXPECT_EQ(pool.CreateDataset(environment)->GetName(), "anonymous_2");
  pool.Remove("anonymous_1");
  EXPECT_EQ(pool.CreateDataset(environment)->GetName(), "anonymous_1");
  OrvikDataset* const named = pool.CreateDataset("x", environment);
  EXPECT_EQ(pool.GetDataset("x"), named);
  EXPECT_EQ(pool.CreateDataset(named->GetName(), environment)->GetName(), "x");
  for (const char* const name : {"x", "anonymous_1", "anonymous_2"}) pool.Remove(name);
  EXPECT_EQ(pool.GetDataset("x"), nullptr);

  ASSERT_EQ(open({{"a", dataFile({numbers(1, false)})}}), 0u);
  OrvikReader* const first = dataset.GetOrvikReader();
  OrvikReader* const second = dataset.GetOrvikReader();
  EXPECT_NE(first, second);
  dataset.ReleaseOrvikReader(first, false);
  EXPECT_EQ(dataset.GetOrvikReader(), first);
  dataset.ReleaseOrvikReader(first, true);
  dataset.ReleaseOrvikReader(second, true);
}

TEST_F(ReaderTest, ThreadsOpenFilesSideBySide) {
  const std::string data = dataFile({numbers(50, false)});
  std::vector<GroupEntry> entries;
  for (int i = 0; i < 8; ++i)
    entries.push_back({std::to_string(i), data, 1, 1, "t" + std::to_string(i)});
  ASSERT_EQ(open(entries), 0u);
  std::vector<std::thread> threads;
  for (uint16_t t = 0; t < 4; ++t)
    threads.emplace_back([&, t] {
      for (uint16_t i = 0; i < 16; ++i) {
        OrvikReader* const own = dataset.GetOrvikReader();
        const uint32_t attr = own->GetAttrId("NO", "Bits");
        const FeatureId id{static_cast<uint16_t>((i + 2 * t) % 8), 7};
        AttrValue* const found = own->GetFeatureAttribute(id, attr);
        ASSERT_TRUE(found);
        EXPECT_EQ(static_cast<Bits*>(found)->GetNumber(), 7u);
        own->GetLastErrorInfo();
        dataset.ReleaseOrvikReader(own, i % 5 == 0);
      }
    });
  for (std::thread& thread : threads) thread.join();
}

}  // namespace
