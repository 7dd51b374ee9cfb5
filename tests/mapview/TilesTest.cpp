// Vector tiles, from the renderer's request to what it is told.
#include <gtest/gtest.h>

#include <future>
#include <sstream>

#include "mapview/sources/SharedVectorDataProxy.h"
#include "messages/map/map.vector.pb.h"
#include "support/Bytes.h"
#include "support/LoneTile.h"
#include "support/MainBus.h"

namespace {

using namespace com::quilfex::proto;
using namespace Qz::Events::Internal;
using namespace Qz::Maps;
using Values = std::vector<int>;

// Of zoom 0, in column 5 and row 3.
const QzMapTileId someTile(5 << 8, 3 << 8, 0, 256);

// Notes all that it is told; places in 1e-5 degree.
class TileText : public QzMapVectorData {
 public:
  TileText() : QzMapVectorData(true, true, true, false, 0) {}

  QzMapTileId GetTileId() const override { return someTile; }
  void NewEdge(const std::string& name, const std::string& type) override {
    text << " edge:" << type << name;
  }
  void AddEdgePoint(double latitude, double longitude, double) override { at(latitude, longitude); }
  void AddLeftTraffic(const std::string& id, uint32_t first, uint32_t count) override {
    text << " left:" << id << first << '+' << count;
  }
  void AddRightTraffic(const std::string& id, uint32_t first, uint32_t count) override {
    text << " right:" << id << first << '+' << count;
  }
  void NewPolygon(const std::string&, const std::string& type) override {
    text << " area:" << type;
  }
  void NewContour() override { text << " ring"; }
  void AddPolygonPoint(double latitude, double longitude, double) override {
    at(latitude, longitude);
  }
  void NewArrow(double lat1, double lon1, double, double lat2, double lon2, double,
                eQzMapArrowStyle style) override {
    text << " arrow:" << style;
    at(lat1, lon1);
    at(lat2, lon2);
  }
  void NewLabel(const std::string& name, const std::string& flat,
                const std::string& standing) override {
    text << " label:" << name << ',' << flat << ',' << standing;
  }
  void AddLabelPoint(double latitude, double longitude, double) override {
    at(latitude, longitude);
  }
  QzMapAnnotationParams GetDefaultAnnotationParams(const std::string& style,
                                                   uint32_t) const override {
    text << " icon:" << style;
    return {};
  }
  void CreateAnnotation(QzMapAnnotationParams params, QzMapPickablePtr) override {
    text << ',' << params.GetText();
    if (params.GetAnnotationType() == eAnnotationType_Screen)
      text << ",screen" << params.GetAnnotationLayer();
    at(params.GetLatitudeDegrees(), params.GetLongitudeDegrees());
  }
  void ClearAnnotationLayer(eQzMapLayer) override {}
  std::set<eQzMapLayer> RequestedLayers() override { return {}; }
  void SetRequestResult(eQzMapRequestResult given) override { ending_.set_value(given); }

  std::optional<eQzMapRequestResult> result(int patienceSeconds = 0) const {
    if (result_.wait_for(std::chrono::seconds(patienceSeconds)) != std::future_status::ready)
      return std::nullopt;
    return result_.get();
  }

  mutable std::ostringstream text;

 private:
  void at(double latitude, double longitude) {
    text << ' ' << latitude * 1e5 << ',' << longitude * 1e5;
  }

  std::promise<eQzMapRequestResult> ending_;
  const std::shared_future<eQzMapRequestResult> result_ = ending_.get_future();
};

template <typename Shape>
Shape& place(Shape* shape, const Values& values) {
  shape->mutable_latlon()->Add(values.begin(), values.end());
  return *shape;
}

// Tiles of one feature. A type of -1 is none; traffic is on the first line.
struct Stretch {
  bool isLeft;
  int first, last;  // a last one of -1 is none
};
VectorMapTile road(int type, const std::vector<Values>& lines,
                   const std::vector<Stretch>& traffic = {}) {
  VectorMapTile tile;
  RoadFeature& feature = *tile.add_rf();
  if (type >= 0) feature.set_roadtype(RoadType(type));
  feature.set_roadname("'A'");
  for (const Values& line : lines) place(feature.add_lines(), line);
  for (const auto& [isLeft, first, last] : traffic) {
    Polyline& line = *feature.mutable_lines(0);
    TfcObj& stretch = isLeft ? *line.add_tfcidleft() : *line.add_tfcidright();
    stretch.set_trafficid("t");
    stretch.set_startidx(first);
    if (last >= 0) stretch.set_endidx(last);
  }
  return tile;
}

VectorMapTile area(AreaType type, const char* code, const std::vector<Values>& rings) {
  VectorMapTile tile;
  AreaFeature& feature = *tile.add_af();
  feature.set_maintype(type);
  feature.set_subtype(code);
  for (const Values& ring : rings) place(feature.add_rings(), ring);
  return tile;
}

VectorMapTile line(LineType type, const char* code) {
  VectorMapTile tile;
  LineFeature& feature = *tile.add_lf();
  feature.set_maintype(type);
  feature.set_subtype(code);
  place(feature.add_lines(), {1, 2, 3, 4});
  return tile;
}

VectorMapTile point(PointType type, const char* code, const Values& values = {1, 2},
                    const char* name = "95", const char* country = nullptr) {
  VectorMapTile tile;
  PointFeature& feature = *tile.add_pf();
  feature.set_maintype(type);
  if (code) feature.set_subtype(code);
  feature.set_name(name);
  if (country) feature.set_country(country);
  if (type == PointType_RoadName)
    place(feature.mutable_spline(), values);
  else
    place(&feature, values);
  return tile;
}

struct Case {
  VectorMapTile tile;
  const char* told;
  const char* dataSet = "device";
};

std::vector<Case> cases() {
  return {
      {{}, ""},
      {road(1, {{10, 20, 10, 20, 30, 20, 7}}), " edge:highway'A' 10,20 30,20"},
      {road(4, {{100, 200, 0, 0, 10, -10}}), " edge:smallstreet'A' 10,20 10,20 11,19", ""},
      {road(3, {{1, 2, 3, 4}, {3, 4, 5, 6}, {9}}),
       " edge:street'A' 1,2 3,4 edge:street'A' 3,4 5,6"},
      {road(80, {{1, 2}}), " edge:'A' 1,2"},
      {road(-1, {{1, 2, 3, 4}}), ""},
      // Traffic counts the points of the tile, the dropped one too.
      {road(2, {{1, 1, 1, 1, 2, 2, 3, 3}},
            {{false, 0, 2}, {true, 2, 3}, {true, 0, 1}, {true, 3, 0}, {true, 0, -1}, {true, 1, 9}}),
       " edge:arterial'A' 1,1 2,2 3,3 left:t1+1 left:t0+2 right:t0+1"},
      {road(2, {{}}, {{true, 0, 1}}), ""},

      {area(AreaType_Water, "", {{1, 1, 1, 1, 5, 9, 9, 1}, {9}, {2, 2}}),
       " area:water ring 1,1 1,1 5,9 9,1 ring 2,2"},
      {area(AreaType_Building, "200000028", {{10, 10, 10, 0}, {30, 30}}),
       " area:industrial_harbor_area ring 1,1 2,1 ring 3,3", ""},
      {area(AreaType_Building, "1", {{}}), " area:building"},
      {area(AreaType_Unknown, "", {{1, 2}}), ""},
      {area(AreaType_BuiltUp, "", {{1, 2}}), ""},
      {area(AreaType_Park, "", {}), ""},

      {line(LineType_Railway, "86010031"), " edge:metro_38 1,2 3,4"},
      {line(LineType_Railway, ""), " edge:rail 1,2 3,4"},
      {line(LineType_Border, "909996"), " edge:stateborder 1,2 3,4"},
      {line(LineType_4, "909996"), " edge: 1,2 3,4"},

      {point(PointType_RoadName, "a", {1, 2, 3, 4}),
       " label:95,flat_labels.arterial,billboard_labels.default 1,2 3,4"},
      {point(PointType_RoadShield, "f.a", {1, 2}, "95", ""),
       " icon:annotations.highway_USA_2,95 1,2"},
      {point(PointType_RoadShield, "f.c", {1, 2}, "123456789", "DE"),
       " icon:annotations.highway_DEC_7,123456789 1,2"},
      {point(PointType_RoadShield, "f.h", {1, 2}, "9", "DE"),
       " icon:annotations.highway_HK_1,9 1,2"},
      {point(PointType_RoadShield, "f.x", {1, 2}, "9", "DE"), ""},
      {point(PointType_RoadShield, "f.a"), ""},
      {point(PointType_LineSymbol, "", {10, 20, 10, 10, 10, 10}), " arrow:0 1,2 3,4", ""},
      {point(PointType_LineSymbol, "t", {1, 2, 3, 4}), " arrow:2 1,2 3,4"},
      {point(PointType_LineSymbol, "", {1, 2, 3}), ""},
      {point(PointType_AreaLabel, "w"), " label:95,flat_labels.water, 1,2"},
      {point(PointType_PlaceLabel, "5.1"), " icon:city_annotations.capital_city_large,95 1,2"},
      {point(PointType_PlaceLabel, "6.1"), " icon:city_annotations.city,95 1,2"},
      {point(PointType_PlaceOfInterest, "7311"),
       " icon:poi_annotations.petrol_station,95,screen0 1,2"},
      {point(PointType_PlaceOfInterest, "7312"), " icon:poi_annotations.default,95,screen0 1,2"},
      {point(PointType_PlaceOfInterest, nullptr), ""},
      {point(PointType_RegionLabel, "s"), " label:95,flat_labels.state, 1,2"},
      {point(PointType_8, "s"), ""},
  };
}

TEST(Tiles, AreToldFeatureByFeature) {
  for (int number = 0; const auto& [tile, told, dataSet] : cases()) {
    SCOPED_TRACE(number++);
    const auto request = std::make_shared<TileText>();
    VectorMapTileRequest(request).Decode({0, std::make_shared<VectorMapTile>(tile), dataSet});
    EXPECT_EQ(request->text.str(), told);
    EXPECT_EQ(request->GetVersion().value_or(""), dataSet);
    EXPECT_EQ(request->result(), eQzMapRequestResult_Complete);
  }
}

// Into the renderer's own request, so that its builders meet the damage too.
TEST(Tiles, ThatAreDamagedAreBuiltAsFarAsTheyGo) {
  const support::LoneTile lone(QzMapTileId(1 << 24, 1 << 24, 0, 256));
  for (const Case& test : cases()) {
    support::feedDamaged(test.tile.SerializeAsString(), [&](const std::string& bytes) {
      const auto tile = std::make_shared<VectorMapTile>();
      if (!tile->ParseFromString(bytes)) return;
      VectorMapTileRequest(lone.request()).Decode({0, tile, test.dataSet});
      EXPECT_FALSE(lone.services.renderQueue->popAll().empty());
    });
  }
}

TEST(Tiles, AreNamedWithRowsFromTheNorth) {
  const uint64_t id = QzMapDataTileId(someTile).GlobalID();
  EXPECT_EQ(id, (5u << 24) | ((1u << 17) - 4));
  EXPECT_EQ(QzMapDataTileId(id, 0, 256), someTile);
}

TEST(Tiles, ReachEveryRequestThatStillWantsThem) {
  const auto adapter = std::make_shared<SharedThreadMapAdapter>(2);
  auto oldEngine = std::make_unique<SharedVectorDataProxy>(adapter);
  SharedVectorDataProxy proxy(adapter);
  oldEngine.reset();

  support::Recorder<GetMapTile> asked;
  support::Recorder<CancelMapTile> withdrawn;
  const auto ask = [&] {
    auto request = std::make_shared<TileText>();
    proxy.RequestTile(request);
    support::deliverAll();
    return request;
  };
  const auto answer = [&](int zoom) {
    support::publish(MapTileResponse{zoom, {{asked.seen.back().tileIds.at(0), nullptr, ""}}});
  };

  const auto cancelled = ask();
  proxy.CancelRequest(cancelled);
  answer(0);
  EXPECT_EQ(withdrawn.seen.size(), 1u);

  const auto failed = ask(), failedToo = ask();
  answer(1);
  support::publish(GetMapTileError{1, asked.seen.back()});
  EXPECT_EQ(failed->result(), eQzMapRequestResult_Fail);
  EXPECT_EQ(failedToo->result(), eQzMapRequestResult_Fail);

  // As of two views, and of one that has been closed.
  const auto ofOneView = ask(), withdrawnByOne = ask(), ofAnother = ask();
  proxy.CancelRequest(withdrawnByOne);
  EXPECT_EQ(withdrawn.seen.size(), 1u) << "the others still want the tile";
  answer(0);
  EXPECT_EQ(ofOneView->result(30), eQzMapRequestResult_Complete);
  EXPECT_EQ(ofAnother->result(30), eQzMapRequestResult_Complete);
  EXPECT_EQ(withdrawnByOne->result(), std::nullopt);
  EXPECT_EQ(cancelled->result(), std::nullopt);
}

}  // namespace
