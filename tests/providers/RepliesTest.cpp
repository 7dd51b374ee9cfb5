// What the replies about traffic and buildings tell a tile.
#include <gtest/gtest.h>

#include "messages/map/map.traffic.pb.h"
#include "providers/QzBuildingModel.pb.h"
#include "providers/QzGenericLandmarkProxy.h"
#include "providers/QzGenericTrafficHttpProxy.h"
#include "renderer/camera/QzMapTileId.h"
#include "renderer/features/QzMapAnnotationData.h"
#include "renderer/features/QzMapLandmarkData.h"
#include "renderer/proxies/QzMapResourceData.h"
#include "support/Bytes.h"

namespace {

using std::to_string;

// Holds requests until it is told to answer.
struct Files : IQzMapResourceProxy {
  using Request = std::shared_ptr<QzMapResourceData>;

  bool RequestResourceSynchronously(const Request&) override { return false; }
  void RequestResource(const Request& request, int) override { waiting.push_back(request); }
  void CancelRequest(const Request& request) override { std::erase(waiting, request); }

  // Answers only what waits at this moment: the list is swapped for an empty one first, so a
  // request made during the loop waits for the next call. The bytes go in before the result, so
  // whoever acts on the result finds them.
  void answer(const std::string& bytes, eQzMapRequestResult result = eQzMapRequestResult_Complete) {
    for (const Request& request : std::exchange(waiting, {})) {
      request->SetResource(QzMapResource::CopyOf(bytes));
      request->SetRequestResult(result);
    }
  }

  std::vector<Request> waiting;
};

// Notes what it is told, and its results as "=0".
template <class Request>
struct TileText : Request {
  // A tile spans 256 << zoom units, so a higher zoom means larger tiles. The id counts rows the
  // other way, so the row is flipped within the 1 << (17 - zoom) rows there are. Column 5, row 7
  // at zoom 4 gives 5 << 12 = 20480 and (8192 - 1 - 7) << 12 = 33521664.
  TileText(uint32_t column, uint32_t row, uint32_t zoom)
      : id(column << (8 + zoom), ((1 << (17 - zoom)) - 1 - row) << (8 + zoom), zoom, 256) {}

  QzMapTileId GetTileId() const override { return id; }
  void SetRequestResult(eQzMapRequestResult result) override { text += "=" + to_string(result); }

  const QzMapTileId id;
  // Mutable because TrafficText notes a style in a const method.
  mutable std::string text;
};

struct TrafficText : TileText<QzMapTrafficData> {
  using TileText::TileText;

  void NewTrafficFlow(const std::string& key, const std::string& level) override {
    text += key + ":" + level + " ";
  }
  QzMapAnnotationParams GetDefaultAnnotationParams(const std::string& style,
                                                   uint32_t) const override {
    // std::size counts the closing zero, so 19 characters go: the 18 of the prefix and the
    // separator after it. A shorter style would make substr throw.
    text += style.substr(std::size("traffic_annotation"));
    return {};
  }
  void CreateAnnotation(QzMapAnnotationParams params, QzMapPickablePtr) override {
    text += "@" + to_string(params.GetAnnotationLayer()) + " ";
  }
  void ClearAnnotationLayer(eQzMapLayer layer) override { text += "-" + to_string(layer); }
  std::set<eQzMapLayer> RequestedLayers() override { return {}; }
};

TEST(Traffic, NamesLevelsAndIncidents) {
  using namespace com::quilfex::proto::map;
  TrafficResponse reply;
  auto& level = *reply.mutable_dictionary()->add_level_pairs();
  level.set_traffic_level_id(1);
  level.set_traffic_level_str("SLOW");
  // Only level 1 is in the dictionary, so t2 must arrive with an empty level.
  for (const int number : {1, 2}) {
    auto& flow = *reply.add_traffic_flow();
    flow.set_traffic_id("t" + to_string(number));
    flow.set_traffic_level(number);
  }
  for (const char* type : {"Accident", "Event", "Camera Trap", "SPEED TRAP"})
    reply.add_traffic_incident()->set_incident_type(type);
  reply.mutable_traffic_incident(0)->set_incident_severity(Severity_BlockRouting);

  const auto files = std::make_shared<Files>();
  QzGenericTrafficHttpProxy proxy(files);
  proxy.SetTrafficDataBaseURL("B?");
  const auto told = [&](const std::string& bytes, uint32_t zoom = 4,
                        eQzMapRequestResult result = eQzMapRequestResult_Complete) {
    const auto tile = std::make_shared<TrafficText>(5, 7, zoom);
    proxy.RequestTile(tile);
    files->answer(bytes, result);
    return tile->text;
  };
  const std::string good = reply.SerializeAsString();
  const std::string fromAfar = "t1:SLOW t2: -2-3-4accident_block_routing@2 event_unknown@2 ";
  // At zoom 5 both kinds of trap are left out. The flows come first, then the layers are cleared,
  // then the annotations follow.
  EXPECT_EQ(told(good, 5), fromAfar + "=0");
  EXPECT_EQ(told(good), fromAfar + "camera trap@3 speed trap@4 =0");
  // Bytes that do not parse fail without clearing a layer. An empty reply is a valid message with
  // nothing in it, so it clears all three, as NotFound does.
  EXPECT_EQ(told("<html>"), "=1");
  EXPECT_EQ(told(""), "-2-3-4=0") << "the roads are free";
  EXPECT_EQ(told("", 4, eQzMapRequestResult_NotFound), "-2-3-4=2");
  EXPECT_EQ(told("", 4, eQzMapRequestResult_Fail), "=1");
  support::feedDamaged(good, [&](const std::string& bytes) {
    const std::string text = told(bytes);
    // Damaged bytes may still parse, but a failure must come alone, before any flow is told or
    // layer cleared.
    EXPECT_TRUE(text == "=1" || text.ends_with("=0")) << text;
  });
}

struct BuildingText : TileText<QzMapLandmarkData> {
  using TileText::TileText;

  bool IsLandmarksExist(int64_t) override { return false; }
  void NewLandmarks(int64_t) override {}
  void NewModel(const std::string&, double, double, double, const std::string&) override {
    text += "model";
  }
  void AddVertex(float, float, float, float, float) override { text += "."; }
  void AddTexture(QzMapBytes, uint32_t size) override { text += to_string(size); }
  void AddTexture(QzMapBytes, int, int) override {}
  void NewLandmarkRefs() override { references.clear(); }
  void SetLandmarkRef(int a, int b, int c, int d) override { references.emplace_back(a, b, c, d); }
  void FinishLandmarkRefs() override {}
  int LandmarkRefSize() override { return static_cast<int>(references.size()); }
  void RetrieveLandmarkRef(int index, int& a, int& b, int& c, int& d) override {
    std::tie(a, b, c, d) = references.at(index);
  }
  void MutexLock() override {}
  void MutexUnlock() override {}

  std::vector<std::tuple<int, int, int, int>> references;
};

TEST(Buildings, AreFoundThroughTheIndexAndShareTheirBlock) {
  using namespace QzBuildingModelProto;
  BuildingQuadTrees index;
  index.set_zoom(12);
  for (const uint32_t value : {1025, 512}) index.add_xy(value);
  // The root 1025, 512 lies two levels above tile 4101, 2050. As 4101 = 4 * 1025 + 1 and 2050 = 4
  // * 512 + 2, the bits left are 01 for the column and 10 for the row; paired with the column
  // first, they lead through child01, then child10.
  auto& node = *index.add_quadtrees()->mutable_child01()->mutable_child10();
  auto& reference = *node.add_buildingrefs();
  reference.set_zoom(9);
  reference.set_x(3);
  reference.set_y(4);
  reference.set_index(0);
  // A reference without x, y and index must not cause a second request.
  node.add_buildingrefs()->set_zoom(9);
  BuildingBlock block;
  auto& model = *block.add_models();
  model.set_lat(10);
  model.set_lon(20);
  model.set_texture("png");
  // Eight numbers make a vertex: 23 give two, and the seven left over must not become a third.
  model.mutable_vertices()->Resize(2 * 8 + 7, 1);
  const std::string goodIndex = index.SerializeAsString(), goodBlock = block.SerializeAsString();

  const auto files = std::make_shared<Files>();
  QzGenericLandmarkProxy proxy(files);
  const auto ask = [&](uint32_t column = 4101, uint32_t row = 2050, uint32_t zoom = 3) {
    auto tile = std::make_shared<BuildingText>(column, row, zoom);
    proxy.RequestTile(tile);
    return tile;
  };
  proxy.SetLandmarkBaseURL("B");
  EXPECT_EQ(ask()->text, "=1");
  files->answer("no index");
  EXPECT_EQ(ask()->text, "=1");
  files->answer(goodIndex);
  // The first tile would need child10 before child01, the second lies under root column 1026, and
  // the third is larger than the root.
  EXPECT_EQ(ask(4102, 2049)->text + ask(4105)->text + ask(512, 256, 6)->text, "=2=2=2");

  const auto one = ask(), other = ask();
  ASSERT_EQ(files->waiting.size(), 1u);
  EXPECT_EQ(files->waiting[0]->GetResourceName(), "B/block/9/4/3.bin");
  files->answer(goodBlock);
  EXPECT_EQ(one->text + other->text, "model..3=0model..3=0");

  // Setting the URL again makes the proxy fetch the index anew. Which result comes is left open,
  // since damaged bytes can still parse, but the tile must get one.
  const auto expectAResult = [&](const std::string& indexBytes, const std::string& blockBytes) {
    proxy.SetLandmarkBaseURL("B");
    files->answer(indexBytes);
    const auto tile = ask();
    files->answer(blockBytes);
    EXPECT_NE(tile->text.find('='), std::string::npos);
  };
  support::feedDamaged(goodIndex, [&](const auto& bytes) { expectAResult(bytes, goodBlock); });
  support::feedDamaged(goodBlock, [&](const auto& bytes) { expectAResult(goodIndex, bytes); });
}

}  // namespace
