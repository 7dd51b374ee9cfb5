#pragma once

#include "messages/requests/Request.h"

// Whether the host has named the server that a request would go to. For any thread.
namespace Qz::Hybrid {

bool hasServer(const Events::Internal::GetRoutePlan& event);
bool hasServer(const Events::Internal::StartNavigation& event);
bool hasServer(const Events::Internal::SearchPoi& event);
bool hasServer(const Events::Internal::AutocompleteAddress& event);
bool hasServer(const Events::Internal::ReverseGeocodeRequest& event);
bool hasServer(const Events::Internal::GetMapTile& event);

}  // namespace Qz::Hybrid
