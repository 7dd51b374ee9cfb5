#pragma once

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "renderer/config/QzMapConf.h"

// The elements that an array of the settings holds now, with their indices. It may have gaps.
template <class T>
std::vector<std::pair<int32_t, T>> QzMapReadList(const QzMapConf& conf, const std::string& key) {
  constexpr double longest = 4096;  // the count comes from outside and may be any number
  const auto count = QzMapTruncate<int32_t>(
      std::min(*conf.GetParamNoLog<double>(QzMapValueCountAddress(key)), longest));
  std::vector<std::pair<int32_t, T>> elements;
  for (int32_t index = 0; index < count; ++index)
    if (const auto element = conf.GetParamNoLog<T>(QzMapAppendIndex(key, index)))
      elements.emplace_back(index, *element);
  return elements;
}
