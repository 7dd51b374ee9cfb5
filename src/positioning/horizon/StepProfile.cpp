/*
 * Joins equal neighbouring values along a path into runs and turns these into queued messages, two
 * runs to a message. Add collects the runs, Send empties them and remembers the last value, and
 * Repeat tells that value again from the place left in m_dNextRepeat.
 */
#include "positioning/horizon/StepProfile.h"

#include <algorithm>

namespace CPNL {

namespace {

constexpr int kilometre = 898;

int Told(int value) { return std::max(value, 0); }

}  // namespace

void StepProfile::Add(double offset, int value, double length) {
  if (!m_vRuns.empty() && m_vRuns.back().value == value)
    m_vRuns.back().length += length;
  else
    m_vRuns.push_back({offset, value, length});
}

void StepProfile::Send(std::vector<ProfileShortMsg>& queue) {
  // A first run that goes on with the last told value is no news; if it was the only one, the
  // repeat schedule stays as it is.
  if (!m_vRuns.empty() && m_vRuns.front().value == m_nLastValue) m_vRuns.erase(m_vRuns.begin());
  if (m_vRuns.empty()) return;
  m_nLastValue = m_vRuns.back().value;
  m_dNextRepeat = 0;
  for (size_t i = 0; i < m_vRuns.size(); i += 2) {
    const Run& run = m_vRuns[i];
    if (i + 1 == m_vRuns.size())
      queue.push_back(TellLastRun(run));
    else
      queue.push_back({run.offset, Type(), static_cast<int>(run.length), Told(run.value),
                       Told(m_vRuns[i + 1].value)});
  }
  m_vRuns.clear();
}

// A run at 1000 that is 2000 long and has a special value is told up to 1898 and next at 2796; one
// only 500 long has no second value and comes again at 1898.
ProfileShortMsg StepProfile::TellLastRun(const Run& run) {
  const int value = Told(run.value);
  ProfileShortMsg message{run.offset, Type(), 0, value};
  if (run.length >= kilometre && value != m_Kind.m_nPlain) {
    message.m_nDistance = kilometre;
    message.m_nValue1 = value;
  }
  if (value != m_Kind.m_nPlain && value != m_Kind.m_nNothing)
    m_dNextRepeat = run.offset + message.m_nDistance + kilometre;
  return message;
}

void StepProfile::Repeat(double describedEnd, double edgeRest,
                         std::vector<ProfileShortMsg>& queue) {
  if (m_dNextRepeat == 0 || m_dNextRepeat > describedEnd) return;
  ProfileShortMsg message{m_dNextRepeat, Type(), 0, m_nLastValue};
  if (edgeRest > kilometre) {
    message.m_nDistance = kilometre;
    message.m_nValue1 = m_nLastValue;
  }
  m_dNextRepeat += kilometre + message.m_nDistance;
  queue.push_back(message);
}

void StepProfile::Reset() {
  m_vRuns.clear();
  m_nLastValue = none;
  m_dNextRepeat = 0;
}

}  // namespace CPNL
