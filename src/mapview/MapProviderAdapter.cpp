#include "mapview/MapProviderAdapter.h"

namespace Qz::MapEngine {

std::shared_ptr<MapProviderAdapter> MapProviderAdapter::GetInstance() {
  static const auto* const instance =
      new std::shared_ptr<MapProviderAdapter>(std::make_shared<MapProviderAdapter>());
  return *instance;
}

}  // namespace Qz::MapEngine
