#pragma once

#include <functional>
#include <limits>
#include <map>
#include <optional>
#include <vector>

#include "renderer/culling/QzMapCullObject.h"

// What the cull system needs of a tile. Asked on the drawing thread.
class IQzMapCullTile {
 public:
  static constexpr float noTextZoom = std::numeric_limits<float>::max();

  virtual ~IQzMapCullTile() = default;

  virtual const QzMapCullObjects& GetBillboardLabelCullObjects() const = 0;
  virtual const QzMapCullObjects& GetBillboardIconCullObjects() const = 0;
  virtual const QzMapCullObjects& GetFlatLabelCullObjects() const = 0;
  // The flat labels that newer ones have replaced, once.
  virtual QzMapCullObjects GetAndReleaseExpiredFlatLabelCullObjects() = 0;
  // The zoom for which the flat labels were built, or noTextZoom.
  virtual float GetTextZoomLevel() const = 0;
};

// What the canvas tells the cull system about one frame.
struct QzMapCullFrame {
  using Tiles = std::map<Qz::math::QuadCoord, IQzMapCullTile*>;

  // From a shared render set, whose entries pair a tile with its instructions; nothing for null.
  template <class RenderSetPtr>
  static std::optional<Tiles> TilesOf(const RenderSetPtr& renderSet) {
    if (!renderSet) return std::nullopt;
    Tiles tiles;
    for (const auto& [coord, entry] : *renderSet)
      tiles.emplace_hint(tiles.end(), coord, entry.first.get());
    return tiles;
  }

  float seconds = 0;
  // The tiles that are drawn, and those whose text may stay a while.
  std::optional<Tiles> sceneTiles;
  std::optional<Tiles> textTiles;
  // Whether a tile is in view; asked only when both sets are missing.
  std::function<bool(const Qz::math::QuadCoord&)> isTileVisible;
  // A layer that is not named is shown. The second is for the icons of tiles alone.
  std::map<eQzMapLayer, bool> layerShown, tileLayerShown;
  // Whether the best tiles for the camera are there, and their traffic.
  bool sceneOptimal = false;
  bool trafficOptimal = false;
  // The parts of the screen that the tiles' names must not cover.
  std::vector<Qz::math::OrientedBoundingTetragon2<float>> keptClear;
  // Set only while terrain is drawn: the ground's height under an object, in global units, or
  // nothing where no tile tells it.
  std::function<std::optional<double>(const QzMapCullObject&)> elevationOf;
};
