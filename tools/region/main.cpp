/*
 * Makes a map database from a drawing in a text file or from a town of a given size, then prints
 * how many roads, streets and places it holds. main picks the way by the number of arguments and
 * hands a region::MadeRegion to report, which turns its error text into the exit code. A failure
 * ends with 1, wrong usage with 2.
 */
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "region/Maker.h"
#include "region/Town.h"

namespace {

const char* const Usage = R"(usage: make_region DRAWING FOLDER
       make_region --town COLUMNSxROWS FOLDER
Writes a map database and the files beside it: a region drawn in a text file, or a town of any size.
)";

int report(const region::MadeRegion& made) {
  if (!made.error().empty()) {
    std::fprintf(stderr, "make_region: %s\n", made.error().c_str());
    return 1;
  }
  std::printf("%s: %u roads, %u streets, %u places\n", made.groupPath().c_str(), made.count("RF"),
              made.count("ST"), made.count("PF"));
  return 0;
}

}  // namespace

int main(int count, char** arguments) {
  region::Options options;
  options.index = region::Index::Deep;
  std::error_code ignored;
  // The folder is the last argument in both forms, so this can run before the form is known.
  if (count >= 3) std::filesystem::create_directories(arguments[count - 1], ignored);

  region::Town town;
  // A size like 5x9 is parsed but fails isValid; with four arguments it then ends at the usage
  // text.
  if (count == 4 && std::strcmp(arguments[1], "--town") == 0 &&
      std::sscanf(arguments[2], "%ux%u", &town.columns, &town.rows) == 2 && town.isValid()) {
    options.shortcuts = true;
    return report(region::MadeRegion(town.make(), arguments[3], options));
  }
  if (count != 3) {
    std::fputs(Usage, stderr);
    return 2;
  }
  std::ifstream file(arguments[1], std::ios::binary);
  if (!file) {
    std::fprintf(stderr, "make_region: cannot read %s\n", arguments[1]);
    return 1;
  }
  const std::string drawing{std::istreambuf_iterator<char>(file), {}};
  return report(region::MadeRegion(drawing, arguments[2], options));
}
