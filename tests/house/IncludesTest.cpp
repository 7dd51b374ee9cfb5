/*
 * Holds the source folders to the layers declared for them in rooms.txt of the build folder. That
 * table is read anew in each test and compared with the quoted includes found by scanning the .h
 * and .cpp files under src. One test looks at includes between rooms, the other at includes within
 * a room, where a lower floor may include from a higher one just by a declared reach. Reaches that
 * are no longer used fail too, so the table cannot grow stale.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <set>
#include <sstream>

#include "support/Folders.h"

namespace {

namespace fs = std::filesystem;

// What an add_room line says.
struct Room {
  // The room itself need not be listed.
  std::set<std::string> depends;
  std::vector<std::string> floors;                        // the lowest first
  std::set<std::pair<std::string, std::string>> reaches;  // floor, header

  // The number of floors for a folder that is none.
  size_t levelOf(const std::string& floor) const {
    return std::find(floors.begin(), floors.end(), floor) - floors.begin();
  }
};

// A line holds a room, a kind and the kind's words, and several lines for one room add up. "a
// reach low high/x.h" lets floor low of room a include high/x.h. A reach with fewer than two words
// throws.
std::map<std::string, Room> roomTable() {
  std::map<std::string, Room> table;
  std::ifstream file(support::buildPath("rooms.txt"));
  for (std::string line; std::getline(file, line);) {
    std::istringstream stream(line);
    std::string name, kind;
    stream >> name >> kind;
    const std::vector<std::string> words(std::istream_iterator<std::string>(stream), {});
    Room& room = table[name];
    if (kind == "depends") room.depends.insert(words.begin(), words.end());
    if (kind == "reach") room.reaches.emplace(words.at(0), words.at(1));
    if (kind == "floors") {
      room.floors = words;
      // Files directly in the room's folder form the floor ".". Unless the line places it
      // elsewhere it becomes the highest, so these files may include from every named floor.
      if (room.levelOf(".") == words.size()) room.floors.emplace_back(".");
    }
  }
  return table;
}

// `#include "room/header"` in a file, whose path starts below its own room.
struct Include {
  std::string file, room, header;
};

// "a/b/c.h" gives room a and header b/c.h. A name without a slash, as "x.h", lands in room with an
// empty header, so the first test reports it unless a room has that name. Includes in angle
// brackets do not match.
std::vector<Include> includesOf(const std::string& room) {
  static const std::regex pattern(R"re(^\s*#\s*include\s*"([^"/]*)/?([^"]*)")re");
  std::vector<Include> includes;
  const fs::path folder = support::sourcePath("src/" + room);
  // The directory iterator would throw on a missing folder.
  if (!fs::exists(folder)) return includes;
  for (const auto& entry : fs::recursive_directory_iterator(folder)) {
    if (entry.path().extension() != ".h" && entry.path().extension() != ".cpp") continue;
    std::ifstream file(entry.path());
    std::smatch found;
    for (std::string line; std::getline(file, line);) {
      if (line.find('#') != std::string::npos && std::regex_search(line, found, pattern))
        includes.push_back({entry.path().lexically_relative(folder), found[1], found[2]});
    }
  }
  return includes;
}

// "low/deep/x.h" is on floor low, "x.h" on floor ".".
std::string floorOf(const std::string& path) {
  const size_t slash = path.find('/');
  return slash == std::string::npos ? "." : path.substr(0, slash);
}

TEST(Includes, EachRoomIncludesOnlyTheRoomsThatItNames) {
  const auto table = roomTable();
  // With an empty table the loop would check nothing and the test would pass.
  ASSERT_FALSE(table.empty());
  for (const auto& [name, room] : table) {
    for (const Include& include : includesOf(name)) {
      EXPECT_TRUE(include.room == name || room.depends.count(include.room))
          << name << "/" << include.file << " includes " << include.room << "/" << include.header;
    }
  }
}

TEST(Includes, NoFloorReachesUpwardsUnlessItsRoomSaysWhy) {
  for (const auto& [name, room] : roomTable()) {
    // Starts with all declared reaches and loses those that an include needs; what is left is
    // reported at the end.
    auto unusedReaches = room.reaches;
    std::set<std::string> unnamedFolders;
    for (const Include& include : includesOf(name)) {
      if (include.room != name) continue;
      const std::string from = floorOf(include.file), to = floorOf(include.header);
      for (const std::string& floor : {from, to})
        if (room.levelOf(floor) == room.floors.size()) unnamedFolders.insert(floor);
      // With floors low, high and ".", the levels are 0, 1 and 2: high may include low, but low
      // needs a reach for high. An unnamed folder is reported once below instead of for each
      // include.
      if (unnamedFolders.count(to) || room.levelOf(to) <= room.levelOf(from)) continue;
      unusedReaches.erase({from, include.header});
      EXPECT_TRUE(room.reaches.count({from, include.header}))
          << name << "/" << include.file << " reaches up to " << include.header;
    }
    for (const std::string& folder : unnamedFolders)
      ADD_FAILURE() << name << "/" << folder << " is not among the room's FLOORS";
    for (const auto& [floor, header] : unusedReaches)
      ADD_FAILURE() << name << "/" << floor << " no longer needs its reach to " << header;
  }
}

}  // namespace
