#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "mapdb/codecs/BitSpan.h"
#include "mapdb/codecs/GroupDecoder.h"
#include "mapdb/geometry/BinPoint.h"

namespace Qz::MapDb {

// How points follow each other: each is stored as its distance from where the two before it lead.
struct PointSteps {
  const GroupDecoder& x;
  const GroupDecoder& y;
  int32_t unit = 1;  // millionths of a degree

  // Steps on from the last point. False when the data is damaged.
  bool Next(BitSpan& in, BinPoint& before, BinPoint& last) const {
    int32_t dx = 0, dy = 0;
    if (!x.FromBits(in, dx) || !y.FromBits(in, dy)) return false;
    const BinPoint next(Lead(before.x, last.x, dx), Lead(before.y, last.y, dy));
    before = last;
    last = next;
    return true;
  }
  bool Skip(BitSpan& in, uint32_t points) const {
    BinPoint before, last;
    while (points > 0 && Next(in, before, last)) --points;
    return points == 0;
  }

 private:
  int32_t Lead(int32_t before, int32_t last, int32_t delta) const {  // wraps in damaged data
    return static_cast<int32_t>(2 * static_cast<uint32_t>(last) - static_cast<uint32_t>(before) +
                                static_cast<uint32_t>(unit) * static_cast<uint32_t>(delta));
  }
};

// Bits of a field that are read again after its decode.
class KeptBits {
 public:
  void Clear() { bytes_.clear(); }
  // Copies all that is left of the span.
  void Keep(const BitSpan& data) {
    const uint8_t* const from = data.data() + data.position() / 8;
    start_ = data.position() % 8;
    end_ = start_ + data.left();
    bytes_.assign(from, from + (end_ + 7) / 8);
    bytes_.resize(bytes_.size() + spare);
  }
  // From the bit on that was counted from the first one.
  BitSpan From(size_t bit) const {
    BitSpan in(bytes_.data(), bytes_.size());
    in.skip(start_ + bit);
    return in;
  }
  bool IsWithin(const BitSpan& read) const { return !read.failed() && read.position() <= end_; }

 private:
  static constexpr size_t spare = 8;  // spares the last bits a slower way of reading

  std::vector<uint8_t> bytes_;
  size_t start_ = 0;
  size_t end_ = 0;
};

// Points that are stored in groups, so that a range can be read without those before it. A group
// begins with a point of its own. The value keeps a copy of the packed groups.
class PointGroups {
 public:
  void Clear() {
    starts_.clear();
    data_.Clear();
  }

  // Passes the sizes of so many groups, each a field of this width and the least size more. Gives
  // their sum in bits, and tells the groups, if any, where each begins.
  static bool PassSizes(BitSpan& in, uint32_t count, unsigned width, uint32_t least, size_t& sum,
                        PointGroups* groups) {
    sum = 0;
    if (count > in.left() / width) return false;
    if (groups) groups->starts_.assign(1, 0);
    for (; count > 0; --count) {
      sum += size_t{least} + in.read(width);
      if (sum > in.left()) return false;
      if (groups) groups->starts_.push_back(static_cast<uint32_t>(sum));
    }
    return true;
  }

  // Copies the groups, all that is left of the span.
  void Keep(const BitSpan& data) { data_.Keep(data); }

  // Writes the points from first to last; start(span, i) reads point i, the first of a group.
  template <uint32_t perGroup, typename Start>
  bool Read(uint32_t first, uint32_t last, const PointSteps& steps, Start start,
            BinPoint* out) const {
    const uint32_t group = first / perGroup;
    if (group >= starts_.size()) return false;
    BitSpan in = data_.From(starts_[group]);
    BinPoint before, point;
    for (uint32_t i = group * perGroup; i <= last; ++i) {
      if (i % perGroup == 0)
        before = point = start(in, i);
      else if (!steps.Next(in, before, point))
        return false;
      if (i >= first) *out++ = point;
    }
    return data_.IsWithin(in);
  }

 private:
  std::vector<uint32_t> starts_;  // bits
  KeptBits data_;
};

// The points that were asked for last, in a value that reads its points when they are asked for.
class PointRange {
 public:
  void Clear() { points_.clear(); }

  // The points from first to last, which read(out) fetches when they are not here. Null when it
  // fails.
  template <typename Read>
  const BinPoint* Get(uint32_t first, uint32_t last, Read read) {
    if (first < first_ || uint64_t{last} - first_ >= points_.size()) {
      points_.resize(size_t{last} - first + 1);
      first_ = first;
      if (!read(points_.data())) points_.clear();
    }
    return points_.empty() ? nullptr : points_.data() + (first - first_);
  }

  // For values that know all their points.
  std::vector<BinPoint>& TakeAll() {
    first_ = 0;
    return points_;
  }

 private:
  uint32_t first_ = 0;
  std::vector<BinPoint> points_;
};

}  // namespace Qz::MapDb
