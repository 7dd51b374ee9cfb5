#include "search/common/Expect.h"

#include "foundation/util/TaggedLog.h"

namespace micro {

bool reportUnexpected(const char* condition, const char* file, int line) {
  Qz::Common::TaggedLog{"Search"}.error(file, ':', line, ": assertion failed: ", condition);
  return false;
}

}  // namespace micro
