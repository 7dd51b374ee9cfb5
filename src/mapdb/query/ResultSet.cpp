/*
 * Walks a query's features across feature sets, with one iterator at a time borrowed from the
 * reader. Next and NextContain drain the current iterator, then NextFeatureSet gives it back and
 * opens the next set that Skips lets through. The geometry and search result methods ask that same
 * iterator, so they have nothing to give before the first move and after the end.
 */
#include "mapdb/query/ResultSet.h"

#include <algorithm>

#include "mapdb/geometry/Clipping.h"
#include "mapdb/query/IteratorPolygon.h"
#include "mapdb/query/IteratorPolyline.h"
#include "mapdb/query/OrvikDataset.h"
#include "mapdb/query/OrvikReaderImpl.h"
#include "mapdb/query/SpatialSearcher.h"

namespace Qz::MapDb {

void ResultSet::Bind(OrvikReaderImpl* reader, const QueryParam& query) {
  // The old iterator must go back to the reader it came from, so this has to precede the change of
  // reader_.
  Release();
  reader_ = reader;
  query_ = query;
  Reset();
}

void ResultSet::Reset() {
  Release();
  position_ = 0;
  current_ = {};
}

void ResultSet::Release() {
  if (iterator_) reader_->GetIteratorManager().FreeIterator(iterator_);
  iterator_ = nullptr;
}

bool ResultSet::Next(bool exact) {
  do {
    // Without an iterator, as on the first call, this goes straight on to open a set. A set
    // without a match just leads to the next one.
    if (iterator_ && iterator_->Next(current_, exact)) return true;
  } while (NextFeatureSet());
  return false;
}

bool ResultSet::NextContain() {
  do {
    if (iterator_ && iterator_->NextContain(query_.point, current_)) return true;
  } while (NextFeatureSet());
  return false;
}

bool ResultSet::NextFeatureSet() {
  Release();
  if (!reader_) return false;
  const OrvikFileManager& files = reader_->GetDataset()->GetFileManager();
  while (position_ < files.GetFeatSetNumber()) {
    // Advanced before the tests, so a set that is passed over is not looked at again.
    const uint16_t id = static_cast<uint16_t>(position_++);
    const FeatSetItem* const item = files.GetFeatSetItem(id);
    if (!item || Skips(*item)) continue;
    const FeatSetBase* const featSet = reader_->GetFeatSet(id);
    if (!featSet) continue;
    iterator_ = reader_->GetIteratorManager().GetIterator(item->geometryKind);
    if (iterator_->Bind(*reader_, *featSet, query_)) return true;
    // The set has nothing for this query: the iterator goes back before another is borrowed.
    Release();
  }
  return false;
}

bool ResultSet::Skips(const FeatSetItem& item) const {
  if (item.type != query_.type) return true;
  // A set without a tag passes whatever the query's tags: for tags "a" and "b", one tagged "c" is
  // skipped and an untagged one is not.
  if (!query_.tags.empty() && !item.tag.empty() &&
      std::find(query_.tags.begin(), query_.tags.end(), item.tag) == query_.tags.end())
    return true;
  if (query_.scanAll) return false;
  const BinRectangle& coverage = item.featSet->GetCoverage();
  if (query_.kind == QueryKind::Contain) return !coverage.Contains(query_.point);
  // Nearest has no area to compare, so no set is ruled out by its coverage. A corridor is judged
  // by its bounding box.
  return query_.kind != QueryKind::Nearest && !query_.rectangle.IsOverlap(coverage);
}

int32_t ResultSet::CurrentAttrKey(uint32_t& key) const {
  const SpatialSearcher* const searcher = iterator_ ? iterator_->GetSearcher() : nullptr;
  return searcher ? searcher->GetCurrentAttrKey(key) : -1;
}

const SearchResult* ResultSet::GetSearchResult() const {
  const SpatialSearcher* const searcher = iterator_ ? iterator_->GetSearcher() : nullptr;
  // Points into the searcher, whose next find overwrites the values.
  return searcher ? &searcher->GetSearchResult() : nullptr;
}

bool ResultSet::GetGeometry(BinPoint& point) {
  // The check of the kind is what makes the cast below valid.
  if (!iterator_ || iterator_->GetKind() != IIterator::Point) return false;
  return static_cast<IteratorPoint*>(iterator_)->GetShapePoint(current_, point);
}

uint32_t ResultSet::GetGeometry(const BinRing*& rings, bool clip) {
  if (!iterator_ || iterator_->GetKind() != IIterator::Polygon) return 0;
  return static_cast<IteratorPolygon*>(iterator_)->GetFeaturePoints(rings, clip);
}

uint32_t ResultSet::GetGeometry(const BinPolyline*& polylines, bool trim) {
  points_.clear();
  runs_.clear();
  if (!iterator_ || iterator_->GetKind() != IIterator::Polyline) return 0;
  IteratorPolyline& iterator = *static_cast<IteratorPolyline*>(iterator_);
  const BinPolyline* const line = iterator.GetPolyline();
  if (!line) return 0;
  // A line wholly inside needs no trimming and is handed out as one run.
  if (!trim || iterator.GetRelation() == BinRectangle::Inside) {
    runs_.push_back(*line);
  } else {
    std::vector<TrimPolylineResult> trimmed;
    if (!query_.rectangle.Trim(*line, trimmed)) return 0;
    // Copying may make points_ grow and move, so each run is first noted by its offset. Pointers
    // are made once all points are in: a run with first 3 starts at points_.data() + 3.
    std::vector<PointBufInfo> runs;
    points_.reserve(line->count);
    PointBufInfo run;
    for (const TrimPolylineResult& result : trimmed)
      if (result.CopyResult(line->points, line->count, points_, run)) runs.push_back(run);
    // Only now does the buffer stay where it is.
    for (const PointBufInfo& copied : runs)
      runs_.push_back({copied.count, points_.data() + copied.first});
  }
  polylines = runs_.data();
  return static_cast<uint32_t>(runs_.size());
}

}  // namespace Qz::MapDb
