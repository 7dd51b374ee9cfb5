#pragma once

#include "engine/config/ServiceId.h"
#include "mapdb/common/OrvikConfig.h"

namespace micro {

// What all services of the engine are.
class ServiceObject {
 public:
  virtual ~ServiceObject() = default;

  // Sets the service up from its element of the configuration; 1 on success.
  virtual int Initialize(Qz::MapDb::OrvikConfigHandle&) { return 1; }
  // Asks the running request to stop. For any thread.
  virtual void Abort() {}
};

}  // namespace micro
