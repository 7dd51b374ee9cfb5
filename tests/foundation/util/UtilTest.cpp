/*
 * Checks Util's helpers for numbers, text, paths, files, coordinates, distances and time, largely
 * with tables of inputs and results. Most cases depend on their arguments alone, but some touch
 * the whole process: ids are counted from its start, and the limit on file sizes and the current
 * folder stay changed after the tests that set them. Files are made in a temporary folder for each
 * test that needs them.
 */
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <climits>
#include <cmath>
#include <csignal>
#include <set>
#include <thread>

#include "foundation/util/FileSystem.h"
#include "foundation/util/Util.h"
#include "support/TemporaryFolder.h"

namespace {

using Qz::Common::Util;
using support::readFile;
using support::writeFile;

TEST(Util, ReadsWholeNumbers) {
  // The result tells whether the text was used up, and the value holds the digits up to the first
  // other character: "12a45" gives false and 12. A lone minus counts as whole, an empty text
  // doesn't, and neither a space nor a plus may lead.
  const struct {
    const char* text;
    bool whole;
    int64_t value;
  } cases[] = {
      {"2147483647", true, 2147483647},
      {"-7", true, -7},
      {"-", true, 0},
      {"", false, 0},
      {"12a45", false, 12},
      {" 5", false, 0},
      {"+5", false, 0},
      {"-3-", false, -3},
  };
  for (const auto& c : cases) {
    // No case expects 99, so the output is set on failure too.
    int32_t narrow = 99;
    int64_t wide = 99;
    EXPECT_EQ(Util::StrToInt(c.text, narrow), c.whole) << c.text;
    EXPECT_EQ(Util::StrToInt64(c.text, wide), c.whole) << c.text;
    EXPECT_EQ(narrow, c.value) << c.text;
    EXPECT_EQ(wide, c.value) << c.text;
  }
  int32_t wrapped;
  // -4294967297 is -2^32 - 1, whose low 32 bits are -1. The overflow isn't reported.
  EXPECT_TRUE(Util::StrToInt("-4294967297", wrapped));
  EXPECT_EQ(wrapped, -1);
}

TEST(Util, WritesNumbers) {
  std::string text = "old";
  Util::IntToStr(-5, text);
  EXPECT_EQ(text, "-5");
  // Takes 64 bits in spite of its name.
  EXPECT_EQ(Util::int32ToStr(LLONG_MIN), "-9223372036854775808");
  EXPECT_EQ(Util::uint64_tToStr(ULLONG_MAX), "18446744073709551615");
  // Six significant digits are kept, so 1234567 can't be read back exactly.
  EXPECT_EQ(Util::DoubleToStr(1234567.0), "1.23457e+06");
  EXPECT_EQ(Util::DoubleToStr(0.5), "0.5");
}

TEST(Util, ComparesAndCutsText) {
  EXPECT_TRUE(Util::Equal("aBc", "AbC"));
  EXPECT_FALSE(Util::Equal("abc", "ab"));
  EXPECT_TRUE(Util::Find("Hello World", "o w"));
  EXPECT_TRUE(Util::Find("", ""));
  // The characters alone decide: the letter makes it true, while digits only, or nothing, give
  // false.
  EXPECT_TRUE(Util::IsEncrypted("12a45"));
  EXPECT_FALSE(Util::IsEncrypted("12345") || Util::IsEncrypted(""));
  EXPECT_EQ(Util::GetLanguageDir("English|en_US"), "en_US");
  // With nothing behind the bar the whole text comes back.
  EXPECT_EQ(Util::GetLanguageDir("English|"), "English|");

  std::vector<std::string> pieces{"first"};
  // Pieces are added to those already there, and an empty one at the end is kept.
  Util::Split("a,b,", ",", pieces);
  // Just the first character of the separator cuts, so the space stays with "y".
  Util::Split("x, y", ", ", pieces);
  Util::Split("z", "", pieces);
  EXPECT_EQ(pieces, (std::vector<std::string>{"first", "a", "b", "", "x", " y", "z"}));
}

TEST(Util, TakesPathsApart) {
  // A slash at the end is ignored, and a bare name is its own folder. A backslash separates only
  // where there is no slash: "a\b" is cut, but "a\b/c" gives the folder "a\b".
  const struct {
    const char *path, *base, *folder;
  } cases[] = {
      {"a/b", "b", "a"},  {"a/b/", "b", "a"},       {"/file", "file", "/"},  {"/", "", "/"},
      {"a\\b", "b", "a"}, {"file", "file", "file"}, {"a\\b/c", "c", "a\\b"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Util::GetBaseName(c.path), c.base) << c.path;
    EXPECT_EQ(Util::GetDirName(c.path), c.folder) << c.path;
  }
  EXPECT_EQ(Util::ConcatenateUrlPath("http://h/", "/a"), "http://h/a");
  EXPECT_EQ(Util::ConcatenateUrlPath("http://h", "a"), "http://h/a");
  EXPECT_EQ(Util::ConcatenateUrlPath("http://h", "/a"), "http://h/a");
  EXPECT_EQ(Util::ConcatenateUrlPath("http://h", ""), "http://h");
}

TEST(Util, ReadsAndWritesFiles) {
  const support::TemporaryFolder folder;
  // Zero bytes show that the length counts and not the first terminator.
  const std::string content(40'000, '\0');
  EXPECT_TRUE(Util::WriteFileToPath(folder.path("a"), content));
  EXPECT_EQ(Util::ReadFileFromPath(folder.path("a")), content);
  EXPECT_EQ(Util::GetFileSize(folder.path("a")), 40'000);
  EXPECT_TRUE(Util::ReplaceFileAtPath(folder.path("a"), "new"));
  EXPECT_EQ(readFile(folder.path("a")), "new");

  // A missing file and a folder read like an empty file, so a caller can't tell them apart by the
  // result.
  EXPECT_EQ(Util::ReadFileFromPath(folder.path("b")), "");
  EXPECT_EQ(Util::ReadFileFromPath(folder.path()), "");
  EXPECT_EQ(Util::GetFileSize(folder.path("b")), 0);
  EXPECT_FALSE(Util::WriteFileToPath(folder.path("no/b"), ""));
}

TEST(Util, ReportsFilesThatDontFit) {
  const support::TemporaryFolder folder;
  writeFile(folder.path("a"), "old");
  // Writing beyond the limit raises SIGXFSZ, which ends the process by default. Ignored, it lets
  // the write fail with an error instead.
  std::signal(SIGXFSZ, SIG_IGN);
  const rlimit small{1000, RLIM_INFINITY};
  ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &small), 0);
  EXPECT_FALSE(Util::WriteFileToPath(folder.path("b"), std::string(2000, 'x')));
  // The old content survives a failed replacement, so it can't have been overwritten in place.
  EXPECT_FALSE(Util::ReplaceFileAtPath(folder.path("a"), std::string(2000, 'x')));
  EXPECT_EQ(readFile(folder.path("a")), "old");
}

TEST(Util, CopiesFolders) {
  const support::TemporaryFolder folder;
  writeFile(folder.path("from/sub/a"), "a");
  writeFile(folder.path("from/b"), "b");
  // "from2" begins with the text "from" but isn't inside that folder, so comparing the paths as
  // plain strings would refuse it.
  EXPECT_TRUE(Util::Copy(folder.path("from"), folder.path("from2")));
  EXPECT_EQ(readFile(folder.path("from2/sub/a")) + readFile(folder.path("from2/b")), "ab");
  EXPECT_TRUE(Util::Copy(folder.path("from/b"), folder.path("c")));
  EXPECT_EQ(readFile(folder.path("c")), "b");

  // This resolves to from/deep/copy, within the source, where a copy would go on to copy itself.
  EXPECT_FALSE(Util::Copy(folder.path("from"), folder.path("from/sub/../deep/copy")));
  std::filesystem::current_path(folder.path("from"));
  // A relative target has to be seen against the current folder, which is now the source. The
  // refusal comes before anything is made.
  EXPECT_FALSE(Util::Copy(folder.path("from"), "deep"));
  EXPECT_FALSE(std::filesystem::exists(folder.path("from/deep")));
  EXPECT_FALSE(Util::Copy(folder.path("missing"), folder.path("d")));
}

TEST(Util, ConvertsCoordinates) {
  // 1.9 hundred-thousandths of a degree are cut towards zero. Values out of range stop at the end
  // of int, and NaN gives 0.
  EXPECT_EQ(Util::ConvertCoordinate(0.000019), 1);
  EXPECT_EQ(Util::ConvertCoordinate(-0.000019), -1);
  EXPECT_EQ(Util::ConvertCoordinate(1e300), INT_MAX);
  EXPECT_EQ(Util::ConvertCoordinate(std::nan("")), 0);
  // An integer argument selects the way back to degrees.
  EXPECT_DOUBLE_EQ(Util::ConvertCoordinate(4530000), 45.3);
}

TEST(Util, MeasuresDistances) {
  EXPECT_NEAR(Util::GeoDistance(0, 0, 0, 1), 111'319, 1);
  EXPECT_NEAR(Util::GeoDistance(0, 0, 0, 180), M_PI * 6378137, 1);
  // Rounding can lift a cosine just above 1, where acos gives NaN; equal points have to give
  // exactly 0.
  for (int i = 0; i < 1000; ++i)
    ASSERT_EQ(Util::GeoDistance(i * 0.0897, i * 0.1793, i * 0.0897, i * 0.1793), 0);

  // The segment starts at the origin and its foot can't leave it: for (5, 4) the foot is the end
  // (2, 0), 3 and 4 away, thus 5. Degrees count the same in both directions, whatever the
  // latitude.
  const struct {
    double px, py, bx, by, footX, footY, degrees;
  } cases[] = {
      {1, 1, 2, 0, 1, 0, 1},
      {-3, 4, 2, 0, 0, 0, 5},
      {5, 4, 2, 0, 2, 0, 5},
      {3, 4, 0, 0, 0, 0, 5},  // no length
  };
  for (const auto& c : cases) {
    double footX, footY;
    EXPECT_NEAR(Util::GetDistanceToLine(c.px, c.py, 0, 0, c.bx, c.by, footX, footY),
                c.degrees * 111'316, 0.001);
    EXPECT_EQ(footX, c.footX);
    EXPECT_EQ(footY, c.footY);
  }
}

TEST(Util, TellsTheTime) {
  const int now = Util::GetTimestamp();
  EXPECT_NEAR(now, static_cast<double>(std::time(nullptr)), 1);
  const int64_t inMs = Util::GetTimestampInMs();
  // The time in milliseconds has the resolution of whole seconds.
  EXPECT_EQ(inMs % 1000, 0);
  EXPECT_NEAR(static_cast<double>(inMs / 1000), now, 1);
}

TEST(Util, NeverGivesAnIdTwice) {
  // Holds only if nothing in this process has asked for an id before.
  EXPECT_EQ(Util::GetUniqueId(), 1);
  std::vector<int> ids[4];
  {
    std::vector<std::jthread> threads;
    // Each thread fills a vector of its own, so the ids need no lock here, and the threads are
    // joined at the closing brace before the vectors are read.
    for (auto& own : ids)
      threads.emplace_back([&own] {
        for (int i = 0; i < 1000; ++i) own.push_back(Util::GetUniqueId());
      });
  }
  std::set<int> all;
  for (const auto& own : ids) all.insert(own.begin(), own.end());
  EXPECT_EQ(all.size(), 4000u);
}

}  // namespace
