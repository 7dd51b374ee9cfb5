/*
 * Checks reading, editing and writing of group files, which list data files and the attribute
 * names of feature types. The expected bytes come from the small_database helper, so GroupMgr is
 * compared with a second writer and not just with itself. The fixture's open puts bytes into a
 * temporary file and returns the result code of opening it, which the damage tests rely on.
 */
#include <gtest/gtest.h>

#include "mapdb/common/ResultCode.h"
#include "mapdb/files/GroupMgr.h"
#include "mapdb/query/SmallDatabase.h"
#include "support/Bytes.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace Qz::MapDb;

class GroupFileTest : public testing::Test {
 protected:
  uint32_t open(const std::string& bytes, GroupMgr& group) {
    support::writeFile(path, bytes);
    return group.OpenFile(path);
  }

  support::TemporaryFolder folder;
  // Built from folder, which therefore has to be declared first.
  const std::string path = folder.path("map.grp");
  const std::string data = std::string(16, 'd');
};

TEST_F(GroupFileTest, WritesWhatTheFormatSays) {
  const std::string expected =
      small_database::groupFile({{"a.orvik", data, 3, 0, "east"}, {"b.orvik", data, 1, 1, ""}},
                                {{"RF", {"ShapeLine", "RA"}}, {"PF", {"Name"}}});
  GroupMgr group;
  ASSERT_EQ(open(expected, group), ResultCode::success);
  ASSERT_TRUE(group.IsOpen());
  ASSERT_EQ(group.files.GetRecords().size(), 2u);
  const FileRecord& first = group.files.GetRecords()[0];
  EXPECT_EQ(first.name + first.tag, "a.orvikeast");
  EXPECT_EQ(first.featSetCount, 3);
  EXPECT_EQ(group.files.GetRecords()[1].kind, FileRecord::OnDemand);
  // The index counts from 0 in the order of the list, where RA follows ShapeLine.
  EXPECT_EQ(group.attributes.GetAttrNameList("RF")->FindName("RA"), 1u);
  EXPECT_EQ(group.attributes.GetAttrNameList("XX"), nullptr);

  const std::string copy = folder.path("copy.grp");
  ASSERT_TRUE(group.WriteToFile(copy));
  EXPECT_EQ(support::readFile(copy), expected);
  EXPECT_FALSE(GroupMgr().WriteToFile(copy)) << "without any file";
}

TEST_F(GroupFileTest, ListsAreEditedByName) {
  FileRecordList files;
  FileRecord record;
  record.name = "a";
  EXPECT_TRUE(files.AddTail(record));
  EXPECT_FALSE(files.AddTail(record));
  // A tag may have 63 characters and no more.
  EXPECT_TRUE(files.UpdateFileTag(0, std::string(63, 't')));
  EXPECT_FALSE(files.UpdateFileTag(0, std::string(64, 't')));
  EXPECT_FALSE(files.UpdateMd5(1, {}));

  AttrNameList names;
  for (const char* const name : {"a", "b", "a", "c"}) names.AddName(name);
  // Leaves b and c: no second a may survive one removal, and c moves up to index 1.
  names.RemoveName("a");
  EXPECT_EQ(names.GetNameCount(), 2u);
  EXPECT_EQ(names.FindName("c"), 1u);
  FeatAttrList list;
  list.AddAttrNameList("RF", names);
  names.AddName("d");
  list.AddAttrNameList("RF", names);
  // The second list for RF has b, c and d, and the names known from the first must not count
  // twice.
  EXPECT_EQ(list.GetAttrNameList("RF")->GetNameCount(), 3u);
  for (int i = 0; i < 256; ++i) names.AddName(std::to_string(i));
  list.AddAttrNameList("RF", names);
  GroupMgr group;
  // With a file record present, the refusal below cannot come from an empty file list.
  group.files = files;
  group.attributes = list;
  EXPECT_FALSE(group.WriteToFile(path)) << "more names than the file can count";
}

TEST_F(GroupFileTest, RefusesDamage) {
  std::vector<small_database::TypeNames> types(130, {"RF", {"a"}});
  // The digest begins at a whole page: 16 + 2 + 148 + 2 + n * 19 + n * 33 = 4096.
  types.resize((4096 - 168) / 52);
  types[0].attributes.resize(1 + (4096 - 168 - types.size() * 52) / 32, "b");
  const std::string good = small_database::groupFile({{"a", data}}, types);
  GroupMgr group;
  // Bytes after the end of the group data are tolerated.
  EXPECT_EQ(open(good + "more", group), ResultCode::success);

  const std::string small = small_database::groupFile({{"a", data}}, {{"RF", {"a"}}});
  support::feedDamaged(small, [&](const std::string& damaged) {
    // A fresh object for each damaged input, so IsOpen cannot reflect an earlier success.
    GroupMgr other;
    EXPECT_TRUE(ResultCode::failed(open(damaged, other)));
    EXPECT_FALSE(other.IsOpen());
  });
  // The two records share a name, which is refused on reading just as AddTail refuses it.
  EXPECT_EQ(open(small_database::groupFile({{"a", data}, {"a", data}}, types), group),
            ResultCode::badGroupFile);
  EXPECT_EQ(group.OpenFile(folder.path("none")), ResultCode::cannotOpen);
}

}  // namespace
