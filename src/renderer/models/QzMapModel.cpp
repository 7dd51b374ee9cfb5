/*
 * Gathers textured vertices, singly or from a serialized message, and copies them out triangle by
 * triangle. Parsing and decoding run before the mutex is taken, so a thread that copies waits only
 * for the append. The vertices and texture of one message are stored under a single lock, so no
 * reader finds half of them.
 */
#include "renderer/models/QzMapModel.h"

#include <algorithm>
#include <span>

#include "foundation/log/TopicLog.h"
#include "renderer/buffers/QzMapDrawable.h"
#include "renderer/images/QzImageCodecs.h"
#include "renderer/images/QzMapTextureLoader.h"
#include "renderer/models/QzMapModelData.pb.h"

using namespace Qz::math;

namespace {

const Qz::Foundation::Topic topic("QzMapModel");

QzMapTexturePtr loadImage(const QzMapTextureLoaderPtr& loader, const std::string& file) {
  const QzMapResource bytes = QzMapResource::CopyOf(file);
  const auto [status, bitmap] = QzDecodeImage(bytes.data, bytes.size, true);
  if (status != eQzImageStatus_Success) {
    QZ_LOG(topic, Error) << "OpenGL Map Engine: 3D texture decode failed, result code: " << status;
    return nullptr;
  }
  return loader->AsyncLoad(bitmap.pixels, bitmap.width, bitmap.height, bitmap.format, true,
                           Qz::Graphics::eSamplerAddressMode_Clamp, false);
}

bool isDrawable(const VertexTP3& vertex) {
  return QzMapIsDrawable(Point3d(vertex.coord[0], vertex.coord[1], vertex.coord[2]));
}

}  // namespace

void QzMapModel::AddVertex(const Point3f& position, const Point2f& texCoord) {
  std::lock_guard lock(mutex_);
  addVertex(vertices_, position, texCoord);
}

void QzMapModel::AddTexture(QzMapTexturePtr texture) {
  std::lock_guard lock(mutex_);
  texture_ = std::move(texture);
}

void QzMapModel::AddBinaryData(const QzMapTextureLoaderPtr& textureLoader, const QzMapBytes& bytes,
                               uint32_t length) {
  // The parser takes its length as an int, and a greater one would turn negative in the cast
  // below.
  if (!bytes || length > INT32_MAX) return;
  QzMapModelData::Data data;
  data.ParsePartialFromArray(bytes.get(), int(length));
  const QzMapTexturePtr texture =
      data.has_image() ? loadImage(textureLoader, data.image()) : nullptr;

  std::lock_guard lock(mutex_);
  for (const QzMapModelData::Vertex& vertex : data.vertices())
    addVertex(vertices_, Point3f(vertex.x(), vertex.y(), vertex.z()),
              Point2f(vertex.s(), vertex.t()));
  // A message without an image, or with one that fails to decode, leaves the earlier texture in
  // place.
  if (texture) texture_ = texture;
}

QzMapTexturePtr QzMapModel::GetTexture() const {
  std::lock_guard lock(mutex_);
  return texture_;
}

void QzMapModel::MoveToBuffer(std::vector<VertexTP3>& buffer) const {
  std::lock_guard lock(mutex_);
  for (size_t first = 0; first < vertices_.size(); first += 3) {
    // The minimum keeps the last span inside the vector: 7 vertices give spans of 3, 3 and 1.
    const auto triangle =
        std::span(vertices_).subspan(first, std::min<size_t>(3, vertices_.size() - first));
    // Corners go in or stay out together. Leaving out a single vertex would shift all later ones
    // into the wrong triangles.
    if (std::ranges::all_of(triangle, isDrawable))
      buffer.insert(buffer.end(), triangle.begin(), triangle.end());
  }
}
