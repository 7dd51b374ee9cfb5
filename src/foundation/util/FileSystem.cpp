#include "foundation/util/FileSystem.h"

#include <dirent.h>
#include <sys/stat.h>
#include <sys/statfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <vector>

namespace Qz::Foundation {
namespace {

struct FileCloser {
  void operator()(FILE* file) const { std::fclose(file); }
};
using File = std::unique_ptr<FILE, FileCloser>;

// Never destroyed: threads may still ask for a path while the process ends.
struct HostPaths {
  std::string cache;
  std::string storage;
};

HostPaths& hostPaths() {
  static HostPaths* const paths = new HostPaths;
  return *paths;
}

std::string withSlashes(std::string path) {
  std::replace(path.begin(), path.end(), '\\', '/');
  return path;
}

void endWithSlash(std::string& path) {
  if (path.empty() || path.back() != '/') path += '/';
}

bool isSameFile(const std::string& a, const std::string& b) {
  struct stat first, second;
  return stat(a.c_str(), &first) == 0 && stat(b.c_str(), &second) == 0 &&
         first.st_dev == second.st_dev && first.st_ino == second.st_ino;
}

bool isLink(const std::string& path) {
  struct stat status;
  return lstat(path.c_str(), &status) == 0 && S_ISLNK(status.st_mode);
}

}  // namespace

void SimpleFileSystem::SetDataCachePath(const std::string& path) { hostPaths().cache = path + "/"; }

void SimpleFileSystem::SetDataStoragePath(const std::string& path) {
  hostPaths().storage = path + "/";
}

const std::string& SimpleFileSystem::GetDataCachePath() {
  static const std::string* const latched = new std::string(hostPaths().cache);
  return *latched;
}

const std::string& SimpleFileSystem::GetDataStoragePath() {
  static const std::string* const latched = new std::string(hostPaths().storage);
  return *latched;
}

const std::string& SimpleFileSystem::GetResourcePath() { return GetDataStoragePath(); }

std::string SimpleFileSystem::GetResourceFileName(const std::string& name) {
  return ConcatenatePath(GetResourcePath(), name);
}

std::string SimpleFileSystem::GetResourceFileName(const std::string& name,
                                                  const std::string& folder) {
  return ConcatenatePath(ConcatenatePath(GetResourcePath(), folder), name);
}

std::string SimpleFileSystem::ConcatenatePath(const std::string& base, const std::string& name) {
  std::string path = withSlashes(base);
  endWithSlash(path);
  const std::string tail = withSlashes(name);
  const size_t start = tail.find_first_not_of('/');
  if (start != std::string::npos) path.append(tail, start);
  return path;
}

bool SimpleFileSystem::IsDirectory(const std::string& path) {
  struct stat status;
  return stat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

bool SimpleFileSystem::LiesWithin(const std::string& path, const std::string& folder) {
  namespace fs = std::filesystem;
  std::error_code failed;
  const fs::path outer = fs::canonical(folder, failed);
  if (failed) return false;
  const fs::path inner = fs::weakly_canonical(fs::absolute(path, failed), failed);
  return std::mismatch(outer.begin(), outer.end(), inner.begin(), inner.end()).first == outer.end();
}

int SimpleFileSystem::MakeDirectory(const std::string& path) {
  if (path.empty() || IsDirectory(path)) return NotCreated;
  std::string whole = withSlashes(path);
  endWithSlash(whole);
  for (size_t slash = whole.find('/', 1); slash != std::string::npos;
       slash = whole.find('/', slash + 1)) {
    const std::string folder = whole.substr(0, slash + 1);
    // Another thread may make the same folder between the two tests.
    if (!IsDirectory(folder) && mkdir(folder.c_str(), 0700) != 0 && !IsDirectory(folder))
      return NotCreated;
  }
  return IsDirectory(whole) ? Success : NotCreated;
}

int SimpleFileSystem::RemoveFile(const std::string& path) {
  if (std::remove(path.c_str()) == 0) return Success;
  return errno == ENOENT ? FileMissing : Failure;
}

int SimpleFileSystem::Rename(const std::string& from, const std::string& to) {
  if (File(std::fopen(to.c_str(), "rb")) || IsDirectory(to)) return Failure;
  return std::rename(from.c_str(), to.c_str()) == 0 ? Success : Failure;
}

bool SimpleFileSystem::FileCopy(const std::string& from, const std::string& to) {
  if (isSameFile(from, to)) return true;  // opening the target would empty the source
  const File source(std::fopen(from.c_str(), "rb"));
  if (!source || IsDirectory(from)) return true;
  FILE* const target = std::fopen(to.c_str(), "wb");
  if (!target) return true;

  std::vector<char> buffer(64 * 1024);
  bool written = true;
  size_t count;
  while (written && (count = std::fread(buffer.data(), 1, buffer.size(), source.get())) > 0)
    written = std::fwrite(buffer.data(), 1, count, target) == count;
  const bool closed = std::fclose(target) == 0;  // a full disk may show only here
  return !written || !closed || std::ferror(source.get());
}

int SimpleFileSystem::CopyDirectory(const std::string& from, const std::string& to) {
  if (!IsDirectory(from)) return NotADirectory;
  if (to.find(from) != std::string::npos || LiesWithin(to, from)) return NotCreated;
  if (!IsDirectory(to))
    if (const int result = MakeDirectory(to)) return result;

  DirectoryStd entries(from);
  while (entries.ReadNext()) {
    const std::string source = ConcatenatePath(from, entries.GetCurrentName());
    const std::string target = ConcatenatePath(to, entries.GetCurrentName());
    const int result = IsDirectory(source)        ? CopyDirectory(source, target)
                       : FileCopy(source, target) ? Failure
                                                  : Success;
    if (result) return result;
  }
  return entries.HasFailed() ? Failure : Success;
}

int SimpleFileSystem::DeleteDirectory(const std::string& path) {
  if (!IsDirectory(path)) return NotADirectory;
  const std::string name = path.substr(0, path.find_last_not_of('/') + 1);
  if (isLink(name)) return RemoveFile(name);
  const std::string folder = name + '/';
  DirectoryStd entries(folder);
  while (entries.ReadNext()) {
    const std::string entry = folder + entries.GetCurrentName();
    if (IsDirectory(entry))
      DeleteDirectory(entry);
    else
      RemoveFile(entry);
  }
  rmdir(folder.c_str());
  return entries.HasFailed() ? Failure : Success;
}

uint64_t SimpleFileSystem::GetFreeDiskSpace(const std::string& path) {
  struct statfs status;
  if (statfs(path.c_str(), &status) != 0) return 0;
  return static_cast<uint64_t>(status.f_bavail) * static_cast<uint64_t>(status.f_bsize);
}

struct DirectoryStd::Stream {
  DIR* folder;
  const dirent* entry = nullptr;
  bool hasFailed = !folder;
};

DirectoryStd::DirectoryStd(const std::string& path) : stream_(new Stream{opendir(path.c_str())}) {}

DirectoryStd::~DirectoryStd() {
  if (stream_->folder) closedir(stream_->folder);
}

bool DirectoryStd::ReadNext() {
  if (!stream_->folder) return false;
  do {
    errno = 0;
    stream_->entry = readdir(stream_->folder);
    if (!stream_->entry && errno != 0) stream_->hasFailed = true;
  } while (stream_->entry && (GetCurrentName() == "." || GetCurrentName() == ".."));
  return stream_->entry != nullptr;
}

bool DirectoryStd::HasFailed() const { return stream_->hasFailed; }

std::string DirectoryStd::GetCurrentName() {
  return stream_->entry ? stream_->entry->d_name : std::string();
}

}  // namespace Qz::Foundation
