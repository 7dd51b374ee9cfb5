#pragma once

#include "server/replies/ReplyHandlers.h"

namespace Qz::Offboard {

// For a search whose answer is put together from that many packages, one at least: its places and
// a banner, say. The usual handler takes one.
ReplyHandlerPtr makeReplyHandler(const Request<Internal::SearchPoi>& request, unsigned packages);

}  // namespace Qz::Offboard
