/*
 * Turns a drawing made of characters into nodes and roads of a region. read() makes two passes:
 * the first gives each letter or digit a node and a position, the second follows the lines that
 * leave the nodes. The first must be complete by then, because follow() looks up both ends of a
 * road by letter. Errors come back as text, and what was added before one stays in the region.
 */
#include "region/Sketch.h"

#include <cctype>
#include <cmath>

namespace region {
namespace {

constexpr double metresPerUnit = 6378137 * M_PI / 180e6;  // of latitude

bool isNode(char c) { return std::isalnum(static_cast<unsigned char>(c)) != 0; }

}  // namespace

// Clockwise, so that the opposite of d is (d + 4) % 8.
const Sketch::Direction Sketch::Directions[8] = {{-1, 0, '|'}, {-1, 1, '/'},  {0, 1, '-'},
                                                 {1, 1, '\\'}, {1, 0, '|'},   {1, -1, '/'},
                                                 {0, -1, '-'}, {-1, -1, '\\'}};

// Cells outside the drawing read as blanks, so rows may differ in length and callers need no
// checks at the edges.
char Sketch::at(const Cell& cell) const {
  if (cell.row < 0 || cell.row >= static_cast<int>(rows_.size())) return ' ';
  const std::string& row = rows_[cell.row];
  return cell.column < 0 || cell.column >= static_cast<int>(row.size()) ? ' ' : row[cell.column];
}

// Whether a road may go on from this cell in this direction.
bool Sketch::isLine(const Cell& cell, int direction) const {
  // A '+' does not count here, so a line character or '#' must stand between a node or bend and
  // the next bend.
  const Direction& d = Directions[direction];
  const char next = at({cell.row + d.down, cell.column + d.right});
  return next == d.line || next == '#';
}

Point Sketch::place(const Cell& cell) const {
  const double y = frame_.latitude * 1e6 - cell.row * frame_.metres / metresPerUnit;
  // Degrees of longitude shrink with the cosine: at latitude 37.4, 50 metres are about 449 units
  // down but 565 across.
  const double x = frame_.longitude * 1e6 + cell.column * frame_.metres / metresPerUnit /
                                                std::cos(frame_.latitude * M_PI / 180);
  return {static_cast<int32_t>(std::lround(x)), static_cast<int32_t>(std::lround(y))};
}

// The one way that leads on from a bend.
std::optional<int> Sketch::turn(const Cell& cell, int arrived) const {
  std::optional<int> result;
  for (int d = 0; d < 8; ++d) {
    if (d == (arrived + 4) % 8 || !isLine(cell, d)) continue;
    // With two ways on, the bend is ambiguous, and follow() reports it just like a bend with none.
    if (result) return std::nullopt;
    result = d;
  }
  return result;
}

std::string Sketch::follow(const Cell& start, int direction) {
  if (!followed_.insert({start, direction}).second) return "";
  Road road;
  road.from = region_.letters.at(at(start));
  Cell cell = start;
  for (;;) {
    cell.row += Directions[direction].down;
    cell.column += Directions[direction].right;
    const char c = at(cell);
    if (isNode(c)) break;
    // Only '+' changes the direction. '#' is passed straight through, which lets two lines cross
    // without a node.
    const std::optional<int> next = c == '+' ? turn(cell, direction) : direction;
    if (!next || (c != '+' && c != '#' && c != Directions[direction].line))
      return "the line from " + std::string(1, at(start)) + " is lost at row " +
             std::to_string(cell.row + 1) + ", column " + std::to_string(cell.column + 1);
    if (c == '+') road.bends.push_back(place(cell));
    direction = *next;
  }
  // Marks the far end too, looking back: a road that arrives going east (2) is marked as leaving
  // to the west (6), so that read() does not add it a second time.
  followed_.insert({cell, (direction + 4) % 8});
  road.to = region_.letters.at(at(cell));
  region_.roads.push_back(std::move(road));
  return "";
}

std::string Sketch::read(const std::vector<std::string>& rows, const Frame& frame, Region& region) {
  Sketch sketch(rows, frame, region);
  std::vector<Cell> nodes;
  for (int row = 0; row < static_cast<int>(rows.size()); ++row)
    for (int column = 0; column < static_cast<int>(rows[row].size()); ++column) {
      const char c = rows[row][column];
      if (!isNode(c)) continue;
      if (!region.letters.emplace(c, static_cast<uint32_t>(region.nodes.size())).second)
        return "there are two nodes " + std::string(1, c);
      nodes.push_back({row, column});
      region.nodes.push_back(sketch.place(nodes.back()));
    }
  for (const Cell& node : nodes)
    for (int d = 0; d < 8; ++d)
      if (sketch.isLine(node, d))
        if (const std::string error = sketch.follow(node, d); !error.empty()) return error;
  return "";
}

}  // namespace region
