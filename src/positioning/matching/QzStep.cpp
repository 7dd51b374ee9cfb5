/*
 * Collects the places that one fix may belong to, links them to those of the step before and ranks
 * them. Insert keeps one entry for each feature in m_Candidates, Sort fills m_Sorted with pointers
 * to the entries, and CalPositionConfidence reads that list, so it must be filled first. Links
 * point into the storage of the earlier step, whose candidates must therefore stay in place as
 * long as the links are followed.
 */
#include "positioning/matching/QzStep.h"

#include <algorithm>

#include "positioning/model/TxEdge.h"

namespace CPNL {

namespace {

// Moves the list's entries from one on into the order of their totals.
void SortByTotal(CandidateList& list, size_t from) {
  std::stable_sort(list.begin() + static_cast<std::ptrdiff_t>(from), list.end(),
                   [](const QzStepCandidate* a, const QzStepCandidate* b) {
                     return a->m_Score.Total() > b->m_Score.Total();
                   });
}

bool IsLongerPiece(const QzStepCandidate& candidate, const QzStepCandidate& held) {
  return candidate.m_FeatureID.type == FID::TYPE_TILE_FEATURE && candidate.m_pNode &&
         held.m_pNode &&
         candidate.m_pNode->m_pQzEdge->m_dLength > held.m_pNode->m_pQzEdge->m_dLength;
}

}  // namespace

void QzStepCandidate::PointerPrev(QzStepCandidate& candidate) {
  if (std::ranges::find(m_Previous, &candidate) != m_Previous.end()) return;
  const auto place = std::ranges::find_if(m_Previous, [&](const QzStepCandidate* held) {
    return held->m_Score.Total() < candidate.m_Score.Total();
  });
  // Kept as an index, since pop_back may remove the very element that the iterator points to.
  const auto index = place - m_Previous.begin();
  if (m_Previous.size() == m_Previous.capacity()) {
    // The list is full and holds nothing with a lower total, so the newcomer is dropped.
    if (place == m_Previous.end()) return;
    m_Previous.pop_back();
  }
  m_Previous.insert(m_Previous.begin() + index, &candidate);
}

int QzStepCandidate::History(int steps) const {
  const QzStepCandidate* previous = GetPrevious();
  // With steps = 2 this adds up to three totals; a candidate without a previous one ends the sum
  // early.
  return m_Score.Total() + (steps > 0 && previous ? previous->History(steps - 1) : 0);
}

void QzStep::Reset() {
  ClearCandidates();
  m_Location = {};
  m_bRestart = false;
  m_nRouteIndex = -1;
  m_dReferenceDistance = 0;
  m_nDevCount = 0;
  m_nMaxDevCount = -1;
  m_nFixesBeside = 0;
  m_nRawFlags = 0;
  m_RawCandidate = {};
}

void QzStep::ClearCandidates() {
  // Both lists point into m_Candidates and would dangle if they outlasted it.
  m_Sorted.clear();
  m_RouteSorted.clear();
  m_Candidates.clear();
}

QzStepCandidate* QzStep::Insert(const QzStepCandidate& candidate) {
  const auto held = std::ranges::find_if(m_Candidates, [&](const QzStepCandidate& other) {
    return other.m_FeatureID.IsSame(candidate.m_FeatureID);
  });
  if (held == m_Candidates.end()) {
    if (m_Candidates.size() == m_Candidates.capacity()) return nullptr;
    m_Candidates.push_back(candidate);
    // The copy starts without links, because those of the original needn't hold for this entry;
    // InsertAndlinkPrev adds the right one.
    m_Candidates.back().m_Previous.clear();
    return &m_Candidates.back();
  }
  if (IsLongerPiece(candidate, *held)) {
    // The links belong to the entry and outlast the exchange of its piece. The entry also keeps
    // its address, so pointers to it in the lists stay valid.
    const CandidateList previous = held->m_Previous;
    *held = candidate;
    held->m_Previous = previous;
  }
  // Null even after an exchange, so InsertAndlinkPrev links new entries only.
  return nullptr;
}

void QzStep::InsertAndlinkPrev(const QzStepCandidate& candidate, QzStepCandidate& previous) {
  if (QzStepCandidate* stored = Insert(candidate)) stored->PointerPrev(previous);
}

void QzStep::Sort() {
  // Entries ranked by an earlier call keep their places, and the new ones are sorted among
  // themselves behind them.
  const size_t ranked = m_Sorted.size();
  for (QzStepCandidate& candidate : m_Candidates)
    if (std::ranges::find(m_Sorted, &candidate) == m_Sorted.end()) m_Sorted.push_back(&candidate);
  SortByTotal(m_Sorted, ranked);
}

void QzStep::CalPositionConfidence() {
  const auto score = [](const QzStepCandidate* candidate) {
    return candidate->m_Score.Score(SNAP_SCORE_ROUTE) + candidate->m_Score.Score(SNAP_SCORE_SHAPE);
  };
  // Starting from 0, this shifts the scores only if one is negative. Scores of 30, 10 and -10
  // become 40, 20 and 0; the first is then set against the mean of the others, 10, which gives 40
  // / 50 = 0.8.
  int lowest = 0;
  for (const QzStepCandidate* candidate : m_Sorted) lowest = std::min(lowest, score(candidate));
  double sum = 0;
  for (const QzStepCandidate* candidate : m_Sorted) sum += score(candidate) - lowest;

  const double others = static_cast<double>(m_Sorted.size()) - 1;
  for (QzStepCandidate* candidate : m_Sorted) {
    const double own = score(candidate) - lowest;
    const double all = own + (others > 0 ? (sum - own) / others : 0);
    // If all is 0 there is nothing to divide by: a lone candidate gets full confidence, one among
    // several gets none.
    candidate->m_dPositionConfidence = all != 0 ? own / all : others > 0 ? 0 : 1;
  }
}

}  // namespace CPNL
