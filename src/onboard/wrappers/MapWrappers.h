/*
 * Wraps the engine's map queries in one small class per service, each of which initializes its
 * service when it is made. The classes for places, addresses and reverse lookup borrow an instance
 * from GetInstance, while the one for tiles has a service of its own. Results come back through
 * reference parameters, and the int is the service's code, passed on as it is.
 */
#pragma once

#include <string>
#include <vector>

#include "maptiles/ServiceVectorMap.h"
#include "search/geocoding/ServiceGeoCoding.h"
#include "search/places/ServicePoiQuery.h"
#include "search/reverse/ServiceRgc.h"

// What is on the map: places, addresses and tiles. The rules are those of RouteWrappers.h.
namespace Qz::Onboard {

class MicroServicePoiQuery {
 public:
  using Point = micro::BaseDoubleLatLon;
  using Path = micro::ServicePoiQuery::Path;
  using Rank = micro::ServicePoiQuery::SEARCH_RANK;
  using Items = std::vector<micro::PoiItem>;

  // The member below is bound before this body runs, so Initialize already reaches the right
  // service.
  MicroServicePoiQuery() { service_.Initialize(); }

  int SearchName(const std::string& name, const Point& centre, const Point* reference,
                 double radius, unsigned count, Rank rank, Items& items);
  // The order differs from the search around a point: here the name follows the reference point.
  int SearchName(const Path& path, double width, const Point* reference, const std::string& name,
                 unsigned count, Rank rank, Items& items);
  int SearchCat(const std::vector<int>& categories, const Point& centre, const Point* reference,
                double radius, unsigned count, Items& items);
  int SearchCat(const Path& path, double width, const Point* reference,
                const std::vector<int>& categories, unsigned count, Items& items);
  int SearchAirport(const std::string& name, const Point& centre, unsigned count, Items& items);
  void Abort();

 private:
  // Borrowed and never deleted here. A copy of the wrapper would refer to the same service, and
  // being a reference it rules out assignment.
  micro::ServicePoiQuery& service_ = *micro::ServicePoiQuery::GetInstance();
};

class MicroServiceGeoCoding {
 public:
  MicroServiceGeoCoding() { service_.Initialize(); }

  int GetAirportList(const std::string& prefix, std::vector<micro::tagAirportInfo>& airports);
  int GetAddressCandidates(const micro::FullAddress& query,
                           std::vector<micro::FullAddress>& candidates);
  int SplitOnebox(const std::string& text, micro::FullAddress& address);
  void Abort();

 private:
  micro::ServiceGeoCoding& service_ = *micro::ServiceGeoCoding::GetInstance();
};

class MicroServiceRgc {
 public:
  MicroServiceRgc() { service_.Initialize(); }

  int Process(const micro::BaseIntLatLon& position, micro::BaseStreetAddress& address);
  int Process(const micro::BaseIntLatLon& position, double direction, double speed,
              std::vector<micro::RgcAddress>& results);
  void Abort();

 private:
  micro::ServiceRgc& service_ = *micro::ServiceRgc::GetInstance();
};

class MicroServiceVectorMap {
 public:
  MicroServiceVectorMap() { service_.Initialize(); }

  int GetTiles(const std::vector<micro::TileID>& ids,
               std::vector<micro::ServiceMapTileResp>& replies);
  void Abort();

 private:
  // Held by value, unlike the services above, so it lives exactly as long as the wrapper.
  micro::ServiceVectorMap service_;
};

}  // namespace Qz::Onboard
