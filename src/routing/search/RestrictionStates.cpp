#include "routing/search/RestrictionStates.h"

#include "routing/network/RouteAttrsItem.h"

namespace micro {

using namespace Qz::MapDb;

namespace {

constexpr size_t mostRestrictions = 64;  // the bits of a state
constexpr size_t mostStates = 64;
constexpr uint32_t lastPosition = 3, openPosition = 4;

// By step, the left edge's bit and its position; the letters by the entered edge's position.
// Positions: 0 not on the edge, 1 first, 2 middle, 3 last, 4 last but open: the way only costs.
// C clears the bit, S sets it, F forks into both; R completes the restriction, X cannot be.
constexpr char transitions[3][2][5][6] = {
    {{"CSCCC", "XXXXX", "CXCCC", "CSXXC", "CSCCC"}, {"XXXXX", "CXSRC", "CXSRC", "XXXXX", "XXXXX"}},
    {{"CSFCC", "XXXXX", "CRCXX", "CRCXX", "CSFCC"}, {"XXXXX", "CXXCC", "RSSXX", "XXXXX", "XXXXX"}},
    {{"CXXCC", "XXXXX", "CRCXX", "CXXCC", "CXXCC"}, {"XXXXX", "XSXXX", "RSSXX", "XXXXX", "XXXXX"}},
};

// Goes through an edge's restrictions, counting the bits of those that have one.
class Cursor {
 public:
  explicit Cursor(Restrictions words) : words_(words) {}

  bool isOver() const { return words_.empty(); }
  uint32_t key() const { return isOver() ? UINT32_MAX : RestrictionKey(words_.front()); }
  uint64_t bit() const { return bit_; }
  uint32_t takePosition() {
    const Restriction word = words_.front();
    const uint32_t position = RestrictionPosition(word);
    words_ = words_.subspan(1);
    if (position != 0) bit_ <<= 1;
    return position == lastPosition && onlyCosts(word) ? openPosition : position;
  }

 private:
  Restrictions words_;
  uint64_t bit_ = 1;
};

}  // namespace

void GenerateNodes(Step step, uint64_t state, Restrictions left, Restrictions entered,
                   std::vector<uint64_t>& states) {
  states.clear();
  if (entered.size() > mostRestrictions) return;
  uint64_t set = 0, forks = 0;
  for (Cursor from(left), to(entered); !from.isOver() || !to.isOver();) {
    const bool isLeft = from.key() <= to.key(), isEntered = to.key() <= from.key();
    const bool isOnWay = isLeft && (state & from.bit());
    const uint64_t bit = to.bit();
    const uint32_t leftPosition = isLeft ? from.takePosition() : 0;
    const uint32_t enteredPosition = isEntered ? to.takePosition() : 0;

    // A restriction of two edges may leave the position of its first one out.
    if ((isLeft && leftPosition == 0) || (isEntered && enteredPosition == 0)) {
      if ((step == Step::Forward ? enteredPosition : leftPosition) == lastPosition) return;
      continue;
    }
    const char code =
        transitions[static_cast<size_t>(step)][isOnWay][leftPosition][enteredPosition];
    if (code == 'R' || code == 'X') return;
    if (code == 'S') set |= bit;
    if (code == 'F') forks |= bit;
  }

  uint64_t chosen = 0;  // counts through the subsets of the forks
  do {
    states.push_back(set | chosen);
    chosen = (chosen - forks) & forks;
  } while (chosen != 0 && states.size() < mostStates);
}

}  // namespace micro
