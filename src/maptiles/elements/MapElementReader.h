#pragma once

#include <cstdint>
#include <memory>

#include "maptiles/elements/MapContext.h"

namespace com::quilfex::proto {
class VectorMapTile;
}
namespace Qz::MapDb {
class ResultSet;
}

namespace micro {

// Puts the features of one kind and level into tiles. It holds nothing but the numbers of
// attributes, so that threads with readers of their own may share it.
class MapElementReader {
 public:
  // For the context's level; null where that has nothing of the kind.
  static std::unique_ptr<const MapElementReader> Make(MapConfig::Kind kind,
                                                      const MapContext& context);
  virtual ~MapElementReader() = default;

  // All in the context's rectangle; false when it was aborted.
  bool GetElements(const MapContext& context, proto::VectorMapTile& tile) const;

 protected:
  explicit MapElementReader(MapConfig::Kind kind) : kind_(kind) {}

  uint32_t AttributeId(const MapContext& context, const char* name) const;

 private:
  // Adds the current feature, unless nothing of it can be shown.
  virtual void ReadElement(const MapContext& context, Qz::MapDb::ResultSet& features,
                           proto::VectorMapTile& tile) const = 0;

  const MapConfig::Kind kind_;
};

}  // namespace micro
