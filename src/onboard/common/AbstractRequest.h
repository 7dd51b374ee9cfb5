#pragma once

#include <cstdint>

namespace Qz::Onboard {

// A request to the engine, as an executor sees it.
class AbstractRequest {
 public:
  explicit AbstractRequest(int64_t requestId) : id(requestId) {}
  virtual ~AbstractRequest() = default;

  // Asks the engine and answers, on the calling thread.
  virtual void RequestAndResponse() = 0;
  // From any thread, also while it runs: it stops soon and answers no more.
  virtual void Abort() = 0;
  // From any thread: more urgent work has come. A request that may hold it up for long stops soon,
  // and still answers. Others go on.
  virtual void GiveWay(bool /*isRunning*/) {}
  // Answers with an error, in place of running or of ending; nothing if it has its answer.
  virtual void Refuse() = 0;

  const int64_t id;  // the host's; 0 for a kind that has none
};

}  // namespace Qz::Onboard
