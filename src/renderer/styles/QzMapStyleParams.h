#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>

class QzMapConf;

// What all styles share: the settings they were read from, their key and their zoom level. A style
// is a value and a snapshot: a later change of the settings reaches only styles made after it.
class QzMapStyleParams {
 public:
  QzMapStyleParams() = default;
  QzMapStyleParams(std::shared_ptr<QzMapConf> conf, std::string styleKey, uint32_t zoomLevel)
      : conf_(std::move(conf)), styleKey_(std::move(styleKey)), zoomLevel_(zoomLevel) {}

  const std::shared_ptr<QzMapConf>& Config() const { return conf_; }
  const std::string& GetStyleKey() const { return styleKey_; }
  uint32_t GetZoomLevel() const { return zoomLevel_; }
  void SetZoomLevel(uint32_t zoomLevel) { zoomLevel_ = zoomLevel; }
  bool Valid() const { return conf_ && !styleKey_.empty(); }

 private:
  std::shared_ptr<QzMapConf> conf_;
  std::string styleKey_;
  uint32_t zoomLevel_ = 0;
};
