#include "engine/Failure.h"

#include "foundation/util/Util.h"

namespace micro {

int failure(int code, const std::string& reason) {
  Qz::Common::Util::log_error("Engine", reason, true);
  return code;
}

}  // namespace micro
