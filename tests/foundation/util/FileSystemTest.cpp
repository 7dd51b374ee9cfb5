/*
 * Checks the file system helpers against real files in temporary folders, with their result codes
 * for failures. Some tests change the whole process: the configured paths stay fixed after their
 * first read, and others set a file size limit or the current folder. The tests that set paths
 * therefore each count on a fresh process.
 */
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>

#include "foundation/util/FileSystem.h"
#include "support/TemporaryFolder.h"

namespace {

using Qz::Foundation::DirectoryStd;
using Qz::Foundation::SimpleFileSystem;
using support::readFile;
using support::writeFile;

TEST(FileSystem, PathsAreFixedAtTheirFirstRead) {
  SimpleFileSystem::SetDataCachePath("/first");
  EXPECT_EQ(SimpleFileSystem::GetDataCachePath(), "/first/");
  SimpleFileSystem::SetDataCachePath("/second");
  EXPECT_EQ(SimpleFileSystem::GetDataCachePath(), "/first/");

  // Even reading a path that was never set fixes it, so the later call has no effect.
  EXPECT_EQ(SimpleFileSystem::GetResourcePath(), "");
  SimpleFileSystem::SetDataStoragePath("/late");
  EXPECT_EQ(SimpleFileSystem::GetResourcePath(), "");
}

TEST(FileSystem, FindsResources) {
  SimpleFileSystem::SetDataStoragePath("/assets/");
  EXPECT_EQ(SimpleFileSystem::GetResourceFileName("a.png"), "/assets//a.png");
  EXPECT_EQ(SimpleFileSystem::GetResourceFileName("a.png", "icons"), "/assets//icons/a.png");
}

TEST(FileSystem, JoinsPathsWithOneSlash) {
  // Runs of slashes at the joint shrink to one, and backslashes become slashes: "dir\sub" and
  // "\file" give "dir/sub/file".
  const struct {
    const char *base, *name, *path;
  } cases[] = {
      {"a", "/b/c", "a/b/c"},
      {"a/", "", "a/"},
      {"", "b", "/b"},
      {"a", "///", "a/"},
      {"dir\\sub", "\\file", "dir/sub/file"},
  };
  for (const auto& c : cases) EXPECT_EQ(SimpleFileSystem::ConcatenatePath(c.base, c.name), c.path);
}

TEST(FileSystem, MakesFoldersWithTheirParents) {
  const support::TemporaryFolder folder;
  EXPECT_EQ(SimpleFileSystem::MakeDirectory(folder.path("a\\b/c")), 0);
  EXPECT_TRUE(SimpleFileSystem::IsDirectory(folder.path("a/b/c")));
  struct stat status;
  ASSERT_EQ(stat(folder.path("a/b").c_str(), &status), 0);
  // The parent made on the way is open to its owner only, too.
  EXPECT_EQ(status.st_mode & 0777, 0700u);

  // A folder that already exists gives the same code as one that cannot be made.
  EXPECT_EQ(SimpleFileSystem::MakeDirectory(folder.path("a/b")), 5);
  EXPECT_EQ(SimpleFileSystem::MakeDirectory(""), 5);
  writeFile(folder.path("file"), "x");
  EXPECT_EQ(SimpleFileSystem::MakeDirectory(folder.path("file/below")), 5);
}

TEST(FileSystem, RenameNeverReplaces) {
  const support::TemporaryFolder folder;
  writeFile(folder.path("a"), "a");
  writeFile(folder.path("b"), "b");
  EXPECT_EQ(SimpleFileSystem::Rename(folder.path("a"), folder.path("b")), 1);
  // The target is the folder itself, which also counts as taken.
  EXPECT_EQ(SimpleFileSystem::Rename(folder.path("a"), folder.path()), 1);
  EXPECT_EQ(readFile(folder.path("a")) + readFile(folder.path("b")), "ab");
  EXPECT_EQ(SimpleFileSystem::Rename(folder.path("a"), folder.path("c")), 0);
  EXPECT_EQ(readFile(folder.path("c")), "a");
  EXPECT_EQ(SimpleFileSystem::Rename(folder.path("a"), folder.path("d")), 1);
}

TEST(FileSystem, RemovesFiles) {
  const support::TemporaryFolder folder;
  writeFile(folder.path("a/b"), "");
  // Folders are refused with 1, while a file that is not there gives 2.
  EXPECT_EQ(SimpleFileSystem::RemoveFile(folder.path("a")), 1);
  EXPECT_EQ(SimpleFileSystem::RemoveFile(folder.path("a/b")), 0);
  EXPECT_EQ(SimpleFileSystem::RemoveFile(folder.path("a/b")), 2);
}

TEST(FileSystem, CopiesFilesWhole) {
  const support::TemporaryFolder folder;
  // Zero bytes show that the copy goes by length and does not stop at a terminator. The target
  // starts out longer, so its old end must be cut off.
  const std::string content(200'000, '\0');
  writeFile(folder.path("a"), content);
  writeFile(folder.path("b"), content + "old");
  // FileCopy returns true on failure.
  EXPECT_FALSE(SimpleFileSystem::FileCopy(folder.path("a"), folder.path("b")));
  EXPECT_EQ(readFile(folder.path("b")), content);

  EXPECT_TRUE(SimpleFileSystem::FileCopy(folder.path("missing"), folder.path("c")));
  EXPECT_TRUE(SimpleFileSystem::FileCopy(folder.path("a"), folder.path("no/c")));
  // The same file under another spelling: opening it for writing would empty the source before it
  // was read.
  EXPECT_TRUE(SimpleFileSystem::FileCopy(folder.path("a"), folder.path("./a")));
  EXPECT_EQ(readFile(folder.path("a")), content);
}

TEST(FileSystem, ReportsACopyThatDoesNotFit) {
  const support::TemporaryFolder folder;
  writeFile(folder.path("a"), std::string(100'000, 'x'));
  // By default this signal ends the process; when it is ignored, the write beyond the limit fails
  // with an error.
  std::signal(SIGXFSZ, SIG_IGN);
  // Half the size of the source, so the copy begins and then fails.
  const rlimit small{50'000, RLIM_INFINITY};
  ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &small), 0);
  EXPECT_TRUE(SimpleFileSystem::FileCopy(folder.path("a"), folder.path("b")));
}

TEST(FileSystem, CopiesAndDeletesFolders) {
  const support::TemporaryFolder folder;
  writeFile(folder.path("from/a"), "a");
  writeFile(folder.path("from/sub/b"), "b");
  writeFile(folder.path("kept/c"), "c");
  EXPECT_EQ(SimpleFileSystem::CopyDirectory(folder.path("from"), folder.path("to/here")), 0);
  EXPECT_EQ(readFile(folder.path("to/here/a")) + readFile(folder.path("to/here/sub/b")), "ab");
  // A copy into its own source could go on finding what it has just written.
  EXPECT_EQ(SimpleFileSystem::CopyDirectory(folder.path("from"), folder.path("from/backup")), 5);
  EXPECT_FALSE(SimpleFileSystem::IsDirectory(folder.path("from/backup")));
  EXPECT_EQ(SimpleFileSystem::CopyDirectory(folder.path("from/a"), folder.path("other")), 3);

  std::filesystem::current_path(folder.path("from"));
  // The relative target lies inside the source only because of the current folder, so it must be
  // resolved before the comparison.
  EXPECT_EQ(SimpleFileSystem::CopyDirectory(folder.path("from"), "backup"), 5);

  // A trailing slash makes the system follow a link to its folder. Both spellings must remove the
  // link and leave that folder alone; create_symlink in the second round would throw if the first
  // link were still there.
  for (const char* const link : {"to/link", "to/link/"}) {
    std::filesystem::create_symlink(folder.path("kept"), folder.path("to/link"));
    EXPECT_EQ(SimpleFileSystem::DeleteDirectory(folder.path(link)), 0);
  }
  std::filesystem::create_symlink(folder.path("kept"), folder.path("to/link"));
  EXPECT_EQ(SimpleFileSystem::DeleteDirectory(folder.path("to")), 0);
  EXPECT_FALSE(SimpleFileSystem::IsDirectory(folder.path("to")));
  // Deleting a tree does not follow the links inside it either.
  EXPECT_EQ(readFile(folder.path("kept/c")), "c");
  EXPECT_EQ(SimpleFileSystem::DeleteDirectory(folder.path("from/a")), 3);
}

TEST(FileSystem, ListsNothingWhereThereIsNoFolder) {
  DirectoryStd entries("/no/such/folder");
  EXPECT_FALSE(entries.ReadNext());
  EXPECT_EQ(entries.GetCurrentName(), "");
  EXPECT_TRUE(entries.HasFailed());
}

TEST(FileSystem, TellsAnErrorInAListingFromItsEnd) {
  const support::TemporaryFolder folder;
  writeFile(folder.path("a"), "a");
  DirectoryStd sound(folder.path());
  // One file gives exactly one entry, so "." and ".." are not reported.
  EXPECT_TRUE(sound.ReadNext() && !sound.ReadNext() && !sound.HasFailed());

  // The listing gets the lowest free descriptor, and then a file takes its place.
  const int file = open(folder.path("a").c_str(), O_RDONLY), next = dup(file);
  // Frees the number that the next open call in this process receives, which is the listing's.
  close(next);
  DirectoryStd broken(folder.path());
  ASSERT_EQ(dup2(file, next), next);
  // Reading folder entries from a regular file fails. ReadNext is false here as at a normal end,
  // and only HasFailed tells the two apart.
  EXPECT_FALSE(broken.ReadNext());
  EXPECT_TRUE(broken.HasFailed());
}

TEST(FileSystem, TellsTheFreeSpace) {
  EXPECT_GT(SimpleFileSystem::GetFreeDiskSpace("/"), 0u);
  // Zero also stands for a failed query.
  EXPECT_EQ(SimpleFileSystem::GetFreeDiskSpace("/no/such/folder"), 0u);
}

}  // namespace
