#pragma once

#include <atomic>
#include <set>
#include <string>
#include <vector>

#include "mapdb/attributes/AttrPoiAddress.h"
#include "search/common/AirportAttrs.h"
#include "search/places/PoiReading.h"

namespace micro {

// One search for airports, on the thread of the reader that it borrows.
class AirportSearch {
 public:
  // Any thread may set the flag, which ends the search.
  AirportSearch(OrvikReader& reader, const std::atomic<bool>& isAborted);

  bool HasAttributes() const { return attrs_.exist() && address_.exists() && phone_.exists(); }
  // The text is in capitals and without delimiters. A SearchCode.
  int Find(const std::string& text, const BaseDoubleLatLon& centre, size_t count,
           std::vector<PoiItem>& results);

  // Whether each of the words, in capitals, is a whole word of the name.
  static bool MatchAirportName(std::string name, const std::vector<std::string>& words);

 private:
  template <typename Take>
  int ForEachAirport(const char* attribute, const std::string& text, Take take);
  bool GetAirportItem(const FeatureId& id, const BaseDoubleLatLon& centre, PoiItem& item) const;

  OrvikReader& reader_;
  const std::atomic<bool>& isAborted_;
  AirportAttrs attrs_;
  FeatureAttr<Db::AttrActualAddress> address_;
  FeatureAttr<Db::AttrPhoneNumber> phone_;
  std::set<FeatureId> taken_;
};

}  // namespace micro
