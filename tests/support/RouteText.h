#pragma once

#include <string>

#include "renderer/features/QzMapRouteData.h"

namespace support {

// Notes each route's name and style, "|" for a segment, "-" for an edge, "." for a point, and last
// the result.
struct RouteText : QzMapRouteData {
  void NewRoute(const std::string& name, const std::string& style, const std::string&) override {
    text += " " + name + style;
  }
  void NewRoute(const std::string&, const std::string&, const QzMapArrowParams&) override {}
  void NewSegment() override { text += "|"; }
  void NewSegment(const QzMapArrowParams&) override {}
  void NewEdge(const std::string&) override { text += "-"; }
  void AddPoint(double, double, double) override { text += "."; }
  void SetStyle(const std::string&) override {}
  void SetStart(double, double, double) override {}
  void SetFinish(double, double, double) override {}
  void SetRequestResult(eQzMapRequestResult result) override { text += std::to_string(result); }
  std::string text;
};

}  // namespace support
