#pragma once

#include <functional>
#include <memory>
#include <string>

#include "renderer/proxies/QzMapResourceData.h"

class QzMapTextureLoader;

// A request for the data of a 3D model, which gets it on the proxy's thread.
class QzMap3DModelData : public QzMapResourceData {
 public:
  // The model is anything with AddBinaryData(textureLoader, QzMapBytes, length). The loader is held
  // weakly, since it holds the proxy that holds this request.
  template <class Model>
  QzMap3DModelData(std::string name, std::shared_ptr<Model> model,
                   std::weak_ptr<QzMapTextureLoader> textureLoader)
      : QzMapResourceData(std::move(name)),
        fillModel_([model, textureLoader](const QzMapResource& resource) {
          if (const auto loader = textureLoader.lock()) {
            model->AddBinaryData(loader, resource.data, resource.size);
          }
        }) {}

  void SetRequestResult(eQzMapRequestResult result) override;

 private:
  const std::function<void(const QzMapResource&)> fillModel_;
};
