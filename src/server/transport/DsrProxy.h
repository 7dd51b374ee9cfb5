#pragma once

#include <string>
#include <string_view>

#include "server/transport/NetworkProxy.h"

namespace Qz::Proxies {

// Frames a speech recognition as one upload that is fed while the user speaks. A chunk is its own
// length, that word included, and packages. One thread at a time feeds a request, and ends it with
// a last chunk or by cancelling it.
class DsrProxy : public ProcessWideProxy<DsrProxy> {
 public:
  // Nothing goes out before the first chunk.
  static RequestPtr CreateChunkDsrRequest(const std::string& url, HandlerPtr handler);
  // A signal, behind the profile and the positions that the proxy holds.
  void SendChunkDsrRequest(std::string_view action, const RequestPtr& request,
                           const protocol::ProtoDSRReq& message, bool last) const;
  // Without audio it does nothing, even as the last.
  static void SendChunkDataRequest(std::string_view action, const RequestPtr& request,
                                   std::string_view audio, bool last);
};

}  // namespace Qz::Proxies
