#pragma once

#include <memory>
#include <string>
#include <vector>

#include "engine/ServiceObject.h"
#include "search/records/RgcAddress.h"
#include "search/records/SearchCode.h"

namespace micro {

struct RgcSettings;

// Tells what is at a position. One call at a time, from any thread; a request cannot be aborted.
// Results are a SearchCode: notFound without a named road in reach, noReader also before
// Initialize.
class ServiceRgc : public ServiceObject {
 public:
  static constexpr double noHeading = -1000;

  static ServiceRgc* GetInstance();

  using ServiceObject::Initialize;
  virtual int Initialize();  // 1; the engine must be running

  // Appends the streets around the position, the nearest first. With a heading along a street, in
  // degrees between 0 and 360, its cross street is the one ahead. The speed is not used.
  int Process(const BaseIntLatLon& position, double heading, double speed,
              std::vector<RgcAddress>& results);
  // The nearest street only.
  int Process(const BaseIntLatLon& position, double heading, double speed,
              BaseStreetAddress& address);
  int Process(const BaseIntLatLon& position, BaseStreetAddress& address) {
    return Process(position, noHeading, 0, address);
  }

  // The two letters of the state of the USA that the position lies in.
  int getStateName(const BaseIntLatLon& position, std::string& abbreviation);

 private:
  ServiceRgc();
  ~ServiceRgc() override;

  std::unique_ptr<RgcSettings> settings_;  // null until Initialize
};

}  // namespace micro
