#include "mapdb/query/IIterator.h"

#include "mapdb/files/FeatSetBase.h"
#include "mapdb/plomb/PlombSymbol.h"
#include "mapdb/query/OrvikReaderImpl.h"
#include "mapdb/query/QueryParam.h"
#include "mapdb/query/SearcherGenerator.h"
#include "mapdb/query/SpatialSearcher.h"

namespace Qz::MapDb {

IIterator::IIterator(Kind kind) : kind_(kind) {}
IIterator::~IIterator() = default;

bool IIterator::Bind(OrvikReaderImpl& reader, const FeatSetBase& featSet, const QueryParam& query) {
  if (query.kind == QueryKind::None) return false;
  reader_ = &reader;
  featSet_ = &featSet;
  searcher_ = SearcherGenerator::CreateSearcher(&reader, &featSet, query);
  scanAll_ = query.scanAll;
  skipPartial_ = query.skipPartial;
  rectangle_ = query.rectangle;
  Initialize();
  return true;
}

bool IIterator::Next(FeatureId& id, bool exact) {
  if (!searcher_ || featSet_->GetId() == noFeatSet) return false;
  return scanAll_ ? NextScanAll(id) : NextScan(id, exact);
}

bool IIterator::NextScanAll(FeatureId& id) { return nextOfAll(id); }

bool IIterator::NextScan(FeatureId& id, bool exact) {
  while (nextCandidate(id))
    if (!exact || matches(id)) return true;
  return false;
}

bool IIterator::candidate(uint32_t index, FeatureId& id) const {
  if (index == noFeatIndex) return false;
  id = {featSet_->GetId(), index};
  return true;
}

bool IIterator::nextOfAll(FeatureId& id) {
  return searcher_ && candidate(searcher_->NextScanAll(), id);
}

bool IIterator::nextCandidate(FeatureId& id) {
  return searcher_ && candidate(searcher_->Next(), id);
}

uint32_t IIterator::attrId(const char* name) const {
  return reader_->GetAttrId(reader_->GetFeatType({featSet_->GetId(), 0}), name);
}

void IIterator::makeValue(uint32_t attr, AttrValuePtr& value) const {
  const AttrImplBase* const codec =
      featSet_->GetCodec(static_cast<uint32_t>(featSet_->GetAttrNumber(attr)));
  if (!codec)
    value.reset();
  else if (!value || value.get_deleter().codec != codec)
    value = MakeAttrValue(codec, reader_->GetReader());
}

void IteratorPoint::Initialize() {
  shapePoint_ = attrId(PlombSymbol::SHAPE_POINT);
  asPoint_.forget();
}

bool IteratorPoint::GetShapePoint(const FeatureId& id, BinPoint& point) {
  AttrPoint* const value = asPoint_(reader().GetFeatureAttribute(id, shapePoint_));
  if (value) point = BinPoint::FromLatLon(value->GetLatitude(), value->GetLongitude());
  return value;
}

bool IteratorPoint::matches(const FeatureId& id) {
  BinPoint point;
  return GetShapePoint(id, point) && rectangle().Contains(point);
}

void IteratorBoundingBox::Initialize() {
  boundingBox_ = attrId(PlombSymbol::BOUNDING_BOX);
  asBox_.forget();
}

bool IteratorBoundingBox::GetBinRect(const FeatureId& id, BinRectangle& box) {
  AttrBoundingBox* const value = asBox_(reader().GetFeatureAttribute(id, boundingBox_));
  if (value) box = *value->GetBoundingBox();
  return value;
}

bool IteratorBoundingBox::matches(const FeatureId& id) {
  BinRectangle box;
  return GetBinRect(id, box) && rectangle().GetRelationship(box) != BinRectangle::Disjoint;
}

}  // namespace Qz::MapDb
