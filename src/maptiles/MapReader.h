#pragma once

#include <array>
#include <atomic>
#include <memory>

#include "maptiles/ServiceMapTileResp.h"
#include "maptiles/elements/MapElementReader.h"

namespace micro {

// Makes tiles from the map database, with a reader that it borrows for each. Once it is
// initialised any thread may call it.
class MapReader {
 public:
  // Both must outlive it.
  MapReader(const MapConfig& config, const std::atomic<bool>& isAborted)
      : config_(config), isAborted_(isAborted) {}

  // After the configuration is filled; 0 when there is no reader.
  int Initialize();

  int GetTile(const TileID& id, ServiceMapTileResp& response) const;
  // These answer a TileResult.
  int GetMapByTileID(const TileID& id, proto::VectorMapTile& tile) const;
  int GetVectorMap(const MapContext& context, proto::VectorMapTile& tile) const;

  // False when the rectangle shows a state that is not one of the region's.
  static bool BoundaryCheck(const MapContext& context);

 private:
  using Readers = std::array<std::unique_ptr<const MapElementReader>, MapConfig::KindCount>;

  const MapConfig& config_;
  const std::atomic<bool>& isAborted_;
  std::array<Readers, MapConfig::levelCount> levels_;
};

}  // namespace micro
