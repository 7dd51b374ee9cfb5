/*
 * Answers questions about the engine's XML configuration from one loaded file. Root gives the root
 * element, or an empty handle without a file, and Number goes from there to a child's setting or a
 * default. Service ids first pass through a table that holds the element's name and the default
 * counts, so an unknown id never reaches the file.
 */
#include "engine/config/ServiceConfigManager.h"

#include <algorithm>

#include "engine/config/ConfigNames.h"
#include "engine/config/ServiceId.h"

namespace micro {
namespace {

struct Service {
  int id;
  const char* element;
  int reserved, maximum;
};

// The counts apply where the file gives none: the vector map then keeps 1 reader for itself and
// may hold 2, while traffic gets 0.
constexpr Service services[] = {
    {ServiceId::routing, "ServiceRouting", 0, 1},
    {ServiceId::contents, "ServiceContents", 0, 1},
    {ServiceId::vectorMap, "ServiceVectorMap", 1, 2},
    {ServiceId::reverseGeocoding, "ServiceRgc", 0, 1},
    {ServiceId::poiQuery, "ServicePoiQuery", 0, 1},
    {ServiceId::traffic, "ServiceTraffic", 0, 0},
    {ServiceId::geocoding, "ServiceAC", 0, 1},
    {ServiceId::guidance, "ServiceGuidance", 0, 1},
};

const Service* findService(int id) {
  const auto found = std::ranges::find(services, id, &Service::id);
  return found == std::end(services) ? nullptr : found;
}

}  // namespace

bool ServiceConfigManager::Load(const char* folder) {
  file_ = std::make_unique<Qz::MapDb::OrvikConfigFile>();
  // A file without the root element counts as a failure too. A null file_ is the sign by which the
  // other methods know that nothing is loaded.
  if (!file_->Load(withSeparator(folder) + SERVICE_CONFIG_FILE_NAME) || Root().IsEmpty())
    file_.reset();
  return file_ != nullptr;
}

bool ServiceConfigManager::GetServiceConfigHandle(Handle& handle) const {
  if (file_) handle = Root();
  return file_ != nullptr;
}

bool ServiceConfigManager::GetConfigHandle(int serviceId, Handle& element) const {
  const Service* const service = findService(serviceId);
  if (!file_ || !service) return false;
  element = Root().GetChildHandle(service->element);
  return !element.IsEmpty();
}

int ServiceConfigManager::GetReservedResCount(int serviceId) const {
  const Service* const service = findService(serviceId);
  return service ? Number(service->element, SERVICE_CONFIG_SETTING_RESERVERDRES, service->reserved)
                 : 0;
}

int ServiceConfigManager::GetMaxResCount(int serviceId) const {
  const Service* const service = findService(serviceId);
  return service ? Number(service->element, SERVICE_CONFIG_SETTING_MAXRES, service->maximum) : 0;
}

int ServiceConfigManager::GetMaxTotalResCount() const {
  return Number(SERVICE_CONFIG_SETTING_MAXTOTALRES, SERVICE_CONFIG_SETTING_MAXRES, 4);
}

size_t ServiceConfigManager::CacheBytes(const char* setting) const {
  // The cap keeps the bytes within 31 bits: 2097151 KiB are 2147482624 bytes. A negative setting
  // becomes 0.
  constexpr int defaultKiB = 2048, mostKiB = INT32_MAX / 1024;
  const int kiB = Number(SERVICE_CONFIG_NODE_ORVIK_CACHE, setting, defaultKiB);
  return static_cast<size_t>(std::clamp(kiB, 0, mostKiB)) * 1024;
}

ServiceConfigManager::Handle ServiceConfigManager::Root() const {
  return file_ ? file_->GetConfigHandle(SERVICE_CONFIG_NODE_ROOT) : Handle();
}

int ServiceConfigManager::Number(const char* element, const char* setting, int fallback) const {
  // The setting, if there is one, overwrites fallback; otherwise the default is still in it.
  Root().GetChildHandle(element).GetSetting(setting, fallback);
  return fallback;
}

}  // namespace micro
