#pragma once

#include <memory>

namespace Qz::MapDb {

class FeatSetBase;
class OrvikReaderImpl;
class SpatialSearcher;
struct QueryParam;

class SearcherGenerator {
 public:
  // The searcher that finds a query's features in one feature set, ready for its first Next or, for
  // a query of all features, NextScanAll. Null when the set lacks the index that the query needs.
  static std::unique_ptr<SpatialSearcher> CreateSearcher(OrvikReaderImpl* reader,
                                                         const FeatSetBase* featSet,
                                                         const QueryParam& query);
};

}  // namespace Qz::MapDb
