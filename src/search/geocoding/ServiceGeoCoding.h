#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/ServiceObject.h"
#include "search/records/AddressRecords.h"
#include "search/records/FullAddress.h"
#include "search/records/SearchCode.h"

namespace micro {

class GeoCodingImpl;

// Finds addresses on the device. One call at a time, from any thread; a search cannot be aborted.
// Texts may be in any letter case; addresses and the beginnings of names may lack accents. Results
// are a SearchCode: notInitialised until Initialize has succeeded, and badArgument where a needed
// text is empty. GeoCodingImpl tells more of each search.
class ServiceGeoCoding : public ServiceObject {
 public:
  static ServiceGeoCoding* GetInstance();

  // 1 on success. The first starts the engine, the second needs it running. Countries, states and
  // zip codes are read now: call it again when the map has changed.
  using ServiceObject::Initialize;
  virtual int Initialize(const char* configFolder, const char* dataFolder);
  virtual int Initialize();

  // What the two lines may mean, the nearest to the request's centre first. Without a second line
  // streets are sought around the centre, or in the city that stands behind a number or a flat. A
  // street that lacks the house number is given without it. A request that cannot be used finds
  // nothing.
  int GetAddressCandidates(const FullAddress& request, std::vector<FullAddress>& candidates);
  // Shares an address in one line out to the two empty lines and the country. Without a country,
  // given or at the end of the text, neither state nor city are recognised.
  int SplitOnebox(const std::string& text, FullAddress& address);
  // The places that a second line, in capitals, may mean.
  int GetAdminCandidates(const std::string& adminText, const std::string& country,
                         std::vector<AdminCenter>& admins, const BaseIntLatLon* position);

  int GetAirportList(const std::string& codePrefix, std::vector<tagAirportInfo>& airports);
  int GetCountryList(std::vector<std::string>& countries);
  int GetStateCandidates(const std::string& country, const std::string& prefix,
                         std::vector<std::string>& states);
  int GetCityCandidates(const std::string& country, const std::string& state,
                        const std::string& prefix, int& count,
                        std::vector<CityCenterAddress>& cities);
  int GetNearestCities(const std::string& country, std::vector<CityCenterAddress>& cities,
                       int latitude, int longitude, int radiusMetres);
  int GetZipCandidate(const std::string& zipCode, int& count,
                      std::vector<CityCenterAddress>& cities);
  int ValidCityCenterAddress(CityCenterAddress* address);
  int GetStreetCandidates(const std::string& country, const std::string& state,
                          const std::string& city, const std::string& street, int& count,
                          std::vector<StreetCandidate>& candidates);
  int GetCrossStreetCandidates(const std::string& country, const std::string& state,
                               const std::string& city, const std::string& street,
                               const std::string& crossStreet, int& count,
                               std::vector<XStreetInfo>& crossings);
  int GetDoorNumberRange(const std::string& country, const std::string& state,
                         const std::string& city, const std::string& street,
                         DoorNumberRange& range);
  int GetDoorNumberCandidates(const std::string& country, const std::string& state,
                              const std::string& city, const std::string& streetAndNumber,
                              std::vector<StreetAddress>& addresses);
  int ValidateStreetAddress(StreetAddress* address);  // also a Validation
  int GetStreetMiddleAddress(StreetAddress* address);

 private:
  ServiceGeoCoding();
  ~ServiceGeoCoding() override;

  std::unique_ptr<GeoCodingImpl> impl_;
};

}  // namespace micro
