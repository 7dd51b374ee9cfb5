#pragma once

#include <cstddef>
#include <memory>

#include "mapdb/common/OrvikConfig.h"

namespace micro {

// The engine's configuration, "micro_service.xml". Without the file every number has its default.
// Any thread may read it between loads; handles are valid until the next.
class ServiceConfigManager {
 public:
  using Handle = Qz::MapDb::OrvikConfigHandle;

  // What was loaded before is gone, also when this fails.
  bool Load(const char* folder);

  // The root, and the element of a service; false when there is none.
  bool GetServiceConfigHandle(Handle& root) const;
  bool GetConfigHandle(int serviceId, Handle& element) const;

  // Readers: kept for a service alone, held by it at once, and in the whole engine.
  int GetReservedResCount(int serviceId) const;
  int GetMaxResCount(int serviceId) const;
  int GetMaxTotalResCount() const;

  // One of the sizes of the element "Cache".
  size_t CacheBytes(const char* setting) const;

 private:
  Handle Root() const;
  int Number(const char* element, const char* setting, int fallback) const;

  std::unique_ptr<Qz::MapDb::OrvikConfigFile> file_;
};

}  // namespace micro
