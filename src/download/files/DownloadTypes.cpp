/*
 * Accepts a file only if its names are plain; without a folder it lies directly in the storage
 * path.
 */
#include "download/files/DownloadTypes.h"

#include "foundation/util/PlainName.h"

namespace Qz::DownLoad {

bool FileItem::hasPlainNames() const {
  using Foundation::isPlainName;
  return isPlainName(m_name) && isPlainName(m_localName) &&
         (m_folder.empty() || isPlainName(m_folder));
}

}  // namespace Qz::DownLoad
