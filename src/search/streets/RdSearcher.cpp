// Streets by name, and where they cross.
#include "search/streets/RdSearcher.h"

#include <algorithm>
#include <functional>
#include <utility>

#include "mapdb/codecs/PrefixTrie.h"
#include "search/common/AdminNames.h"
#include "search/common/SearchText.h"
#include "search/streets/StreetScan.h"

namespace micro {
namespace {

bool isSingleByte(const std::string& text) {
  return std::ranges::all_of(text, [](char c) { return static_cast<uint8_t>(c) < 0x80; });
}

NameMatch matchLetters(const std::string& candidate, const std::string& letters) {
  const std::string own = Text::LettersOf(candidate);
  return own == letters ? StrongMatch : own.starts_with(letters) ? WeakMatch : NoMatch;
}

// As the index compares, for a name that it has not chosen: AM BERG is no AMBERGER WEG.
bool beginsAsInIndex(const std::string& name, std::string_view text) {
  Db::PrefixTrie index;
  index.AddWord(name, 1);
  std::vector<uint32_t> found;
  index.GetFoldedMatchable(text, found);
  return !found.empty();
}

// Latin letters may spell a name in another script.
StreetScan scanFor(const RoadQuery& query, QueryType type, const std::string& name, bool isLatin) {
  StreetScan scan(query.admin, type, isLatin ? Text::StringToUpper(name) : name);
  scan.street.nameKind = query.reading.isUnfinished ? StreetQuery::Unfinished
                         : isLatin                  ? StreetQuery::Pinyin
                                                    : StreetQuery::AsWritten;
  return scan;
}

Db::BinRectangle innerHalf(const Db::BinRectangle& box) {
  const int32_t east = (box.max.x - box.min.x) / 4, north = (box.max.y - box.min.y) / 4;
  return {box.min.x + east, box.min.y + north, box.max.x - east, box.max.y - north};
}

// Up to the first digit; digits at the very beginning belong to the street.
size_t streetPartLength(const std::string& text) {
  const size_t digit = text.find_first_of("0123456789");
  if (digit >= 2) return std::min(digit, text.size());
  size_t end = 0;
  int32_t number;
  Text::GetNumberFromString(text.data(), text.size(), end, number);
  return end;
}

// The bytes of the whole characters that both begin with.
size_t sharedLength(const std::string& a, const std::string& b) {
  size_t length = 0;
  for (size_t size; (size = Text::NextCharSize(a, length)) > 0; length += size)
    if (length + size > std::min(a.size(), b.size()) || a.compare(length, size, b, length, size))
      break;
  return length;
}

}  // namespace

// Keeps weak matches in a set only until a strong one comes, unless they alone are wanted.
class RdSearcher::BestMatches {
 public:
  explicit BestMatches(bool wantsWeak = false) : wantsWeak_(wantsWeak) {}

  template <typename Set>
  bool admits(NameMatch match, Set& collected) {
    if (wantsWeak_) return match == WeakMatch;
    if (match == StrongMatch && !std::exchange(hasStrong_, true)) collected.clear();
    return match == StrongMatch || (match == WeakMatch && !hasStrong_);
  }
  bool hasStrong() const { return hasStrong_; }

 private:
  bool wantsWeak_;
  bool hasStrong_ = false;
};

RdSearcher::RdSearcher(OrvikReader& reader)
    : reader_(reader),
      streets_(reader),
      address_(reader, Symbol::RECORD_TYPE_ROAD, Symbol::ATTRNAME_STREET_ADDRESS),
      shape_(reader, Symbol::RECORD_TYPE_ROAD, Symbol::SHAPE_LINE) {}

bool RdSearcher::SearchStreet(const RoadQuery& query, std::vector<Street>& streets) const {
  const bool isLatin = isSingleByte(query.name);
  StreetScan scan = scanFor(query, query.type, query.name, isLatin);
  const std::string& name = scan.street.name;
  const std::string wanted =
      isLatin ? normalisedStreet(name, query.reading.isUnfinished) : Text::LettersOf(name);
  std::set<Street> collected;
  BestMatches best(query.reading.isWeak);
  scan.hasEnough = [&] { return collected.size() >= query.limit; };
  streets.clear();
  if (query.reading.isWeak && !isLatin) return true;  // a longer name is another street
  const bool hasRun = scan.run(reader_, [&](const Street& street) {
    const NameMatch match =
        isLatin ? MatchStreetName(street.name, name, wanted) : matchLetters(street.name, wanted);
    if (best.admits(match, collected)) collected.insert(street);
    return true;
  });
  if (!hasRun) return false;
  // Typed accents are meant: SĄDOWA is no SADOWA, where a town has both.
  const auto isSpeltSo = [&](const Street& street) { return isSameName(street.name, name); };
  if (!isLatin && std::ranges::any_of(collected, isSpeltSo))
    std::erase_if(collected, std::not_fn(isSpeltSo));
  streets.assign(collected.begin(), collected.end());
  cutTo(streets, query.limit);
  return true;
}

// The index doesn't give the nearest first, and a full list may lack them. So those of the inner
// half are put in front, as long as its list is full too.
bool RdSearcher::SearchStreet(const RoadQuery& query, const Db::BinRectangle& box,
                              std::vector<Street>& streets) const {
  constexpr int32_t leastSide = 40000;  // about four kilometres
  BestMatches best(query.reading.isWeak);
  std::vector<Street> nearest;
  bool isFull = true;
  for (Db::BinRectangle inner = box; isFull; inner = innerHalf(inner)) {
    NearbyStreets found;
    const bool hadStrong = best.hasStrong();
    if (!CollectIn(inner, query, best, found)) return false;
    isFull = found.size() >= query.limit && inner.max.y - inner.min.y > leastSide;
    if (hadStrong != best.hasStrong()) nearest.clear();
    std::erase_if(nearest, [&](const Street& farther) { return found.contains(farther); });
    nearest.insert(nearest.begin(), found.begin(), found.end());
    cutTo(nearest, query.limit);
  }
  streets.insert(streets.end(), nearest.begin(), nearest.end());
  return true;
}

bool RdSearcher::CollectIn(const Db::BinRectangle& box, const RoadQuery& query, BestMatches& best,
                           NearbyStreets& collected) const {
  StreetQuery inBox(query.type);
  inBox.name = query.name;
  inBox.nameKind = query.reading.isUnfinished ? StreetQuery::Unfinished : StreetQuery::Pinyin;
  inBox.SetBox(box);
  Db::ResultSet rows;
  if (!streets_.exist() || !streets_.query(rows, inBox)) return false;
  const std::string normalised = normalisedStreet(query.name, query.reading.isUnfinished);
  for (KeyGroups groups; rows.Next(false);) {
    if (groups.beginsAt(rows) && collected.size() >= query.limit) break;
    const FeatureId& id = rows.GetFeatureId();
    const auto name = streets_.nameOf(id);
    const NameMatch match = name ? MatchStreetName(*name, query.name, normalised) : NoMatch;
    const auto admin = match != NoMatch ? streets_.adminOf(id) : std::nullopt;
    if (!admin || !best.admits(match, collected)) continue;
    if (collected.size() >= query.limit) break;
    collected.insert({*name, *admin, id});
  }
  return true;
}

bool RdSearcher::SearchPrefixStreet(const RoadQuery& query, std::set<FeatureId>& ids,
                                    int& length) const {
  const std::string& text = query.name;
  const bool isLatin = isSingleByte(text);
  size_t taken =
      isLatin ? streetPartLength(text) : std::min(Text::NextCharSize(text, 0), text.size());
  std::string streetPart = isLatin ? text.substr(0, taken) : text;
  // No name goes on with the blank before the house number.
  StreetScan scan = scanFor(query, QueryType::Prefix, Text::Trim(streetPart), isLatin);
  const std::string normalised = normalisedStreet(scan.street.name);
  BestMatches best;
  scan.takesStreetsOfOthers = true;
  scan.beginArea = [&] { best = BestMatches(); };
  const auto sharesTheMost = [&](const std::string& name) {
    const size_t shared = sharedLength(name, text);
    if (shared > taken) ids.clear();
    taken = std::max(taken, shared);
    return shared == taken;
  };
  ids.clear();
  const bool hasRun = scan.run(reader_, [&](const Street& street) {
    const bool isAccepted =
        isLatin ? best.admits(MatchStreetName(street.name, scan.street.name, normalised), ids)
                : sharesTheMost(street.name);
    if (isAccepted && ids.size() < query.limit) ids.insert(street.featureId);
    return true;
  });
  length = static_cast<int>(taken);
  return hasRun;
}

bool RdSearcher::IsSameRoad(const RoadAddress* address, const std::string& name, bool upperCase) {
  return findStreetName(address, [&](const std::string& own) {
    return upperCase ? isSameName(own, name) : own == name;
  });
}

bool RdSearcher::GetCrossStreet(const CrossStreetQuery& query, const FeatureId& street,
                                std::vector<CrossStreet>& crossings) const {
  crossings.clear();
  std::set<CrossStreet> collected;
  if (isFeature(street)) {
    GetCrossStreetByStId(street, query, collected);
  } else {
    StreetScan scan(query.admin, query.type, query.name);
    scan.hasEnough = [&] { return collected.size() >= query.limit; };
    const bool hasRun = scan.run(reader_, [&](const Street& found) {
      CrossStreetQuery own = query;
      own.name = found.name;  // by a mere beginning of its name, a street would cross itself
      GetCrossStreetByStId(found.featureId, own, collected);
      return true;
    });
    if (!hasRun) return false;
  }
  crossings.assign(collected.begin(), collected.end());
  cutTo(crossings, query.limit);
  return true;
}

void RdSearcher::GetCrossStreetByStId(const FeatureId& street, const CrossStreetQuery& query,
                                      std::set<CrossStreet>& crossings) const {
  const std::string normalised = normalisedStreet(query.crossName);
  const auto isWanted = [&](const std::string& name) {
    return beginsWith(name, query.crossName) || beginsAsInIndex(name, query.crossName) ||
           beginsAsInIndex(normalisedStreet(name), Text::SingularStreetName(normalised));
  };
  StreetWalk walk(reader_);
  const StreetWalk::Visitor visit = [&](const StreetWalk::Meeting& met) {
    if (IsSameRoad(met.address, query.name, false)) return StreetWalk::Step::Follow;
    const std::string* const name = findStreetName(met.address, isWanted);
    const Db::RoadAdmin* const side =
        name && !name->empty() ? met.address->GetAdminLeft() : nullptr;
    if (const auto junction = side ? walk.junctionOf(met) : std::nullopt)
      crossings.insert(
          {{query.name, firstOf(preferredAreasOf(side)).value_or(Admin())}, *name, *junction});
    return StreetWalk::Step::Pass;
  };
  for (const FeatureId& road : RoadsOf(street)) walk.bothWays(road, visit);
}

}  // namespace micro
