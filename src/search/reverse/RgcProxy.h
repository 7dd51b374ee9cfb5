#pragma once

#include <optional>
#include <string>
#include <vector>

#include "engine/geometry/BaseLatLon.h"
#include "mapdb/attributes/RouteAttrsValue.h"
#include "search/common/StreetWalk.h"

namespace micro {

// A road near a position.
struct OrvikRevGCData {
  FeatureId id;
  std::string streetName, crossStreet, city, state, country;
  BaseDoubleLatLon nearestPoint;
  double metres = 0;
  double heading = 0;  // of its shape at the nearest point, in degrees from north
};

struct RgcSettings {
  double maxSearchRadius = 0.02;  // degrees of latitude
  int32_t maxResultRecords = 10;
};

// One request for what is at a position, on the thread of the reader that it borrows. Codes are a
// SearchCode.
class RgcProxy {
 public:
  using Segments = std::vector<OrvikRevGCData>;

  RgcProxy(OrvikReader& reader, const RgcSettings& settings);

  bool HasAttributes() const { return address_.exists() && routeAttrs_.exists(); }

  // The nearest road of each name, the nearest first, out of the smallest square around the
  // position that has any. Roads without a name count as one street where no name is required.
  int GetAddress(const BaseDoubleLatLon& position, Segments& segments, double heading,
                 bool nameRequired);
  int getStateName(const BaseIntLatLon& position, std::string& code) const;

 private:
  struct Junction {
    std::string name;
    BinPoint point;
  };

  Segments ExtractRoadSegments(const BaseDoubleLatLon& position, bool nameRequired) const;
  std::string NameOf(const FeatureId& road) const;
  bool IsRamp(const FeatureId& road) const;
  void ReadAdmin(OrvikRevGCData& segment) const;
  void SearchXstreet(const BaseDoubleLatLon& position, double heading, OrvikRevGCData& segment);
  std::optional<Junction> TraceXstreet(const OrvikRevGCData& segment,
                                       StreetWalk::Direction direction);

  OrvikReader& reader_;
  const RgcSettings settings_;
  FeatureAttr<RoadAddress> address_;
  FeatureAttr<Db::RouteAttrsValue> routeAttrs_;
  StreetWalk walk_;
};

}  // namespace micro
