/*
 * Builds the text records of the navigation log from tiles, routes, fixes and indicators. Small
 * helpers make one element each, with lists joined to a single line, and larger builders hang
 * these as children into a bracket node that they return. The two functions that write files don't
 * collect a whole tree: they open a bracket in the writer, write edges, strings and routes below
 * it at deeper levels, and close it with the same node.
 */
#include "positioning/log/LogRecords.h"

#include <utility>
#include <vector>

#include "positioning/indicator/TxIndicator.h"
#include "positioning/log/LogText.h"

namespace CPNL {

using LogText::Attributes;
using LogText::Decimals;
using LogText::Join;
using LogText::List;

namespace {

constexpr size_t maxString = 256;

// Takes the closing tag into the element's own text, where QzLogSegment relies on finding it.
QzLogNode OneLine(QzLogNode element) { return QzLogNode(element.m_strText + element.m_strTail); }

// <name attributes>a,b,c</name>, from the texts of the items.
template <class Items, class Text>
QzLogNode ListLine(std::string_view name, std::string_view attributes, const Items& items,
                   Text text) {
  QzLogNode line = QzLogBracket(name, attributes);
  std::string_view separator;
  // Calls text once for each item and in order, on which the running difference in QzLogEdgePoints
  // depends.
  for (const auto& item : items) {
    line.m_strText += separator;
    line.m_strText += text(item);
    separator = ",";
  }
  return OneLine(std::move(line));
}

// ---- Names

QzLogNode QzLogTxStreetNameArray(std::string_view name, const std::vector<TxStreetName>& names) {
  // Needs at least one name, which AddNames ensures. If the first name owns its text, that text
  // alone is written, though Count still gives the number of all; otherwise the line lists the ID
  // of each name.
  const std::string count = Attributes("Count", names.size());
  if (names.front().OwnsText())
    return OneLine(QzLogBracket(name, count + " " + Attributes("Name", *names.front().Text())));
  return ListLine(name, count, names,
                  [](const TxStreetName& each) { return Join(each.m_nNameID); });
}

void AddNames(QzLogNode& parent, const TxMultiStreetName& names) {
  QzLogNode bracket = QzLogBracket("MultiStreeName");
  // Empty arrays are left out, but the bracket is added even with nothing in it, so the callers
  // test for names first.
  const auto add = [&](std::string_view name, const TxStreetNameArray& array) {
    if (!array.empty()) bracket.AddChild(QzLogTxStreetNameArray(name, array.m_vNames));
  };
  add("Official", names.m_OfficialNames);
  add("Alias", names.m_AliasNames);
  add("NameNumber", names.m_NumberNames);
  add("NameSign", names.m_SignNames);
  parent.AddChild(std::move(bracket));
}

// ---- Edges

QzLogNode QzLogEdgePoints(const TxEdge& edge) {
  // Each point is written as its difference from the one before: after (100, 200), the point (103,
  // 198) gives 3 and -2. The first is compared with a newly made TxPoint. A reader has to add them
  // up in order.
  TxPoint previous;
  return ListLine("Points", Attributes("Count", edge.PointsCount()), edge.m_vPoints,
                  [&previous](const TxPoint& point) {
                    const TxPoint before = std::exchange(previous, point);
                    return List(point.m_nLat - before.m_nLat, point.m_nLon - before.m_nLon);
                  });
}

void AddConnections(QzLogNode& parent, std::string_view name, const std::vector<TxIndex>& edges) {
  if (!edges.empty())
    parent.AddChild(ListLine(name, Attributes("Count", edges.size()), edges, TextOf));
}

template <class Data>
void AddCurvatures(QzLogNode& parent, std::string_view name, const std::vector<Data>& places) {
  // The places can be of any type that passes as CHSData; just their curvature and heading are
  // written.
  if (places.empty()) return;
  parent.AddChild(ListLine(name, {}, places, [](const TxEdgeAdas::CHSData& place) {
    return List(place.m_nCurvature, place.m_nHeading);
  }));
}

// ---- What tiles and routes have in common

void WriteEdges(QzNavlogWriter& file, int level, const auto& edges) {
  const QzLogNode bracket = QzLogBracket("Edges", Attributes("Num_edges", edges.size()));
  file.Open(bracket, level);
  // The map's values are dereferenced untested, so none may be null. Each edge's node is written
  // and dropped before the next one is built.
  for (const auto& [id, edge] : edges) file.WriteToLog(QzLogEdge(*edge), level + 1);
  file.Close(bracket, level);
}

void WriteStrings(QzNavlogWriter& file, int level, const TxStringTable& strings) {
  const QzLogNode bracket = QzLogBracket("Strings");
  file.Open(bracket, level);
  for (const auto& [id, text] : strings) {
    // A text of 255 bytes stays whole; one of 300 becomes its first 253 and three dots, 256 in
    // all.
    const std::string shown =
        text.size() < maxString ? text : text.substr(0, maxString - 3) + "...";
    file.WriteToLog(QzLogNode("<String " + Attributes("ID", id, "Value", shown) + " />"),
                    level + 1);
  }
  file.Close(bracket, level);
}

// ---- Routes

QzLogNode QzLogSegment(int index, const TxSegment& segment) {
  QzLogNode bracket = QzLogBracket(
      "Segment", Attributes("ID", index, "Turn_type", segment.m_nTurnType, "Road_type",
                            segment.m_nRoadType, "Speed_limit", segment.m_nSpeedLimit));
  if (!segment.m_Names.m_OfficialNames.empty() || !segment.m_Names.m_AliasNames.empty())
    AddNames(bracket, segment.m_Names);
  QzLogNode edges = ListLine("Edge_id_list", Attributes("Count", segment.EdgeCount()),
                             segment.EdgeIDs(), [](int32_t id) { return Join(id); });
  // Puts a space before the closing tag. OneLine has moved that tag to the end of the text, so the
  // last match is the right one.
  edges.m_strText.insert(edges.m_strText.rfind("</"), " ");
  bracket.AddChild(std::move(edges));
  return bracket;
}

QzLogNode QzLogRoute(int index, const TxRoute& route) {
  QzLogNode bracket =
      QzLogBracket("Route", Attributes("ID", index, "Num_segments", route.SegmentCount()));
  for (int i = 0; i < route.SegmentCount(); ++i)
    bracket.AddChild(QzLogSegment(i, *route.GetSegment(i)));
  return bracket;
}

}  // namespace

std::string TextOf(const TxIndex& index) {
  return List(index.m_nId0, index.m_nId1, index.m_nId2, index.m_nId3);
}

QzLogNode QzLogFix(std::string_view tag, const TxVehicleLocation& fix) {
  // The values carry no names, so their order is the format: a new one in between would shift all
  // those behind it.
  return QzLogNode(
      Join("<", tag, ">",
           List(Decimals{fix.m_nLat, 2}, Decimals{fix.m_nLon, 2}, fix.m_nSecTimeTag, fix.m_nVe,
                fix.m_nVn, Decimals{fix.m_nSpeed, 2}, fix.m_nHeading, fix.m_nErrSize, fix.m_NumSats,
                fix.m_nIncMilliSec, fix.m_bIsValid, fix.m_nAltitude, fix.m_nPdop, fix.m_nVdop,
                fix.m_nHdop, fix.m_nActualVsInferPos, fix.m_nCompassDirection, fix.m_nDimension),
           "</", tag, ">"));
}

QzLogNode QzLogIndicator(const TxIndicator& indicator) {
  const TxVehicleLocation& location = indicator.m_VehicleLocation;
  const TxOnRoute& route = indicator.m_OnRoute;
  const QzMatIndicator& match = indicator.m_MatIndicator;
  // Here too the order alone tells the values apart. Place and heading come from the vehicle's
  // location, the indexes from the route, and tile, feature and confidence from the match.
  return QzLogNode(
      Join("<Ind>",
           List(Decimals{location.m_nLat, 2}, Decimals{location.m_nLon, 2}, indicator.m_NavStatus,
                route.route_index, route.segment_index, route.edge_index, route.point_index,
                static_cast<int32_t>(route.range), match.m_nTileID, TextOf(match.m_FeatureID),
                location.m_nHeading, Decimals{match.m_dPositionConfidence, 2}),
           "</Ind>"));
}

QzLogNode QzLogNavloopBracket(const TxIndicator& indicator, int deviations) {
  std::string attributes;
  const auto flag = [&](NavStatus status) { return (indicator.m_NavStatus & status) != 0; };
  // Without NE_MODE_ROUTES the bracket has no attributes. Dev appears only while the vehicle is
  // off the route, and OnRoad and Align only if NE_MODE_TILES is set as well.
  if (indicator.m_nNeMode & NE_MODE_ROUTES) {
    if (deviations > 0) attributes += Attributes("DevCount", deviations) + " ";
    if (!flag(NAV_STATUS_ROUTE)) {
      attributes += "Dev=\"1\" ";
      if (indicator.m_nNeMode & NE_MODE_TILES)
        attributes +=
            Attributes("OnRoad", flag(NAV_STATUS_ROAD), "Align", flag(NAV_STATUS_ALIGNED)) + " ";
    }
  }
  return QzLogBracket("Nav_loop", attributes);
}

QzLogNode QzLogEdge(const TxEdge& edge) {
  std::string attributes =
      Attributes("ID", edge.m_nEdgeID, "Road_type", edge.m_nRoadType, "SLF", edge.m_nSpeedLimitF,
                 "SLB", edge.m_nSpeedLimitB, "Length", Decimals{edge.m_dLength, 2}, "RoadDir",
                 edge.m_nRoadDir, "Grade", edge.m_nGrade, "FID", TextOf(edge.m_FeatureID));
  // ADAS data and links are optional: an edge without them has neither these attributes nor the
  // lists further down.
  if (const TxEdgeAdas* adas = edge.m_pAdas.get())
    attributes += " " + Attributes("A_RT", adas->m_nRT, "A_RST", adas->m_nRST, "A_FRC",
                                   adas->m_nFRC, "A_RNT", adas->RNT(), "A_FOW", adas->m_nFOW);

  QzLogNode bracket = QzLogBracket("Edge", attributes);
  if (!edge.m_OfficialNames.empty() || !edge.m_AliasNames.empty() || !edge.m_NumberNames.empty() ||
      !edge.m_SignNames.empty())
    AddNames(bracket, edge);
  bracket.AddChild(QzLogEdgePoints(edge));
  if (edge.m_pLink) {
    AddConnections(bracket, "HeadEdgesFID", edge.m_pLink->m_vHeadConnect);
    AddConnections(bracket, "TailEdgesFID", edge.m_pLink->m_vTailConnect);
  }
  if (edge.m_pAdas) {
    AddCurvatures(bracket, "CHH", edge.m_pAdas->m_vHeadCHS);
    AddCurvatures(bracket, "CHI", edge.m_pAdas->m_vCHS);
    AddCurvatures(bracket, "CHT", edge.m_pAdas->m_vTailCHS);
  }
  return bracket;
}

void QzLogOneSeparateClass::LogMMTile(const std::string& path, const TxTile& tile) {
  QzNavlogWriter file(path);
  file.WriteToLog(QzLogNode(xmlHead));
  file.WriteToLog(QzLogNode("<MapTile>"));
  // Open and Close get the same node, so that the closing tag fits the opening one. The levels are
  // passed by hand and have to grow with each bracket that is open.
  const QzLogNode bracket = QzLogBracket(
      "Tile", Attributes("ID", tile.m_nTileID, "MinLat", tile.m_nMinLat, "MinLon", tile.m_nMinLon,
                         "MaxLat", tile.m_nMaxLat, "MaxLon", tile.m_nMaxLon));
  file.Open(bracket);
  WriteEdges(file, 2, tile.m_mapEdges);
  WriteStrings(file, 2, tile.m_mapStrings);
  file.Close(bracket);
  file.WriteToLog(QzLogNode("</MapTile>"));
}

void QzLogOneSeparateClass::LogNominalRoute(const std::string& path, const TxRouteManager& routes,
                                            int selected) {
  QzNavlogWriter file(path);
  file.WriteToLog(QzLogNode(xmlHead));
  file.WriteToLog(QzLogNode("<NominalRoute>"));
  const QzLogNode map = QzLogBracket("Route_map");
  file.Open(map, 2);
  // Edges and strings are written once for all routes, whose segments then only list edge IDs.
  WriteEdges(file, 3, routes.GetEdges());
  WriteStrings(file, 3, routes.m_mapStrings);
  const QzLogNode bracket = QzLogBracket(
      "Routes", Attributes("Num_routes", routes.GetRouteCount(), "Selected_route_id", selected));
  file.Open(bracket, 3);
  // A null route is skipped but keeps its number and still counts in Num_routes: if route 1 of
  // three is null, the IDs written are 0 and 2.
  for (int i = 0; i < routes.GetRouteCount(); ++i)
    if (const TxRoute* route = routes.GetRoute(i)) file.WriteToLog(QzLogRoute(i, *route), 4);
  file.Close(bracket, 3);
  file.Close(map, 2);
  file.WriteToLog(QzLogNode("</NominalRoute>"));
}

}  // namespace CPNL
