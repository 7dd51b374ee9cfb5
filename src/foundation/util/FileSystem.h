#pragma once

#include <cstdint>
#include <memory>
#include <string>

namespace Qz::Foundation {

// File and folder operations, and the two folders that the host assigns to the SDK. Any thread may
// call them. Results are codes or flags; nothing logs or throws. Paths use "/"; folders that are
// handed out end in one.
class SimpleFileSystem {
 public:
  // What the operations that return an int answer.
  enum Result : int {
    Success = 0,
    Failure = 1,
    FileMissing = 2,
    NotADirectory = 3,
    NotCreated = 5,
  };

  // The entries of one folder, without "." and "..". For one thread at a time.
  class Directory {
   public:
    virtual ~Directory() = default;
    // Moves to the next entry; false at the end, and when the folder can't be read.
    virtual bool ReadNext() = 0;
    // Tells the two apart.
    virtual bool HasFailed() const = 0;
    // The entry's name without its folder; empty when there is no current entry.
    virtual std::string GetCurrentName() = 0;
  };

  // The host's calls, made once before the SDK starts: the path followed by "/" is stored. What the
  // getters return is fixed at their first call, so no static initialiser may call them.
  static void SetDataCachePath(const std::string& path);
  static void SetDataStoragePath(const std::string& path);

  // The writable folder for caches, settings, logs and downloads.
  static const std::string& GetDataCachePath();
  // The folder of the resources that are shipped with the application.
  static const std::string& GetDataStoragePath();
  static const std::string& GetResourcePath();
  static std::string GetResourceFileName(const std::string& name);
  static std::string GetResourceFileName(const std::string& name, const std::string& folder);

  // Joins two parts with one "/"; a backslash counts as "/".
  static std::string ConcatenatePath(const std::string& base, const std::string& name);

  static bool IsDirectory(const std::string& path);
  // Whether the path, which need not exist, is the folder or lies below it, by whatever links.
  static bool LiesWithin(const std::string& path, const std::string& folder);
  // Makes the folder and its missing parents, for the owner only. A folder that is there already
  // gives NotCreated too: ask IsDirectory first.
  static int MakeDirectory(const std::string& path);
  // Removes a file or an empty folder.
  static int RemoveFile(const std::string& path);
  // Never replaces an existing file or folder.
  static int Rename(const std::string& from, const std::string& to);
  // Replaces the target. Returns FALSE on success and true on failure.
  static bool FileCopy(const std::string& from, const std::string& to);
  // Refuses a target within the source, and any whose path contains the source's path.
  static int CopyDirectory(const std::string& from, const std::string& to);
  // Deletes a folder and everything in it. Links go, the path itself too if it is one; what they
  // lead to stays.
  static int DeleteDirectory(const std::string& path);
  // In bytes; 0 when it can't be told.
  static uint64_t GetFreeDiskSpace(const std::string& path);
};

class DirectoryStd : public SimpleFileSystem::Directory {
 public:
  explicit DirectoryStd(const std::string& path);
  ~DirectoryStd() override;

  bool ReadNext() override;
  bool HasFailed() const override;
  std::string GetCurrentName() override;

 private:
  struct Stream;
  std::unique_ptr<Stream> stream_;
};

}  // namespace Qz::Foundation
