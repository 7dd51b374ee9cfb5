/*
 * Draws a small region, writes it to disk as a map, opens it through OrvikDataset and compares
 * what OrvikReader returns with what was drawn. The same map then serves the other way: image
 * values fill themselves from its features with FromFeature. The fixture goes the whole path in
 * its constructor, so a test starts with an open reader. The road attributes that FromFeature
 * draws on come from columns set by addSources, three of them read by small plugins made here and
 * registered before the group file is opened.
 */
#include <gtest/gtest.h>

#include "foundation/util/MD5.h"
#include "mapdb/attributes/AttrCameraInfoComp.h"
#include "mapdb/attributes/AttrImgPoi.h"
#include "mapdb/attributes/AttrImgRoad.h"
#include "mapdb/attributes/AttrPlugin.h"
#include "mapdb/attributes/AttrRoad.h"
#include "mapdb/files/OrvikEnv.h"
#include "mapdb/plugins/PluginTable.h"
#include "mapdb/plugins/Registry.h"
#include "mapdb/plugins/names/Packing.h"
#include "mapdb/query/OrvikDataset.h"
#include "mapdb/query/OrvikReader.h"
#include "region/Database.h"
#include "region/Drawing.h"
#include "support/TemporaryFolder.h"

// What the map reads of a made region, and what a writer of map images takes from it.
namespace {

using namespace name_packing;

// A class of a road in one byte.
template <typename Value, typename Family>
class RoadByte : public AttrValueOf<Value, Family> {
 public:
  // Takes the eight bits before it looks at value, so a call with null still moves past the
  // record. It reports success whatever the byte holds.
  static bool Walk(const AttrContext<NoCommonData>&, BitSpan& bits, RoadByte* value) {
    const uint32_t number = bits.read(8);
    if (value) value->number_ = static_cast<uint8_t>(number);
    return true;
  }
  void Clear() { number_ = 0; }

 protected:
  uint8_t number_ = 0;
};
// The encoding name and version here must match those that addSources gives for the column DF, or
// the stored byte finds no plugin to read it.
struct MadeFlow : RoadByte<MadeFlow, AttrDF> {
  static constexpr AttrEncoding attrEncoding{"MadeFlow", 1, "DF"};
  uint32_t GetDirection() const override { return number_; }
  bool IsThroughTraffic() const override { return true; }
  bool IsHov() const override { return false; }
};
struct MadeType : RoadByte<MadeType, AttrRoadType> {
  static constexpr AttrEncoding attrEncoding{"MadeType", 1, "RT"};
  uint8_t GetType() const override { return number_; }
  const char* GetCountry() const override { return nullptr; }
};
struct MadeSubType : RoadByte<MadeSubType, AttrRoadSubType> {
  static constexpr AttrEncoding attrEncoding{"MadeSubType", 1, "RST"};
  uint8_t GetType() const override { return number_; }
};

class RegionImageTest : public testing::Test {
 protected:
  // The order matters. The group file is made from the bytes of the data file and from the same
  // sets, so a change to the region or its columns has to come before dataFile is called.
  RegionImageTest() {
    EXPECT_EQ(region::readDrawing(R"(
        A----B----C----D

        road AB "OAK STREET"
        road BC "ELM STREET"
        road CD "ELM STREET"
        label A "SPRINGTOWN")",
                                  region_),
              "");
    const region::Point at = region_.nodes[0];
    region_.labels[0].country = "USA";
    region_.areas.push_back({{{at, {at.x + 900, at.y + 900}, {at.x + 900, at.y}}}, "PARK"});
    region_.cameras.push_back({at, 90, 50});
    sets_.emplace(region_, region::Index::Flat, false);
    addSources(sets_->edit("RF"));

    const std::string data = region::dataFile(*sets_);
    support::writeFile(folder_.path("demo.orvik"), data);
    support::writeFile(folder_.path("demo.grp"),
                       withSourceNames(region::groupFile("demo.orvik", data, *sets_)));
    for (const RegisterAttrImpl& plugin :
         {RegisterAttrImpl::Of<AttrImpl<MadeFlow>>(), RegisterAttrImpl::Of<AttrImpl<MadeType>>(),
          RegisterAttrImpl::Of<AttrImpl<MadeSubType>>()})
      environment_->GetAttrMgr().Register(&plugin);
    dataset_.emplace(environment_);
    EXPECT_EQ(dataset_->OpenGrpFile(folder_.path("demo.grp"), ORVIK_OPEN_MODE::File), 0u)
        << dataset_->GetLastErrorInfo().GetLastErrorDetail();
    reader_ = dataset_->GetOrvikReader();
  }
  // The dataset was made with the environment, so it goes first; reader_ comes from the dataset
  // and must not be used after that.
  ~RegionImageTest() override {
    dataset_.reset();
    environment_->Release();
  }

  // The attributes that drawing attributes are made from. The first road has all, the second lacks
  // one, the third has none.
  static void addSources(region::FeatureSet& roads) {
    const auto number = [](uint32_t value, unsigned bits) {
      return [=](region::Bytes& out, uint32_t) { out.bits(value, bits); };
    };
    roads.columns.clear();
    roads.add("DF", "MadeFlow", 1, number(2, 8));
    roads.add("FC", "DisplayClass", 0x3000000, number(5, 8));
    roads.add("Speed Category", "Speed", 0x3000000, number(35, 8));  // m/s, category 1
    roads.add("RT", "MadeType", 1, number(4, 8));
    roads.add("RST", "MadeSubType", 1, number(12, 8));
    roads.add("Display Class", "DisplayClass", 0x3000000, number(200, 8));
    roads.add("Feature Code", "FeatureCode", 0x3000000, number(7110, 16));
    roads.add("Speed Limit", "CameraInfo", 0x3000000, number(50, 16));
    // Road 0 passes both bounds and has all columns. Road 1 lacks RT, which ImgRdAttrs needs, and
    // Feature Code, which ImgShareAttrs needs, so each of these finds one source missing. Road 2
    // has none.
    for (region::Column& column : roads.columns) {
      const uint32_t end = column.name == "RT" || column.name == "Feature Code" ? 1 : 2;
      column.has = [end](uint32_t road) { return road < end; };
    }
  }

  // Regions have no such attributes of roads: others give them their places.
  static std::string withSourceNames(std::string group) {
    // A name fills 32 bytes, padded with zeros, so a replacement moves nothing behind it: SR and
    // 30 zeros become DF and 30 zeros. Searching for the padded form passes over longer names that
    // merely begin with the same letters.
    constexpr size_t nameSize = 32;
    const auto padded = [](std::string name) { return name.append(nameSize - name.size(), '\0'); };
    const std::pair<const char*, const char*> names[] = {
        {"SR", "DF"},          {"SP", "FC"},  {"LC", "Speed Category"},
        {"JV", "RT"},          {"BF", "RST"}, {"TB", "Display Class"},
        {"TS", "Feature Code"}};
    for (const auto& [from, to] : names)
      group.replace(group.find(padded(from)), nameSize, padded(to));
    // The group ends with the MD5 of all before it. The changed names make the old digest wrong,
    // so it is cut off and made anew.
    group.resize(group.size() - MD5::digestSize);
    MD5 md5(group);
    return group.append(reinterpret_cast<const char*>(md5.digest()), MD5::digestSize);
  }

  // Items are counted as drawn, but the map files them in an order of its own; filing.index turns
  // one into the other.
  FeatureId id(const char* type, uint32_t item) const {
    const region::FeatureSet* const set = sets_->find(type);
    return {set->id, set->filing.index(item)};
  }
  template <typename Family>
  const Family& read(const FeatureId& feature, const char* name) {
    // The cast to a reference throws std::bad_cast when the attribute is of another family, so a
    // wrong plugin ends the test.
    const uint32_t attr = reader_->GetAttrId(reader_->GetFeatType(feature), name);
    return dynamic_cast<const Family&>(*reader_->GetFeatureAttribute(feature, attr));
  }

  // A value of a plugin, to be made from features.
  AttrValuePtr makeValue(const char* encoding, uint32_t version) {
    // MakeAttrValue gets a bare pointer, so the fixture keeps the codec. The encoding and version
    // must be ones that RegisterImageAttrs lists, because the value is made from the codec added
    // last.
    for (const RegisterAttrImpl& plugin : RegisterImageAttrs())
      if (plugin.name == std::string(encoding) && plugin.version == version)
        codecs_.emplace_back(plugin.create());
    return MakeAttrValue(codecs_.back().get(), reader_);
  }

  support::TemporaryFolder folder_;
  region::Region region_;
  std::optional<region::Sets> sets_;
  OrvikEnv* const environment_ = CreateEnvWithStaticPlugins();
  std::optional<OrvikDataset> dataset_;
  OrvikReader* reader_ = nullptr;
  std::vector<std::unique_ptr<AttrImplBase>> codecs_;
};

TEST_F(RegionImageTest, LabelsAreasAndCamerasAreRead) {
  const FeatureId label = id("PLF", 0);
  EXPECT_EQ(read<AttrFont>(label, "Font").GetFontSize(), 12);
  EXPECT_STREQ(read<AttrImgContent>(label, "Name").GetImgContent(), "SPRINGTOWN");
  EXPECT_EQ(read<AttrCategoryType>(label, "Category Type").GetMainType(), 2);
  EXPECT_STREQ(read<AttrCategoryType>(label, "Category Type").GetSubType(), "1");
  EXPECT_STREQ(read<AttrCountry>(label, "Country").GetCountry(), "USA");

  const auto& area = read<AttrImgShareAttrs>(id("AF", 0), "ImgShareAttrs");
  EXPECT_EQ(area.GetFeatureCode(), region_.areas[0].featureCode);
  EXPECT_EQ(area.GetDisplayClass(), region_.areas[0].displayClass);
  const auto& camera = read<AttrCameraInfoComp>(id("CAM", 0), "Camera Info Comp");
  EXPECT_EQ(camera.GetAngle(), 90);
  EXPECT_EQ(camera.GetSpeedLimit(), 50);
}

TEST_F(RegionImageTest, NamesOfRoadsComeFromTheirStreets) {
  const FeatureId road = id("RF", 0), street = id("ST", 0);
  // A link code depends on the road that holds it as well as on its target, so the row also names
  // the road by id. Index 99 is no street of this region, and the text expected for it is empty,
  // not a failure.
  const auto row = [&](uint32_t target, const char* name) {
    return plugin_table::Row{
        .encoding = "ImgRdName",
        .version = 0x3000002,
        .field = plugin_table::bits(
            {{0, 1}, {region::linkCode(road.featSet, road.index, street.featSet, target), 32}}),
        .text = name,
        .common = sized(region::linkTable(street.featSet)),
        .id = road,
        .reader = reader_};
  };
  plugin_table::run(RegisterImageAttrs(), {row(street.index, "OAK STREET"), row(99, "")});
}

TEST_F(RegionImageTest, WritersTakeTheAttributesOfFeatures) {
  constexpr uint32_t nothing = 1, incomplete = 0x20000016;
  const FeatureId all = id("RF", 0), some = id("RF", 1), none = id("RF", 2), label = id("PLF", 0);

  const AttrValuePtr road = makeValue("ImgRdAttrs", 0x3000000);
  EXPECT_EQ(road->FromFeature(all), 0u);
  EXPECT_EQ(road->FromFeature(some), incomplete);
  EXPECT_EQ(road->FromFeature(none), nothing);
  EXPECT_EQ(road->FromFeature(label), nothing);
  // The three refused calls came after the good one and left its values alone: type 4 can come
  // from road 0 alone, as road 1 has no RT.
  const auto& roadAttrs = dynamic_cast<AttrImgRdAttrs&>(*road);
  EXPECT_EQ(roadAttrs.GetDirection(), 2);
  EXPECT_EQ(roadAttrs.GetDisplayClass(), 5);
  EXPECT_EQ(roadAttrs.GetSpeedCategory(), 1);
  EXPECT_EQ(roadAttrs.GetRoadType(), 4);
  EXPECT_EQ(roadAttrs.GetRoadSubType(), 12);

  const AttrValuePtr area = makeValue("ImgShareAttrs", 0x3000000);
  EXPECT_EQ(area->FromFeature(all), 0u);
  EXPECT_EQ(area->FromFeature(some), incomplete);
  EXPECT_EQ(area->FromFeature(none), nothing);
  EXPECT_EQ(dynamic_cast<AttrImgShareAttrs&>(*area).GetFeatureCode(), 7110);

  const AttrValuePtr camera = makeValue("CameraInfoComp", 0x3000000);
  EXPECT_EQ(camera->FromFeature(all), 0u);
  const auto& cameraInfo = dynamic_cast<AttrCameraInfoComp&>(*camera);
  // A road has no angle, and 0xFFFF marks the missing number. Unlike the values above, this one is
  // cleared by a source without anything: its limit goes from 50 to 0xFFFF.
  EXPECT_EQ(cameraInfo.GetAngle(), 0xFFFF);
  EXPECT_EQ(cameraInfo.GetSpeedLimit(), 50);
  EXPECT_EQ(cameraInfo.GetSpeedCategory(), 35);  // any value with one number serves
  EXPECT_EQ(camera->FromFeature(none), nothing);
  EXPECT_EQ(cameraInfo.GetSpeedLimit(), 0xFFFF);

  const AttrValuePtr font = makeValue("Font", 0x3010000);
  EXPECT_EQ(font->FromFeature(label), 0u);
  EXPECT_EQ(font->FromFeature(all), nothing);
  EXPECT_EQ(dynamic_cast<AttrFont&>(*font).GetFontSize(), 12);

  const AttrValuePtr content = makeValue("ImgContent", 0x3010000);
  EXPECT_EQ(content->FromFeature(label), 0u);
  EXPECT_STREQ(dynamic_cast<AttrImgContent&>(*content).GetImgContent(), "SPRINGTOWN");
  // A road is refused by Font but accepted here, and it replaces the old text with an empty one.
  EXPECT_EQ(content->FromFeature(all), 0u);
  EXPECT_STREQ(dynamic_cast<AttrImgContent&>(*content).GetImgContent(), "");
}

}  // namespace
