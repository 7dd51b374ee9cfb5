#pragma once

#include <cassert>
#include <deque>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "geometry/Polyline.h"
#include "renderer/config/QzMapEnums.h"
#include "renderer/text/QzUnicode.h"

// A text and its place. It never changes, so any number of builders may lay it out at once, each
// with glyphs of its own.
class QzMapLabel {
 public:
  // Along a line, which is relative to its tile's origin. The text is in UTF-8.
  QzMapLabel(std::string styleKey, std::string_view text, eQzMapProjectionStyle projection,
             Qz::math::Polyline points)
      : styleKey_(std::move(styleKey)),
        text_(QzUTF8StringToUnicodeString(text)),
        projection_(projection),
        points_(std::move(points)) {}
  // At a global position.
  QzMapLabel(std::string styleKey, std::u32string text, eQzMapProjectionStyle projection,
             const Qz::math::Point3d& position)
      : styleKey_(std::move(styleKey)),
        text_(std::move(text)),
        projection_(projection),
        points_(1, position) {}
  QzMapLabel(std::string styleKey, std::string_view text, eQzMapProjectionStyle projection,
             const Qz::math::Point3d& position)
      : QzMapLabel(std::move(styleKey), QzUTF8StringToUnicodeString(text), projection, position) {}

  const std::string& StyleKey() const { return styleKey_; }
  const std::u32string& UnicodeString() const { return text_; }
  eQzMapProjectionStyle ProjectionStyle() const { return projection_; }
  const Qz::math::Polyline& Points() const { return points_; }
  const Qz::math::Point3d& Position() const {
    assert(!points_.empty());
    return points_.front();
  }

 private:
  std::string styleKey_;
  std::u32string text_;
  eQzMapProjectionStyle projection_;
  Qz::math::Polyline points_;
};

using QzMapLabelPtr = std::shared_ptr<QzMapLabel>;
using QzMapLabels = std::deque<QzMapLabelPtr>;
using QzMapLabelsPtr = std::shared_ptr<QzMapLabels>;
