/*
 * Walks the lines that a query finds, whole or as runs of joined pieces, and reads their points
 * only on demand. NextScan reports undivided lines as they come and gathers pieces in parts_; when
 * the candidates end, NextMerged sorts and joins these. SetCurrent notes each find and forgets the
 * line read before, and GetPolyline reads the new one at its first call, whether from IsApart or
 * from the caller.
 */
#include "mapdb/query/IteratorPolyline.h"

#include <algorithm>
#include <tuple>

#include "mapdb/files/FeatSetBase.h"
#include "mapdb/files/OrvikFile.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/query/OrvikReaderImpl.h"
#include "mapdb/query/QueryParam.h"

namespace Qz::MapDb {

void IteratorPolyline::Initialize() {
  shapeLine_ = AttrId(PlombSymbol::SHAPE_LINE);
  partialPolyline_ = AttrId(OrvikSymbol::PARTIAL_POLYLINE);
  if (FeatSet().GetAttrNumber(partialPolyline_) < 0) partialPolyline_ = noAttrId;
  asPart_.forget();
  MakeValue(shapeLine_, value_);
  polyline_ = dynamic_cast<AttrPolyline*>(value_.get());
}

void IteratorPolyline::Reset() {
  parts_.clear();
  cursor_ = 0;
  merging_ = false;
  current_ = {};
  line_ = nullptr;
}

void IteratorPolyline::SetCurrent(uint32_t index, const PolylinePart* run) {
  current_ = {FeatSet().GetId(), index};
  isRun_ = run;
  // Copied, because the run passed in is a local of NextMerged.
  if (run) run_ = *run;
  line_ = nullptr;
  relation_ = 0;
}

bool IteratorPolyline::IsPartial(const FeatureId& id) {
  return partialPolyline_ != noAttrId && Reader().IsAttrExist(id, partialPolyline_);
}

bool IteratorPolyline::NextScanAll(FeatureId& id) {
  do {
    if (!NextOfAll(id)) return false;
  } while (SkipsPartial() && IsPartial(id));
  SetCurrent(id.index, nullptr);
  return true;
}

bool IteratorPolyline::NextScan(FeatureId& id, bool exact) {
  while (!merging_ && NextCandidate(id)) {
    if (IsPartial(id)) {
      Collect(id);
      continue;
    }
    SetCurrent(id.index, nullptr);
    if (!exact || !IsApart()) return true;
  }
  return NextMerged(id, exact);
}

void IteratorPolyline::Collect(const FeatureId& id) {
  if (AttrPartialPolyline* const part = asPart_(Reader().GetFeatureAttribute(id, partialPolyline_)))
    parts_.push_back({part->GetReferenceId(), part->GetBeginPointIdx(), part->GetEndPointIdx()});
}

// Pieces join when one ends at the point where the other begins. Pieces 0-5, 5-9 and 12-15 of one
// line give the run 0-9 and, on the next call, 12-15, both under the same id.
bool IteratorPolyline::NextMerged(FeatureId& id, bool exact) {
  if (!merging_)
    std::sort(parts_.begin(), parts_.end(), [](const PolylinePart& a, const PolylinePart& b) {
      return std::tie(a.reference, a.first) < std::tie(b.reference, b.first);
    });
  merging_ = true;
  while (cursor_ < parts_.size()) {
    PolylinePart run = parts_[cursor_++];
    for (; cursor_ < parts_.size() && parts_[cursor_].reference == run.reference; ++cursor_) {
      const PolylinePart& next = parts_[cursor_];
      if (next.first == run.last)
        run.last = next.last;
      else if (next.last == run.first)
        run.first = next.first;
      else
        break;
    }
    SetCurrent(run.reference, &run);
    id = current_;
    if (!exact || !IsApart()) return true;
  }
  return false;
}

bool IteratorPolyline::IsApart() {
  const BinPolyline* const line = GetPolyline();
  if (!line) return true;
  relation_ = Rectangle().GetRelationship(*line);
  return relation_ == BinRectangle::Disjoint;
}

// polyline_ is the same object as value_, so the read into value_ fills it. A run from 2 to 6 has
// 5 points; a run with first above last is refused, as the unsigned count would wrap.
const BinPolyline* IteratorPolyline::GetPolyline() {
  if (line_ || !polyline_ || !Reader().GetFeatureAttribute(current_, shapeLine_, value_.get()))
    return line_;
  if (!isRun_) return line_ = polyline_->GetPolyline();
  const BinPoint* const points =
      run_.first <= run_.last ? polyline_->GetPoints(run_.first, run_.last) : nullptr;
  if (!points) return nullptr;
  runLine_ = {run_.last - run_.first + 1, points};
  return line_ = &runLine_;
}

}  // namespace Qz::MapDb
