/*
 * Builds the feature sets of a region in fixed stages. First a box is made for each feature, and
 * file() turns the boxes of a type into keys and a filing. When all types are filed, numberSets()
 * gives out the ids, and then the column functions run, which may look up any other set through
 * find(). Sets whose features were cut get their piece column last. Columns added earlier could
 * store ids that are not yet known.
 */
#include "region/Sets.h"

#include <algorithm>

#include "region/Pieces.h"

namespace region {
namespace {

// Keeps the order, so that box i belongs to item i. The column writers use the same numbers to
// find their items.
template <typename Items, typename ToBox>
std::vector<Box> boxesOf(const Items& items, ToBox toBox) {
  std::vector<Box> boxes;
  boxes.reserve(items.size());
  for (const auto& item : items) boxes.push_back(toBox(item));
  return boxes;
}

template <typename Points>
Box boxAround(const Points& points) {
  Box box;
  for (const Point& point : points) box.extend(point);
  return box;
}

std::vector<Area> largeAreas(const Region& region, double leastMetres) {
  std::vector<Area> large;
  for (const Area& area : region.areas) {
    // The size of an area is the diagonal of the box around its first ring, so a limit of 0 keeps
    // them all. An area without rings makes at() throw.
    const Box box = boxAround(area.rings.at(0));
    if (distance({box.west, box.south}, {box.east, box.north}) >= leastMetres)
      large.push_back(area);
  }
  return large;
}

// Which roads lie east of the middle one.
std::vector<bool> easternHalf(const std::vector<Box>& roads) {
  std::vector<int32_t> places;
  for (const Box& road : roads) places.push_back(road.centre().x);
  // For an even count this is the lower middle: of the centres 10, 20, 30, 40 it is 20, and 30 and
  // 40 lie east. Roads level with the middle stay in the west, so if all share one x, none is
  // east.
  const auto middle = places.begin() + static_cast<ptrdiff_t>((places.size() - 1) / 2);
  std::ranges::nth_element(places, middle);
  std::vector<bool> isEast;
  for (const Box& road : roads) isEast.push_back(road.centre().x > *middle);
  return isEast;
}

}  // namespace

Sets::Sets(const Region& region, const Options& options) : keyBox_(region.bounds()) {
  const Index index = options.index;
  // Features are cut only for two kinds of index and with a limit of points. Otherwise the list is
  // empty, and the type gets no piece column.
  const auto piecesOf = [&](const auto& items) {
    const bool isCut = options.piecePoints > 0 && (index == Index::Deep || index == Index::Blocks);
    return isCut ? cut(items, keyBox_, options.piecePoints) : std::vector<Piece>();
  };
  // These boxes are used again for the streets, the main roads and the shortcuts, which are all
  // made of roads.
  const std::vector<Box> roads =
      boxesOf(region.roads, [&](const Road& road) { return boxAround(region.shape(road)); });
  const std::vector<Box> streets = boxesOf(region.roadsOfStreets(), [&](const auto& list) {
    Box box;
    for (const uint32_t road : list) box.extend(roads[road]);
    // A street without roads has nothing to extend its box. It takes the centre of the key box, so
    // that it can be keyed and the streets after it keep their numbers.
    if (list.empty()) box.extend(keyBox_.centre());
    return box;
  });
  const auto at = [](const auto& item) { return boxAround(std::initializer_list<Point>{item.at}); };
  // Each admin must have its centre by now, as it is read without a test.
  const auto centre = [](const Admin& a) {
    return boxAround(std::initializer_list<Point>{*a.centre});
  };

  // This is the one call that can split its features in two, and it does so only with twoFiles.
  file("RF", FeatureSet::Lines, index, roads, {},
       options.twoFiles ? easternHalf(roads) : std::vector<bool>());
  file("ST", FeatureSet::Boxes, index, streets);
  file("AD", FeatureSet::Boxes, index,
       boxesOf(region.admins, [](const Admin& a) { return a.box; }));
  // Its points count from the corner of their cell: with one cell for all, that is known here.
  file("CC", FeatureSet::Points, Index::Flat, boxesOf(region.admins, centre));
  file("PF", FeatureSet::Points, index, boxesOf(region.places, at));
  const auto outside = [](const Area& area) { return boxAround(area.rings.at(0)); };
  const auto along = [](const LineLabel& label) { return boxAround(label.line); };
  for (const AreaScale& scale : areaScales) {
    // The list is kept by type because leaving out small areas changes the numbers: item 5 of AF_9
    // need not be item 5 of the region. Items of these sets must be looked up through areas().
    const std::vector<Area>& shown = areas_[scale.type] = largeAreas(region, scale.leastMetres);
    file(scale.type, FeatureSet::Areas, index, boxesOf(shown, outside), piecesOf(shown));
  }
  file("SB", FeatureSet::Areas, index, boxesOf(region.states, outside));
  file("LF", FeatureSet::Lines, index,
       boxesOf(region.lines, [](const Line& line) { return boxAround(line.points); }),
       piecesOf(region.lines));
  file("IRF", FeatureSet::Lines, index,
       boxesOf(region.mainRoads(), [&](uint32_t road) { return roads[road]; }));
  file("LLF", FeatureSet::Lines, index, boxesOf(region.lineLabels, along));
  file("SPF", FeatureSet::Lines, index, boxesOf(region.curvedLabels, along));
  if (!region.province.empty())
    file("Province", FeatureSet::Areas, index, {boxAround(region.outline())});
  file("PLF", FeatureSet::Points, index, boxesOf(region.labels, at));
  file("AirPort", FeatureSet::Points, index, boxesOf(region.airports, at));
  file("CAM", FeatureSet::Points, index, boxesOf(region.cameras, at));

  file("ZipCenter", FeatureSet::Points, index, boxesOf(region.admins, centre));
  if (options.shortcuts) {
    // Kept as a member, since the shortcut columns read the levels and the up links from it later.
    shortcuts_ = std::make_unique<Shortcuts>(region);
    for (uint32_t level = Shortcuts::lowestLevel; level <= Shortcuts::highestLevel; ++level)
      file(shortcutType(level), FeatureSet::Lines, index,
           boxesOf(shortcuts_->level(level), [&](const Shortcut& shortcut) {
             Box box;
             for (const Shortcut::Part& road : shortcut.roads) box.extend(roads[road.edge]);
             return box;
           }));
  }

  // Must stand after the last call of file(), as the ids depend on which sets exist, and before
  // the first column, as linkUp() copies ids into the records.
  numberSets();
  // A type may have several rows, which run in this order. Rows whose type has no set are passed
  // over.
  const std::pair<const char*, AddColumns*> columns[] = {{"RF", addRoadColumns},
                                                         {"RF", addAddressColumn},
                                                         {"RF", addGuidanceColumns},
                                                         {"ST", addStreetColumns},
                                                         {"AD", addAdminColumns},
                                                         {"CC", addCentreColumns},
                                                         {"PF", addPlaceColumns},
                                                         {"AF", addAreaColumns},
                                                         {"AF_3", addAreaColumns},
                                                         {"AF_6", addAreaColumns},
                                                         {"AF_9", addAreaColumns},
                                                         {"SB", addStateColumns},
                                                         {"LF", addLineColumns},
                                                         {"IRF", addMainRoadColumns},
                                                         {"PLF", addLabelColumns},
                                                         {"LLF", addLineLabelColumns},
                                                         {"SPF", addCurvedLabelColumns},
                                                         {"Province", addProvinceColumns},
                                                         {"CAM", addCameraColumns},
                                                         {"AirPort", addAirportColumns},
                                                         {"AirPort", addAirportAdminColumns},
                                                         {"ZipCenter", addZipCentreColumns},
                                                         {"SC_2", addShortcutColumns},
                                                         {"SC_3", addShortcutColumns},
                                                         {"SC_4", addShortcutColumns},
                                                         {"SC_5", addShortcutColumns}};
  for (const auto& [type, add] : columns)
    if (const auto found = sets_.find(type); found != sets_.end())
      add(region, *this, found->second);
  for (auto& [type, set] : sets_)
    if (!set.pieces.empty()) addPieceColumn(set);
}

// In the order of the files: the main one, that of the eastern roads, that of the provinces.
void Sets::numberSets() {
  // The map is sorted by type, so the ids follow the names: AD, AF and AF_3 get 0, 1 and 2 if all
  // are there. With 20 sets besides Province and the roads split, those sets get 0 to 19, the
  // second half of RF gets 20 and Province 21. A new type shifts the ids of those behind it.
  uint16_t id = 0;
  for (auto& [type, set] : sets_)
    if (type != "Province") set.id = id++;
  if (hasTwoRoadSets()) sets_.at("RF").secondId = id++;
  if (const auto found = sets_.find("Province"); found != sets_.end()) found->second.id = id;
}

// The pointer stays valid when other types are added, because entries of a map do not move.
const FeatureSet* Sets::find(const std::string& type) const {
  const auto found = sets_.find(type);
  return found == sets_.end() ? nullptr : &found->second;
}

void Sets::file(const std::string& type, FeatureSet::Kind kind, Index index,
                const std::vector<Box>& boxes, std::vector<Piece> pieces,
                std::vector<bool> isInSecond) {
  // Without features no entry is made, so find() gives null and the later stages skip the type.
  if (boxes.empty()) return;
  FeatureSet& set = sets_[type];
  set.type = type;
  set.kind = kind;
  // There is one key for each box, in the same order. The pieces are filed with these keys first,
  // and only then moved into the set.
  std::vector<uint32_t> keys = keyBox_.keys(index, boxes);
  filePieces(pieces, keys);
  set.filing = Filing(index, keys, std::move(isInSecond));
  set.pieces = std::move(pieces);
  for (const Box& box : boxes) set.bounds.extend(box);
  set.bounds.widen(100);  // a set must have an extent to be found
}

}  // namespace region
