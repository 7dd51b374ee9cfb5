/*
 * Reads, writes, replaces and copies files, and splits or joins paths and URLs. Sizes, writes and
 * copies that fail are told by the return value. ReplaceFileAtPath fills a second file, forces it
 * to disk and only then renames it over the first. Copy walks a folder with a queue instead of
 * recursion.
 */
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <deque>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <limits>
#include <utility>

#include "foundation/Factory.h"
#include "foundation/util/FileSystem.h"
#include "foundation/util/Util.h"

namespace Qz::Common {
namespace {

using Foundation::FoundationFactory;
using Foundation::SimpleFileSystem;

// Of the last "/", or the last "\" where there is none.
size_t findSeparator(const std::string& path) {
  // A "\" counts only without any "/": in "a/b\c" the last part is "b\c".
  const size_t slash = path.rfind('/');
  return slash != std::string::npos ? slash : path.rfind('\\');
}

// Waits until the disk holds the content, so that no power cut leaves a new name without it. The
// file has the permissions of the one that it will replace before anything is in it.
bool writeToDisk(const std::string& path, const std::string& content, const struct stat* replaced) {
  // A replacement is created with 0600 and gets the old permissions from fchmod, which the umask
  // doesn't alter.
  const int file =
      open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, replaced ? 0600 : 0666);
  if (file < 0) return false;
  if (replaced) fchmod(file, replaced->st_mode & 0777);  // not every file system has permissions
  std::string_view rest = content;
  while (!rest.empty()) {
    // May take only a part of the bytes, so rest keeps what is still to be written.
    const ssize_t count = write(file, rest.data(), rest.size());
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) break;
    rest.remove_prefix(static_cast<size_t>(count));
  }
  const bool isWritten = rest.empty() && fsync(file) == 0;
  // close comes first in the test so that the file is closed even when writing has failed.
  return close(file) == 0 && isWritten;
}

}  // namespace

std::string Util::GetCacheFileFullPath(const std::string& name) {
  return SimpleFileSystem::ConcatenatePath(SimpleFileSystem::GetDataCachePath(), name);
}

int Util::GetFileSize(const std::string& path) {
  std::error_code failed;
  const uintmax_t size = std::filesystem::file_size(path, failed);
  if (failed) return 0;
  return static_cast<int>(std::min<uintmax_t>(size, std::numeric_limits<int>::max()));
}

std::string Util::ReadFileFromPath(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  std::string content;
  size_t size = 0;
  while (file) {
    // The buffer grows to 16384, 32768, 65536 bytes and so on, so the size needn't be known
    // beforehand. A read that comes up short ends the loop, but gcount still counts its bytes.
    content.resize(size + std::max<size_t>(size, 16 * 1024));
    file.read(&content[size], static_cast<std::streamsize>(content.size() - size));
    size += static_cast<size_t>(file.gcount());
  }
  content.resize(size);
  return content;
}

bool Util::WriteFileToPath(const std::string& path, const std::string& content) {
  // The old content is gone from here on, even if the writing then fails.
  std::ofstream file(path, std::ios::binary | std::ios::trunc);
  file.write(content.data(), static_cast<std::streamsize>(content.size()));
  file.close();  // a full disk may show only here
  return !file.fail();
}

bool Util::ReplaceFileAtPath(const std::string& path, const std::string& content) {
  struct stat old;
  const bool exists = stat(path.c_str(), &old) == 0;
  // rename asks for rights on the folder, not on the file, so without this test a read-only file
  // would be replaced.
  if (exists && !(old.st_mode & S_IWUSR)) return false;
  // In the same folder, because rename can't cross file systems. The fixed name is why two writers
  // of one path would collide.
  const std::string beside = path + ".new";
  if (writeToDisk(beside, content, exists ? &old : nullptr) &&
      std::rename(beside.c_str(), path.c_str()) == 0)
    return true;
  SimpleFileSystem::RemoveFile(beside);
  return false;
}

std::string Util::GetBaseName(const std::string& path) {
  const size_t separator = findSeparator(path);
  if (separator == std::string::npos) return path;
  // Drops a separator at the end and tries again: "a/b/" gives "b", and "/" gives an empty name.
  if (separator + 1 == path.size()) return GetBaseName(path.substr(0, separator));
  return path.substr(separator + 1);
}

std::string Util::GetDirName(const std::string& path) {
  const size_t separator = findSeparator(path);
  // A single character returns as it is; otherwise "/" would be cut down to nothing.
  if (separator == std::string::npos || path.size() == 1) return path;
  if (separator + 1 == path.size()) return GetDirName(path.substr(0, separator));
  // At least one character stays, so "/a" gives "/".
  return path.substr(0, std::max<size_t>(separator, 1));
}

std::string Util::ConcatenateUrlPath(const std::string& base, const std::string& path) {
  if (base.empty() || path.empty()) return base + path;
  const bool ends = base.back() == '/';
  const bool starts = path.front() == '/';
  if (ends && starts) return base + path.substr(1);
  return ends || starts ? base + path : base + "/" + path;
}

bool Util::Copy(const std::string& from, const std::string& to) {
  // Otherwise the walk would keep finding the folders that it makes itself.
  if (SimpleFileSystem::IsDirectory(from) && SimpleFileSystem::LiesWithin(to, from)) return false;
  std::deque<std::pair<std::string, std::string>> work{{from, to}};
  while (!work.empty()) {
    // A copy, not a reference, since pop_front destroys the element.
    const auto [source, target] = work.front();
    work.pop_front();
    if (!SimpleFileSystem::IsDirectory(source)) {
      if (SimpleFileSystem::FileCopy(source, target)) return false;
      continue;
    }
    // A target folder that exists is filled further. It is made before its entries are queued, so
    // they find it in place.
    if (!SimpleFileSystem::IsDirectory(target) && SimpleFileSystem::MakeDirectory(target) != 0)
      return false;
    const auto entries = FoundationFactory::GetDirectoryObj(source);
    while (entries->ReadNext()) {
      const std::string name = entries->GetCurrentName();
      work.emplace_back(SimpleFileSystem::ConcatenatePath(source, name),
                        SimpleFileSystem::ConcatenatePath(target, name));
    }
    // A listing that broke off must not pass for a full copy. What was copied by then stays.
    if (entries->HasFailed()) return false;
  }
  std::cout << "Finished copy " << std::endl;
  return true;
}

}  // namespace Qz::Common
