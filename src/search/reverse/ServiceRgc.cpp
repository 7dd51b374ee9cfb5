#include "search/reverse/ServiceRgc.h"

#include "engine/ReaderGuard.h"
#include "engine/config/ServiceId.h"
#include "search/reverse/RgcProxy.h"

namespace micro {
namespace {

constexpr double unitsPerDegree = 1e5;

template <typename Request>
int withProxy(const RgcSettings* settings, Request request) {
  if (!settings) return SearchCode::noReader;
  const ReaderGuard reader(ServiceId::reverseGeocoding);
  if (!reader) return SearchCode::noReader;
  RgcProxy proxy(*reader, *settings);
  return proxy.HasAttributes() ? request(proxy) : SearchCode::noReader;
}

RgcAddress toAddress(OrvikRevGCData&& segment) {
  RgcAddress address;
  address.position =
      toLatLon(BinPoint::FromLatLon(segment.nearestPoint.lat, segment.nearestPoint.lon));
  address.streetName = std::move(segment.streetName);
  address.city = std::move(segment.city);
  address.state = std::move(segment.state);
  address.country = std::move(segment.country);
  address.crossStreet = std::move(segment.crossStreet);
  return address;
}

}  // namespace

ServiceRgc::ServiceRgc() = default;
ServiceRgc::~ServiceRgc() = default;

ServiceRgc* ServiceRgc::GetInstance() {
  static auto* const instance = new ServiceRgc;
  return instance;
}

int ServiceRgc::Initialize() {
  OrvikConfigHandle element;
  ServiceManager::GetInstance()->GetConfigHandle(ServiceId::reverseGeocoding, element);
  settings_ = std::make_unique<RgcSettings>();
  element.GetChildHandle("MaxSearchRadius").GetSetting("value", settings_->maxSearchRadius);
  element.GetChildHandle("MaxResultRecords").GetSetting("value", settings_->maxResultRecords);
  return 1;
}

int ServiceRgc::Process(const BaseIntLatLon& position, double heading, double,
                        std::vector<RgcAddress>& results) {
  RgcProxy::Segments segments;
  const int code = withProxy(settings_.get(), [&](RgcProxy& proxy) {
    const BaseDoubleLatLon degrees{position.lat / unitsPerDegree, position.lon / unitsPerDegree};
    return proxy.GetAddress(degrees, segments, heading, true);
  });
  for (OrvikRevGCData& segment : segments) results.push_back(toAddress(std::move(segment)));
  return code;
}

int ServiceRgc::Process(const BaseIntLatLon& position, double heading, double speed,
                        BaseStreetAddress& address) {
  std::vector<RgcAddress> results;
  const int code = Process(position, heading, speed, results);
  if (results.empty()) return code;
  results[0].postalCode = address.postalCode;
  address = results[0];
  return code;
}

int ServiceRgc::getStateName(const BaseIntLatLon& position, std::string& abbreviation) {
  return withProxy(settings_.get(),
                   [&](RgcProxy& proxy) { return proxy.getStateName(position, abbreviation); });
}

}  // namespace micro
