// Opens a map database as the engine does and prints what it finds there: how many features of each
// type, some roads, a place by its name, the nearest place of a category, and a street.

#include <cstdio>
#include <map>
#include <set>
#include <string>

#include "foundation/util/Util.h"
#include "mapdb/attributes/AttrBrandName.h"
#include "mapdb/attributes/AttrFeatureId.h"
#include "mapdb/attributes/AttrGeometry.h"
#include "mapdb/attributes/AttrPoiAddress.h"
#include "mapdb/attributes/AttrSingleName.h"
#include "mapdb/helpers/OrvikHelperEx.h"
#include "mapdb/helpers/RouteAttrAccess.h"
#include "mapdb/plugins/Registry.h"
#include "mapdb/query/OrvikDataset.h"
#include "mapdb/query/OrvikReader.h"
#include "mapdb/query/ReadAttr.h"
#include "mapdb/text/Query.h"

namespace {

using namespace Qz::MapDb;

const char* const Usage = "usage: region_report GROUP_FILE PLACE CATEGORY STREET\n";

// A type that isn't in the table counts as a shortcut, so several unknown types share that one
// title.
const char* titleOf(const FeatType& type) {
  static const std::map<FeatType, const char*> titles = {
      {"RF", "roads"},          {"ST", "streets"},        {"AD", "cities"},
      {"CC", "city centres"},   {"PF", "places"},         {"AF", "areas"},
      {"LF", "lines"},          {"PLF", "labels"},        {"LLF", "labels along lines"},
      {"SPF", "curved labels"}, {"SB", "states"},         {"ZipCenter", "zip codes"},
      {"AirPort", "airports"},  {"CAM", "speed cameras"}, {"Province", "provinces"},
      {"IRF", "main roads"}};
  const auto title = titles.find(type);
  return title == titles.end() ? "shortcuts" : title->second;
}

// The result is in metres; printContent divides it by 1000 for kilometres.
double metres(const BinPoint& a, const BinPoint& b) {
  return Qz::Common::Util::GeoDistance(a.GetLatitude(), a.GetLongitude(), b.GetLatitude(),
                                       b.GetLongitude());
}

// printContent has to run first and return true: it sets middle_, around which printRoads and
// printNearest search. printPlace and printStreet look up by name and don't need it.
class Report {
 public:
  explicit Report(OrvikReader& reader) : reader_(reader) {}

  // False when there are no roads.
  bool printContent() {
    BinRectangle all;
    if (!reader_.GetCoverage("RF", all, nullptr)) return false;
    // Each side is halved before the sum, so two large coordinates of the same sign can't
    // overflow.
    middle_ = {all.min.x / 2 + all.max.x / 2, all.min.y / 2 + all.max.y / 2};
    // The width is measured along the middle latitude and the height along the middle longitude,
    // because the length of a degree of longitude changes with the latitude.
    std::printf("region           %.1f x %.1f km around %.4f, %.4f\n",
                metres({all.min.x, middle_.y}, {all.max.x, middle_.y}) / 1000,
                metres({middle_.x, all.min.y}, {middle_.x, all.max.y}) / 1000,
                middle_.GetLatitude(), middle_.GetLongitude());
    // Counted by title and not by type, so types with the same title add up. The map also puts the
    // titles in alphabetical order.
    std::map<std::string, uint32_t> counts;
    for (const FeatType& type : reader_.GetFeatTypeList()) {
      ResultSet features;
      // A type whose query fails is left out of the list; the others are still counted.
      if (reader_.Query(features, type, true) != 0) continue;
      while (features.Next(false)) ++counts[titleOf(type)];
    }
    constexpr size_t perLine = 6;
    size_t number = 0;
    for (const auto& [title, count] : counts) {
      // The first title follows the heading, and each sixth one after it starts a new line:
      // numbers 6, 12 and so on. The blanks there match the width of the heading, to keep the
      // columns aligned.
      const char* const before = number == 0             ? "holds            "
                                 : number % perLine == 0 ? ",\n                 "
                                                         : ", ";
      std::printf("%s%s %u", before, title.c_str(), count);
      ++number;
    }
    std::printf("\n");
    return true;
  }

  // Some around the middle, each street once.
  void printRoads() {
    constexpr int32_t halfSize = 3000;
    constexpr size_t most = 5;
    std::vector<FeatureId> roads;
    OrvikHelperEx::QueryBaseEdges(middle_, halfSize, roads, &reader_);
    std::set<std::string> names;
    for (const FeatureId& road : roads) {
      const std::string name = OrvikHelperEx::GetStreetNameEx(road, "RF", &reader_);
      // The order of the tests matters: the size is checked before the insertion, so a sixth name
      // never enters the set. A street made of many roads is printed for its first road only, as
      // later insertions of its name fail.
      if (name.empty() || names.size() == most || !names.insert(name).second) continue;
      const int32_t limit = OrvikHelperEx::GetRoadSpeedLimit({road, 1}, &reader_);
      // The speed comes in metres a second: 10 becomes 36 km/h. A negative limit means that none
      // is known. The temporary string behind c_str() lives until printf has returned.
      std::printf("road             %s: %u m at %.0f km/h, limit %s\n", name.c_str(),
                  RouteAttrAccess::GetLength(road, &reader_),
                  RouteAttrAccess::GetSpeed(road, &reader_) * 3.6,
                  limit < 0 ? "unknown" : std::to_string(limit).c_str());
    }
  }

  void printPlace(const char* name) {
    ResultSet places;
    // Only the first hit is described, even if several places match the name.
    if (reader_.Query(places, "PF", true, "Name", name) == 0 && places.Next(true))
      std::printf("place            \"%s\" finds %s\n", name,
                  describe(places.GetFeatureId()).c_str());
    else
      std::printf("place            there is no \"%s\"\n", name);
  }

  void printNearest(const char* category) {
    constexpr double reach = 1e6;
    ResultSet places;
    BinPoint at;
    // The three conditions run in this order: a result must be there before its geometry can be
    // read, and the distance needs that geometry. A hit without a readable point is reported as no
    // place at all.
    if (reader_.Query(places, "PF", middle_, 0, false, reach, 1, "Category String", category) ==
            0 &&
        places.Next(true) && places.GetGeometry(at))
      std::printf("nearest          of category %s is %s, %.0f m from the middle\n", category,
                  describe(places.GetFeatureId()).c_str(), metres(middle_, at));
    else
      std::printf("nearest          there is no place of category %s\n", category);
  }

  void printStreet(const char* name) {
    // A prefix query, so the beginning of a street's name is enough. The first hit is taken, and
    // its own name is printed beside the one asked for.
    StreetQuery query(QueryType::Prefix);
    query.name = name;
    ResultSet streets;
    if (reader_.Query(streets, "ST", true, "Street Name", query.ToQuery().c_str()) != 0 ||
        !streets.Next(true)) {
      std::printf("street           there is no \"%s\"\n", name);
      return;
    }
    const FeatureId street = streets.GetFeatureId();
    std::vector<FeatureId> roads;
    // A street without this attribute leaves the list empty and is reported with 0 m in 0 roads.
    if (auto* const ids = ReadAttr<AttrMultiFeatureIds>(&reader_, street, "Rd Ids"))
      for (uint32_t i = 0; i < ids->GetFeatureIdCount(); ++i)
        roads.push_back(*ids->GetFeatureId(i));
    uint32_t length = 0;
    for (const FeatureId& road : roads) length += RouteAttrAccess::GetLength(road, &reader_);
    // Both the attribute and the name in it may be null, and printf must not get a null string.
    const auto* const found = ReadAttr<AttrSingleName>(&reader_, street, "Street Name");
    std::printf("street           \"%s\" finds %s, %u m in %zu roads\n", name,
                found && found->GetName() ? found->GetName() : "one without a name", length,
                roads.size());
  }

 private:
  // The name of a place and where it is.
  std::string describe(const FeatureId& place) {
    // Stays as it is if the place has no name attribute or the attribute holds no names. Otherwise
    // the first name replaces it.
    std::string text = "a place without a name";
    const SingleName* names = nullptr;
    const auto* const name = ReadAttr<AttrBrandName>(&reader_, place, "Name");
    if (name && name->GetON(&names) > 0) text = names->name;
    const ActualAddress* addresses = nullptr;
    const auto* const address = ReadAttr<AttrMultiPoiAddress>(&reader_, place, "Address");
    // The address is optional: without one the text ends after the name.
    if (address && address->GetAddress(&addresses) > 0)
      text += " at " + addresses->houseNumber + ' ' + addresses->street;
    return text;
  }

  // Owned by the dataset in main, which must outlive this report.
  OrvikReader& reader_;
  // Not meaningful until printContent has found the coverage of the roads.
  BinPoint middle_;
};

}  // namespace

int main(int count, char** arguments) {
  if (count != 5) {
    std::fputs(Usage, stderr);
    return 2;
  }
  OrvikEnv* const environment = CreateEnvWithStaticPlugins();
  OrvikDataset dataset(environment);
  // main doesn't touch the environment after this; from here on only the dataset works with it.
  environment->Release();
  // The reader is asked for only after a successful opening, so a null pointer stands for both
  // kinds of failure and one check below covers them.
  OrvikReader* const reader = dataset.OpenGrpFile(arguments[1], ORVIK_OPEN_MODE::File) == 0
                                  ? dataset.GetOrvikReader()
                                  : nullptr;
  if (!reader) {
    std::fprintf(stderr, "region_report: cannot open %s %s\n", arguments[1],
                 dataset.GetLastErrorInfo().GetLastErrorDetail().c_str());
    return 1;
  }
  Report report(*reader);
  // Without roads there is no middle to search around, so the other parts are not printed.
  if (!report.printContent()) {
    std::fputs("region_report: there are no roads\n", stderr);
    return 1;
  }
  report.printRoads();
  report.printPlace(arguments[2]);
  report.printNearest(arguments[3]);
  report.printStreet(arguments[4]);
  return 0;
}
