#pragma once

#include "maptiles/elements/MapElementReader.h"

namespace com::quilfex::proto {
class PointFeature;
}

namespace micro {

// Labels at a point.
class MapPLFReader : public MapElementReader {
 public:
  explicit MapPLFReader(const MapContext& context, MapConfig::Kind kind = MapConfig::PointLabels);

 protected:
  void ParsePoiItem(const MapContext&, const Qz::MapDb::ResultSet&, proto::PointFeature&) const;

 private:
  void ReadElement(const MapContext&, Qz::MapDb::ResultSet&, proto::VectorMapTile&) const override;

  const uint32_t font_, name_, category_, country_, directions_;
};

// Labels along a line. Only the tile in which the line begins has them.
class MapLLFReader : public MapPLFReader {
 public:
  explicit MapLLFReader(const MapContext& context);

 private:
  void ReadElement(const MapContext&, Qz::MapDb::ResultSet&, proto::VectorMapTile&) const override;

  const uint32_t piece_, shape_;
};

// Labels along a curve. Each tile that it touches has all of it.
class MapSPFReader : public MapElementReader {
 public:
  explicit MapSPFReader(const MapContext& context);

 private:
  void ReadElement(const MapContext&, Qz::MapDb::ResultSet&, proto::VectorMapTile&) const override;

  const uint32_t piece_, shape_, name_, category_;
};

}  // namespace micro
