#include "engine/Failure.h"

#include "foundation/util/TaggedLog.h"

namespace micro {

int failure(int code, const std::string& reason) {
  Qz::Common::TaggedLog{"Engine"}.error(reason);
  return code;
}

}  // namespace micro
