#pragma once

#include <cstdint>
#include <functional>
#include <list>
#include <memory>
#include <optional>

#include "bus/EventHandler.h"
#include "foundation/util/TaggedLog.h"
#include "foundation/util/Util.h"
#include "messages/internal/Navigation.h"
#include "messages/public/NavigationSDKBase/ApplicationLifecycleEvents.h"
#include "messages/public/NavigationSDKBase/LocationEvents.h"
#include "messages/public/NavigationSDKBase/NavigationEvents.h"

namespace Qz::Misc {

// One answered trip, and when it was answered.
struct EtaStruct {
  DerUvo::Events::NavigationParameters parameters;
  std::int64_t staticEta = 0;
  std::int64_t dynamicEta = 0;
  double distance = 0;
  std::int32_t storedAt = 0;  // time ticket
};

// Answers the host's requests for arrival times: at once when each trip was answered within the
// last five minutes, else through the data layer, whose answer it keeps and passes on. A failure
// there is answered by the data layer itself. Everything runs on the bus thread.
class Eta : EventManager::EventHandlers<DerUvo::Events::EtaRequest, Events::Internal::EtaResponse,
                                        DerUvo::Events::LocationUpdatedRequest,
                                        DerUvo::Events::ApplicationLifecycletransitionRequest>,
            EventManager::EventSources<Events::Internal::GetEta, DerUvo::Events::EtaResponse,
                                       DerUvo::Events::EtaError> {
 public:
  // Milliseconds of any beginning; they may wrap.
  using Clock = std::function<std::int32_t()>;
  explicit Eta(Clock clock = Common::Util::GetTimeTicket) : clock_(std::move(clock)) {}

  // The one of the process, made at the first call and never destroyed.
  static std::shared_ptr<Eta> GetInstance();

  // Whether two trips count as one: the same mode and destination, and origins 100 m apart at most.
  static bool IsParamEqual(const DerUvo::Events::NavigationParameters& cached,
                           const DerUvo::Events::NavigationParameters& wanted);

 private:
  static constexpr Common::TaggedLog log{"Eta Module"};

  void handle(const DerUvo::Events::EtaRequest& request) override;
  void handle(const Events::Internal::EtaResponse& answer) override;
  void handle(const DerUvo::Events::LocationUpdatedRequest& update) override;
  void handle(const DerUvo::Events::ApplicationLifecycletransitionRequest& change) override;

  std::optional<Events::Internal::GetEta> GetEtaByRequest(
      const DerUvo::Events::EtaRequest& request);
  DerUvo::Events::NavigationParameters Reduce(
      const DerUvo::Events::NavigationParameters& trip) const;
  std::list<EtaStruct>::iterator Find(const DerUvo::Events::NavigationParameters& trip);

  const Clock clock_;
  DerUvo::Events::Location vehicle_;  // without fields until the first usable update
  std::list<EtaStruct> cache_;
};

}  // namespace Qz::Misc
