#pragma once

#include <string_view>

#include "http/QzUrl.h"

namespace Qz::Proxies {

struct CServerRequest;

// Takes the outcome of one request, on the network's workers, one call at a time: any number of
// packages, then either ReplyEnded or NetworkError. Of a cancelled request it gets nothing more.
class CommonResponse {
 public:
  virtual ~CommonResponse() = default;

  // The bytes last for the call.
  virtual void GetResponse(const CServerRequest& request, std::string_view name,
                           std::string_view data) = 0;
  virtual void NetworkError(QzUrl::ErrorCode code, const CServerRequest& request) = 0;
  // A streamed reply has said that it is complete.
  virtual void HttpChunkEnd() {}
  virtual void ReplyEnded(const CServerRequest&) {}
};

}  // namespace Qz::Proxies
