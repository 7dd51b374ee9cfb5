#pragma once

#include <algorithm>
#include <cstdint>
#include <type_traits>
#include <utility>
#include <vector>

#include "renderer/config/QzMapColor.h"

// Asks a style for the value at its own zoom level.
constexpr uint32_t ownZoomLevel = UINT32_MAX;

// A style's value for each zoom level. Never empty: without values it holds zero, false, the empty
// text or opaque black.
template <class T>
class QzMapZoomTable {
 public:
  QzMapZoomTable(std::vector<T> values = {}) : values_(std::move(values)) {
    if (!values_.empty()) return;
    if constexpr (std::is_same_v<T, QzMapColor>)
      values_.push_back(QzMapColor::Black());
    else
      values_.push_back(T());
  }

  // Past the table's end the fallback level answers, and past that the last entry.
  typename std::vector<T>::const_reference At(uint32_t zoomLevel, uint32_t fallbackLevel) const {
    const size_t size = values_.size();
    return values_[zoomLevel < size ? zoomLevel : std::min<size_t>(size - 1, fallbackLevel)];
  }
  bool AnyTrue() const { return std::find(values_.begin(), values_.end(), true) != values_.end(); }

 private:
  std::vector<T> values_;
};
