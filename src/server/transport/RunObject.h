#pragma once

#include <chrono>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "server/transport/CServerRequest.h"

namespace Qz::Network {

// Takes one request through its attempts and tells its handler what came of it. For one worker at
// a time.
class RunObject {
 public:
  explicit RunObject(Proxies::RequestPtr request) : request_(std::move(request)) {}

  Proxies::CServerRequest& Request() const { return *request_; }

  // One attempt each. OK means that nothing is left to do: the handler has its reply or its error,
  // or the request was cancelled. Any other code is a transport error, which is not yet reported.
  QzUrl::ErrorCode Run();
  QzUrl::ErrorCode RunGet();
  QzUrl::ErrorCode HttpChunkRun(std::chrono::milliseconds limit);

  void NetworkError(QzUrl::ErrorCode code) const;

  // A datagram's body has neither names nor lengths.
  static std::string BuildUDPRequest(const Proxies::CServerRequest& request);

 private:
  void BuildRequest();
  QzUrl::ErrorCode RunStreamed();
  // False when they are damaged; none of them is handed on then.
  bool HandOnPackages(std::string_view bytes);
  void HandOn(const Proxies::PackageView& package);
  // Both end the request.
  void NetworkRequestFinished(std::string_view body);
  void Finish() const;

  const Proxies::RequestPtr request_;
  std::vector<char> body_;  // the same for every attempt
  // A repeated stream begins anew, but the handler gets only the packages that it lacks.
  using Names = std::multiset<std::string, std::less<>>;
  Names handedOn_;
  Names toSkip_;
};

}  // namespace Qz::Network
