#include "search/geocoding/ServiceGeoCoding.h"

#include "search/common/SearchText.h"
#include "search/geocoding/AddressLines.h"
#include "search/geocoding/CandidateSearch.h"
#include "search/geocoding/GeoCodingImpl.h"

namespace micro {
namespace {

using SearchCode::notInitialised;
using Text::StringToUpper;

Admin cityOf(const std::string& country, const std::string& state, const std::string& city) {
  return {StringToUpper(country), StringToUpper(state), StringToUpper(city), ""};
}

}  // namespace

ServiceGeoCoding::ServiceGeoCoding() = default;
ServiceGeoCoding::~ServiceGeoCoding() = default;

ServiceGeoCoding* ServiceGeoCoding::GetInstance() {
  static auto* const instance = new ServiceGeoCoding;
  return instance;
}

int ServiceGeoCoding::Initialize(const char* configFolder, const char* dataFolder) {
  const int started = ServiceManager::GetInstance()->Initialize(configFolder, dataFolder);
  return started == StartResult::success ? Initialize() : 0;
}

int ServiceGeoCoding::Initialize() {
  auto impl = std::make_unique<GeoCodingImpl>();
  if (const GeoCodingReaderGuard reader; !reader || !impl->InitCountryStateMap(*reader)) return 0;
  OrvikConfigHandle element;
  ServiceManager::GetInstance()->GetConfigHandle(ServiceId::geocoding, element);
  if (!impl->Initialize(element)) return 0;
  impl_ = std::move(impl);
  return 1;
}

int ServiceGeoCoding::GetAddressCandidates(const FullAddress& request,
                                           std::vector<FullAddress>& candidates) {
  if (!impl_) return notInitialised;
  candidates = CandidateSearch(*impl_).Find(request);
  if (candidates.empty() && !GeoCodingReaderGuard()) return SearchCode::noReader;
  return SearchCode::success;
}

int ServiceGeoCoding::SplitOnebox(const std::string& text, FullAddress& address) {
  if (text.empty()) return SearchCode::badArgument;
  if (!impl_) return notInitialised;
  splitIntoLines(*impl_, text, address);
  return SearchCode::success;
}

int ServiceGeoCoding::GetAdminCandidates(const std::string& adminText, const std::string& country,
                                         std::vector<AdminCenter>& admins,
                                         const BaseIntLatLon* position) {
  if (!position) return SearchCode::badArgument;
  if (!impl_) return notInitialised;
  return impl_->GetCityCandidateByPosition(adminText, country, admins, *position);
}

int ServiceGeoCoding::GetAirportList(const std::string& codePrefix,
                                     std::vector<tagAirportInfo>& airports) {
  return impl_ ? impl_->GetAirportList(StringToUpper(codePrefix), airports) : notInitialised;
}

int ServiceGeoCoding::GetCountryList(std::vector<std::string>& countries) {
  return impl_ ? impl_->GetCountryList(countries) : notInitialised;
}

int ServiceGeoCoding::GetStateCandidates(const std::string& country, const std::string& prefix,
                                         std::vector<std::string>& states) {
  if (!impl_) return notInitialised;
  return impl_->GetStateCandidates(StringToUpper(country), StringToUpper(prefix), states,
                                   QueryType::Prefix);
}

int ServiceGeoCoding::GetCityCandidates(const std::string& country, const std::string& state,
                                        const std::string& prefix, int& count,
                                        std::vector<CityCenterAddress>& cities) {
  if (!impl_) return notInitialised;
  return impl_->GetCityCandidates(StringToUpper(country), StringToUpper(state),
                                  StringToUpper(prefix), count, cities);
}

int ServiceGeoCoding::GetNearestCities(const std::string& country,
                                       std::vector<CityCenterAddress>& cities, int latitude,
                                       int longitude, int radiusMetres) {
  if (!impl_) return notInitialised;
  return impl_->GetNearestCities(StringToUpper(country), cities, latitude, longitude, radiusMetres);
}

int ServiceGeoCoding::GetZipCandidate(const std::string& zipCode, int& count,
                                      std::vector<CityCenterAddress>& cities) {
  return impl_ ? impl_->GetZipCandidate(zipCode, count, cities) : notInitialised;
}

int ServiceGeoCoding::ValidCityCenterAddress(CityCenterAddress* address) {
  return impl_ ? impl_->ValidCityCenterAddress(address) : notInitialised;
}

int ServiceGeoCoding::GetStreetCandidates(const std::string& country, const std::string& state,
                                          const std::string& city, const std::string& street,
                                          int& count, std::vector<StreetCandidate>& candidates) {
  if (!impl_) return notInitialised;
  std::vector<FeatureId> ids;
  return impl_->GetStreetCandidates(cityOf(country, state, city), StringToUpper(street), count,
                                    candidates, ids);
}

int ServiceGeoCoding::GetCrossStreetCandidates(const std::string& country, const std::string& state,
                                               const std::string& city, const std::string& street,
                                               const std::string& crossStreet, int& count,
                                               std::vector<XStreetInfo>& crossings) {
  if (!impl_) return notInitialised;
  return impl_->GetCrossStreetCandidates(cityOf(country, state, city), StringToUpper(street),
                                         StringToUpper(crossStreet), {}, count, crossings);
}

int ServiceGeoCoding::GetDoorNumberRange(const std::string& country, const std::string& state,
                                         const std::string& city, const std::string& street,
                                         DoorNumberRange& range) {
  if (!impl_) return notInitialised;
  return impl_->GetDoorNumberRange(cityOf(country, state, city), StringToUpper(street), range);
}

int ServiceGeoCoding::GetDoorNumberCandidates(const std::string& country, const std::string& state,
                                              const std::string& city,
                                              const std::string& streetAndNumber,
                                              std::vector<StreetAddress>& addresses) {
  if (!impl_) return notInitialised;
  return impl_->GetDoorNumberCandidates(cityOf(country, state, city),
                                        StringToUpper(streetAndNumber), addresses);
}

int ServiceGeoCoding::ValidateStreetAddress(StreetAddress* address) {
  return impl_ ? impl_->ValidateStreetAddress(address) : notInitialised;
}

int ServiceGeoCoding::GetStreetMiddleAddress(StreetAddress* address) {
  return impl_ ? impl_->GetStreetMiddleAddress(address) : notInitialised;
}

}  // namespace micro
