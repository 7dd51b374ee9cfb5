#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "geometry/Vertex.h"
#include "renderer/proxies/QzMapResource.h"
#include "renderer/styles/QzMapLandmarkParams.h"

class QzMapTexture;
class QzMapTextureLoader;

// Textured triangles. One thread may fill it while another copies it.
class QzMapModel {
 public:
  virtual ~QzMapModel() = default;

  void AddVertex(const Qz::math::Point3f& position, const Qz::math::Point2f& texCoord);
  void AddTexture(std::shared_ptr<QzMapTexture> texture);
  // Adds, all at once, the vertices and the image of a QzMapModelData message; of a damaged one,
  // what could be read. The image is decoded here and uploaded later.
  void AddBinaryData(const std::shared_ptr<QzMapTextureLoader>& textureLoader,
                     const QzMapBytes& bytes, uint32_t length);

  // Null without one.
  std::shared_ptr<QzMapTexture> GetTexture() const;
  // Appends the vertices, and keeps them. A triangle with a corner that is no number is left out.
  void MoveToBuffer(std::vector<Qz::math::VertexTP3>& buffer) const;

 private:
  mutable std::mutex mutex_;
  std::vector<Qz::math::VertexTP3> vertices_;
  std::shared_ptr<QzMapTexture> texture_;
};

// A building's model at its global position.
class QzMapLandmarkModel : public QzMapModel {
 public:
  QzMapLandmarkModel(const Qz::math::Point3d& position, QzMapLandmarkParams params,
                     std::string name)
      : position_(position), params_(std::move(params)), name_(std::move(name)) {}

  const Qz::math::Point3d& GetPosition() const { return position_; }
  QzMapLandmarkParams& GetParams() { return params_; }
  const std::string& GetName() const { return name_; }

 private:
  const Qz::math::Point3d position_;
  QzMapLandmarkParams params_;
  const std::string name_;
};
