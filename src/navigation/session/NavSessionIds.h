#pragma once

#include <string>
#include <vector>

#include "bus/EventHandler.h"
#include "messages/internal/Navigation.h"

namespace Qz::Navigation {

// The sessions that the server has opened for our routes. Each stays here until the server says
// that it is closed. For the bus thread only.
class NavSessionIds : EventManager::EventHandlers<Events::Internal::ClearNavSessionIdResponse>,
                      EventManager::EventSources<Events::Internal::ClearNavSessionIdRequest> {
 public:
  static constexpr char none[] = "-1";

  NavSessionIds() : EventHandlers(EventManager::subscribeLater) { joinBus(); }
  ~NavSessionIds() override { leaveBus(); }

  void AddNavSessionId(const std::string& id);
  // Asks the server to close all of them.
  void ClearNavSessionId() const;

 private:
  void handle(const Events::Internal::ClearNavSessionIdResponse& answer) override;

  std::vector<std::string> m_navSessionIds;
};

}  // namespace Qz::Navigation
