/*
 * Collects places as light candidates, then ranks them and reads only those that are kept. One of
 * KNNSearch, CollectAround and CollectAlong fills candidates_, with seen_ keeping a place from
 * entering twice; GetPoiItemByRanked or GetPoiItemByDistance then cuts, orders and reads them.
 * SetPattern must come before names are graded. An abort makes the collecting steps stop early
 * without a code of their own, and the reading step reports it.
 */
#include "search/places/PoiSearch.h"

#include <algorithm>

#include "mapdb/geometry/BinSegment.h"
#include "mapdb/query/SpatialSearcher.h"
#include "search/places/SearchArea.h"
#include "search/records/SearchCode.h"

namespace micro {
namespace {

using Db::Relevance;
using Symbol::RECORD_TYPE_POI;

constexpr int32_t leastScore = 75;  // of a name that shares too few words with the text
constexpr double firstHalfSide = mileInDegrees / 6, longestPath = 50 * mileInDegrees;

void setRelevance(PoiInfoForSort& candidate, const Relevance& relevance) {
  candidate.score = static_cast<int16_t>(relevance.score);
  candidate.level = static_cast<uint8_t>(relevance.level);
}

// Compares the point with each piece between neighbouring points, so a corridor of a single point
// holds nothing.
bool liesIn(const Db::BinBandHull& corridor, const BinPoint& point) {
  BinPoint nearest;
  for (size_t i = 1; i < corridor.points.size(); ++i) {
    const Db::BinSegment piece(corridor.points[i - 1], corridor.points[i]);
    if (piece.DistToSegment(point, nearest) <= corridor.width) return true;
  }
  return false;
}

}  // namespace

bool CompareByDistance(const PoiInfoForSort& a, const PoiInfoForSort& b) {
  return a.distance != b.distance ? a.distance < b.distance : a.score > b.score;
}

// A lower level is better. The score decides only between two names that are both at the level
// ByScore; at other levels the nearer place wins.
bool CompareByRelevance(const PoiInfoForSort& a, const PoiInfoForSort& b) {
  if (a.level != b.level) return a.level < b.level;
  if (a.level == Relevance::ByScore && a.score != b.score) return a.score > b.score;
  return a.distance < b.distance;
}

PoiSearch::PoiSearch(OrvikReader& reader, const std::atomic<bool>& isAborted, size_t count)
    : reader_(reader),
      isAborted_(isAborted),
      count_(count),
      point_(reader, RECORD_TYPE_POI, Symbol::SHAPE_POINT),
      name_(reader, RECORD_TYPE_POI, Symbol::ATTRNAME_BRAND_NAME),
      categories_(reader, RECORD_TYPE_POI, "Category String"),
      address_(reader, RECORD_TYPE_POI, Symbol::ATTRNAME_STREET_ADDRESS),
      phone_(reader, RECORD_TYPE_POI, Symbol::ATTRNAME_PHONE_NUMBER) {}

bool PoiSearch::HasAttributes() const {
  return point_.exists() && name_.exists() && categories_.exists() && address_.exists() &&
         phone_.exists();
}

// A query goes through the map's files one by one, and one may fill the count while the next has
// nearer places. So it is asked again for what lies nearer than the farthest candidate.
int PoiSearch::KNNSearch(const Position& centre, double radiusDegrees, uint32_t perStartKey,
                         const PoiFilter& filter) {
  // The limit shrinks with each round. With a count of 10 and the tenth candidate at 3000 metres,
  // the next query reaches 2999. It falls below zero, and the loop ends, once the farthest
  // candidate is less than a metre away.
  for (double metres = radiusDegrees * metresPerDegree; metres >= 0;) {
    Db::ResultSet rows;
    if (reader_.Query(rows, RECORD_TYPE_POI, toBinPoint(centre), filter.isByName ? leastScore : 0,
                      filter.isByName, metres, perStartKey, filter.attribute,
                      filter.pattern.c_str()) != 0)
      return SearchCode::queryFailed;
    const size_t taken = TakeNearest(rows, filter.isByName);
    std::ranges::stable_sort(candidates_, {}, &PoiInfoForSort::distance);
    cutTo(candidates_, count_);
    // Fewer than count new places mean that the query was read to its end or aborted. The test for
    // 0 also covers a count of 0, where back() below would have no element.
    if (taken == 0 || taken < count_) break;
    metres = candidates_.back().distance - 1;
  }
  return SearchCode::success;
}

// Appends up to count new candidates, and tells how many.
size_t PoiSearch::TakeNearest(Db::ResultSet& rows, bool isByName) {
  size_t taken = 0;
  while (!isAborted_ && taken < count_ && rows.Next(false)) {
    const Db::SearchResult* const found = rows.GetSearchResult();
    // Places from earlier rounds come up again in the smaller circle. They do not count as taken,
    // or the rounds would never run out of new ones.
    if (!found || !seen_.insert(rows.GetFeatureId()).second) continue;
    PoiInfoForSort candidate{.id = rows.GetFeatureId(), .distance = found->GetFeatDistance()};
    if (isByName) setRelevance(candidate, found->GetFeatRelevance());
    if (candidate.level == Relevance::None) continue;
    candidates_.push_back(candidate);
    ++taken;
  }
  return taken;
}

void PoiSearch::CollectAround(const Position& centre, double radiusDegrees) {
  double half = firstHalfSide;
  do {
    const Db::BinRectangle square(BinPoint::FromLatLon(centre.lat - half, centre.lon - half),
                                  BinPoint::FromLatLon(centre.lat + half, centre.lon + half));
    Db::ResultSet rows;
    if (reader_.Query(rows, RECORD_TYPE_POI, square) != 0) return;
    // Each square contains the one before, and seen_ drops what that one already gave.
    GetFeatures(rows, centre, radiusDegrees);
  } while (WantsMore() && ExpandBBox(half, candidates_.size(), count_, radiusDegrees));
  std::ranges::stable_sort(candidates_, {}, &PoiInfoForSort::distance);
}

void PoiSearch::GetFeatures(Db::ResultSet& rows, const Position& centre, double maxDegrees) {
  while (!isAborted_ && rows.Next(true)) {
    PoiInfoForSort candidate{rows.GetFeatureId()};
    // A place is marked as seen even when it is too far. That loses nothing, since the centre and
    // the limit are the same for each square. The limit is squared because Measure gives a squared
    // distance; it cuts off the corners of the square, which reach beyond the radius.
    if (seen_.insert(candidate.id).second && Measure(candidate, centre) &&
        candidate.distance <= maxDegrees * maxDegrees)
      candidates_.push_back(candidate);
  }
}

void PoiSearch::CollectAlong(const std::vector<Position>& path, double widthMetres,
                             const PoiFilter& filter) {
  Db::BinBandHull mile{widthMetres, {toBinPoint(path[0])}};
  size_t next = 1;
  // The count is checked between miles, not within one, so the last mile may bring more candidates
  // than wanted; they are cut later.
  for (double covered = 0; WantsMore() && ExtendBandHull(path, next, covered, mile, longestPath);) {
    Db::ResultSet rows;
    const char* const pattern = filter.attribute ? filter.pattern.c_str() : nullptr;
    if (reader_.Query(rows, RECORD_TYPE_POI, mile, filter.attribute, pattern) != 0) return;
    GetFeatures(rows, mile, filter.isByName);
    // The next mile starts at the end of this one, which leaves no gap between them.
    mile.points = {mile.points.back()};
  }
}

void PoiSearch::GetFeatures(Db::ResultSet& rows, const Db::BinBandHull& corridor, bool isByName) {
  while (!isAborted_ && rows.Next(false)) {
    PoiInfoForSort candidate{rows.GetFeatureId()};
    if (seen_.contains(candidate.id)) continue;
    // The index gives whole cells, which may reach far beyond the corridor.
    const auto point = pointOf(point_(candidate.id));
    if (!point || !liesIn(corridor, *point)) continue;
    // Marked only now that the place lies in the corridor: one outside this mile may still lie in
    // the next. A place whose name fails the test below stays marked, as its name would be no more
    // relevant a mile later.
    seen_.insert(candidate.id);
    if (!isByName || (Grade(candidate) && candidate.level != Relevance::None))
      candidates_.push_back(candidate);
  }
}

// When no relevance can be calculated, the candidate keeps its score and level.
bool PoiSearch::Grade(PoiInfoForSort& candidate) const {
  Relevance relevance;
  if (!relevance_.Calc(relevance, name_(candidate.id), leastScore)) return false;
  setRelevance(candidate, relevance);
  return true;
}

// Replaces the distance by the squared one in degrees, whatever it held before. False when the
// place has no point.
bool PoiSearch::Measure(PoiInfoForSort& candidate, const Position& from) const {
  const auto position = positionOf(point_(candidate.id));
  if (position) candidate.distance = Distance2(*position, from);
  return position.has_value();
}

int PoiSearch::GetPoiItemByRanked(const Position& centre, const Position* reference,
                                  bool isByDistance, std::vector<PoiItem>& results) {
  for (PoiInfoForSort& candidate : candidates_) {
    if (isAborted_) return SearchCode::aborted;
    // Among the places of a category, those that are also called so come first.
    if (PoiInfoForSort graded = candidate; graded.level == graded.notScored && Grade(graded))
      candidate.level = std::min(graded.level, candidate.level);
    if (!Measure(candidate, centre)) return SearchCode::badData;
  }
  // Order cuts the list, so the most relevant must stand in front before it does. With 14
  // candidates and a count of 10, the 4 least relevant go, even if the rest is then sorted by
  // distance.
  std::ranges::stable_sort(candidates_, CompareByRelevance);
  if (const int code = Order(reference, isByDistance ? CompareByDistance : CompareByRelevance))
    return code;
  return Read(results);
}

int PoiSearch::GetPoiItemByDistance(const Position* reference, std::vector<PoiItem>& results) {
  cutTo(candidates_, count_);
  // Without a reference point nothing is sorted, so places along a path stay in the order of its
  // miles.
  if (const int code = reference ? Order(reference, CompareByDistance) : 0) return code;
  return Read(results);
}

// Keeps the first candidates, measures them from the reference point if there is one, and sorts.
int PoiSearch::Order(const Position* reference,
                     bool (*goesFirst)(const PoiInfoForSort&, const PoiInfoForSort&)) {
  // Cutting comes before measuring: the reference point changes the order of the places, not the
  // choice of them.
  cutTo(candidates_, count_);
  for (PoiInfoForSort& candidate : candidates_)
    if (reference && !Measure(candidate, *reference)) return SearchCode::badData;
  std::ranges::stable_sort(candidates_, goesFirst);
  return SearchCode::success;
}

int PoiSearch::Read(std::vector<PoiItem>& results) const {
  // The list gets its full size at once. After an error or an abort the items not yet reached are
  // blank, so the code must be checked before the results are used.
  results.assign(candidates_.size(), {});
  for (size_t i = 0; i < results.size() && !isAborted_; ++i) {
    if (const int code = GetPoiItem(candidates_[i].id, results[i])) return code;
    results[i].distance = candidates_[i].distance;
    results[i].score = candidates_[i].score;
  }
  return isAborted_ ? SearchCode::aborted : SearchCode::success;
}

int PoiSearch::GetPoiItem(const FeatureId& id, PoiItem& item) const {
  item.poiId = id.index;
  const auto position = positionOf(point_(id));
  if (!position) return SearchCode::missingAttribute;
  item.position = *position;
  const auto categories = listOf(categories_(id), &Db::AttrCategoryString::GetCategories32);
  item.categoryIds.assign(categories.begin(), categories.end());
  const Db::AttrMultiPoiAddress* const address = address_(id);
  describe(item, name_(id), phone_(id), listOf(address, &Db::AttrMultiPoiAddress::GetAddress),
           nativeAreasOf(address ? address->GetAdminArea() : nullptr));
  item.featureKey = static_cast<uint32_t>(reader_.GetFeatKey(id));
  return SearchCode::success;
}

}  // namespace micro
