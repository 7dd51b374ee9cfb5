#pragma once

#include "maptiles/elements/MapElementReader.h"

namespace micro {

class MapAreaReader : public MapElementReader {
 public:
  explicit MapAreaReader(const MapContext& context);

 private:
  void ReadElement(const MapContext&, Qz::MapDb::ResultSet&, proto::VectorMapTile&) const override;

  const uint32_t codes_, name_, subType_;
};

// Waterways, railways and borders.
class MapLineReader : public MapElementReader {
 public:
  explicit MapLineReader(const MapContext& context);

 private:
  void ReadElement(const MapContext&, Qz::MapDb::ResultSet&, proto::VectorMapTile&) const override;

  const uint32_t theme_, name_, subType_;
};

}  // namespace micro
