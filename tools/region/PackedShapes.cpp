/*
 * Writes a region's road shapes in packed form. The Packer does nearly all its work on
 * construction: it gathers the statistics of point counts and deltas, builds those two codes,
 * codes the groups of points, then puts together a body for each road and builds the code for body
 * lengths last. Each step needs the result of the one before. Afterwards pack only copies a
 * finished body, and tables gives the codes and group limits that belong in the column's common
 * data.
 */
#include "region/PackedShapes.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <fstream>
#include <tuple>

#include "mapdb/codecs/GroupCoder.h"
#include "region/Database.h"

namespace region {
namespace {

using Qz::MapDb::BitWriter;
using Qz::MapDb::GroupCoder;
using Qz::MapDb::OrvikReader;

constexpr int32_t unit = 10;
constexpr uint32_t perGroup = 20;

// Cuts towards zero, on both sides of it: 1237 becomes 1230 and -1237 becomes -1230.
int32_t rounded(int32_t coordinate) { return coordinate / unit * unit; }

// The bits for a magnitude up to this distance, counted in units of ten, and one more for the
// sign. A distance of 5 takes 3 + 1 = 4 bits; 0 still takes 2.
unsigned widthOf(int64_t distance) {
  return std::max(2u, static_cast<unsigned>(std::bit_width(static_cast<uint64_t>(distance))) + 1);
}

// The magnitude must fit in width - 1 bits, with the sign after it: -370 is written as 37, then 1.
void writeDistance(BitWriter& out, int32_t distance, unsigned width) {
  out.write(static_cast<uint32_t>(std::abs(distance / unit)), width - 1);
  out.write(distance < 0, 1);
}

class Packer {
 public:
  Packer(const Region& region, const FeatureSet& roads, OrvikReader& plain);
  void pack(Bytes& out, uint32_t road) const;
  std::string tables() const;

 private:
  template <typename Number>
  void walkGroups(const std::vector<Point>& shape, Number number) const;
  void writeEnds(BitWriter& out, uint32_t road, const std::vector<Point>& shape,
                 OrvikReader& plain) const;
  BitWriter groupsOf(const std::vector<Point>& shape, std::vector<uint32_t>& sizes) const;

  const Region& region_;
  const FeatureSet& roads_;
  std::vector<uint32_t> owners_;  // of the nodes: the roads that store them
  GroupCoder counts_, deltas_, lengths_;
  uint32_t least_ = UINT32_MAX, largest_ = 0;  // group sizes
  // By road: all that pack writes, except the code for the length that goes before it.
  std::vector<BitWriter> bodies_;
};

// Tells each delta of a shape and, by true, where a group other than the first begins.
template <typename Number>
void Packer::walkGroups(const std::vector<Point>& shape, Number number) const {
  // Deltas are second differences: how far a point lies from where the last step, repeated, would
  // have led. With x at 0, 30 and 70 the deltas are 3 and then (70 - 60 + 0) / 10 = 1. At the
  // start both earlier points are the same, so the first delta is a plain difference.
  Point before = shape[0], last = shape[0];
  // The first and last points get no delta, since writeEnds deals with them.
  for (size_t i = 1; i + 1 < shape.size(); ++i) {
    const Point& point = shape[i];
    // Points 20, 40 and so on begin a group and are told whole, so the differences start afresh
    // from them. A group can thus be read without the one before it.
    if (i % perGroup == 0) {
      number(i, 0, true);
      before = last = point;
      continue;
    }
    number(i, (point.x - 2 * last.x + before.x) / unit, false);
    number(i, (point.y - 2 * last.y + before.y) / unit, false);
    before = last;
    last = point;
  }
}

Packer::Packer(const Region& region, const FeatureSet& roads, OrvikReader& plain)
    : region_(region), roads_(roads), owners_(region.nodes.size(), UINT32_MAX) {
  std::vector<std::vector<Point>> shapes;
  for (uint32_t road = 0; road < region.roads.size(); ++road) {
    shapes.push_back(region.shape(region.roads[road]));
    counts_.AddData(static_cast<int32_t>(shapes.back().size()), 1);
    walkGroups(shapes.back(), [&](size_t, int32_t delta, bool isStart) {
      if (!isStart) deltas_.AddData(delta, 1);
    });
    // A node belongs to the shortest road that touches it; of equally short ones, to the one filed
    // first. The order of the region's list does not matter.
    const auto rank = [&](uint32_t other) {
      return std::tuple(region.length(region.roads[other]), roads.filing.index(other));
    };
    for (const bool isLast : {false, true}) {
      auto& owner = owners_[isLast ? region.roads[road].to : region.roads[road].from];
      if (owner == UINT32_MAX || rank(road) < rank(owner)) owner = road;
    }
  }
  // Gives this coder a value even where no road has a bend.
  deltas_.AddData(0, 1);
  for (GroupCoder* const coder : {&counts_, &deltas_}) coder->BuildCode(1000, 5.0f, 0.05f);

  // The width of a group size depends on the extremes over all roads, so all groups are coded
  // before the first body is written.
  std::vector<BitWriter> groups;
  std::vector<std::vector<uint32_t>> sizes(shapes.size());
  for (uint32_t road = 0; road < shapes.size(); ++road) {
    groups.push_back(groupsOf(shapes[road], sizes[road]));
    for (const uint32_t size : sizes[road]) {
      least_ = std::min(least_, size);
      largest_ = std::max(largest_, size);
    }
  }
  // Where no shape has a second group, least_ is still UINT32_MAX and would spoil the difference
  // below; this brings it down to 0.
  least_ = std::min(least_, largest_);
  // Sizes from 90 to 130 differ by at most 40, which takes 6 bits.
  const unsigned sizeWidth = std::max(1u, static_cast<unsigned>(std::bit_width(largest_ - least_)));
  for (uint32_t road = 0; road < shapes.size(); ++road) {
    BitWriter body;
    writeEnds(body, road, shapes[road], plain);
    counts_.ToBits(static_cast<int32_t>(shapes[road].size()), body);
    for (const uint32_t size : sizes[road]) body.write(size - least_, sizeWidth);
    const BitWriter& data = groups[road];
    // Groups need not end on a whole byte: 19 bits are copied as 8, 8 and 3.
    for (size_t bit = 0; bit < data.position(); bit += 8)
      body.write(static_cast<uint8_t>(data.bytes()[bit / 8]),
                 static_cast<unsigned>(std::min<size_t>(8, data.position() - bit)));
    // Counted in bits, without the length code itself.
    lengths_.AddData(static_cast<int32_t>(body.position()), 1);
    bodies_.push_back(std::move(body));
  }
  lengths_.BuildCode(1000, 5.0f, 0.05f);
}

BitWriter Packer::groupsOf(const std::vector<Point>& shape, std::vector<uint32_t>& sizes) const {
  BitWriter out;
  size_t start = 0;
  walkGroups(shape, [&](size_t i, int32_t delta, bool isStart) {
    if (!isStart) {
      deltas_.ToBits(delta, out);
      return;
    }
    // Called where a new group begins, so this is the size of the group just finished. The last
    // group of a shape gets no size.
    sizes.push_back(static_cast<uint32_t>(out.position() - start));
    // Taken before the two coordinates are written, so the size of a later group includes their 64
    // bits.
    start = out.position();
    out.write(static_cast<uint32_t>(shape[i].x), 32);
    out.write(static_cast<uint32_t>(shape[i].y), 32);
  });
  return out;
}

void Packer::writeEnds(BitWriter& out, uint32_t road, const std::vector<Point>& shape,
                       OrvikReader& plain) const {
  const Road& own = region_.roads[road];
  const bool hasFirst = owners_[own.from] == road;
  const bool hasLast = owners_[own.to] == road;
  // Bit 0 tells that the first point follows, bit 1 the last. A road that owns neither node writes
  // 0 and no points.
  out.write(hasFirst | hasLast << 1, 2);
  const Point &first = shape.front(), &last = shape.back();
  if (hasFirst) {
    Qz::MapDb::BinPoint boxWest, boxEast, southWest, northEast;
    unsigned level = 0;
    // The first point is counted from the middle of the cell in which the road is filed, relative
    // to the corner of the key box. Neither the middle nor the widths are written: they follow
    // from the cell, so this sum must stay in step with whoever reads the data.
    plain.GetSpatialKeyGeneratorBox(roads_.id, boxWest, boxEast);
    plain.QuadCell({roads_.id, roads_.filing.index(road)}, southWest, northEast, level, false, 8);
    const int32_t x0 = rounded(boxWest.x), y0 = rounded(boxWest.y);
    const int32_t west = southWest.x - x0 - 1, east = northEast.x - x0 + 1;
    const int32_t south = southWest.y - y0, north = northEast.y - y0;
    const auto middle = [](int32_t a, int32_t b) { return rounded((a + b) >> 1); };
    // Takes the farther side of the cell and rounds up to whole units. From -1 to 2561 the middle
    // is 1280, the reach 1281, which makes 129 units and a width of 9 bits.
    const auto reach = [](int32_t a, int32_t m, int32_t b) {
      return widthOf((std::max(std::abs(m - a), std::abs(b - m)) + 9) / 10);
    };
    const int32_t x = middle(west, east), y = middle(south, north);
    writeDistance(out, first.x - x0 - x, reach(west, x, east));
    writeDistance(out, first.y - y0 - y, reach(south, y, north));
  }
  if (hasLast) {
    // The last point is counted from the first. Ten millionths of a degree of latitude are a
    // little over a metre, so the length in metres bounds the number of units. Degrees of
    // longitude shrink with the cosine: 100 m at 60 degrees north allow for 200 units, 9 bits,
    // against 8 bits for the latitude.
    const uint32_t length = region_.length(own);
    const double width = length / std::cos(first.y / 1e6 * 0.017453292300884833) + 0.9;
    writeDistance(out, last.x - first.x, widthOf(static_cast<int64_t>(width)));
    writeDistance(out, last.y - first.y, widthOf(length));
  }
}

void Packer::pack(Bytes& out, uint32_t road) const {
  BitWriter whole;
  const BitWriter& body = bodies_[road];
  lengths_.ToBits(static_cast<int32_t>(body.position()), whole);
  const auto append = [&out](const BitWriter& from) {
    for (size_t bit = 0; bit < from.position(); bit += 8)
      out.bits(static_cast<uint8_t>(from.bytes()[bit / 8]),
               static_cast<unsigned>(std::min<size_t>(8, from.position() - bit)));
  };
  append(whole);
  append(body);
}

std::string Packer::tables() const {
  std::string counts, deltas, lengths;
  counts_.BuildStream(counts);
  deltas_.BuildStream(deltas);
  lengths_.BuildStream(lengths);
  Bytes out;
  // Five numbers go first, the group limits and the sizes of the three tables; the tables follow
  // in the same order as their sizes.
  out.u32(largest_).u32(least_);
  for (const std::string* table : {&counts, &deltas, &lengths})
    out.u32(static_cast<uint32_t>(table->size()));
  return out.append(counts).append(deltas).append(lengths).data();
}

}  // namespace

void roundPoints(Region& region) {
  const auto round = [](Point& point) { point = {rounded(point.x), rounded(point.y)}; };
  std::for_each(region.nodes.begin(), region.nodes.end(), round);
  for (Road& road : region.roads) std::for_each(road.bends.begin(), road.bends.end(), round);
}

std::string writePacked(const Region& region, Index index, const std::string& folder,
                        OrvikReader& plain, bool shortcuts) {
  Sets sets(region, index, shortcuts);
  FeatureSet& roads = sets.edit("RF");
  // Keeps references to the region and the set, and the column's function refers to it in turn, so
  // it has to live until dataFile has run.
  const Packer packer(region, roads, plain);
  for (Column& column : roads.columns) {
    if (column.name != "ShapeLine") continue;
    column.version = 0x3030001;
    column.common = packer.tables();
    column.pack = [&packer](Bytes& out, uint32_t road) { packer.pack(out, road); };
  }
  const std::string data = dataFile(sets), group = folder + "/packed.grp";
  std::ofstream(folder + "/packed.orvik", std::ios::binary) << data;
  // The group file is made from the very data just written, so that the two agree.
  std::ofstream(group, std::ios::binary) << groupFile("packed.orvik", data, sets);
  return group;
}

}  // namespace region
