#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "server/transport/CommonResponse.h"
#include "server/transport/Packages.h"

namespace google::protobuf {
class MessageLite;
}

namespace Qz::Network {
class WriteHttpChunk;
}

namespace Qz::Proxies {

// One exchange with the server. Its maker fills it; once it is sent, other threads may only cancel
// it, through the network manager.
struct CServerRequest {
  using Message = google::protobuf::MessageLite;
  static constexpr int32_t usualPriority = 9;
  static constexpr int32_t usualRepeats = 3;

  std::vector<CServerPackage> m_packageList;  // the first names the action
  std::string m_url;
  std::string m_port;  // of a datagram, whose host is m_url
  std::shared_ptr<CommonResponse> m_responseHandler;
  bool m_bChunkResponse = false;              // the reply is handed on while it arrives
  int32_t m_requestPriority = usualPriority;  // a larger one runs earlier
  int32_t m_retryCount = usualRepeats;        // left after a transport error

  // What follows the packages as "profile" and "gps": the request's own while its owner keeps it,
  // else what its proxy held when it was sent.
  std::weak_ptr<const Message> m_ownUserProfile, m_ownGpsFix;
  std::shared_ptr<const Message> m_sharedUserProfile, m_sharedGpsList;

  std::shared_ptr<Network::WriteHttpChunk> m_upload;  // the body of a chunked upload
  std::atomic<bool> m_bCancel = false;
};

using RequestPtr = std::shared_ptr<CServerRequest>;

}  // namespace Qz::Proxies
