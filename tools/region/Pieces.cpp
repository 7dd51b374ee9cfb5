/*
 * Cuts large areas and lines into pieces by the deep spatial keys and files them beside their
 * wholes. cut makes the pieces, filePieces adds their keys behind those of the wholes, and
 * addPieceColumn gives them a column of their own. The three share one numbering: with 10 wholes,
 * piece 0 is feature 10, so the pieces must keep their order throughout.
 */
#include "region/Pieces.h"

namespace region {
namespace {

using namespace Qz::MapDb;

void append(std::vector<BinPoint>& to, const std::vector<Point>& points) {
  for (const Point& point : points) to.emplace_back(point.x, point.y);
}

std::string fieldsOf(const PartialPolygon& part) {
  // A piece with neither whole rings nor pairs gets 0 here and two counts of 0 below.
  const bool holdsBoundary = !part.wholeRings.empty() || !part.pairs.empty();
  Bytes out;
  out.u8(holdsBoundary);
  for (const BinPoint& corner : {part.southWest, part.northEast}) out.i32(corner.x).i32(corner.y);
  out.u32(static_cast<uint32_t>(part.wholeRings.size()));
  out.u32(static_cast<uint32_t>(part.pairs.size()));
  for (const uint32_t ring : part.wholeRings) out.u32(ring);
  for (const EntryExitPair& pair : part.pairs) out.u32(pair.entry).u32(pair.exit);
  return out.data();
}

}  // namespace

std::vector<Piece> cut(const std::vector<Area>& areas, const KeyBox& keyBox, uint32_t mostPoints) {
  const SpatialKeyGenerator generator = keyBox.deepKeys();
  std::vector<Piece> pieces;
  for (uint32_t i = 0; i < areas.size(); ++i) {
    std::vector<BinPoint> points;
    std::vector<uint32_t> ends;
    for (const std::vector<Point>& ring : areas[i].rings) {
      append(points, ring);
      // Running totals, not sizes: rings of 5 and 4 points give 5 and 9.
      ends.push_back(static_cast<uint32_t>(points.size()));
    }
    std::vector<PartialPolygon> parts;
    if (points.size() > mostPoints) generator.IndexKey({points.data(), ends}, parts, mostPoints);
    // A single part would be the whole again, so such a feature stays uncut.
    if (parts.size() < 2) continue;
    for (const PartialPolygon& part : parts)
      pieces.push_back({i, static_cast<uint32_t>(part.key), fieldsOf(part)});
  }
  return pieces;
}

std::vector<Piece> cut(const std::vector<Line>& lines, const KeyBox& keyBox, uint32_t mostPoints) {
  const SpatialKeyGenerator generator = keyBox.deepKeys();
  std::vector<Piece> pieces;
  for (uint32_t i = 0; i < lines.size(); ++i) {
    std::vector<BinPoint> points;
    append(points, lines[i].points);
    std::vector<PartialPolyline> parts;
    generator.IndexKey({static_cast<uint32_t>(points.size()), points.data()}, parts, mostPoints);
    if (parts.size() < 2) continue;
    for (const PartialPolyline& part : parts)
      pieces.push_back(
          {i, static_cast<uint32_t>(part.key), Bytes().u32(part.first).u32(part.last).data()});
  }
  return pieces;
}

void filePieces(const std::vector<Piece>& pieces, std::vector<uint32_t>& keys) {
  constexpr uint32_t behindAllCells = 1u << 28;
  for (const Piece& piece : pieces) {
    // Runs once for each piece of a whole, with the same result. The keys must already hold one
    // for each whole.
    keys[piece.whole] = behindAllCells;
    keys.push_back(piece.key);
  }
}

void addPieceColumn(FeatureSet& set) {
  const uint32_t wholes = set.size();
  // The old condition is copied into the new one, since it is replaced here; an empty one means
  // that all have a value. This comes before the new column is added, which must not be limited to
  // the wholes.
  for (Column& column : set.columns)
    column.has = [wholes, has = column.has](uint32_t i) { return i < wholes && (!has || has(i)); };
  const bool isArea = set.kind == FeatureSet::Areas;
  set.add(isArea ? "Partial Polygon" : "Partial Polyline",
          isArea ? "PartialPolygon" : "PartialPolyline", 0x3000000,
          [&set, wholes](Bytes& out, uint32_t i) {
            const Piece& piece = set.pieces[i - wholes];
            // A piece names its whole by the place where it is filed, not by its position in the
            // region's list.
            out.align().u32(set.filing.index(piece.whole)).append(piece.fields);
          })
      .has = [wholes](uint32_t i) { return i >= wholes; };
}

}  // namespace region
