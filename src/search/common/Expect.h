#pragma once

namespace micro {

bool reportUnexpected(const char* condition, const char* file, int line);  // false

}  // namespace micro

// Whether something holds that every sound map and caller ensures; it is logged when it does not.
#define SEARCH_EXPECT(condition) \
  ((condition) || ::micro::reportUnexpected(#condition, __FILE_NAME__, __LINE__))
