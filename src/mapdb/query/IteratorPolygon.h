#pragma once

#include <cstdint>
#include <vector>

#include "mapdb/attributes/AttrImplBase.h"
#include "mapdb/geometry/BinPolygon.h"
#include "mapdb/geometry/Clipping.h"
#include "mapdb/query/IIterator.h"
#include "mapdb/query/PolygonPart.h"

namespace Qz::MapDb {

// Areas, whole ones and large ones that are filed piece by piece, one for each cell of the spatial
// index. The pieces found are put together at the end of the walk, so that each area comes once,
// and of its boundary only the stretches in the cells found are read.
class IteratorPolygon : public IIterator {
 public:
  IteratorPolygon() : IIterator(Polygon) {}
  void Reset() override;
  bool NextContain(const BinPoint& point, FeatureId& id) override;

  // The rings of the current area: all of them, or what lies in the query rectangle. Their number,
  // 0 for none; valid until the next call.
  uint32_t GetFeaturePoints(const BinRing*& rings, bool clip);

 private:
  // An area put together from the pieces [firstPart, firstPart + partCount) of rawParts_.
  struct Merged {
    PolygonPart whole;
    size_t firstPart;
    size_t partCount;
  };
  // The rings of the decoded area. They end in rising order.
  struct Rings {
    const uint32_t* ends = nullptr;
    uint32_t count = 0;
  };

  void Initialize() override;
  bool NextScanAll(FeatureId& id) override;
  bool NextScan(FeatureId& id, bool exact) override;

  bool NextMerged(FeatureId& id);
  bool IsPartial(const FeatureId& id);
  bool ReadPart(const FeatureId& id, PolygonPart& part);
  // Decodes an area that meets the box; null when it lies apart or cannot be read.
  AttrPolygon* ReadPolygon(const FeatureId& id, const BinRectangle& box, Rings& rings);
  FeatureId Whole(uint32_t reference) const;
  void SetCurrent(const FeatureId& id, const Merged* merged);

  uint32_t WholeRings();
  uint32_t ClippedRings();
  uint32_t ClipWhole();
  uint32_t ClipMerged(const Merged& merged);
  int ClipPart(const PolygonPart& part, const BinRectangle& box);
  bool AreaContains(double x, double y) const;  // of the last clip
  uint32_t UseResults();
  uint32_t UseQueryBox();
  uint32_t UseOwnRings(AttrPolygon& area, const Rings& rings);

  uint32_t shapeRing_ = 0;  // attribute ids
  uint32_t partialPolygon_ = 0;
  AttrCast<AttrPartialPolygon> asPart_;
  // Its own object: the reader's would change with any other read of an area.
  AttrValuePtr value_;
  AttrPolygon* polygon_ = nullptr;
  FeatureId decoded_;  // what the object holds

  std::vector<PolygonPart> parts_;  // found by the walk
  size_t cursor_ = 0;               // the next one to put together
  bool merging_ = false;
  std::vector<PolygonPart> rawParts_;
  std::vector<Merged> merged_;
  size_t reported_ = 0;  // merged areas handed out

  FeatureId current_;
  const Merged* currentMerged_ = nullptr;  // null: a whole area

  std::vector<BinPoint> points_;  // of the pieces being clipped
  ClipPolygonResults results_;
  std::vector<BinRing> rings_;
};

}  // namespace Qz::MapDb
