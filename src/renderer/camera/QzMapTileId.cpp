#include "renderer/camera/QzMapTileId.h"

#include <algorithm>
#include <bit>
#include <cassert>
#include <ostream>
#include <tuple>

#include "renderer/config/QzMapParam.h"

using namespace Qz::math;

namespace {

// The level at which a tile is one global unit.
constexpr uint32_t unitLevel = 25;

uint32_t shiftLeft(uint32_t value, uint32_t bits) { return bits < 32 ? value << bits : 0; }
uint32_t shiftRight(uint32_t value, uint32_t bits) { return bits < 32 ? value >> bits : 0; }

QuadCoord cellAt(uint32_t globalX, uint32_t globalY, uint32_t zoom, uint32_t baseTileSize) {
  assert(zoom <= QzMapTileId::GetMaxZoom(baseTileSize));
  const uint32_t bits = zoom + QzMapTileId::ignoredBits(baseTileSize);
  return {shiftRight(globalX, bits), shiftRight(globalY, bits), unitLevel - bits};
}

[[maybe_unused]] bool onOneGrid(const QzMapTileId& a, const QzMapTileId& b) {
  return a.GetLevel() == b.GetLevel() && a.GetZoom() == b.GetZoom();
}

}  // namespace

QzMapTileId::QzMapTileId(const QuadCoord& coord, uint32_t baseTileSize)
    : baseTileSize_(baseTileSize), coord_(coord) {
  if (coord.level > unitLevel) return;
  cornerX_ = GlobalX();
  cornerY_ = GlobalY();
}

QzMapTileId::QzMapTileId(uint32_t globalX, uint32_t globalY, uint32_t zoom, uint32_t baseTileSize)
    : QzMapTileId(cellAt(globalX, globalY, zoom, baseTileSize), baseTileSize) {}

QzMapTileId QzMapTileId::pointToTileID(const Point3d& point, uint32_t zoom, uint32_t baseTileSize) {
  return {uint32_t(QzMapTruncate<int32_t>(point.x())), uint32_t(QzMapTruncate<int32_t>(point.y())),
          zoom, baseTileSize};
}

uint32_t QzMapTileId::ignoredBits(uint32_t baseTileSize) {
  return std::bit_width(baseTileSize / 2);
}

uint32_t QzMapTileId::GetMaxZoom(uint32_t baseTileSize) {
  return unitLevel - ignoredBits(baseTileSize);
}

std::optional<uint32_t> QzMapTileId::LevelToZoom(uint32_t level, uint32_t baseTileSize) {
  if (level > GetMaxZoom(baseTileSize)) return std::nullopt;
  return GetMaxZoom(baseTileSize) - level;
}

uint32_t QzMapTileId::TileSize(uint32_t zoom, uint32_t baseTileSize) {
  return shiftLeft(baseTileSize, zoom);
}

Point3d QzMapTileId::tileIdToPoint(const QzMapTileId& id) {
  return Point3d(id.GlobalX(), id.GlobalY(), 0);
}

QuadCoord QzMapTileId::globalToQuadCoord(uint32_t globalX, uint32_t globalY) {
  return {globalX, globalY, unitLevel};
}

int32_t QzMapTileId::DifferenceX(const QzMapTileId& a, const QzMapTileId& b) {
  assert(onOneGrid(a, b));
  return int32_t(b.coord_.x - a.coord_.x);
}

int32_t QzMapTileId::DifferenceY(const QzMapTileId& a, const QzMapTileId& b) {
  assert(onOneGrid(a, b));
  return int32_t(b.coord_.y - a.coord_.y);
}

uint32_t QzMapTileId::GlobalX() const { return shiftLeft(coord_.x, unitLevel - coord_.level); }
uint32_t QzMapTileId::GlobalY() const { return shiftLeft(coord_.y, unitLevel - coord_.level); }
uint32_t QzMapTileId::TileSize() const { return shiftRight(1u << unitLevel, coord_.level); }

BoundingBox<double> QzMapTileId::GetVolumetricBounds(double minElevation,
                                                     double maxElevation) const {
  const double side = TileSize();
  return {Point3d(cornerX_ + side / 2, cornerY_ + side / 2, (minElevation + maxElevation) / 2),
          Vec3d(side, side, maxElevation - minElevation)};
}

QzMapTileId QzMapTileId::Neighbor(int32_t dx, int32_t dy) const {
  const auto step = [&](int64_t from, int32_t by) {
    return uint32_t(std::clamp<int64_t>(from + by, 0, coord_.span - 1));
  };
  return {QuadCoord(step(coord_.x, dx), step(coord_.y, dy), coord_.level), baseTileSize_};
}

std::strong_ordering QzMapTileId::operator<=>(const QzMapTileId& other) const {
  return std::tie(coord_.level, cornerX_, cornerY_) <=>
         std::tie(other.coord_.level, other.cornerX_, other.cornerY_);
}

std::ostream& operator<<(std::ostream& stream, const QzMapTileId& id) {
  return stream << "TILE" << id.BaseTileSize() << ':' << id.GlobalX() << ':' << id.GlobalY() << ':'
                << id.GetZoom().value_or(UINT32_MAX);
}
