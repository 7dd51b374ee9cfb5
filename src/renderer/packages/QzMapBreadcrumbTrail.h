#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

#include "geometry/DM5Position.h"
#include "renderer/buffers/QzMapVBO.h"
#include "renderer/config/QzMapParam.h"

class QzMapConf;
class QzMapTexture;
class QzMapTextureLoader;

// The vehicle's recent track as a row of squares. Positions are recorded at a fixed spacing; crumbs
// are laid over them at one that follows the zoom, in a ring of vertices whose oldest are
// overwritten. Any thread may call GetData; the rest is for the drawing thread.
class QzMapBreadcrumbTrail {
 public:
  using DM5Position = Qz::math::DM5Position;
  using Vertex = Qz::math::VertexTP3;

  QzMapBreadcrumbTrail(Qz::Graphics::RenderInterfacePtr renderInterface,
                       const std::shared_ptr<QzMapConf>& conf,
                       const std::shared_ptr<QzMapTextureLoader>& textureLoader, uint32_t zoomLevel,
                       uint32_t baseTileSize, double defaultEyeDistance);

  void Add(const DM5Position& position);
  void SetZoomLevel(uint32_t zoomLevel, double eyeDistance);
  // Forgets the positions. The crumbs stay until the next position starts a new trail.
  void Clear();

  // Appends the positions, oldest first, each as three little-endian doubles.
  void GetData(std::vector<uint8_t>& bytes) const;
  // Adds such positions; a partial record and one outside the world are left out.
  void SetData(std::span<const uint8_t> bytes);

  // Separate triangles, relative to the origin. The buffer is null before the first position.
  const QzMapVBOPtr<Vertex>& GetVBO() const { return vbo_; }
  uint32_t VertexCount() const { return wrapped_ ? vbo_->Count() : writeIndex_; }
  const DM5Position& GetOrigin() const { return origin_; }
  const std::shared_ptr<QzMapTexture>& GetTexture() const { return texture_; }

 private:
  bool IsOn() const { return float(*spacing_) > 0; }
  double CrumbScale() const;
  uint32_t StepsAlongTrail(double scale) const;
  void Setup(const DM5Position& origin);
  void Record(const DM5Position& position);
  void Rebuild();
  bool ShouldRecordPosition(const DM5Position& position) const;
  // Unless it is too near to the last one.
  void DropCrumb(const DM5Position& position);

  const Qz::Graphics::RenderInterfacePtr renderInterface_;
  const QzMapParam<double> lengthMeters_, spacing_, iconSize_, rebuildDistance_;
  const std::shared_ptr<QzMapTexture> texture_;
  const uint32_t baseTileSize_;
  const double defaultEyeDistance_;

  uint32_t zoomLevel_;
  double eyeDistance_;
  DM5Position origin_;
  std::optional<DM5Position> lastCrumb_;
  QzMapVBOPtr<Vertex> vbo_;
  uint32_t writeIndex_ = 0;  // in vertices
  bool wrapped_ = false;

  mutable std::mutex mutex_;  // guards what follows
  std::deque<DM5Position> positions_;
  size_t capacity_ = 0;
};
