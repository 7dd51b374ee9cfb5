#pragma once

#include <cstdint>
#include <deque>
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
};

// The requests that wait, one of each kind at most but for the summaries. Several kinds share one
// type of answer, so an answer finds its request by the id. Any thread may call.
class OpenRequests {
 public:
  using Kinds = std::initializer_list<OpenRequest::Kind>;

  // Before the request is published. False while one of its kind waits. A request without an id
  // gets one of ours, far from any that a host counts.
  bool open(OpenRequest& request);
  // Takes out the oldest request of these kinds with the id, or with any id when none is given.
  std::optional<OpenRequest> close(Kinds kinds, std::optional<int32_t> id = {});
  // Takes out all of these kinds, and remembers that their routes aren't wanted any more.
  std::vector<OpenRequest> abandon(Kinds kinds);

  bool isOpen(OpenRequest::Kind kind) const;
  bool isEmpty() const;
  bool isAbandoned(int32_t id) const;
  bool isOurs(int32_t id) const;

 private:
  mutable std::mutex mutex_;  // guards the rest
  int32_t nextId_ = std::numeric_limits<int32_t>::min();
  std::vector<OpenRequest> waiting_;  // the oldest first
  std::deque<int32_t> abandonedIds_;  // the last few
};

}  // namespace Qz::Navigation
