#include "providers/raster/ImageryGrid.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

using std::numbers::pi;

constexpr double highestLatitude = 85.05112878;

int64_t pixelAt(double share, int64_t size) {
  return std::clamp<int64_t>(std::llround(share * static_cast<double>(size)), 0, size - 1);
}

double shareOf(int64_t pixel, int64_t size) {
  return static_cast<double>(std::clamp<int64_t>(pixel, 0, size)) / static_cast<double>(size);
}

}  // namespace

ImageryGrid::Xy ImageryGrid::LatLonToPixelXY(Place place) const {
  const double latitude = std::clamp(place.latitude, -highestLatitude, highestLatitude);
  const double fromNorth = 0.5 - std::atanh(std::sin(latitude * pi / 180)) / (2 * pi);
  return {pixelAt((place.longitude + 180) / 360, imageWidth << level),
          pixelAt(fromNorth, imageHeight << level)};
}

ImageryGrid::Place ImageryGrid::PixelXYToLatLon(Xy pixel) const {
  const double aboveEquator = 0.5 - shareOf(pixel.y, imageHeight << level);
  return {90 - 360 * std::atan(std::exp(-2 * pi * aboveEquator)) / pi,
          360 * (shareOf(pixel.x, imageWidth << level) - 0.5)};
}

std::string ImageryGrid::TileXYToQuadkey(Xy tile) const {
  std::string quadkey;
  for (int bit = level - 1; bit >= 0; --bit)
    quadkey += static_cast<char>('0' + (tile.x >> bit & 1) + 2 * (tile.y >> bit & 1));
  return quadkey;
}

ImageryGrid::Xy ImageryGrid::QuadkeyToTileXY(std::string_view quadkey) {
  Xy tile{0, 0};
  for (const char digit : quadkey) tile = {2 * tile.x + (digit & 1), 2 * tile.y + (digit >> 1 & 1)};
  return tile;
}
