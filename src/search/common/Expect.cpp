#include "search/common/Expect.h"

#include "foundation/util/TaggedLog.h"

namespace micro {

bool reportUnexpected(const char* condition, const char* file, int line) {
  const std::string where = std::string(file) + ':' + std::to_string(line);
  Qz::Common::TaggedLog{"Search"}.error(where, ": assertion failed: ", condition);
  return false;
}

}  // namespace micro
