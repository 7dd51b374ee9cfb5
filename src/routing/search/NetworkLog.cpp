/*
 * Appends records about edges and nodes to text files. Log and the first LogNode write readable
 * lines through OutPut and describe, while the other LogNode and ToRF2 write one "RF;" line that
 * endWithShape closes with the road's coordinates. The stream is opened for appending on each call
 * and closed on return, so records pile up across calls and runs. If a file cannot be opened, the
 * writes are silently dropped.
 */
#include "routing/search/NetworkLog.h"

#include <fstream>

#include "engine/geometry/BaseLatLon.h"
#include "mapdb/helpers/OrvikHelperEx.h"
#include "mapdb/plomb/PlombSymbol.h"

namespace micro::NetworkLog {

using namespace Qz::MapDb;

namespace {

// An edge without the attribute and one with a null id both print as EdgeId=(null).
void OutPut(std::ostream& file, OrvikReader* reader, const FeatureId& id) {
  const auto* const name = ReadAttr<AttrEdgeID>(reader, id, PlombSymbol::ATTRNAME_EDGE_ID);
  file << "FID=(" << id.featSet << ',' << id.index << ")EdgeId=("
       << (name && name->GetID() ? name->GetID() : "null") << ")\n";
}

void describe(std::ostream& file, OrvikReader* reader, const NodeId& node, const char* role,
              const char* indexName, int32_t index) {
  // std::hex sticks to the stream, so std::dec has to follow the state or the numbers after it
  // would come out in hex.
  file << role << " bits=(" << std::hex << node.state << std::dec << ")dir=("
       << +node.edge.direction << ')' << indexName << "=(" << index << ')';
  OutPut(file, reader, node.edge.id);
}

void endWithShape(std::ostream& file, OrvikReader* reader, const FeatureId& id) {
  std::vector<BinPoint> points;
  OrvikHelperEx::GetShapePoints(id, reader->GetFeatType(id), points, reader);
  file << ';';
  // Latitude comes before longitude, with commas only between values. Without points the field
  // stays empty.
  for (size_t i = 0; i < points.size(); ++i)
    file << (i > 0 ? "," : "") << toLatLon(points[i]).lat << ',' << toLatLon(points[i]).lon;
  file << ";;;;;;;;;;;;\n";
}

}  // namespace

void Log(OrvikReader* reader, const DirectedEdgeId& edge) {
  std::ofstream file("gs_problem.txt", std::ios::app);
  file << "\nDir=(" << +edge.direction << ')';
  OutPut(file, reader, edge.id);
}

void LogNode(OrvikReader* reader, bool backward, const NodeId& from, const NodeId& to,
             int32_t fromIndex, int32_t toIndex) {
  std::ofstream file("network_log.txt", std::ios::app);
  file << (backward ? "\nsearch backward\n" : "\nsearch forward\n");
  describe(file, reader, from, "FromNode", "ifrom", fromIndex);
  describe(file, reader, to, "ToNode", "ito", toIndex);
}

void LogNode(OrvikReader* reader, const NodeId& node, const std::string& path) {
  std::ofstream file(path, std::ios::app);
  const FeatureId& id = node.edge.id;
  // For edge 3,7 in direction 1 with state 10 and no up flag this begins "RF;3-7-1-a-0".
  file << "RF;" << id.featSet << '-' << id.index << '-' << +node.edge.direction << '-' << std::hex
       << node.state << std::dec << '-' << node.isUp;
  endWithShape(file, reader, id);
}

void ToRF2(const std::string& path, const FeatureId& id, OrvikReader* reader, bool up,
           bool junction) {
  std::ofstream file(path, std::ios::app);
  file << "RF;" << id.featSet << '-' << id.index << "-u" << up << "-j" << junction;
  endWithShape(file, reader, id);
}

}  // namespace micro::NetworkLog
