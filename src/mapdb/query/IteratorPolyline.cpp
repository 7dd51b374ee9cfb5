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
  shapeLine_ = attrId(PlombSymbol::SHAPE_LINE);
  partialPolyline_ = attrId(OrvikSymbol::PARTIAL_POLYLINE);
  if (featSet().GetAttrNumber(partialPolyline_) < 0) partialPolyline_ = noAttrId;
  asPart_.forget();
  makeValue(shapeLine_, value_);
  polyline_ = dynamic_cast<AttrPolyline*>(value_.get());
}

void IteratorPolyline::Reset() {
  parts_.clear();
  cursor_ = 0;
  merging_ = false;
  current_ = {};
  line_ = nullptr;
}

void IteratorPolyline::setCurrent(uint32_t index, const PolylinePart* run) {
  current_ = {featSet().GetId(), index};
  isRun_ = run;
  if (run) run_ = *run;
  line_ = nullptr;
  relation_ = 0;
}

bool IteratorPolyline::isPartial(const FeatureId& id) {
  return partialPolyline_ != noAttrId && reader().IsAttrExist(id, partialPolyline_);
}

bool IteratorPolyline::NextScanAll(FeatureId& id) {
  do {
    if (!nextOfAll(id)) return false;
  } while (skipsPartial() && isPartial(id));
  setCurrent(id.index, nullptr);
  return true;
}

bool IteratorPolyline::NextScan(FeatureId& id, bool exact) {
  while (!merging_ && nextCandidate(id)) {
    if (isPartial(id)) {
      collect(id);
      continue;
    }
    setCurrent(id.index, nullptr);
    if (!exact || !isApart()) return true;
  }
  return nextMerged(id, exact);
}

void IteratorPolyline::collect(const FeatureId& id) {
  if (AttrPartialPolyline* const part = asPart_(reader().GetFeatureAttribute(id, partialPolyline_)))
    parts_.push_back({part->GetReferenceId(), part->GetBeginPointIdx(), part->GetEndPointIdx()});
}

bool IteratorPolyline::nextMerged(FeatureId& id, bool exact) {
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
    setCurrent(run.reference, &run);
    id = current_;
    if (!exact || !isApart()) return true;
  }
  return false;
}

bool IteratorPolyline::isApart() {
  const BinPolyline* const line = GetPolyline();
  if (!line) return true;
  relation_ = rectangle().GetRelationship(*line);
  return relation_ == BinRectangle::Disjoint;
}

const BinPolyline* IteratorPolyline::GetPolyline() {
  if (line_ || !polyline_ || !reader().GetFeatureAttribute(current_, shapeLine_, value_.get()))
    return line_;
  if (!isRun_) return line_ = polyline_->GetPolyline();
  const BinPoint* const points =
      run_.first <= run_.last ? polyline_->GetPoints(run_.first, run_.last) : nullptr;
  if (!points) return nullptr;
  runLine_ = {run_.last - run_.first + 1, points};
  return line_ = &runLine_;
}

}  // namespace Qz::MapDb
