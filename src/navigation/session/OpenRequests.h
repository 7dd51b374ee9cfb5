#pragma once

#include <cstdint>
#include <initializer_list>
#include <limits>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "messages/public/NavigationSDKBase/NavigationData.h"

namespace Qz::Navigation {

// Where routes lead, and what the server knows them by.
struct Trip {
  DerUvo::Events::NavigationParameters parameters = {};
  std::string navSessionId = {};
  std::vector<std::string> routes = {};  // the names that the host can choose from
  uint32_t plan = 0;                     // the number of the request that brought them
};

// A request for a route that waits for the data layer.
struct OpenRequest {
  enum Kind {
    RoutePlan,
    StartNavigation,
    UsingRoute,
    AvoidIncident,
    Reroute,  // the follower's; its event has no id, so it alone has the id 0
    Summary,  // for a planned route that is only to be looked at
  };

  Kind kind;
  int32_t id = 0;       // for the data layer
  int32_t hostId = id;  // 0 when the host gave none
  Trip trip = {};       // empty when it continues the followed one
  uint32_t number = 0;  // in the order of opening
};

// The requests that wait, one of each kind at most but for the summaries. Several kinds share one
// type of answer, so an answer finds its request by the id; one that finds none isn't wanted any
// more. Any thread may call.
class OpenRequests {
 public:
  using Kinds = std::initializer_list<OpenRequest::Kind>;

  // Far from any that a host counts, and new to the process: the data layer outlives us, and may
  // still answer what was asked before a restart.
  static int32_t newId();

  // Before the request is published. False while one of its kind waits. A request without an id
  // gets one of ours, and so does one whose id waits already: a host may count each kind by itself.
  bool open(OpenRequest& request);
  // Takes out the oldest request of these kinds with the id, or with any id when none is given.
  std::optional<OpenRequest> close(Kinds kinds, std::optional<int32_t> id = {});
  // Takes out all of these kinds, or only those that were opened before the one with that number.
  std::vector<OpenRequest> abandon(Kinds kinds,
                                   uint32_t before = std::numeric_limits<uint32_t>::max());

  bool isOpen(OpenRequest::Kind kind) const;
  bool isEmpty() const;
  // Whether a reroute was opened since they were last abandoned. Of two on their way, the second
  // answer finds its request closed.
  bool mayBeRerouted() const;

 private:
  mutable std::mutex mutex_;  // guards the rest
  uint32_t count_ = 0;        // of all that were opened
  bool mayBeRerouted_ = false;
  std::vector<OpenRequest> waiting_;  // the oldest first
};

}  // namespace Qz::Navigation
