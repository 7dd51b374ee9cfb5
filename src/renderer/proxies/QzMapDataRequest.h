#pragma once

#include <cstdint>
#include <mutex>
#include <optional>
#include <string>

class QzMapTileId;

enum eQzMapRequestResult : uint32_t {
  eQzMapRequestResult_Complete,  // the data is in the request
  eQzMapRequestResult_Fail,      // worth another try later
  eQzMapRequestResult_NotFound,  // the source has no such data
};

// Something that the renderer asks a proxy for. The proxy fills it and then ends it, on any thread
// and perhaps before its own call returns. A request that was cancelled may never end.
class QzMapDataRequest {
 public:
  virtual ~QzMapDataRequest() = default;
  virtual void SetRequestResult(eQzMapRequestResult result) = 0;
};

// A request about one tile.
class QzMapTileDataRequest : public QzMapDataRequest {
 public:
  virtual QzMapTileId GetTileId() const = 0;

  // The source's version of the tile's data, by which traffic matches the roads it is drawn on.
  virtual void SetVersion(const std::string& version) {
    const std::lock_guard lock(versionMutex_);
    version_ = version;
  }
  virtual std::optional<std::string> GetVersion() const {
    const std::lock_guard lock(versionMutex_);
    return version_;
  }

 private:
  mutable std::mutex versionMutex_;
  std::optional<std::string> version_;
};
