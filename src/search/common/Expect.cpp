#include "search/common/Expect.h"

#include "foundation/util/Util.h"

namespace micro {

bool reportUnexpected(const char* condition, const char* file, int line) {
  const std::string where = std::string(file) + ':' + std::to_string(line);
  Qz::Common::Util::log_error("Search", where + ": assertion failed: " + condition, true);
  return false;
}

}  // namespace micro
