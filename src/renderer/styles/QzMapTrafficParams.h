/*
 * Reads one colour when the style is built and keeps it, with black if neither the style nor its
 * default has one.
 */
#pragma once

#include "renderer/styles/QzMapStyleParamsUtil.h"

// The colour of one level of traffic flow.
class QzMapTrafficParams : public QzMapStyleParams {
 public:
  // The base is complete before color_ is set, so the reader can already use the key and settings
  // in *this.
  QzMapTrafficParams(std::shared_ptr<QzMapConf> conf, std::string styleKey)
      : QzMapStyleParams(std::move(conf), std::move(styleKey), 0),
        color_(QzMapStyleParamsUtil(*this).Get(".color1", QzMapColor::Black())) {}

  QzMapColor Color() const { return color_; }

 private:
  QzMapColor color_;
};
