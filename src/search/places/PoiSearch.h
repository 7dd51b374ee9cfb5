#pragma once

#include <atomic>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "mapdb/attributes/AttrCategories.h"
#include "mapdb/attributes/AttrPoiAddress.h"
#include "mapdb/geometry/BinBandHull.h"
#include "mapdb/query/CalcRelevance.h"
#include "search/places/PoiReading.h"

namespace micro {

// A place that a search has collected.
struct PoiInfoForSort {
  static constexpr uint8_t notScored = 2;  // between all words of a text and half of them

  FeatureId id;
  int16_t score = 0;
  uint8_t level = notScored;  // of its name's relevance
  double distance = 0;
};

// True when the first goes first.
bool CompareByDistance(const PoiInfoForSort& a, const PoiInfoForSort& b);
bool CompareByRelevance(const PoiInfoForSort& a, const PoiInfoForSort& b);

// Which places are collected: all, or those that an attribute's index has for a pattern.
struct PoiFilter {
  static PoiFilter ofCategories(std::string ids) { return {"Category String", std::move(ids)}; }
  static PoiFilter ofName(std::string text) {
    return {Symbol::ATTRNAME_BRAND_NAME, std::move(text), true};
  }

  const char* attribute = nullptr;
  std::string pattern{};
  bool isByName = false;  // the names must then be relevant to it as well
};

// One search for places, on the thread of the reader that it borrows: it collects candidates, each
// place once and until it has count of them, then orders and reads them. Codes are a SearchCode.
class PoiSearch {
 public:
  using Position = BaseDoubleLatLon;

  // Any thread may set the flag, which ends every step.
  PoiSearch(OrvikReader& reader, const std::atomic<bool>& isAborted, size_t count);

  bool HasAttributes() const;
  void SetPattern(const std::string& text) { relevance_.SetPattern(text); }

  // The nearest first.
  int KNNSearch(const Position& centre, double radiusDegrees, uint32_t perStartKey,
                const PoiFilter& filter);
  // Of any kind, in a square that grows.
  void CollectAround(const Position& centre, double radiusDegrees);
  // Along a path of two positions at least.
  void CollectAlong(const std::vector<Position>& path, double widthMetres, const PoiFilter& filter);
  size_t NumFeatureFiltered() const { return candidates_.size(); }

  // The best by the relevance of their names to the pattern, in that order or in that of distance.
  int GetPoiItemByRanked(const Position& centre, const Position* reference, bool isByDistance,
                         std::vector<PoiItem>& results);
  // The first that were collected, in that order unless there is a reference point.
  int GetPoiItemByDistance(const Position* reference, std::vector<PoiItem>& results);

 private:
  bool WantsMore() const { return !isAborted_ && candidates_.size() < count_; }
  size_t TakeNearest(Db::ResultSet& rows, bool isByName);
  void GetFeatures(Db::ResultSet& rows, const Position& centre, double maxDegrees);
  void GetFeatures(Db::ResultSet& rows, const Db::BinBandHull& corridor, bool isByName);
  bool Grade(PoiInfoForSort& candidate) const;
  bool Measure(PoiInfoForSort& candidate, const Position& from) const;
  int Order(const Position* reference,
            bool (*goesFirst)(const PoiInfoForSort&, const PoiInfoForSort&));
  int Read(std::vector<PoiItem>& results) const;
  int GetPoiItem(const FeatureId& id, PoiItem& item) const;

  OrvikReader& reader_;
  const std::atomic<bool>& isAborted_;
  const size_t count_;
  FeatureAttr<Db::AttrPoint> point_;
  FeatureAttr<Db::AttrBrandName> name_;
  FeatureAttr<Db::AttrCategoryString> categories_;
  FeatureAttr<Db::AttrMultiPoiAddress> address_;
  FeatureAttr<Db::AttrPhoneNumber> phone_;
  Db::CalcRelevance relevance_;
  std::set<FeatureId> seen_;
  std::vector<PoiInfoForSort> candidates_;
};

}  // namespace micro
