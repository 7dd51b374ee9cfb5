#include "mapview/HostMap.h"
#include "support/Folders.h"

namespace mapview {
namespace {

using Shaders = HostMap;

TEST_F(Shaders, AreKeptCompiledWhereTheHostAsksForIt) {
  namespace fs = std::filesystem;
  for (const std::string name : {"shaders", "config", "textures"})
    fs::copy(support::resourcePath(name), folder.path(name));
  Qz::Foundation::SimpleFileSystem::SetDataStoragePath(folder.path());
  const auto keepsBinaries = [&] {
    open();
    EXPECT_TRUE(shows(highway));
    return std::any_of(fs::directory_iterator(folder.path("shaders")), {},
                       [](const auto& file) { return file.path().extension() == ".glslo"; });
  };
  EXPECT_FALSE(keepsBinaries());

  support::writeFile(folder.path("config/own.json"), R"({"precompile_if_available": true})");
  service->CreateAndInitMapEngine("own.json");
  EXPECT_TRUE(keepsBinaries());
  EXPECT_TRUE(keepsBinaries()) << "drawn from them";
}

}  // namespace
}  // namespace mapview
