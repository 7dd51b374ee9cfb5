#include "renderer/loading/QzMapLandmarkDataImpl.h"

#include "foundation/log/TopicLog.h"
#include "renderer/builders/QzMapLandmarkBuilder.h"
#include "renderer/images/QzImageCodecs.h"
#include "renderer/images/QzMapTextureLoader.h"
#include "renderer/models/QzMapLandmarkManager.h"
#include "renderer/models/QzMapModel.h"
#include "renderer/styles/QzMapStyleParamsFactory.h"

using namespace Qz::Graphics;

namespace {

const Qz::Foundation::Topic topic("QzMapLandmarkDataImpl");

}  // namespace

bool QzMapLandmarkDataImpl::IsLandmarksExist(int64_t id) {
  landmarks_ = services_.landmarkManager->GetLandmarks(id);
  unsharedId_.reset();
  model_.reset();
  return landmarks_ != nullptr;
}

void QzMapLandmarkDataImpl::NewLandmarks(int64_t id) {
  landmarks_ = std::make_shared<QzMapLandmarks>();
  unsharedId_ = id;
  model_.reset();
}

void QzMapLandmarkDataImpl::NewModel(const std::string& name, double latitude, double longitude,
                                     double height, const std::string& styleKey) {
  if (!unsharedId_) return;
  model_ = std::make_shared<QzMapLandmarkModel>(
      Qz::math::latLonToGlobalNoWrap(latitude, longitude, height),
      styles_->GetLandmarkParams(styleKey.empty() ? "landmark.default" : styleKey), name);
  landmarks_->AddModel(model_);
}

void QzMapLandmarkDataImpl::AddVertex(float x, float y, float z, float u, float v) {
  if (model_) model_->AddVertex({x, y, z}, {u, v});
}

void QzMapLandmarkDataImpl::AddTexture(QzMapBytes data, uint32_t size) {
  const auto [status, bitmap] = QzDecodeImage(data, size, false);
  if (status != eQzImageStatus_Success) {
    QZ_LOG(topic, Error) << "OpenGL Map Engine: Landmark texture decode failed, result code: "
                         << int(status);
    return;
  }
  LoadTexture(bitmap.pixels, bitmap.width, bitmap.height, bitmap.format);
}

void QzMapLandmarkDataImpl::AddTexture(QzMapBytes data, int width, int height) {
  if (width > 0 && height > 0) LoadTexture(std::move(data), width, height, eColorFormat_RGBA);
}

void QzMapLandmarkDataImpl::LoadTexture(QzMapBytes pixels, uint32_t width, uint32_t height,
                                        eColorFormat format) {
  const auto loader = services_.textureLoader.lock();
  if (!loader || !model_) return;
  model_->AddTexture(loader->AsyncLoad(std::move(pixels), width, height, format, /*mipmaps=*/true,
                                       eSamplerAddressMode_Wrap, /*tileOwned=*/true));
}

void QzMapLandmarkDataImpl::FinishLandmarkRefs() {
  if (const QzMapTilePtr tile = tile_.lock()) tile->SetLandmarkRefs(refs_);
}

int QzMapLandmarkDataImpl::LandmarkRefSize() {
  const QzMapTilePtr tile = tile_.lock();
  refs_ = tile ? tile->GetLandmarkRefs() : std::vector<QzMapLandmarkRef>();
  return int(refs_.size());
}

void QzMapLandmarkDataImpl::RetrieveLandmarkRef(int index, int& a, int& b, int& c, int& d) {
  if (index < 0 || size_t(index) >= refs_.size()) return;
  const QzMapLandmarkRef& ref = refs_[index];
  std::tie(a, b, c, d) = std::tie(ref[0], ref[1], ref[2], ref[3]);
}

void QzMapLandmarkDataImpl::SetRequestResult(eQzMapRequestResult result) {
  const QzMapTilePtr tile = tile_.lock();
  if (!tile) return;
  if (result == eQzMapRequestResult_Complete && landmarks_) {
    Queue<QzMapLandmarkBuilder>(tile, landmarks_);  // which packs it
    if (unsharedId_) services_.landmarkManager->AddLandmarks(*unsharedId_, landmarks_);
    unsharedId_.reset();
    model_.reset();
  }
  tile->SetTileDataResult(eTileDataType_Landmark, result);
}
