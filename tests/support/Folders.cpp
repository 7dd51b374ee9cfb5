/*
 * Puts the build's two folder macros, which must be string literals, before names.
 */
#include "support/Folders.h"

namespace support {

std::string sourcePath(const std::string& name) { return SOURCE_FOLDER "/" + name; }
std::string buildPath(const std::string& name) { return BUILD_FOLDER "/" + name; }

}  // namespace support
