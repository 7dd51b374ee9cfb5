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

bool IIterator::NextScanAll(FeatureId& id) { return NextOfAll(id); }

bool IIterator::NextScan(FeatureId& id, bool exact) {
  while (NextCandidate(id))
    if (!exact || Matches(id)) return true;
  return false;
}

bool IIterator::Candidate(uint32_t index, FeatureId& id) const {
  if (index == noFeatIndex) return false;
  id = {featSet_->GetId(), index};
  return true;
}

bool IIterator::NextOfAll(FeatureId& id) {
  return searcher_ && Candidate(searcher_->NextScanAll(), id);
}

bool IIterator::NextCandidate(FeatureId& id) {
  return searcher_ && Candidate(searcher_->Next(), id);
}

uint32_t IIterator::AttrId(const char* name) const {
  return reader_->GetAttrId(reader_->GetFeatType({featSet_->GetId(), 0}), name);
}

void IIterator::MakeValue(uint32_t attr, AttrValuePtr& value) const {
  const AttrImplBase* const codec =
      featSet_->GetCodec(static_cast<uint32_t>(featSet_->GetAttrNumber(attr)));
  if (!codec)
    value.reset();
  else if (!value || value.get_deleter().codec != codec)
    value = MakeAttrValue(codec, reader_->GetReader());
}

void IteratorPoint::Initialize() {
  shapePoint_ = AttrId(PlombSymbol::SHAPE_POINT);
  asPoint_.forget();
}

bool IteratorPoint::GetShapePoint(const FeatureId& id, BinPoint& point) {
  AttrPoint* const value = asPoint_(Reader().GetFeatureAttribute(id, shapePoint_));
  if (value) point = BinPoint::FromLatLon(value->GetLatitude(), value->GetLongitude());
  return value;
}

bool IteratorPoint::Matches(const FeatureId& id) {
  BinPoint point;
  return GetShapePoint(id, point) && Rectangle().Contains(point);
}

void IteratorBoundingBox::Initialize() {
  boundingBox_ = AttrId(PlombSymbol::BOUNDING_BOX);
  asBox_.forget();
}

bool IteratorBoundingBox::GetBinRect(const FeatureId& id, BinRectangle& box) {
  AttrBoundingBox* const value = asBox_(Reader().GetFeatureAttribute(id, boundingBox_));
  if (value) box = *value->GetBoundingBox();
  return value;
}

bool IteratorBoundingBox::Matches(const FeatureId& id) {
  BinRectangle box;
  return GetBinRect(id, box) && Rectangle().GetRelationship(box) != BinRectangle::Disjoint;
}

}  // namespace Qz::MapDb
