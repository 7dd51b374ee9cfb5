/*
 * Runs searches for places, addresses and tiles through the engine's services, with a log line for
 * each call. A query calls its service first, because the line carries the returned code and,
 * where there is a list, its size; CallLog::result then hands that code back unchanged. Results go
 * straight into the caller's containers, so the logged counts are their sizes after the call.
 * Aborts take the other order: the line first, then the service.
 */
#include "onboard/wrappers/MapWrappers.h"

#include "onboard/wrappers/CallLog.h"

namespace Qz::Onboard {
namespace {

using namespace micro;

constexpr CallLog logPlaces{"MicroEngine:ServicePoiQuery"},
    logAddresses{"MicroEngine:ServiceGeoCoding"}, logReverse{"MicroEngine:ServiceRgc"},
    logTiles{"MicroEngine:ServiceVectorMap"};

// Takes the service by its base type, so one function does for all four wrappers. The line is
// written first, so it is in the log even if Abort takes long to return.
void abortService(ServiceObject& service, const CallLog& log) {
  log("Abort");
  service.Abort();
}

}  // namespace

int MicroServicePoiQuery::SearchName(const std::string& name, const Point& centre,
                                     const Point* reference, double radius, unsigned count,
                                     Rank rank, Items& items) {
  // The service gets the name as a C string, so for the search it ends at the first null
  // character. The reference point is passed on but does not appear in the line.
  const int code = service_.SearchName(name.c_str(), centre, reference, radius, count, rank, items);
  return logPlaces.result("SearchName", code, ",key=", name, ",center=", centre, ",radius=", radius,
                          ",num=", count, ",rank=", rank, ",results=", items.size());
}

int MicroServicePoiQuery::SearchName(const Path& path, double width, const Point* reference,
                                     const std::string& name, unsigned count, Rank rank,
                                     Items& items) {
  const int code = service_.SearchName(path, width, reference, name.c_str(), count, rank, items);
  // The words "along route" tell this overload from the search around a point. Of the corridor
  // only the width is logged, not the path.
  return logPlaces.result("SearchName along route", code, ",key=", name, ",width=", width,
                          ",num=", count, ",rank=", rank, ",results=", items.size());
}

int MicroServicePoiQuery::SearchCat(const std::vector<int>& categories, const Point& centre,
                                    const Point* reference, double radius, unsigned count,
                                    Items& items) {
  const int code = service_.SearchCat(categories, centre, reference, radius, count, items);
  // The ids themselves are not logged: for the categories 7, 9 and 12 the line has an id count of
  // 3.
  return logPlaces.result("SearchCat", code, ",id count=", categories.size(), ",center=", centre,
                          ",radius=", radius, ",num=", count, ",results=", items.size());
}

int MicroServicePoiQuery::SearchCat(const Path& path, double width, const Point* reference,
                                    const std::vector<int>& categories, unsigned count,
                                    Items& items) {
  const int code = service_.SearchCat(path, width, reference, categories, count, items);
  return logPlaces.result("SearchCat along route", code, ",id count=", categories.size(),
                          ",width=", width, ",num=", count, ",results=", items.size());
}

int MicroServicePoiQuery::SearchAirport(const std::string& name, const Point& centre,
                                        unsigned count, Items& items) {
  // The service takes this point by pointer; since the wrapper takes a reference, there is always
  // one to point to.
  const int code = service_.SearchAirport(name.c_str(), &centre, count, items);
  return logPlaces.result("SearchAirport", code, ",key=", name, ",gps=", centre, ",num=", count,
                          ",results=", items.size());
}

void MicroServicePoiQuery::Abort() { abortService(service_, logPlaces); }

int MicroServiceGeoCoding::GetAirportList(const std::string& prefix,
                                          std::vector<tagAirportInfo>& airports) {
  const int code = service_.GetAirportList(prefix, airports);
  return logAddresses.result("GetAirportList", code, ",prefix=", prefix,
                             ",results=", airports.size());
}

int MicroServiceGeoCoding::GetAddressCandidates(const FullAddress& query,
                                                std::vector<FullAddress>& candidates) {
  const int code = service_.GetAddressCandidates(query, candidates);
  // The candidates are gathered into one text because a call gets one line. Two of them give two
  // groups in brackets after "results=2"; with none the text is empty and the line ends with the
  // count.
  std::ostringstream list;
  for (const FullAddress& candidate : candidates) {
    const CombinedAddress& found = candidate.combined;
    list << " (" << found.houseNumber << ',' << found.street << ',' << found.city << ','
         << found.state << ',' << found.country << ',' << found.latitude << ',' << found.longitude
         << ')';
  }
  return logAddresses.result("GetAddressCandidates", code, ",firstLine=", query.firstLine,
                             ",secondLine=", query.secondLine, ",center=", query.center,
                             ",results=", candidates.size(), list.str());
}

int MicroServiceGeoCoding::SplitOnebox(const std::string& text, FullAddress& address) {
  const int code = service_.SplitOnebox(text, address);
  // Written after the call, so country, centre and both address lines are shown as the service
  // left them.
  return logAddresses.result("SplitOnebox", code, ",prefix=", text, ",country=", address.country,
                             ",center=", address.center, ",result=", address.firstLine, ',',
                             address.secondLine);
}

void MicroServiceGeoCoding::Abort() { abortService(service_, logAddresses); }

int MicroServiceRgc::Process(const BaseIntLatLon& position, BaseStreetAddress& address) {
  // The service runs while the arguments are evaluated, so its code is known before the line is
  // written.
  return logReverse.result("Process", service_.Process(position, address), ",center=", position);
}

int MicroServiceRgc::Process(const BaseIntLatLon& position, double direction, double speed,
                             std::vector<RgcAddress>& results) {
  const int code = service_.Process(position, direction, speed, results);
  return logReverse.result("Process", code, ",center=", position, ",direction=", direction,
                           ",speed=", speed, ",result count=", results.size());
}

void MicroServiceRgc::Abort() { abortService(service_, logReverse); }

int MicroServiceVectorMap::GetTiles(const std::vector<TileID>& ids,
                                    std::vector<ServiceMapTileResp>& replies) {
  const int code = service_.GetTiles(ids, replies);
  // The code comes before the number of replies: code 3 with 5 replies reads "GetTiles:3 of 5
  // tiles". The second number is the size of the reply list, not of the id list.
  return logTiles.result("GetTiles", code, " of ", replies.size(), " tiles are returned by micro");
}

void MicroServiceVectorMap::Abort() { abortService(service_, logTiles); }

}  // namespace Qz::Onboard
