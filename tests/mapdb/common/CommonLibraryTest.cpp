/*
 * Tests the helpers for paths, strings, directories and files, the XML settings reader and the
 * record of the last error. The tests that need files create them in a temporary folder of their
 * own, so they share no state and can run in any order. Settings are loaded from a file first and
 * then reached through handles, which follow dotted paths from element to element.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "mapdb/common/OrvikConfig.h"
#include "mapdb/common/OrvikLastError.h"
#include "mapdb/common/QzDirUtil.h"
#include "mapdb/common/QzFile.h"
#include "mapdb/common/QzString.h"
#include "support/TemporaryFolder.h"

namespace {

using namespace Qz::MapDb;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

TEST(CommonLibraryTest, PathsAreJoinedWithOneSlash) {
  EXPECT_EQ(qz_join_path("dir", "./name"), "dir/name");
  EXPECT_EQ(qz_join_path("dir/", "name"), "dir/name");
  // A second part that starts with a slash is absolute and replaces the first.
  EXPECT_EQ(qz_join_path("dir", "/name"), "/name");
  EXPECT_EQ(qz_join_path("", "name"), "name");
  EXPECT_EQ(qz_join_path("dir", ""), "dir");
}

TEST(CommonLibraryTest, DelimitersGoAndNumbersGrowTogether) {
  // Hyphens, dots and commas are dropped, spaces between two numbers go too, and other runs of
  // spaces shrink to one. The result tells whether any text is left, not whether something
  // changed: the last case is emptied and gives false.
  const struct {
    const char *text, *result;
    bool any;
  } cases[] = {{"12-34 56", "123456", true},
               {"a.b  7 c", "ab 7 c", true},
               {" 1 a 2 3", "1 a 23", true},
               {"-.,", "", false}};
  for (const auto& test : cases) {
    std::string text = test.text;
    EXPECT_EQ(qz_EraseDelim(text), test.any) << test.text;
    EXPECT_EQ(text, test.result);
  }
  std::string dots = "..";
  // The replacement contains the searched dot, so the search must go on behind the inserted text.
  // Otherwise it would find its own dot again and never finish.
  EXPECT_TRUE(QzDirUtil::StringReplaceAll(dots, ".", "\\."));
  EXPECT_EQ(dots, "\\.\\.");
}

TEST(CommonLibraryTest, WildcardsMatchWholeNamesInAnyCase) {
  const support::TemporaryFolder folder;
  for (const char* const name : {"a.txt", "B.TXT", "b.txt.old", "abc", "ab"})
    support::writeFile(folder.path(name), "");
  ASSERT_TRUE(QzDirUtil::CreateFullPath(folder.path("sub/deep")));
  // A path that already exists counts as success.
  EXPECT_TRUE(QzDirUtil::CreateFullPath(folder.path("sub/deep")));
  std::vector<std::string> names;
  EXPECT_TRUE(QzDirUtil::GetFilesNameWithWildcard(folder.path().c_str(), "*.txt", names));
  EXPECT_THAT(names, UnorderedElementsAre("a.txt", "B.TXT"));
  // Each question mark stands for exactly one character, so ab is too short and a.txt too long.
  // The names found before are replaced.
  EXPECT_TRUE(QzDirUtil::GetFilesNameWithWildcard(folder.path().c_str(), "a??", names));
  EXPECT_THAT(names, ElementsAre("abc"));
  EXPECT_FALSE(QzDirUtil::GetFilesNameWithWildcard(folder.path().c_str(), "(", names));
  EXPECT_FALSE(QzDirUtil::GetFilesNameWithWildcard(folder.path("none").c_str(), "*", names));

  EXPECT_TRUE(QzDirUtil::QzCopyFile(folder.path("a.txt"), folder.path("sub/deep/copy")));
  // DeleteDir refuses a directory that still has contents, here deep with the copied file.
  EXPECT_FALSE(QzDirUtil::DeleteDir(folder.path("sub")));
  EXPECT_TRUE(QzDirUtil::DeleteDirRecursively(folder.path("sub")));
  EXPECT_FALSE(QzDirUtil::IsExist(folder.path("sub")));
}

TEST(CommonLibraryTest, FilesAreReadByLinesAndPositions) {
  const support::TemporaryFolder folder;
  const std::string path = folder.path("lines");
  QzFileWriter writer;
  ASSERT_TRUE(writer.Open(path, true, false));
  writer << "one\r\ntwo";
  writer.Close();
  // The last argument makes Open append; without it, the second text would replace the first.
  ASSERT_TRUE(writer.Open(path, true, true));
  writer << "\n\nend";
  EXPECT_TRUE(writer.Close());

  QzFileReader reader;
  ASSERT_TRUE(reader.Open(path));
  char line[8];
  // ReadLine drops the line feed but keeps the carriage return. With a size of 3 it returns two
  // characters and the closing zero, and the next call goes on within the same line.
  EXPECT_STREQ(reader.ReadLine(line, sizeof line), "one\r");
  EXPECT_STREQ(reader.ReadLine(line, 3), "tw");
  EXPECT_STREQ(reader.ReadLine(line, sizeof line), "o");
  // A null result therefore does not prove that the file has ended.
  EXPECT_EQ(reader.ReadLine(line, sizeof line), nullptr) << "an empty line";
  // Moves to three bytes before the end, where the word end begins.
  EXPECT_EQ(reader.Seek(-3, 2), 0);
  EXPECT_EQ(reader.Read(line, sizeof line), 3u);
  EXPECT_EQ(reader.ReadByte(), -1);
  EXPECT_EQ(reader.ReadAt(line, 3, 0), 3u);
  EXPECT_EQ(std::string(line, 3), "one");
}

TEST(OrvikConfigTest, FindsSettingsByPathAndConvertsThem) {
  const support::TemporaryFolder folder;
  const std::string path = folder.path("config.xml");
  support::writeFile(path, R"(<Root a="TRUE" n="12ab" d=" -1.5e1x" e="" list="a, b,,c">
      <Item v="1"><Only/></Item><Item v="2"><Other x="5"/></Item></Root>)");
  OrvikConfigFile config;
  EXPECT_FALSE(config.Load(folder.path("none")));
  ASSERT_TRUE(config.Load(path));

  const OrvikConfigHandle root = config.GetConfigHandle("Root");
  bool flag = false;
  int32_t number = 0;
  double decimal = 0;
  std::vector<std::string> pieces;
  EXPECT_TRUE(root.GetSetting("a", flag) && flag);
  EXPECT_FALSE(root.GetSetting("n", flag));
  // Numbers are read as far as they go: 12ab gives 12, and the decimal below skips its leading
  // space and stops at the x. Empty text is no number.
  EXPECT_TRUE(root.GetSetting("n", number) && number == 12);
  EXPECT_FALSE(root.GetSetting("e", number));
  EXPECT_TRUE(root.GetSetting("d", decimal) && decimal == -15);
  EXPECT_TRUE(root.GetSetting("list", pieces));
  // Pieces are neither trimmed nor dropped when empty, but a setting that is empty as a whole
  // gives no pieces at all.
  EXPECT_THAT(pieces, ElementsAre("a", " b", "", "c"));
  EXPECT_TRUE(root.GetSetting("e", pieces) && pieces.empty());

  const OrvikConfigHandle item = config.GetConfigHandle("Root.Item");
  EXPECT_STREQ(item.GetSetting("v"), "1");
  EXPECT_STREQ(item.GetSiblingHandle("Item").GetSetting("v"), "2");
  // A path goes through the first element of each name. Other lies in the second Item and is not
  // found.
  EXPECT_TRUE(config.GetConfigHandle("Root.Item.Other").IsEmpty());
  const OrvikXmlHandle deep = item.GetChildHandle().ToXmlHandle();
  EXPECT_EQ(deep.GetHandle("Root.Item").ToElement(), item.ToXmlHandle().ToElement());
  EXPECT_TRUE(deep.GetHandle("Item").IsEmpty()) << "paths begin at the document";

  // The last part of an override's path names the attribute and the parts before it the element.
  // Load fails when that element does not exist.
  EXPECT_TRUE(config.Load(path, {{"Root.Item.v", "9"}}));
  EXPECT_STREQ(config.FindSetting("Root.Item", "v"), "9");
  EXPECT_FALSE(config.Load(path, {{"Root.None.v", "9"}}));
}

TEST(OrvikConfigTest, RefusesWhatWouldUseUpTheStack) {
  // The start is repeated count times, then the end count times, so count is the depth wherever
  // start opens one element that end closes. A depth of 100 loads and 101 does not, while the 1000
  // repetitions of closed elements lie side by side and load. Ends that come before their starts
  // earn no extra depth. In the case with 0xC3, the byte that begins a two-byte UTF-8 character is
  // followed by a quote.
  const struct {
    const char *start, *end;
    int count;
    bool loads;
  } cases[] = {{"<a>", "</a>", 100, true},
               {"<a>", "</a>", 101, false},
               {"<a>", "", 100000, false},
               {"<a b='>'/><a></a>", "", 1000, true},
               // What only looks like an end:
               {"<a b='/>'>", "</a>", 101, false},
               {"<a b=\"</a>\">", "</a>", 101, false},
               {"<a><!-- </a> -->", "</a>", 101, false},
               {"<a><![CDATA[</a>]]>", "</a>", 101, false},
               {"<a b='\xC3'></a><a b='", "'/>", 101, false},
               {"</a>", "<a>", 101, false},
               // or like a start
               {"<!-- <a> --><?a '<a>'?><b/>", "", 101, true}};
  const support::TemporaryFolder folder;
  for (const auto& test : cases) {
    std::string text;
    for (const char* const part : {test.start, test.end})
      for (int i = 0; i < test.count; ++i) text += part;
    support::writeFile(folder.path("config.xml"), text);
    EXPECT_EQ(OrvikConfigFile().Load(folder.path("config.xml")), test.loads) << test.start;
  }
}

TEST(OrvikLastErrorTest, KeepsTheTextCut) {
  OrvikLastError error;
  // Of the 2000 characters the first 1023 are kept; the overlong text is no failure.
  error.SetLastErrorInfo(5, "%s", std::string(2000, 'x').c_str());
  EXPECT_EQ(error.GetLastErrorCode(), 5u);
  EXPECT_EQ(error.GetLastErrorDetail().size(), 1023u);
  EXPECT_GT(error.GetLastErrorTime().GetYear(), 100);
}

}  // namespace
