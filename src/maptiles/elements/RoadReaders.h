#pragma once

#include "maptiles/elements/MapElementReader.h"

namespace com::quilfex::proto {
class RoadFeature;
}

namespace micro {

// The roads of the routing network.
class MapRoadReader : public MapElementReader {
 public:
  explicit MapRoadReader(const MapContext& context) : MapRoadReader(context, "RA", "Address") {}

 protected:
  MapRoadReader(const MapContext& context, const char* codes, const char* names);

  const uint32_t codes_, names_;

 private:
  void ReadElement(const MapContext&, Qz::MapDb::ResultSet&, proto::VectorMapTile&) const final;
  // Types and names.
  virtual void ParseRoadItem(const MapContext&, Qz::MapDb::ResultSet&, proto::RoadFeature&) const;

  const uint32_t trafficIds_;
};

// Roads that are stored only to be drawn, for the maps of large areas.
class MapImgRoadReader : public MapRoadReader {
 public:
  explicit MapImgRoadReader(const MapContext& context)
      : MapRoadReader(context, "ImgRA", "Street Name") {}

 private:
  void ParseRoadItem(const MapContext&, Qz::MapDb::ResultSet&, proto::RoadFeature&) const override;
};

}  // namespace micro
