#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "foundation/util/TaggedLog.h"

namespace Qz::Offboard {

// The big tiles that were used last, and the server's configuration, which tells how large the big
// tiles of each zoom level are. For one thread at a time.
class BigTileCache {
 public:
  using Bytes = std::shared_ptr<const std::string>;

  // Empty when it is not there.
  Bytes GetBigTile(int64_t id);
  void SetBigTile(int64_t id, Bytes bytes);
  void RemoveBigTile(int64_t id);
  void Clear() { m_tiles.clear(); }
  void SetLimit(size_t count) { m_limit = count; }

  // Takes a configuration from the server and keeps it in its file. False, and all as it was, when
  // the bytes are none.
  bool UpdateBigTileConfig(const std::string& bytes);
  // Reads the file while no configuration is held.
  bool IsConfigAvailable();
  // Both are negative for a zoom level that the configuration does not have.
  int GetLayerByZoom(int zoom) const;
  int GetPowerByZoom(int zoom) const;

 private:
  static constexpr Common::TaggedLog log{"BigTileCache"};

  bool Apply(const std::string& configuration);

  std::vector<std::pair<int64_t, Bytes>> m_tiles;  // the least recently used first
  size_t m_limit = 50;
  std::map<int32_t, int32_t> m_powerByLevel;  // empty without a configuration
};

}  // namespace Qz::Offboard
