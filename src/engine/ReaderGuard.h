#pragma once

#include "engine/ServiceManager.h"
#include "engine/config/ServiceId.h"

namespace micro {

// Holds one of the engine's readers for the length of a request. It may have to wait for one, and
// holds none when the map is closed.
class ReaderGuard {
 public:
  explicit ReaderGuard(int serviceId)
      : serviceId_(serviceId), reader_(engine().GetOrvikReader(serviceId)) {}
  ~ReaderGuard() { engine().ReleaseOrvikReader(serviceId_, reader_); }
  ReaderGuard(const ReaderGuard&) = delete;
  ReaderGuard& operator=(const ReaderGuard&) = delete;

  explicit operator bool() const { return reader_ != nullptr; }
  OrvikReader* get() const { return reader_; }
  OrvikReader* operator->() const { return reader_; }
  OrvikReader& operator*() const { return *reader_; }

 private:
  static ServiceManagerProxy& engine() { return *ServiceManager::GetInstance()->GetProxy(); }

  const int serviceId_;
  OrvikReader* const reader_;
};

}  // namespace micro
