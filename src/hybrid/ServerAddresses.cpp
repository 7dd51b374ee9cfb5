#include "hybrid/ServerAddresses.h"

#include "messages/Constants.h"
#include "server/OffboardDataReformatter.h"

namespace Qz::Hybrid {
namespace {

using namespace Constants;
using namespace Requests;

// A key that was given an empty address has only the prefix.
bool isNamed(const char* key) {
  const std::string url = Offboard::OffboardDataReformatter::GetInstance()->GetUrlByKey(key);
  return !url.empty() && url != URL_PREFIX_HTTP;
}

}  // namespace

bool hasServer(const Internal::GetRoutePlan&) {
  return isNamed(ACTION_DECIMATED_MULTI_ROUTE_WITH_SEGMENT) ||
         isNamed(PACKAGE_DECIMATED_MULTI_ROUTE);
}

bool hasServer(const Internal::StartNavigation& event) {
  return isNamed(event.getNav().getIsStaticNavigation() ? ACTION_STATIC_ROUTE
                                                        : ACTION_CHUNKED_DYNAMIC_ROUTE);
}

bool hasServer(const Internal::SearchPoi& event) {
  switch (event.getPoiSearch().getSearchType()) {
    case Public::SearchType_OneBox:
      return isNamed(ACTION_ONE_BOX);
    case Public::SearchType_Poi:
      return isNamed(ACTION_SEARCH_POI);
    case Public::SearchType_Airport:
      return isNamed(ACTION_VALIDATE_AIRPORT);
    case Public::SearchType_Suggestion:
      return isNamed(ACTION_AUTO_SUGGEST_LIST);
  }
  return false;
}

bool hasServer(const Internal::AutocompleteAddress&) { return isNamed(ACTION_VALIDATE_ADDRESS); }

bool hasServer(const Internal::ReverseGeocodeRequest&) { return isNamed(ACTION_REVERSE_GEOCODING); }

bool hasServer(const Internal::GetMapTile&) { return isNamed(SERVICE_VECTOR_MAP); }

}  // namespace Qz::Hybrid
