/*
 * Holds the answers that routing records give once a plugin has filled them, whatever form they
 * were stored in. Getters with an output argument leave it untouched when there is nothing to
 * report, so callers must check the result first. Restrictions are handed out as pointers into the
 * object, not as copies.
 */
#include "mapdb/plugins/routing/RouteRecordValue.h"

#include <iterator>

namespace Qz::MapDb {

void RouteRecordValue::Clear() {
  record_ = {};
  for (auto& list : restrictions_) list.clear();
  timeInfo_.Clear();
}

bool RouteRecordValue::GetConnectedDirEdge(DirectedEdgeId& edge, bool toEnd) const {
  const RouteRecord::End& end = record_.ends[toEnd];
  if (end.isConnected) edge = end.edge;
  return end.isConnected;
}

// Time 0 returns the whole stored list. Otherwise a restriction that depends on the time stays
// only if an entry with its key is in force, which each record form decides through IsInForce. The
// filtered list is a shared buffer: the next filtered call, for either end, overwrites it.
uint32_t RouteRecordValue::GetRestrictions(const Restriction** list, bool toEnd, uint32_t time) {
  const std::vector<Restriction>* found = &restrictions_[toEnd ? 0 : 1];
  if (time != 0 && !found->empty()) {
    const TimePoint now = TimePoint::FromSeconds(time);
    filtered_.clear();
    for (const Restriction restriction : *found) {
      if (!IsTimeDependent(restriction)) {
        filtered_.push_back(restriction);
        continue;
      }
      for (const TimeRelatedRestriction& timed : timeInfo_.restrictions)
        if (timed.key == RestrictionKey(restriction) &&
            IsInForce(ValidityPeriod(timed.period.data(), timed.period.size()), now))
          filtered_.push_back(restriction);
    }
    found = &filtered_;
  }
  if (found->empty()) return 0;
  *list = found->data();
  return static_cast<uint32_t>(found->size());
}

bool RouteRecordValue::GetEndPoint(BinPoint& point, bool last) {
  point = record_.endPoints[last];
  return true;
}

// Either marker, in the set or in the index, means that there is no down link.
bool RouteRecordValue::GetDownLink(DirectedEdgeId& edge) const {
  const FeatureId& id = record_.downLink.id;
  if (id.featSet == noFeatSet || id.index == noFeatIndex) return false;
  edge = record_.downLink;
  return true;
}

uint8_t RouteRecordValue::GetUpLink(FeatureId& shortcut) const {
  if (record_.upLinkStatus != 0) shortcut = record_.upLink;
  return record_.upLinkStatus;
}

// The status selects a row and the travel direction a column. Status 5 gives direction 0 forward
// and 1 backward; status 3 gives 1 backward and nothing forward. The id may be set even when the
// result is false.
bool RouteRecordValue::GetUpLink(DirectedEdgeId& shortcut, bool forward) const {
  constexpr int8_t none = -1;
  // The shortcut's direction, with the edge travelled backward and forward.
  static constexpr int8_t directions[][2] = {{none, none}, {none, 0}, {0, none}, {1, none},
                                             {none, 1},    {1, 0},    {0, 1}};
  const uint8_t status = GetUpLink(shortcut.id);
  if (status >= std::size(directions) || directions[status][forward] == none) return false;
  shortcut.direction = static_cast<uint8_t>(directions[status][forward]);
  return true;
}

// 0x32 means 2 and 3. Since 0xFF is the escape, 15 and 15 need the two extra bytes, while 15 and
// 14 still fit as 0xEF.
void RestrictionCounts::read(BitSpan& bits) {
  const uint32_t both = bits.read(8);
  constexpr uint32_t escape = 0xFF;
  of[0] = both == escape ? bits.read(8) : both & 15;
  of[1] = both == escape ? bits.read(8) : both >> 4;
}

}  // namespace Qz::MapDb
