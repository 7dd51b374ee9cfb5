/*
 * Answers searches for places and airports, one at a time under lock_. Initialize must come first
 * for places: it loads the category tree and the labels and checks the attributes of the map. Each
 * place search then goes through Run, which lends it a reader and a fresh PoiSearch, and has the
 * same course: check the arguments, turn text or categories into a filter, collect, and read the
 * results in order. Airports take a path of their own that needs neither tree nor labels.
 */
#include "search/places/ServicePoiQuery.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "engine/ReaderGuard.h"
#include "engine/config/ServiceId.h"
#include "mapdb/common/QzString.h"
#include "search/common/SearchText.h"
#include "search/places/AirportSearch.h"
#include "search/places/CategoryLabel.h"
#include "search/places/PoiCategoryTree.h"
#include "search/places/PoiSearch.h"
#include "search/places/SearchArea.h"

namespace micro {
namespace {

struct PoiReaderGuard : ReaderGuard {
  PoiReaderGuard() : ReaderGuard(ServiceId::poiQuery) {}
};

struct StaticConfigs {
  static StaticConfigs& get() {
    // Never deleted, so it can still be used while other static objects are being destroyed at
    // exit.
    static auto* const configs = new StaticConfigs;
    return *configs;
  }

  std::mutex lock;  // guards the paths; taken last
  std::string dataRoot, categoryTree, categoryLabel, stateRange;
};

// A radius of 1000 metres is 0.009 degrees and is raised to five miles, about 0.072; 20000 metres
// give 0.18. The order of the arguments of max matters: a radius that is not a number yields the
// least one.
double toDegrees(double radiusMetres) {
  constexpr double degreesPerMetre = 0.000009, least = 5 * mileInDegrees, most = 360;
  return std::min(std::max(least, radiusMetres * degreesPerMetre), most);
}

// The words of a text without delimiters; the code for a text that has none.
int toWords(const char* text, int ifEmpty, std::string& words) {
  const std::string_view whole = text ? text : "";
  // The length is checked before delimiters are erased, so they count towards it.
  if (whole.size() > longestSearchText) return SearchCode::badArgument;
  words = whole;
  return Db::qz_EraseDelim(words) ? SearchCode::success : ifEmpty;
}

// False for a coordinate that is not a number, as such comparisons fail.
bool isOnEarth(const BaseDoubleLatLon& position) {
  return std::abs(position.lat) <= 90 && std::abs(position.lon) <= 180;
}

bool isUsable(const ServicePoiQuery::Path& path, double width) {
  return path.size() >= 2 && std::isfinite(width) && std::ranges::all_of(path, isOnEarth);
}

// The middle of the box around a path, and half its width in metres.
std::pair<BaseDoubleLatLon, double> circleOf(const ServicePoiQuery::Path& path) {
  const auto [south, north] = std::ranges::minmax(path, {}, &BaseDoubleLatLon::lat);
  const auto [west, east] = std::ranges::minmax(path, {}, &BaseDoubleLatLon::lon);
  return {{(south.lat + north.lat) / 2, (west.lon + east.lon) / 2},
          (east.lon - west.lon) / 2 * metresPerDegree};
}

}  // namespace

ServicePoiQuery::ServicePoiQuery() = default;
ServicePoiQuery::~ServicePoiQuery() = default;

ServicePoiQuery* ServicePoiQuery::GetInstance() {
  static auto* const instance = new ServicePoiQuery;
  return instance;
}

bool ServicePoiQuery::InitStaticConfigs(const OrvikConfigHandle& element,
                                        const std::string& dataRoot) {
  StaticConfigs& configs = StaticConfigs::get();
  const std::lock_guard lock(configs.lock);
  for (const auto& [name, path] : {std::pair{"CategoryTree", &configs.categoryTree},
                                   {"CategoryLabel", &configs.categoryLabel},
                                   {"StateRange", &configs.stateRange}}) {
    const OrvikConfigHandle child = element.GetChildHandle(name);
    // A missing child ends the loop, with the paths before it already replaced and the root folder
    // still the old one.
    if (child.IsEmpty()) return false;
    const char* const setting = child.GetSetting("path");
    *path = setting ? setting : "";
  }
  configs.dataRoot = dataRoot;
  return true;
}

// Places and airports are readied separately: isInitialised_ records whether places can be
// searched, while the returned value tells whether the map has the attributes of airports. Without
// a reader the result is 0 and isInitialised_ keeps its value.
int ServicePoiQuery::Initialize() {
  const std::lock_guard lock(lock_);
  const PoiReaderGuard reader;
  if (!reader) return 0;
  const ServiceManager& engine = *ServiceManager::GetInstance();
  OrvikConfigHandle files, settings;
  if (std::string folder; engine.GetConfigHandle("PoiQuery", files, folder))
    InitStaticConfigs(files, folder);
  engine.GetConfigHandle(ServiceId::poiQuery, settings);
  isAborted_ = false;
  isInitialised_ = InitializePOI(settings) && PoiSearch(*reader, isAborted_, 0).HasAttributes();
  return AirportSearch(*reader, isAborted_).HasAttributes();
}

// Replaces tree and labels before loading, so items taken from the former tree are no longer
// valid. InitStaticConfigs has released the lock of the paths by now; it is a plain mutex that one
// thread must not take twice.
bool ServicePoiQuery::InitializePOI(const OrvikConfigHandle& element) {
  element.GetChildHandle("KNN").GetSetting("countPerStartKey", countPerStartKey_);
  tree_ = std::make_unique<PoiCategoryTree>();
  labels_ = std::make_unique<CategoryLabel>();
  StaticConfigs& configs = StaticConfigs::get();
  const std::lock_guard lock(configs.lock);
  return tree_->Initialize(Db::qz_join_path(configs.dataRoot, configs.categoryTree)) == 0 &&
         labels_->Initialize(configs.categoryLabel, configs.stateRange, configs.dataRoot);
}

template <typename Search>
int ServicePoiQuery::Run(size_t count, Search search) {
  const std::lock_guard lock(lock_);
  if (!isInitialised_) return SearchCode::notInitialised;
  // Cleared only once the lock is held, so that a waiting call cannot undo the abort of the
  // running one. An abort that came before this point is forgotten.
  isAborted_ = false;
  const PoiReaderGuard reader;
  if (!reader) return SearchCode::noReader;
  // Made anew for each search, so no candidates are left over from the last one. It borrows the
  // reader and, being declared later, is destroyed before the guard.
  PoiSearch places(*reader, isAborted_, count);
  return search(places);
}

int ServicePoiQuery::GetCatIDs(const std::vector<int>& categories, std::string& pattern) const {
  std::vector<int32_t> leaves;
  for (const int category : categories) tree_->QueryCategory(category, leaves);
  std::vector<std::string> ids;
  // The set drops leaves that several categories share. If 100 has the leaves 101 and 102, then
  // asking for 100 and 101 gives each of them once.
  for (const int32_t id : std::set(leaves.begin(), leaves.end())) ids.push_back(std::to_string(id));
  pattern = joined(ids, ',');
  return ids.empty() ? SearchCode::badData : SearchCode::success;
}

// The places of the category that the text is a label of; where there are none, those called so.
template <typename Collect>
int ServicePoiQuery::CollectByText(PoiSearch& search, const std::string& text,
                                   const BaseDoubleLatLon& centre, double radius, Collect collect) {
  // Set even when a category is found, since GetPoiItemByRanked grades the names of those places
  // against the text too.
  search.SetPattern(text);
  std::vector<int> categories;
  // This radius is in metres and not raised to the five miles that the collecting uses.
  if (labels_->Search(text.c_str(), centre.lat, centre.lon, Db::toInt32(radius), categories)) {
    std::string ids;
    if (const int code = GetCatIDs(categories, ids)) return code;
    if (const int code = collect(PoiFilter::ofCategories(ids))) return code;
  }
  // The search by name runs when the text is no label, and also when its category brought no place
  // at all.
  return search.NumFeatureFiltered() > 0 ? SearchCode::success : collect(PoiFilter::ofName(text));
}

int ServicePoiQuery::SearchName(const char* name, const BaseDoubleLatLon& centre,
                                const BaseDoubleLatLon* reference, double radius, unsigned count,
                                SEARCH_RANK rank, std::vector<PoiItem>& results) {
  return Run(count, [&](PoiSearch& search) {
    std::string text;
    if (rank > RankByRelevance) return SearchCode::badArgument;
    if (const int code = toWords(name, SearchCode::badArgument, text)) return code;
    const int code = CollectByText(search, text, centre, radius, [&](const PoiFilter& filter) {
      return search.KNNSearch(centre, toDegrees(radius), static_cast<uint32_t>(countPerStartKey_),
                              filter);
    });
    if (code != SearchCode::success) return code;
    return search.GetPoiItemByRanked(centre, reference, rank == RankByDistance, results);
  });
}

int ServicePoiQuery::SearchCat(const std::vector<int>& categories, const BaseDoubleLatLon& centre,
                               const BaseDoubleLatLon* reference, double radius, unsigned count,
                               std::vector<PoiItem>& results) {
  return Run(count, [&](PoiSearch& search) {
    // Zero must be refused here, because toDegrees would turn it into five miles.
    if (radius <= 0 || count == 0) return SearchCode::badArgument;
    if (categories.empty()) {
      search.CollectAround(centre, toDegrees(radius));
    } else {
      std::string ids;
      if (const int code = GetCatIDs(categories, ids)) return code;
      if (const int code =
              search.KNNSearch(centre, toDegrees(radius), static_cast<uint32_t>(countPerStartKey_),
                               PoiFilter::ofCategories(ids)))
        return code;
    }
    return search.GetPoiItemByDistance(reference, results);
  });
}

int ServicePoiQuery::SearchName(const Path& path, double width, const BaseDoubleLatLon* reference,
                                const char* name, unsigned count, SEARCH_RANK rank,
                                std::vector<PoiItem>& results) {
  return Run(count, [&](PoiSearch& search) {
    std::string text;
    if (const int code = toWords(name, SearchCode::emptyText, text)) return code;
    // This check must precede circleOf and the use of path[0], which need a path that is not
    // empty.
    if (count == 0 || !isUsable(path, width)) return SearchCode::badArgument;
    const auto [centre, radius] = circleOf(path);
    const int code = CollectByText(search, text, centre, radius, [&](const PoiFilter& filter) {
      search.CollectAlong(path, width, filter);
      return SearchCode::success;
    });
    if (code != SearchCode::success) return code;
    // The path's start serves as the centre, so among equally relevant names those nearer to it
    // are preferred. Any rank but RankByDistance sorts by relevance.
    return search.GetPoiItemByRanked(path[0], reference, rank == RankByDistance, results);
  });
}

int ServicePoiQuery::SearchCat(const Path& path, double width, const BaseDoubleLatLon* reference,
                               const std::vector<int>& categories, unsigned count,
                               std::vector<PoiItem>& results) {
  return Run(count, [&](PoiSearch& search) {
    if (count == 0 || !isUsable(path, width)) return SearchCode::badArgument;
    std::string ids;
    // No categories means places of any kind: ids stays empty and the filter below has no
    // attribute.
    if (const int code = categories.empty() ? 0 : GetCatIDs(categories, ids)) return code;
    search.CollectAlong(path, width, ids.empty() ? PoiFilter() : PoiFilter::ofCategories(ids));
    return search.GetPoiItemByDistance(reference, results);
  });
}

// Does not use Run, because airports can be searched even when the places failed to initialise.
int ServicePoiQuery::SearchAirport(const char* text, const BaseDoubleLatLon* centre, unsigned count,
                                   std::vector<PoiItem>& results) {
  const std::lock_guard lock(lock_);
  isAborted_ = false;
  const PoiReaderGuard reader;
  if (!reader) return SearchCode::noReader;
  // A null text is a bad argument here, whereas toWords would report it as an empty one.
  if (!text || !centre) return SearchCode::badArgument;
  std::string words;
  if (const int code = toWords(text, SearchCode::emptyText, words)) return code;
  return AirportSearch(*reader, isAborted_)
      .Find(Text::StringToUpper(words), *centre, count, results);
}

}  // namespace micro
