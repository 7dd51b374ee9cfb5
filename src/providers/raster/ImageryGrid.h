#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// The tiles of the imagery service: at each level the Mercator map is twice as many images wide and
// high. Pixels and tiles count from the north-west.
struct ImageryGrid {
  struct Place {
    double latitude, longitude;
  };
  struct Xy {
    int64_t x, y;
    bool operator==(const Xy&) const = default;
  };

  static constexpr int deepestLevel = 23;

  // Both stop at the map's border.
  Xy LatLonToPixelXY(Place place) const;
  Place PixelXYToLatLon(Xy pixel) const;

  Xy PixelXYToTileXY(Xy pixel) const { return {pixel.x / imageWidth, pixel.y / imageHeight}; }
  Xy TileXYToPixelXY(Xy tile) const { return {tile.x * imageWidth, tile.y * imageHeight}; }
  Place NorthWestOf(Xy tile) const { return PixelXYToLatLon(TileXYToPixelXY(tile)); }
  Place SouthEastOf(Xy tile) const { return NorthWestOf({tile.x + 1, tile.y + 1}); }

  // A digit for each level, which says in which quarter the tile lies.
  std::string TileXYToQuadkey(Xy tile) const;
  static Xy QuadkeyToTileXY(std::string_view quadkey);

  int level;
  int64_t imageWidth = 256, imageHeight = 256;
};
