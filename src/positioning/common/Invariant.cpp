#include "positioning/common/Invariant.h"

#include <string_view>

#include "foundation/util/TaggedLog.h"

namespace CPNL {

void ReportBroken(const char* condition, const char* file, int line, const char* function) {
  const std::string_view path = file;
  Qz::Common::TaggedLog{"NavEngine"}.error(path.substr(path.find_last_of('/') + 1), ':', line, ' ',
                                           function, ": ", condition);
}

}  // namespace CPNL
