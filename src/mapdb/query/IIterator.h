#pragma once

#include <cstdint>
#include <memory>

#include "mapdb/attributes/AttrCast.h"
#include "mapdb/attributes/AttrGeometry.h"
#include "mapdb/attributes/AttrImplBase.h"
#include "mapdb/codecs/FeatureId.h"
#include "mapdb/geometry/BinRectangle.h"

namespace Qz::MapDb {

class FeatSetBase;
class OrvikReaderImpl;
class SpatialSearcher;
struct QueryParam;

// Walks the features of one feature set that a query asks for: a searcher names the candidates, the
// iterator tests their geometry. There is one class for each kind of geometry. Used by a ResultSet,
// on its reader's thread.
class IIterator {
 public:
  // The geometry kinds of feature sets, by which iterators are filed.
  enum Kind : uint8_t {
    Point = 0,
    Polyline = 1,
    Polygon = 2,
    BoundingBox = 3,
    NoneKey = 254,
    NullQuery = 255,
  };

  virtual ~IIterator();
  IIterator(const IIterator&) = delete;
  IIterator& operator=(const IIterator&) = delete;

  Kind GetKind() const { return kind_; }

  // False when the query asks for nothing.
  bool Bind(OrvikReaderImpl& reader, const FeatSetBase& featSet, const QueryParam& query);
  virtual void Reset() {}  // forgets what the last feature set left

  // The next matching feature. Without exact every candidate matches.
  bool Next(FeatureId& id, bool exact);
  // The next area around the point.
  virtual bool NextContain(const BinPoint& /*point*/, FeatureId& /*id*/) { return false; }

  const SpatialSearcher* GetSearcher() const { return searcher_.get(); }

 protected:
  explicit IIterator(Kind kind);

  virtual void Initialize() {}  // after a bind: looks up what it reads of the features
  virtual bool NextScanAll(FeatureId& id);
  virtual bool NextScan(FeatureId& id, bool exact);
  virtual bool Matches(const FeatureId&) { return false; }  // the exact test of a candidate

  // The searcher's next candidate, anywhere or in the query's area; false at the end.
  bool NextOfAll(FeatureId& id);
  bool NextCandidate(FeatureId& id);
  uint32_t AttrId(const char* name) const;
  // Makes the iterator's own value object of an attribute, unless it has the right one.
  void MakeValue(uint32_t attr, AttrValuePtr& value) const;

  OrvikReaderImpl& Reader() const { return *reader_; }
  const FeatSetBase& FeatSet() const { return *featSet_; }
  const BinRectangle& Rectangle() const { return rectangle_; }
  bool SkipsPartial() const { return skipPartial_; }

 private:
  bool Candidate(uint32_t index, FeatureId& id) const;

  const Kind kind_;
  bool scanAll_ = true;
  bool skipPartial_ = true;
  BinRectangle rectangle_;  // the box of the query's area
  OrvikReaderImpl* reader_ = nullptr;
  const FeatSetBase* featSet_ = nullptr;
  std::unique_ptr<SpatialSearcher> searcher_;
};

class IteratorPoint : public IIterator {
 public:
  IteratorPoint() : IIterator(Point) {}
  bool GetShapePoint(const FeatureId& id, BinPoint& point);

 private:
  void Initialize() override;
  bool Matches(const FeatureId& id) override;

  uint32_t shapePoint_ = 0;  // attribute id
  AttrCast<AttrPoint> asPoint_;
};

class IteratorBoundingBox : public IIterator {
 public:
  IteratorBoundingBox() : IIterator(BoundingBox) {}
  bool GetBinRect(const FeatureId& id, BinRectangle& box);

 private:
  void Initialize() override;
  bool Matches(const FeatureId& id) override;

  uint32_t boundingBox_ = 0;  // attribute id
  AttrCast<AttrBoundingBox> asBox_;
};

// Features without spatial keys are only ever walked as a whole.
class IteratorNoneKey : public IIterator {
 public:
  IteratorNoneKey() : IIterator(NoneKey) {}

 private:
  bool NextScan(FeatureId&, bool) override { return false; }
};

// Finds nothing: for feature sets of an unknown kind.
class IteratorNullQuery : public IIterator {
 public:
  IteratorNullQuery() : IIterator(NullQuery) {}

 private:
  bool NextScanAll(FeatureId&) override { return false; }
  bool NextScan(FeatureId&, bool) override { return false; }
};

}  // namespace Qz::MapDb
