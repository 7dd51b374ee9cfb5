#pragma once

#include "onboard/common/MicroRequest.h"
#include "onboard/wrappers/MapWrappers.h"

// The kinds of request that find places and addresses. Each answers once. Finding nothing is a
// success, except at a position.
namespace Qz::Onboard {

template <typename Event, typename Service>
class PlaceRequest : public MicroRequest<Event> {
 public:
  PlaceRequest(Request<Event> request, Service& service)
      : MicroRequest<Event>(std::move(request)), service_(service) {}

 protected:
  Service& service_;

 private:
  void AbortEngine() override { service_.Abort(); }
};

// By name or category, near a point or along the route.
class MicroPoiSearchRequest : public PlaceRequest<Internal::SearchPoi, MicroServicePoiQuery> {
 public:
  using PlaceRequest::PlaceRequest;
  void RequestAndResponse() override;

 private:
  int Search(MicroServicePoiQuery::Items& items);
};

// The device cannot tell what a free text means; the server gets it after the refusal.
class MicroOneBoxSearchRequest : public PlaceRequest<Internal::SearchPoi, MicroServicePoiQuery> {
 public:
  using PlaceRequest::PlaceRequest;
  void RequestAndResponse() override { Refuse(); }
};

class MicroValidateAirportRequest : public PlaceRequest<Internal::SearchPoi, MicroServicePoiQuery> {
 public:
  using PlaceRequest::PlaceRequest;
  void RequestAndResponse() override;
};

class MicroValidateAddressRequest
    : public PlaceRequest<Internal::AutocompleteAddress, MicroServiceGeoCoding> {
 public:
  using PlaceRequest::PlaceRequest;
  void RequestAndResponse() override;
};

class MicroRGCRequest : public PlaceRequest<Internal::ReverseGeocodeRequest, MicroServiceRgc> {
 public:
  using PlaceRequest::PlaceRequest;
  void RequestAndResponse() override;
};

}  // namespace Qz::Onboard
