#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "renderer/proxies/QzMapResourceData.h"

class QzMapConf;

// A request for a JSON text, which reconfigures the canvases and then extends the store.
class QzMapConfigData : public QzMapResourceData {
 public:
  using Text = std::shared_ptr<std::vector<char>>;

  explicit QzMapConfigData(std::string name, std::shared_ptr<QzMapConf> configuration = nullptr)
      : QzMapResourceData(std::move(name)), configuration_(std::move(configuration)) {}

  // Anything with Reconfigure(Text). Only before a proxy has the request.
  template <class Canvas>
  void AddCanvas(std::shared_ptr<Canvas> canvas) {
    canvases_.push_back([canvas](const Text& text) { canvas->Reconfigure(text); });
  }

  void SetRequestResult(eQzMapRequestResult result) override;

 private:
  std::vector<std::function<void(const Text&)>> canvases_;
  const std::shared_ptr<QzMapConf> configuration_;
};
