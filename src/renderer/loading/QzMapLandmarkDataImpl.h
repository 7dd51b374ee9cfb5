#pragma once

#include <mutex>
#include <vector>

#include "renderer/features/QzMapLandmarkData.h"
#include "renderer/loading/QzMapTileRequest.h"

class QzMapLandmarkModel;

// Brings a tile its sets of buildings. Other tiles find a new set only once its result has been
// set, and from then on it takes no more models. A call that lacks its set or model does nothing.
class QzMapLandmarkDataImpl final : public QzMapTileRequest<QzMapLandmarkData> {
 public:
  using QzMapTileRequest::QzMapTileRequest;

  bool IsLandmarksExist(int64_t id) override;
  void NewLandmarks(int64_t id) override;
  void NewModel(const std::string& name, double latitude, double longitude, double height,
                const std::string& styleKey) override;
  void AddVertex(float x, float y, float z, float u, float v) override;
  void AddTexture(QzMapBytes data, uint32_t size) override;
  void AddTexture(QzMapBytes data, int width, int height) override;

  void NewLandmarkRefs() override { refs_.clear(); }
  void SetLandmarkRef(int a, int b, int c, int d) override { refs_.push_back({a, b, c, d}); }
  void FinishLandmarkRefs() override;
  int LandmarkRefSize() override;
  void RetrieveLandmarkRef(int index, int& a, int& b, int& c, int& d) override;

  void MutexLock() override { mutex_.lock(); }
  void MutexUnlock() override { mutex_.unlock(); }

  void SetRequestResult(eQzMapRequestResult result) override;

 private:
  void LoadTexture(QzMapBytes pixels, uint32_t width, uint32_t height,
                   Qz::Graphics::eColorFormat format);

  std::mutex mutex_;
  QzMapLandmarksPtr landmarks_;
  std::optional<int64_t> unsharedId_;  // of the set, while it is filled
  std::shared_ptr<QzMapLandmarkModel> model_;
  std::vector<QzMapLandmarkRef> refs_;
};
