/*
 * Ties the events of place search, reverse geocoding and address completion to a codec: the
 * constructor sets up the Codec base and names the types in one carry call.
 */
#include "host/codecs/Codecs.h"
#include "messages/public/NavigationSDKBase/PointOfInterestEvents.h"

namespace Qz::DerUvo::Services {

using namespace Events;
using EventManager::EventBus;

PointOfInterestCodec::PointOfInterestCodec(EventBus& bus, std::int32_t hostBusId)
    : Codec(bus, hostBusId) {
  carry<PoiSearchRequest, CancelPoiSearchRequest, ReverseGeocodeRequest, AutocompleteAddressRequest,
        PoiSearchResponse, PoiSearchError, ReverseGeocodeResponse, ReverseGeocodeError,
        AutocompleteAddressResponse, AutocompleteAddressError, SearchSuggestion>(bus);
}

}  // namespace Qz::DerUvo::Services
