#include "providers/china/QzCNBingAgent.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "foundation/util/CoordinateOffset.h"
#include "renderer/images/QzImageCodecs.h"

namespace {

using Place = ImageryGrid::Place;
using Xy = ImageryGrid::Xy;
using Quadrangle = QzCNBingAgent::QuadrangleOffset;

constexpr int side = 256;
constexpr Quadrangle wholeTile = {{{0, 0}, {side, 0}, {side, side}, {0, side}}};
// A pixel inwards, so that rounding opens no seam between two photos.
constexpr Quadrangle photoCorners = {{{1, 1}, {side - 1, 1}, {side - 1, side - 1}, {1, side - 1}}};

// A part of the name; empty when it has none.
std::string_view quadkeyIn(std::string_view name) {
  constexpr std::string_view marker = "/tiles/";
  const size_t at = name.find(marker);
  if (!name.starts_with("http") || at == name.npos) return {};
  const size_t first = std::min(at + marker.size() + 1, name.size());
  const size_t end = name.find_first_not_of("0123", first);
  if (end == name.npos || name[end] != '.' || end - first > ImageryGrid::deepestLevel) return {};
  return name.substr(first, end - first);
}

Place shifted(Place place) {
  Qz::Navigation::s_ShiftLatLon(place.latitude, place.longitude);
  return place;
}

bool isInChina(Place place) {
  return Qz::Navigation::isInShiftedRegion(place.latitude, place.longitude);
}

Quadrangle landingOf(const ImageryGrid& grid, Xy photo, Xy origin) {
  const auto [north, west] = grid.NorthWestOf(photo);
  const auto [south, east] = grid.SouthEastOf(photo);
  const auto land = [&](Place corner) {
    const Xy pixel = grid.LatLonToPixelXY(shifted(corner));
    return Xy{pixel.x - origin.x, side - (pixel.y - origin.y)};
  };
  return {land({south, west}), land({south, east}), land({north, east}), land({north, west})};
}

bool touchesTile(const Quadrangle& corners) {
  const auto& [bottomLeft, bottomRight, topRight, topLeft] = corners;
  return std::max(bottomRight.x, topRight.x) > 0 && std::max(topRight.y, topLeft.y) > 0 &&
         std::min(bottomLeft.x, topLeft.x) < side && std::min(bottomLeft.y, bottomRight.y) < side;
}

// Through the affine map that fits a corner and its two neighbours, by the nearest pixel.
void drawPatch(const QzBitmap& photo, const Quadrangle& landing, int corner, QzBitmap& canvas) {
  const auto along = [&](const Quadrangle& corners, int steps) {
    const Xy from = corners[corner], to = corners[(corner + steps) % 4];
    return Xy{to.x - from.x, to.y - from.y};
  };
  const auto cross = [](Xy a, Xy b) { return static_cast<double>(a.x * b.y - a.y * b.x); };
  const Xy u = along(landing, 1), v = along(landing, 3);
  const Xy photoU = along(photoCorners, 1), photoV = along(photoCorners, 3);
  const double area = cross(u, v);
  if (area == 0) return;

  for (int y = 0; y < side; ++y) {
    for (int x = 0; x < side; ++x) {
      const Xy here{x - landing[corner].x, y - landing[corner].y};
      const double a = cross(here, v) / area, b = cross(u, here) / area;
      const auto column = photoCorners[corner].x + std::llround(a * photoU.x + b * photoV.x);
      const auto row = photoCorners[corner].y + std::llround(a * photoU.y + b * photoV.y);
      if (column < 0 || column >= side || row < 0 || row >= side) continue;
      uint8_t* const pixel = &canvas.pixels[QzBitmapIndex(canvas, y, x, 0)];
      std::copy_n(&photo.pixels[QzBitmapIndex(photo, row, column, 0)], 3, pixel);
      pixel[3] = 255;
    }
  }
}

}  // namespace

bool QzCNBingAgent::IsCustomer(const std::string& name) { return !quadkeyIn(name).empty(); }

std::vector<QzCNBingAgent::SubRequestInfo> QzCNBingAgent::GetSubRequestsInfo(
    const std::string& name) {
  const std::string_view quadkey = quadkeyIn(name);
  const ImageryGrid grid{static_cast<int>(quadkey.size())};
  const Xy tile = ImageryGrid::QuadkeyToTileXY(quadkey), origin = grid.TileXYToPixelXY(tile);
  const Place northWest = grid.NorthWestOf(tile), southEast = grid.SouthEastOf(tile);
  std::vector<SubRequestInfo> photos;
  if (isInChina(northWest) && isInChina(southEast)) {
    // The shift has no inverse: the tile is moved back by what its centre moves.
    const Place centre = grid.PixelXYToLatLon({origin.x + side / 2, origin.y + side / 2});
    const Place moved = shifted(centre);
    const auto photoAt = [&](Place corner) {
      return grid.PixelXYToTileXY(
          grid.LatLonToPixelXY({corner.latitude - (moved.latitude - centre.latitude),
                                corner.longitude - (moved.longitude - centre.longitude)}));
    };
    const Xy first = photoAt(northWest), last = photoAt(southEast);
    for (int64_t x = first.x; x <= last.x; ++x)
      for (int64_t y = first.y; y <= last.y; ++y)
        if (const Quadrangle landing = landingOf(grid, {x, y}, origin); touchesTile(landing))
          photos.push_back({std::string(name).replace(quadkey.data() - name.data(), quadkey.size(),
                                                      grid.TileXYToQuadkey({x, y})),
                            landing});
  }
  if (photos.empty()) photos.push_back({name, wholeTile});
  std::ranges::sort(photos, {}, &SubRequestInfo::name);
  return photos;
}

QzMapResource QzCNBingAgent::Assemble(const std::vector<SubRequestInfo>& photos) {
  QzBitmap canvas(nullptr, side, side, Qz::Graphics::eColorFormat_RGBA);
  for (const SubRequestInfo& info : photos) {
    const QzBitmap photo = QzDecodeImage(info.image.data, info.image.size, false).second;
    if (photo.width != side || photo.height != side || QzComponentCount(photo.format) < 3) continue;
    for (const int corner : {0, 2}) drawPatch(photo, info.offset, corner, canvas);
  }
  const auto [status, file] = QzEncodeBMP(canvas);
  return status == eQzImageStatus_Success ? file : photos.front().image;
}
