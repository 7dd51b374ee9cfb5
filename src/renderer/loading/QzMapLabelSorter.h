#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <unordered_map>

#include "renderer/features/QzMapLabel.h"

class QzMapConf;

// Sorts the labels of one tile by their styles into flat ones and billboards, and leaves out those
// beyond the settings' limits for a tile and for one text. A limit of N admits N + 1.
class QzMapLabelSorter {
 public:
  QzMapLabelSorter(const QzMapConf& conf, const Qz::math::Point3d& tileOrigin);

  // The points are relative to the tile. A billboard stands halfway along them.
  void Add(const std::string& text, const std::string& styleKey, const Qz::math::Polyline& points,
           eQzMapProjectionStyle projection);

  const QzMapLabelsPtr& FlatLabels() const { return flat_.labels; }
  const QzMapLabelsPtr& BillboardLabels() const { return billboards_.labels; }

 private:
  struct Kind {
    Kind(const QzMapConf& conf, const char* limitKey, const char* duplicateLimitKey);
    // Counts the text if it does.
    bool Admits(const std::string& text);

    const uint32_t limit;  // a negative setting admits all
    const int32_t duplicateLimit;
    const QzMapLabelsPtr labels = std::make_shared<QzMapLabels>();
    std::unordered_map<std::string, int32_t> counts;
  };

  // Null, and a log line, for a style of neither kind.
  Kind* KindOf(const std::string& styleKey);

  const QzMapConf& conf_;
  const Qz::math::Point3d tileOrigin_;
  Kind flat_;
  Kind billboards_;
  std::map<std::string, Kind*> kinds_;  // by style key
};
