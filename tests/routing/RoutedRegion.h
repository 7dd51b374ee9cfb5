#pragma once

#include <optional>
#include <string>
#include <vector>

#include "routing/PlainSearch.h"
#include "routing/service/ServiceRouting.h"
#include "support/StartedEngine.h"

// A made region with the routing service on it. Roads and routes are told by their nodes' letters.
class RoutedRegion : public StartedEngine {
 public:
  template <typename Source>
  explicit RoutedRegion(Source source, const region::Options& options = {})
      : StartedEngine(std::move(source), options), plain(map) {
    loadModels();
    service.Clear();
    service.SetRouteStyle(1);
    service.SetRouteCriteria({});
    service.SetMaxAlternativeRouteCount(0);
    service.SetWayPointsOrderFlag(true);
    service.SetRouteInvalidEdgeIDs({});
  }

  void loadModels() { service.Initialize(folder.path().c_str(), folder.path().c_str()); }
  // Gives the only route cost model these elements.
  void setModel(const std::string& elements) {
    support::writeFile(
        folder.path("rcm.xml"),
        R"(<RCMS><RouteStyle Dataset="" Country="" StyleName="" Version="" StyleValue="1">)" +
            elements + "</RouteStyle></RCMS>");
    loadModels();
  }
  // Lets a search move up a level when it has that many better roads before it.
  void promoteAt(int count) {
    const std::string value = '"' + std::to_string(count) + '"';
    std::string levels;
    for (const char level : {'1', '2', '3', '4'})
      levels += std::string("<Level") + level + " MinValue=" + value + " MaxValue=" + value + "/>";
    setModel("<Promote>" + levels + "</Promote>");
  }

  // At a node, or that far on the straight way between two.
  micro::Location at(const std::string& letters, double share = 0.5) const {
    return between(map.region().letters.at(letters.front()),
                   map.region().letters.at(letters.back()), share);
  }
  micro::Location between(uint32_t from, uint32_t to, double share = 0.5) const {
    const region::Point a = map.region().nodes[from], b = map.region().nodes[to];
    micro::Location location;
    location.latitude = static_cast<int32_t>(std::lround((a.y + (b.y - a.y) * share) / 10));
    location.longitude = static_cast<int32_t>(std::lround((a.x + (b.x - a.x) * share) / 10));
    return location;
  }
  micro::DirectedEdgeId edge(const char* ends) const {
    const micro::DirectedEdgeId forward{road(ends), 1};
    return letter(plain.start(plain.drive(forward))) == ends[0] ? forward : reversed(forward);
  }

  int32_t calculate(const micro::Location& from, const micro::Location& to) {
    service.SetOrig(from);
    service.SetDest(to);
    return service.Calc(handle);
  }
  const micro::RouteHandleProxy& routes() const {
    micro::RouteHandleProxy* all = nullptr;
    service.GetRouteHandleProxy(all);
    return *all;
  }

  // Such as "ABC", "ABC,BCD" for two legs and "ABC ADC" for two routes; or the code.
  std::string tell(const micro::Location& from, const micro::Location& to) {
    if (const int32_t code = calculate(from, to); code != 0)
      return routes().empty() ? std::to_string(code) : "routes with a code";
    std::string text;
    for (const micro::RouteStruct& route : routes()) {
      for (const micro::PartialRoute& leg : route.route.legs) text += tell(leg.edges) + ',';
      text.back() = ' ';
    }
    return text.substr(0, text.size() - 1);
  }
  // A gap shows as "?", a shortcut as "=".
  std::string tell(const micro::DirectedEdges& edges) const {
    std::string text;
    for (const micro::DirectedEdgeId& id : edges) {
      if (id.id.featSet != map.feature("RF", 0).set) {
        text += '=';
        continue;
      }
      const char from = letter(plain.start(plain.drive(id)));
      if (text.empty() || text.back() == '=') text += from;
      if (text.back() != from) text += {'?', from};
      text += letter(plain.end(plain.drive(id)));
    }
    return text;
  }

  micro::ServiceRouting& service = *micro::ServiceRouting::GetInstance();
  const PlainSearch plain;
  void* handle = nullptr;

 private:
  static micro::DirectedEdgeId reversed(const micro::DirectedEdgeId& id) { return {id.id, 0}; }
  char letter(uint32_t node) const {
    for (const auto& [name, number] : map.region().letters)
      if (number == node) return name;
    return '*';
  }
};
