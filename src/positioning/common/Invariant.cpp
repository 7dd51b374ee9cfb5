#include "positioning/common/Invariant.h"

#include <string>
#include <string_view>

#include "foundation/util/Util.h"

namespace CPNL {

void ReportBroken(const char* condition, const char* file, int line, const char* function) {
  std::string text(file);
  text.erase(0, text.find_last_of('/') + 1);
  text += ":" + std::to_string(line) + " " + function + ": " + condition;
  Qz::Common::Util::log_error("NavEngine", text, true);
}

}  // namespace CPNL
