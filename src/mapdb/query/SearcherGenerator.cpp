/*
 * Chooses how one feature set is searched for a query: through its spatial index, through the
 * index of an attribute when there is a pattern, or by a search for the nearest features. An area
 * is set last, and not at all when everything is scanned. Combinations that no searcher serves
 * give null.
 */
#include "mapdb/query/SearcherGenerator.h"

#include "mapdb/files/FeatSetBase.h"
#include "mapdb/index/SpatialIndex.h"
#include "mapdb/query/AttrNNSearcher.h"
#include "mapdb/query/AttrSearcher.h"
#include "mapdb/query/QueryParam.h"

namespace Qz::MapDb {
namespace {

// By the pattern when there is one, else by place only.
std::unique_ptr<SpatialSearcher> makeSearcher(OrvikReaderImpl* reader, const FeatSetBase& featSet,
                                              const AttributeIndex* attributes,
                                              const QueryParam& query) {
  if (query.pattern.empty()) {
    const SpatialIndex* const index = featSet.GetSpatialIndex();
    return index ? index->CreateSearcher(reader, featSet.GetId()) : nullptr;
  }
  // There is no falling back to the spatial index, which would find features regardless of the
  // pattern.
  if (!attributes) return nullptr;
  auto searcher = std::make_unique<AttrSearcher>(*attributes, reader, featSet.GetId());
  searcher->SetPattern(query.pattern);
  return searcher;
}

}  // namespace

std::unique_ptr<SpatialSearcher> SearcherGenerator::CreateSearcher(OrvikReaderImpl* reader,
                                                                   const FeatSetBase* featSet,
                                                                   const QueryParam& query) {
  // Negative when the set does not have the attribute; a query with a pattern then gets no
  // searcher.
  const int32_t number = featSet->GetAttrNumber(query.attrId);
  const AttributeIndex* const attributes =
      number < 0 ? nullptr : featSet->GetAttrIndex(static_cast<uint32_t>(number));
  // This searcher takes its place and limits from query.nearest in Init, so it returns before an
  // area is set. A Nearest query whose attribute was not found has an empty pattern and ends here
  // with null.
  if (!query.scanAll && query.kind == QueryKind::Nearest) {
    if (query.pattern.empty() || !attributes) return nullptr;
    auto searcher = std::make_unique<AttrNNSearcher>(*attributes, reader, featSet->GetId());
    searcher->Init(query.attrId, query.type, query.pattern, query.nearest);
    return searcher;
  }
  // Contain together with a pattern is refused, unless everything is scanned.
  const bool isKnown = query.kind == QueryKind::Rectangle || query.kind == QueryKind::Corridor ||
                       (query.kind == QueryKind::Contain && query.pattern.empty());
  if (!query.scanAll && !isKnown) return nullptr;
  std::unique_ptr<SpatialSearcher> searcher = makeSearcher(reader, *featSet, attributes, query);
  // NextScanAll takes no notice of an area, so none is set for it.
  if (!searcher || query.scanAll) return searcher;
  if (query.kind == QueryKind::Rectangle)
    searcher->SetBox(query.rectangle);
  else if (query.kind == QueryKind::Corridor)
    searcher->SetBandHull(query.corridor);
  else
    searcher->SetPoint(query.point);
  return searcher;
}

}  // namespace Qz::MapDb
