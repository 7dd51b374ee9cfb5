/*
 * Decides for each new meeting whether it is too dear, a variant of a stored route or a route of
 * its own. Variants compete for one place by cost, while a new route takes a free place or that of
 * the dearest. Paths are vertex numbers of the two searches, so Reset must follow whenever these
 * are cleared.
 */
#include "routing/search/AlternateRouteCandidates.h"

#include <algorithm>

namespace micro {

void AlternateRouteCandidates::Reset(size_t capacity, double ratio) {
  capacity_ = capacity;
  ratio_ = ratio;
  candidates_.clear();
}

// Of the old route's cost: what both have in common from the origin on and up to the destination.
double AlternateRouteCandidates::SharedPart(const AlternateRouteCandidate& fresh,
                                            const AlternateRouteCandidate& old) const {
  double cost = 0;
  for (size_t side = 0; side < sides_.size(); ++side) {
    const std::vector<int32_t>&a = fresh.paths[side], &b = old.paths[side];
    // Paths end at their side's start, so they are compared from the back, and the last common
    // vertex holds the cost of the shared stretch. With 350 shared at the origin, 250 at the
    // destination and an old cost of 1000, the share is 0.6.
    const auto parting = std::mismatch(a.rbegin(), a.rend(), b.rbegin(), b.rend()).first;
    if (parting != a.rbegin()) cost += sides_[side]->GetVertex(*std::prev(parting)).cost;
  }
  return cost / old.meeting.cost;
}

void AlternateRouteCandidates::StoreAlternateRouteCandidate(const MeetNodesInfo& meeting) {
  const bool isFull = candidates_.size() >= capacity_;
  // Capacity 0 is tested first, as back() needs an element.
  if (capacity_ == 0 || (isFull && meeting.cost > candidates_.back().meeting.cost) ||
      (!candidates_.empty() && meeting.cost > candidates_.front().meeting.cost * ratio_))
    return;

  AlternateRouteCandidate fresh{meeting,
                                {sides_[0]->BuildVertexIndexVector(meeting.forwardVertex),
                                 sides_[1]->BuildVertexIndexVector(meeting.backwardVertex)}};
  AlternateRouteCandidate* variant = nullptr;
  double greatestShare = 0.5;
  for (AlternateRouteCandidate& old : candidates_)
    if (const double share = SharedPart(fresh, old); share > greatestShare) {
      greatestShare = share;
      variant = &old;
    }
  // A dearer or equal variant is dropped; a cheaper one replaces the stored route it resembles
  // most.
  if (variant && variant->meeting.cost <= meeting.cost) return;

  (variant  ? *variant
   : isFull ? candidates_.back()
            : candidates_.emplace_back()) = std::move(fresh);
  // The tests above read front() as the cheapest and back() as the dearest, so the order is
  // restored after each change.
  std::ranges::stable_sort(candidates_, {}, [](const AlternateRouteCandidate& candidate) {
    return candidate.meeting.cost;
  });
}

std::vector<MeetNodesInfo> AlternateRouteCandidates::Meetings() const {
  std::vector<MeetNodesInfo> all;
  for (const AlternateRouteCandidate& candidate : candidates_) all.push_back(candidate.meeting);
  return all;
}

}  // namespace micro
