#include <gtest/gtest.h>

#include <cctype>
#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <set>
#include <sstream>

#include "support/Folders.h"

namespace {

namespace fs = std::filesystem;

// Members that keep their form in any class: the containers' and the bus's, then those whose names
// are known outside.
const std::set<std::string> fixedNames = [] {
  std::istringstream names(R"(
    begin end size length data empty c_str lower_bound upper_bound handle

    asctime bGPSJump bMppLogOn bMppOn bNeedReTiles bTi_sync_Coord b_Route_TopoTree b_Tile_TopoTree
    b_Tile_sync_Route buildSegmentEdges calcEarthBoundBoxOfTile calcFOV calcGlobalCenterByIndex
    calcGlobalXIndex calcGlobalYIndex calcIndexRange clock collide2D collide3D collideWithNear
    collideZPaint computeGlobal computeLat ctime cull2D cull3D debug difftime earthLatToGlobal
    earthLonToGlobal edge_index flushLogBuffer formatLogContent g_bWalkable getCurretTime
    getFirstChars getFirstPinyin getHomophone getStateName getTimeTicket get_length get_pinyin
    globalLatToEarth globalLonToEarth globalToQuadCoord gmtime handleNetworkStatusEvent
    handleUTurns ignoredBits int32ToStr invert isForward isValid localtime log_debug log_error
    log_info m_mutex mktime null odDistance pNode pointToTileID point_index range readInt retry
    roadIds route_index segment_index size_tToStr solutionType strftime tileIdToPoint time
    timeInMs toLatLonHeight toString to_buffer type uint32_tToStr uint64_tToStr update writeInt
    writeLogToBuffer)");
  // Splits at white space, so line breaks and blank lines in the list do not matter.
  return std::set<std::string>(std::istream_iterator<std::string>(names), {});
}();

// The indent is that of the line that opens the class. A later name of the same form replaces the
// earlier one, since one example is enough for the message.
struct Class {
  std::string name, indent;
  std::map<std::string, std::string> members;  // one for each form of names
};

// Takes a line on which a member is declared.
void readMember(const std::string& line, Class& in) {
  // Takes the first name directly before a parenthesis that follows a space, * or &, so in "int
  // size() { return count(); }" it is size. The ~ stays outside the name, which makes a destructor
  // look like a constructor.
  static const std::regex function(R"((?:^|[\s*&])~?(\w+)\()");
  // The name may be followed by array bounds and an initial value: "int sums_[4] = {};" gives
  // sums_.
  static const std::regex field(R"((\w+)(?:\[[^\]]*\])*(?: = .*|\{.*)?;)");
  // Applied to plain names alone. A parenthesis anywhere in the line rules it out, as in a field
  // of type std::function<void()>.
  static const std::regex noField(R"(^ *(?:enum|friend|static|struct|using) |\()");
  static const std::set<std::string> words{"bool", "decltype", "sizeof", "void"};
  std::smatch found;
  if (std::regex_search(line, found, function)) {
    const std::string name = found[1];
    // Constructors and destructors bear the class's name and say nothing about its style.
    if (name == in.name || words.count(name) || fixedNames.count(name)) return;
    in.members[std::isupper(name[0]) ? "Function" : "function"] = name;
  } else if (std::regex_search(line, found, field)) {
    const std::string name = found[1];
    // The prefix is tested first, so a name with both m_ and a final underscore counts as m_field.
    if (name.starts_with("m_"))
      in.members["m_field"] = name;
    else if (name.ends_with("_"))
      in.members["field_"] = name;
    else if (!std::regex_search(line, noField) && !fixedNames.count(name))
      in.members["field"] = name;  // public, as a rule
  }
}

// The classes of a file, as clang-format lays them out.
std::vector<Class> classesOf(const fs::path& path) {
  // A semicolon later in the line rules out forward declarations and classes written on one line.
  // Of a qualified name the last part is kept.
  static const std::regex head(R"(^( *)(?:class|struct) (?:\w+::)*(\w+)[^;]*$)");
  std::vector<Class> open, classes;
  std::ifstream file(path);
  std::smatch found;
  for (std::string line; std::getline(file, line);) {
    // Without a comment find() gives npos, and min() then leaves the line whole.
    line.resize(std::min(line.find("//"), line.size()));
    if (std::regex_search(line, found, head)) {
      // Open classes form a stack, so a nested class collects its own members until its brace
      // closes, and then the outer one goes on.
      open.push_back({found[2], found[1], {}});
    } else if (!open.empty() && line.starts_with(open.back().indent + "}")) {
      classes.push_back(open.back());
      open.pop_back();
    } else if (!open.empty() && line.find_first_not_of(' ') == open.back().indent.size() + 2) {
      readMember(line, open.back());
    }
  }
  return classes;
}

TEST(Names, OneHandInOneClass) {
  for (const auto& entry : fs::recursive_directory_iterator(support::sourcePath("src"))) {
    if (entry.path().extension() != ".h" && entry.path().extension() != ".cpp") continue;
    for (Class& each : classesOf(entry.path())) {
      // field_ and field may stand together in one class, as private and public fields do; m_field
      // excludes both.
      for (const auto& [one, other] :
           {std::pair{"Function", "function"}, {"m_field", "field_"}, {"m_field", "field"}}) {
        EXPECT_FALSE(each.members.count(one) && each.members.count(other))
            << entry.path().filename() << ": " << each.name << " has " << each.members[one]
            << " and " << each.members[other];
      }
    }
  }
}

}  // namespace
