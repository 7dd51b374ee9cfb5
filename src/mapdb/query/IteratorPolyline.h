#pragma once

#include <cstdint>
#include <vector>

#include "mapdb/attributes/AttrImplBase.h"
#include "mapdb/query/IIterator.h"

namespace Qz::MapDb {

// A piece of a long line: points first to last of the whole line.
struct PolylinePart {
  uint32_t reference = 0;  // the whole line's index in the feature set
  uint32_t first = 0;
  uint32_t last = 0;
};

// Long lines are filed piece by piece, one for each cell of the spatial index. The pieces found are
// put together at the end of the walk, so that a line comes once for each run of touching pieces.
class IteratorPolyline : public IIterator {
 public:
  IteratorPolyline() : IIterator(Polyline) {}
  void Reset() override;

  // The current feature's line: all of it, or the run that was found; null when it cannot be read.
  // Valid until the next move.
  const BinPolyline* GetPolyline();
  // How the current line lies to the query rectangle; 0 while nobody has looked.
  int GetRelation() const { return relation_; }

 private:
  void Initialize() override;
  bool NextScanAll(FeatureId& id) override;
  bool NextScan(FeatureId& id, bool exact) override;

  bool NextMerged(FeatureId& id, bool exact);
  bool IsPartial(const FeatureId& id);
  void Collect(const FeatureId& id);
  void SetCurrent(uint32_t index, const PolylinePart* run);
  bool IsApart();  // whether the current line misses the query rectangle, or cannot be read

  uint32_t shapeLine_ = 0;  // attribute ids
  uint32_t partialPolyline_ = 0;
  AttrCast<AttrPartialPolyline> asPart_;
  // Its own object: the reader's would change with any other read of a line.
  AttrValuePtr value_;
  AttrPolyline* polyline_ = nullptr;

  std::vector<PolylinePart> parts_;
  size_t cursor_ = 0;  // the next part to put together
  bool merging_ = false;

  FeatureId current_;
  bool isRun_ = false;
  PolylinePart run_;
  const BinPolyline* line_ = nullptr;  // null until it is read
  BinPolyline runLine_;
  int relation_ = 0;
};

}  // namespace Qz::MapDb
