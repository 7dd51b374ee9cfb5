/*
 * Keeps a bounded list of positions and derives from it a ring of crumb vertices relative to an
 * origin. Add extends both. A new zoom, loaded data or too great a distance from the origin has
 * the ring laid out anew from the list. Setup has to come before Record and DropCrumb, because it
 * provides the capacity, the origin and the buffer they work with.
 */
#include "renderer/packages/QzMapBreadcrumbTrail.h"

#include <bit>

#include "renderer/buffers/QzMapDrawable.h"
#include "renderer/config/QzMapConf.h"
#include "renderer/images/QzMapTextureLoader.h"

using namespace Qz::math;
using namespace Qz::Graphics;

namespace {

constexpr uint32_t verticesPerCrumb = 6;
// Settings and zooms may ask for any number of crumbs and positions.
constexpr uint32_t mostSteps = 16384;
constexpr size_t recordSize = 3 * sizeof(double);

double distance(const DM5Position& a, const DM5Position& b) { return magnitude(a.Raw() - b.Raw()); }

void appendDouble(std::vector<uint8_t>& bytes, double value) {
  const auto bits = std::bit_cast<uint64_t>(value);
  // Shifting writes the lowest byte first, whatever the byte order of the machine.
  for (int shift = 0; shift < 64; shift += 8) bytes.push_back(uint8_t(bits >> shift));
}

double readDouble(std::span<const uint8_t> bytes, size_t index) {
  uint64_t bits = 0;
  for (size_t i = 0; i < 8; ++i) bits |= uint64_t(bytes[8 * index + i]) << 8 * i;
  return std::bit_cast<double>(bits);
}

}  // namespace

QzMapBreadcrumbTrail::QzMapBreadcrumbTrail(RenderInterfacePtr renderInterface,
                                           const std::shared_ptr<QzMapConf>& conf,
                                           const QzMapTextureLoaderPtr& textureLoader,
                                           uint32_t zoomLevel, uint32_t baseTileSize,
                                           double defaultEyeDistance)
    : renderInterface_(std::move(renderInterface)),
      lengthMeters_(conf->GetParam<double>("breadcrumb.length_meters")),
      spacing_(conf->GetParam<double>("breadcrumb.spacing")),
      iconSize_(conf->GetParam<double>("breadcrumb.icon_size")),
      rebuildDistance_(conf->GetParam<double>("breadcrumb.rebuild_distance")),
      texture_(textureLoader->AsyncLoad(*conf->GetParam<std::string>("breadcrumb.texture"),
                                        eColorFormat_RGBA, false, eSamplerAddressMode_Clamp)),
      baseTileSize_(baseTileSize),
      defaultEyeDistance_(defaultEyeDistance),
      zoomLevel_(zoomLevel),
      eyeDistance_(defaultEyeDistance) {}

void QzMapBreadcrumbTrail::Add(const DM5Position& position) {
  if (!IsOn() || !QzMapIsDrawable(position.Raw())) return;
  const std::lock_guard lock(mutex_);
  // Moves the origin up to the newest recorded position, which keeps the vertex offsets small.
  // With no positions yet this does nothing, and the Setup below sets the origin.
  if (distance(position, origin_) > *rebuildDistance_) Rebuild();
  if (!ShouldRecordPosition(position)) return;
  if (positions_.empty()) Setup(position);
  Record(position);
  DropCrumb(position);
}

void QzMapBreadcrumbTrail::SetZoomLevel(uint32_t zoomLevel, double eyeDistance) {
  if (!IsOn()) return;
  // A rebuild lays out the whole ring again, so at an unchanged zoom a difference of up to 1e-6 is
  // ignored.
  if (zoomLevel == zoomLevel_ && !(std::abs(eyeDistance - eyeDistance_) > 1e-6)) return;
  const std::lock_guard lock(mutex_);
  zoomLevel_ = zoomLevel;
  eyeDistance_ = eyeDistance;
  Rebuild();
}

void QzMapBreadcrumbTrail::Clear() {
  const std::lock_guard lock(mutex_);
  positions_.clear();
}

void QzMapBreadcrumbTrail::GetData(std::vector<uint8_t>& bytes) const {
  const std::lock_guard lock(mutex_);
  for (const DM5Position& position : positions_) {
    for (int axis = 0; axis < 3; ++axis) appendDouble(bytes, position.Raw()[axis]);
  }
}

void QzMapBreadcrumbTrail::SetData(std::span<const uint8_t> bytes) {
  const std::lock_guard lock(mutex_);
  // A record takes 24 bytes, so 50 bytes give two positions and the last 2 are left unread.
  for (; bytes.size() >= recordSize; bytes = bytes.subspan(recordSize)) {
    const DM5Position position(readDouble(bytes, 0), readDouble(bytes, 1), readDouble(bytes, 2));
    if (!QzMapIsDrawable(position.Raw())) continue;
    // Before the first Setup the capacity is 0, and Record would pop from an empty deque.
    if (positions_.empty()) Setup(position);
    Record(position);
  }
  Rebuild();
}

// The side of a tile, as large as it seems from the eye's distance.
double QzMapBreadcrumbTrail::CrumbScale() const {
  // With a base tile size of 256 and zoom 2, the scale is 256 * 4 = 1024 at the default eye
  // distance and 512 at half of it.
  const double scale = baseTileSize_ * std::exp2(zoomLevel_) * eyeDistance_ / defaultEyeDistance_;
  // NaN fails the comparison and gives 1 too, so the result lies between 1 and the greatest global
  // coordinate.
  return scale >= 1 ? std::min<double>(scale, MaxGlobalCoordinate()) : 1;
}

uint32_t QzMapBreadcrumbTrail::StepsAlongTrail(double scale) const {
  // The conversion from metres depends on the latitude, so the origin must be set before this is
  // called.
  const double length = metersToGlobalAtLat(float(*lengthMeters_), globalToLat(origin_.Raw()));
  const double steps = std::ceil(length / (*spacing_ * scale));
  // The extra step counts both ends of the trail: a length of 1000 with a spacing of 2 and a scale
  // of 256 gives 1.95, rounded up to 2, and so 3 crumbs.
  return std::min(QzMapTruncate<uint32_t>(steps), mostSteps) + 1;
}

void QzMapBreadcrumbTrail::Setup(const DM5Position& origin) {
  origin_ = origin;
  // Uses the scale at which ShouldRecordPosition spaces the positions, while the buffer below uses
  // that of the crumbs. An origin at another latitude can lower the capacity, and then the oldest
  // positions go.
  capacity_ = StepsAlongTrail(baseTileSize_);
  while (positions_.size() > capacity_) positions_.pop_front();
  // The size is a multiple of one crumb's vertices, so the write index meets the end exactly and
  // no crumb is split.
  vbo_ = std::make_shared<QzMapVBO<Vertex>>(
      renderInterface_, verticesPerCrumb * StepsAlongTrail(CrumbScale()), eGpuBufferUsage_Dynamic);
  lastCrumb_.reset();
  writeIndex_ = 0;
  wrapped_ = false;
}

void QzMapBreadcrumbTrail::Record(const DM5Position& position) {
  if (positions_.size() == capacity_) positions_.pop_front();
  positions_.push_back(position);
}

void QzMapBreadcrumbTrail::Rebuild() {
  if (positions_.empty()) return;
  // Setup drops positions only from the front and the capacity is at least 1, so the newest one
  // survives as the origin.
  Setup(positions_.back());
  for (const DM5Position& position : positions_) DropCrumb(position);
}

bool QzMapBreadcrumbTrail::ShouldRecordPosition(const DM5Position& position) const {
  // The spacing does not depend on the zoom, so the recorded positions can serve for a new layout
  // at any other.
  return positions_.empty() || distance(position, positions_.back()) > baseTileSize_ * *spacing_;
}

void QzMapBreadcrumbTrail::DropCrumb(const DM5Position& position) {
  const double scale = CrumbScale();
  // Setup resets the last crumb, so the first position after it gets a crumb whatever the
  // distance.
  if (lastCrumb_ && !(distance(position, *lastCrumb_) > scale * *spacing_)) return;
  lastCrumb_ = position;

  const Point2d centre = toPoint(noZ(position.Raw() - origin_.Raw()));
  std::vector<Vertex> crumb;
  // Two triangles make up the square, and each corner of the unit square doubles as its texture
  // coordinate. Taking off a half centres it: an icon size of 0.5 at scale 256 puts the corners 64
  // either side of the centre.
  for (const Point2d corner : {Point2d(1, 0), {1, 1}, {0, 0}, {1, 1}, {0, 1}, {0, 0}})
    addVertex(crumb, centre + (corner - Point2d(0.5, 0.5)) * (*iconSize_ * scale), corner);
  // In a buffer of 18 vertices crumbs start at 0, 6 and 12. The fourth finds the index at 18,
  // returns to 0 and replaces the oldest, and from then on VertexCount reports the whole buffer.
  if (writeIndex_ == vbo_->Count()) {
    writeIndex_ = 0;
    wrapped_ = true;
  }
  vbo_->Update(crumb, writeIndex_);
  writeIndex_ += verticesPerCrumb;
}
