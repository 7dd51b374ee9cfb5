#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>

#include "bus/EventHandler.h"
#include "messages/internal/SearchPoi.h"
#include "messages/public/NavigationSDKBase/PointOfInterestEvents.h"
#include "messages/public/NavigationSDKBase/UserManagementEvents.h"
#include "services/LastLocation.h"

namespace Qz::Search {

namespace Internal = ::Qz::Events::Internal;
namespace Public = ::Qz::DerUvo::Events;

// The front of the host's searches: adds the vehicle's location, and for a search along the route
// what navigation tells of it, and hands them to the data layer. Searches for places come back
// through it, so that a cancelled one has no result; addresses go to the host directly. Everything
// runs on the bus thread.
class SearchService
    : EventManager::EventHandlers<Public::PoiSearchRequest, Public::PoiSearchError,
                                  Internal::SearchPoiResponse, Public::CancelPoiSearchRequest,
                                  Internal::SearchAlongInfo, Public::VehiclePosition,
                                  Public::ReverseGeocodeRequest, Public::AutocompleteAddressRequest,
                                  Public::ServiceLocatorUpdateRequest>,
      EventManager::EventSources<Public::PoiSearchResponse, Internal::SearchPoi,
                                 Internal::GetSearchAlongInfo, Internal::AutocompleteAddress,
                                 Public::PoiSearchError, Internal::ReverseGeocodeRequest> {
 public:
  // The one of the process, made at the first call and never destroyed.
  static std::shared_ptr<SearchService> GetInstance();
  // At each start, before the bus thread runs: its host may count from 1 again.
  void Init() { pending_.clear(); }

 private:
  void handle(const Public::PoiSearchRequest& request) override;
  void handle(const Internal::SearchAlongInfo& route) override;
  void handle(const Internal::SearchPoiResponse& answer) override;
  void handle(const Public::PoiSearchError& error) override;
  void handle(const Public::CancelPoiSearchRequest& cancel) override;
  void handle(const Public::ReverseGeocodeRequest& request) override;
  void handle(const Public::AutocompleteAddressRequest& request) override;
  void handle(const Public::VehiclePosition& position) override { vehicle_.update(position); }
  void handle(const Public::ServiceLocatorUpdateRequest& locator) override;

  Public::PoiSearchResponse SearchPoiResponseToClient(const Public::PoiSearchResponse& found) const;

  std::map<int32_t, Internal::SearchPoi> pending_;  // the first with an id keeps it
  std::string poiDetailUrl_;
  Misc::LastLocation vehicle_;
};

}  // namespace Qz::Search
