/*
 * Splits the counted numbers into groups and writes a number as its group's Huffman code and its
 * offset from the group's base. BuildCode walks the histogram in rising order and grows one run at
 * a time; AddGroup then records the group of the run's numbers and sums their counts as the
 * group's weight for the tree. ToBits looks numbers up in that result, so they must be added
 * before the code is built.
 */
#include "mapdb/codecs/GroupCoder.h"

#include <bit>
#include <cstdio>
#include <cstdlib>

namespace Qz::MapDb {
namespace {

using Histogram = std::map<int32_t, uint32_t>;

// Stands for no group: no real one has so many bits.
constexpr GroupLookupTableRow catchAllRow{0, 128};

// A run of the histogram that may become a group.
struct Run {
  Histogram::const_iterator first;
  Histogram::const_iterator end;
  uint32_t total = 0;

  uint32_t span() const {  // of the numbers covered, whether they occur or not
    // From 4 to 7 the span is 4, even if 5 never occurs. Unsigned arithmetic keeps the difference
    // of distant numbers from overflowing.
    return static_cast<uint32_t>(std::prev(end)->first) - static_cast<uint32_t>(first->first) + 1;
  }
  float average() const { return static_cast<float>(total) / static_cast<float>(span()); }
  void grow() {
    total += end->second;
    ++end;
  }
};

class Grouping {
 public:
  Grouping(Histogram::const_iterator end, double ratioLimit) : end_(end), ratioLimit_(ratioLimit) {}

  // Whether the next number may join: no group goes from negative to positive numbers.
  bool canGrow(const Run& run) const {
    if (run.end == end_) return false;
    const double first = run.first->first, next = run.end->first;
    if (first < 0 && next > 0) return false;
    // Negative runs move towards zero, hence the lower bound: with a limit of 5, a run from -100
    // may take -25 but not -19. Zero stays alone, since its ratio to a neighbour is 0 or infinite.
    const double ratio = std::abs(next) / std::abs(first);
    return ratio <= ratioLimit_ && ratio >= 1 / ratioLimit_;
  }

  void growToPowerOfTwo(Run& run) const {
    while (!std::has_single_bit(run.span()) && canGrow(run)) run.grow();
  }

 private:
  Histogram::const_iterator end_;
  double ratioLimit_;
};

}  // namespace

bool GroupCoder::BuildCode(uint32_t countLimit, float ratioLimit, float tolerance) {
  Reset();
  if (histogram_.empty()) {
    std::printf("\n[GroupCoder] Build emptry group coder... ");
    // One group of no bits at base 0 gives the tree a value to build from.
    groupOf_[0] = {};
    rows_.weights[{}] = 0;
  }

  const Grouping grouping(histogram_.end(), ratioLimit);
  for (auto at = histogram_.cbegin(); at != histogram_.cend();) {
    Run run{at, at};
    run.grow();
    while (run.total < countLimit && grouping.canGrow(run)) run.grow();
    grouping.growToPowerOfTwo(run);

    // The reference stays fixed while the run grows, so small changes cannot add up: at 100 with a
    // tolerance of 0.05, an average of 104 is accepted and 106 ends the run.
    const float reference = run.average();
    while (grouping.canGrow(run)) {
      Run extended = run;
      extended.grow();
      grouping.growToPowerOfTwo(extended);
      const float change = extended.average() / reference;
      // Written as a negation so that the undefined ratio of zero counts also ends the run.
      if (!(std::abs(change - 1) < tolerance)) break;
      run = extended;
    }
    AddGroup(run.first, run.end);
    at = run.end;
  }

  // Equality compares bits as well as base, so a real group at base 0 is not taken for the
  // catch-all.
  rows_.tree.catchAll = catchAllRow;
  if (rows_.BuildTree()) return true;
  std::printf("\n[HuffmanCoder] Fail to generate Huffman Tree... ");
  std::printf("\n[GroupCoder] Fail to create Group Table... ");
  return false;
}

void GroupCoder::AddGroup(Histogram::const_iterator first, Histogram::const_iterator end) {
  const uint32_t width =
      static_cast<uint32_t>(std::prev(end)->first) - static_cast<uint32_t>(first->first);
  // A group from 16 to 23 has width 7 and needs 3 bits; a single number needs none.
  const GroupLookupTableRow row{first->first, static_cast<uint8_t>(std::bit_width(width))};
  for (; first != end; ++first) {
    groupOf_[first->first] = row;
    rows_.weights[row] += first->second;
  }
}

bool GroupCoder::ToBits(int32_t value, BitWriter& out) const {
  const auto group = groupOf_.find(value);
  if (group == groupOf_.end()) return false;
  const GroupLookupTableRow& row = group->second;
  if (!HuffmanEncoder(rows_.tree).ToBits(row, out)) {
    std::printf("\n[GroupCoder] Problem with Group Encoding. . . ");
    return false;
  }
  // In the group from 16 with 3 bits, 21 is written as offset 5.
  out.write(static_cast<uint32_t>(value) - static_cast<uint32_t>(row.base), row.bits);
  return true;
}

void GroupCoder::GetEncodableDataCount(uint32_t& groups, uint32_t& values) const {
  groups = static_cast<uint32_t>(rows_.weights.size());
  values = static_cast<uint32_t>(groupOf_.size());
}

void GroupCoder::Reset() {
  groupOf_.clear();
  rows_.weights.clear();
  rows_.tree.Reset();
}

}  // namespace Qz::MapDb
