#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "engine/ServiceObject.h"
#include "search/records/PoiItem.h"
#include "search/records/SearchCode.h"

namespace micro {

class CategoryLabel;
class PoiCategoryTree;
class PoiSearch;

// Finds places and airports on the device. Any thread; searches wait for each other. Each replaces
// the results by at most count places and answers a SearchCode. With a reference point, which may
// be null, distances are measured from there and not from where the search looks.
class ServicePoiQuery : public ServiceObject {
 public:
  enum SEARCH_RANK : uint32_t { RankByDistance = 0, RankByRelevance = 1 };
  using Path = std::vector<BaseDoubleLatLon>;

  static ServicePoiQuery* GetInstance();

  // Takes the paths of "CategoryTree", "CategoryLabel" and "StateRange" up to the first one that
  // the element lacks; true when it has all. Initialize calls it with what the map tells.
  static bool InitStaticConfigs(const Qz::MapDb::OrvikConfigHandle& element,
                                const std::string& dataRoot);

  // The engine must be running. 1 when the map has airports; whether places can be searched does
  // not depend on that, and is told by each search.
  using ServiceObject::Initialize;
  virtual int Initialize();
  void Abort() override { isAborted_ = true; }  // the running search, not the next

  // A text that is the label of a category finds the places of that category, where there are any.
  // The radius is in metres, and five miles at least.
  int SearchName(const char* name, const BaseDoubleLatLon& centre,
                 const BaseDoubleLatLon* reference, double radius, unsigned count, SEARCH_RANK rank,
                 std::vector<PoiItem>& results);
  // No categories stand for all.
  int SearchCat(const std::vector<int>& categories, const BaseDoubleLatLon& centre,
                const BaseDoubleLatLon* reference, double radius, unsigned count,
                std::vector<PoiItem>& results);

  // The same within width metres of a path, mile by mile from its start, for fifty miles at most.
  int SearchName(const Path& path, double width, const BaseDoubleLatLon* reference,
                 const char* name, unsigned count, SEARCH_RANK rank, std::vector<PoiItem>& results);
  int SearchCat(const Path& path, double width, const BaseDoubleLatLon* reference,
                const std::vector<int>& categories, unsigned count, std::vector<PoiItem>& results);

  // By code, then by the words of the official names, then of the others; each nearest first.
  int SearchAirport(const char* text, const BaseDoubleLatLon* centre, unsigned count,
                    std::vector<PoiItem>& results);

 private:
  ServicePoiQuery();
  ~ServicePoiQuery() override;

  bool InitializePOI(const Qz::MapDb::OrvikConfigHandle& element);
  template <typename Search>
  int Run(size_t count, Search search);
  // The leaves below the categories, as the pattern of a query.
  int GetCatIDs(const std::vector<int>& categories, std::string& pattern) const;
  template <typename Collect>
  int CollectByText(PoiSearch& search, const std::string& text, const BaseDoubleLatLon& centre,
                    double radius, Collect collect);

  std::atomic<bool> isAborted_ = false;
  std::mutex lock_;  // guards all below; taken before a reader is borrowed
  bool isInitialised_ = false;
  std::unique_ptr<PoiCategoryTree> tree_;
  std::unique_ptr<CategoryLabel> labels_;
  int32_t countPerStartKey_ = 10;
};

}  // namespace micro
