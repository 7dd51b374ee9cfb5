#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "renderer/proxies/QzMapDataRequest.h"
#include "renderer/proxies/QzMapResource.h"

// Names a building to its source: three numbers for its block, one for its place there.
using QzMapLandmarkRef = std::array<int32_t, 4>;

// A request for the buildings of one tile, in sets that tiles share. Each successful result hands
// over the current set. Threads that fill one request take turns by MutexLock and MutexUnlock.
class QzMapLandmarkData : public QzMapTileDataRequest {
 public:
  // A set that exists becomes the current one.
  virtual bool IsLandmarksExist(int64_t id) = 0;
  virtual void NewLandmarks(int64_t id) = 0;
  virtual void NewModel(const std::string& name, double latitude, double longitude, double height,
                        const std::string& styleKey) = 0;
  virtual void AddVertex(float x, float y, float z, float u, float v) = 0;
  // An image file, or pixels of four bytes each.
  virtual void AddTexture(QzMapBytes data, uint32_t size) = 0;
  virtual void AddTexture(QzMapBytes data, int width, int height) = 0;

  // A list that stays with the tile, for its later requests.
  virtual void NewLandmarkRefs() = 0;
  virtual void SetLandmarkRef(int a, int b, int c, int d) = 0;
  virtual void FinishLandmarkRefs() = 0;
  // Fetches the tile's list.
  virtual int LandmarkRefSize() = 0;
  virtual void RetrieveLandmarkRef(int index, int& a, int& b, int& c, int& d) = 0;

  virtual void MutexLock() = 0;
  virtual void MutexUnlock() = 0;
};
