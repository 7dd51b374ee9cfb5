// make_manifest FOLDER: writes FOLDER/ttsConfig.bin, the list of a voice's files that the download
// service goes by.
#include <set>

#include "foundation/util/MD5.h"
#include "foundation/util/Util.h"
#include "messages/internal/FileStorage.h"
#include "voice/Tool.h"

namespace fs = std::filesystem;

int main(int count, char** arguments) {
  if (count != 2) return voice::fail("usage: make_manifest FOLDER");
  const fs::path folder = arguments[1];
  Qz::Events::Internal::FolderItem manifest;
  manifest.setFolderName("ttsdata");
  for (const char* name : {"dict", "voice"}) {
    std::error_code error;
    // A folder that can't be opened gives the end iterator instead of an exception, and so an
    // empty set. The set also sorts the paths, since directories are listed in no fixed order.
    const std::set<fs::path> files(fs::directory_iterator(folder / name, error), {});
    if (files.empty()) return voice::fail("no files in " + (folder / name).string());
    // The loop counts on item being a handle to the entry inside manifest, so that what is set on
    // it goes into the list.
    auto item = manifest.addSubItems();
    item.setFolderName(name);
    for (const fs::path& path : files) {
      const std::string bytes = Qz::Common::Util::ReadFileFromPath(path);
      item.addFiles()
          .setFileName(path.filename())
          .setFileSize(std::ssize(bytes))
          .setMd5(MD5(bytes).toString());
    }
  }
  // Written last and beside the two folders, so the list has no entry for itself.
  std::string bytes;
  const bool isWritten =
      manifest.serializeToString(&bytes) && voice::writeFile(folder / "ttsConfig.bin", bytes);
  return isWritten ? 0 : voice::fail("can't write into " + folder.string());
}
