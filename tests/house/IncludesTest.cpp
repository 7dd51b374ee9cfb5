#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <set>
#include <sstream>

namespace {

std::map<std::string, std::set<std::string>> roomTable() {
  std::map<std::string, std::set<std::string>> table;
  std::ifstream file(ROOM_TABLE);
  for (std::string line; std::getline(file, line);) {
    std::istringstream words(line);
    std::string room;
    words >> room;
    table[room].insert(room);
    for (std::string other; words >> other;) table[room].insert(other);
  }
  return table;
}

TEST(Includes, EachRoomIncludesOnlyTheRoomsThatItNames) {
  const auto table = roomTable();
  ASSERT_FALSE(table.empty());
  const std::regex include(R"re(^\s*#\s*include\s*"([^"/]*)(/?)[^"]*")re");
  for (const auto& [room, allowed] : table) {
    const std::filesystem::path folder = std::filesystem::path(SOURCE_FOLDER) / room;
    if (!std::filesystem::exists(folder)) continue;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
      if (entry.path().extension() != ".h" && entry.path().extension() != ".cpp") continue;
      std::ifstream file(entry.path());
      for (std::string line; std::getline(file, line);) {
        std::smatch found;
        if (!std::regex_search(line, found, include)) continue;
        EXPECT_TRUE(found.length(2) == 1 && allowed.count(found[1]))
            << entry.path().string() << ": " << line;
      }
    }
  }
}

}  // namespace
