/*
 * Turns three kinds of route into JSON text with cJSON, and two of them back. Each ConvertToJson
 * nests a function for edges in one for segments and that in one for routes, and has print build
 * the tree, write it out and free it. Each ConvertFromJson gives parse a reader for a single
 * route. Writers and readers must agree on the keys, since a key that isn't found just yields a
 * default.
 */
#include "follower/route/RouteUtil.h"

#include <cjson/cJSON.h>

#include "messages/internal/Navigation.h"
#include "positioning/route/TxRoute.h"

namespace Qz::Navigation {

namespace {

using Tree = std::unique_ptr<cJSON, decltype(&cJSON_Delete)>;

// Reading compares these names whole, so a text written under an earlier name is refused once one
// changes. The event dialect has no reader.
constexpr char followerDialect[] = "Qz::Navigation::Route";
constexpr char eventDialect[] = "Qz::Events::Internal::Route";
constexpr char engineDialect[] = "CPNL::TxRoute";

// ---- Writing

void put(cJSON* object, const char* key, double value) {
  cJSON_AddNumberToObject(object, key, value);
}

void put(cJSON* object, const char* key, const std::string& value) {
  cJSON_AddStringToObject(object, key, value.c_str());
}

// An array with an object for each item, which `fill` fills.
template <class Items, class Fill>
void putAll(cJSON* object, const char* key, Items&& items, Fill fill) {
  cJSON* array = cJSON_AddArrayToObject(object, key);
  for (const auto& item : items) {
    cJSON* element = cJSON_CreateObject();
    // From here on the array owns the element, so deleting the root of the tree frees it as well.
    cJSON_AddItemToArray(array, element);
    fill(element, item);
  }
}

Point pointOf(const Point& point) { return point; }
Point pointOf(const DerUvo::Events::Location& point) {
  return {point.getLatitude(), point.getLongitude()};
}
// Braces don't turn an integer into a double by themselves; the multiplication makes the double
// first.
Point pointOf(const CPNL::TxPoint& point) { return {1.0 * point.m_nLat, 1.0 * point.m_nLon}; }

// The points become one flat list, latitude before longitude: two points give four numbers, which
// pointsOf pairs up again. The type of the id selects the overload of put, so it may be a number
// or a text.
template <class Id, class Points>
void putEdge(cJSON* edge, const Id& id, Points&& points) {
  put(edge, "id", id);
  cJSON* array = cJSON_AddArrayToObject(edge, "points");
  for (const auto& point : points)
    for (const double value : {pointOf(point).latitude, pointOf(point).longitude})
      cJSON_AddItemToArray(array, cJSON_CreateNumber(value));
}

void putSegment(cJSON* segment, const std::string& name, int turnType, int roadType, float speed) {
  put(segment, "name", name);
  put(segment, "turn_type", turnType);
  put(segment, "road_type", roadType);
  put(segment, "average_speed", speed);
}

template <class Items, class Fill>
std::string print(const char* dialect, const Items& routes, Fill fill) {
  const Tree tree(cJSON_CreateObject(), cJSON_Delete);
  put(tree.get(), "Description", dialect);
  putAll(tree.get(), "Routes", routes, fill);
  // cJSON_Print allocates the text apart from the tree, so it is released on its own. When
  // printing fails the result is an empty string.
  const std::unique_ptr<char, decltype(&cJSON_free)> text(cJSON_Print(tree.get()), cJSON_free);
  return text ? text.get() : "";
}

// ---- Reading

std::vector<const cJSON*> all(const cJSON* object, const char* key) {
  // A missing key gives an empty list. The items still belong to the tree and are valid only while
  // it lives.
  std::vector<const cJSON*> items;
  const cJSON* array = cJSON_GetObjectItem(object, key);
  for (const cJSON* item = array ? array->child : nullptr; item; item = item->next)
    items.push_back(item);
  return items;
}

int integer(const cJSON* object, const char* key, int otherwise) {
  const cJSON* item = cJSON_GetObjectItem(object, key);
  // `otherwise` stands in only for a missing key; an item that holds text gives cJSON's 0.
  return item ? item->valueint : otherwise;
}

std::string text(const cJSON* object, const char* key) {
  const char* value = cJSON_GetStringValue(cJSON_GetObjectItem(object, key));
  return value ? value : "";
}

// The member pointer chooses whether the numbers are read as doubles or as integers, to fit the
// kind of point. A last number without a partner is dropped: five numbers give two points.
template <class Pair, class Value>
std::vector<Pair> pointsOf(const cJSON* edge, Value cJSON::*value) {
  const std::vector<const cJSON*> values = all(edge, "points");
  std::vector<Pair> points;
  for (size_t i = 0; i + 1 < values.size(); i += 2)
    points.push_back({values[i]->*value, values[i + 1]->*value});
  return points;
}

template <class List, class Read>
bool parse(const char* dialect, const std::string& json, List& routes, Read read) {
  const Tree tree(cJSON_Parse(json.c_str()), cJSON_Delete);
  // Text that isn't valid JSON leaves the tree null, in which no description is found, so it ends
  // here too.
  if (text(tree.get(), "Description") != dialect || !cJSON_HasObjectItem(tree.get(), "Routes"))
    return false;
  // An empty list of routes is accepted: it empties the caller's list and answers true.
  routes.clear();
  for (const cJSON* route : all(tree.get(), "Routes")) routes.push_back(read(route));
  return true;
}

// Fills only what the text carries. Lengths, lanes, thresholds and prompts keep the defaults of a
// new segment, so a route read back has shapes but no distances.
std::shared_ptr<Segment> readSegment(const cJSON* json) {
  auto segment = std::make_shared<Segment>();
  segment->displayStreetName = text(json, "name");
  segment->turnType = integer(json, "turn_type", 0);
  segment->roadType = integer(json, "road_type", otherRoadType);
  // Not read with integer(), which would cut 48.5 to 48.
  if (const cJSON* speed = cJSON_GetObjectItem(json, "average_speed"))
    segment->speedLimitInKMH = static_cast<float>(speed->valuedouble);
  for (const cJSON* item : all(json, "edges")) {
    Edge& edge = segment->edges.emplace_back();
    edge.id = integer(item, "id", -1);
    edge.points = pointsOf<Point>(item, &cJSON::valuedouble);
  }
  return segment;
}

// Unlike the follower's segments, these have no name, and their speed is a whole number under
// "speed_limit".
CPNL::TxSegment readEngineSegment(const cJSON* json) {
  CPNL::TxSegment segment;
  segment.m_nTurnType = integer(json, "turn_type", 0);
  segment.m_nRoadType = integer(json, "road_type", otherRoadType);
  segment.m_nSpeedLimit = integer(json, "speed_limit", 0);
  std::vector<std::shared_ptr<CPNL::TxEdge>> edges;
  for (const cJSON* item : all(json, "edges")) {
    CPNL::TxEdge& edge = *edges.emplace_back(std::make_shared<CPNL::TxEdge>());
    edge.m_nEdgeID = integer(item, "id", -1);
    edge.m_vPoints = pointsOf<CPNL::TxPoint>(item, &cJSON::valueint);
  }
  segment.SetEdges(std::move(edges));
  return segment;
}

}  // namespace

void RouteUtil::ConvertToJson(const Routes& routes, std::string& json) {
  const auto edge = [](cJSON* out, const Edge& in) { putEdge(out, in.id, in.points); };
  // Holds `edge` by reference, which works because print makes all its calls before this function
  // returns.
  const auto segment = [&](cJSON* out, const std::shared_ptr<Segment>& in) {
    putSegment(out, in->displayStreetName, in->turnType, in->roadType, in->speedLimitInKMH);
    putAll(out, "edges", in->edges, edge);
  };
  json = print(followerDialect, routes, [&](cJSON* out, const std::shared_ptr<Route>& in) {
    put(out, "id", in->routeId);
    putAll(out, "segments", in->segments, segment);
  });
}

void RouteUtil::ConvertToJson(const std::vector<Events::Internal::Route>& routes,
                              std::string& json) {
  const auto edge = [](cJSON* out, const Events::Internal::Edge& in) {
    putEdge(out, in.getEdgeId(), in.allPoints());
  };
  const auto segment = [&](cJSON* out, const Events::Internal::Segment& in) {
    // The name and the turn type come from the turn, the road type and the speed from the segment
    // itself.
    const auto turn = in.getTurn();
    putSegment(out, turn.getDisplayStreetName(), turn.getTurnType(), in.getRoadType(),
               in.getSpeedLimitInKMH());
    putAll(out, "edges", in.allEdges(), edge);
  };
  json = print(eventDialect, routes, [&](cJSON* out, const Events::Internal::Route& in) {
    put(out, "id", in.getRouteId());
    putAll(out, "segments", in.allSegments(), segment);
  });
}

// Puts the segment's keys directly, since putSegment would write a name and an average speed,
// which readEngineSegment doesn't look for.
void RouteUtil::ConvertToJson(const EngineRoutes& routes, std::string& json) {
  const auto edge = [](cJSON* out, const std::shared_ptr<CPNL::TxEdge>& in) {
    putEdge(out, in->m_nEdgeID, in->m_vPoints);
  };
  const auto segment = [&](cJSON* out, const CPNL::TxSegment& in) {
    put(out, "turn_type", in.m_nTurnType);
    put(out, "road_type", in.m_nRoadType);
    put(out, "speed_limit", in.m_nSpeedLimit);
    putAll(out, "edges", in.Edges(), edge);
  };
  json = print(engineDialect, routes, [&](cJSON* out, const std::unique_ptr<CPNL::TxRoute>& in) {
    put(out, "id", in->m_nRouteID);
    putAll(out, "segments", in->m_vSegments, segment);
  });
}

bool RouteUtil::ConvertFromJson(Routes& routes, const std::string& json) {
  return parse(followerDialect, json, routes, [](const cJSON* item) {
    auto route = std::make_shared<Route>();
    route->routeId = integer(item, "id", -1);
    for (const cJSON* segment : all(item, "segments"))
      route->segments.push_back(readSegment(segment));
    return route;
  });
}

bool RouteUtil::ConvertFromJson(EngineRoutes& routes, const std::string& json) {
  return parse(engineDialect, json, routes, [](const cJSON* item) {
    auto route = std::make_unique<CPNL::TxRoute>();
    route->m_nRouteID = integer(item, "id", -1);
    for (const cJSON* segment : all(item, "segments"))
      route->m_vSegments.push_back(readEngineSegment(segment));
    return route;
  });
}

}  // namespace Qz::Navigation
