#include "../camera/TestView.h"
#include "BuildersFixture.h"
#include "renderer/builders/QzMapBillboardIconBuilder.h"
#include "renderer/builders/QzMapBillboardLabelBuilder.h"
#include "renderer/builders/QzMapFlatLabelBuilder.h"
#include "renderer/builders/QzMapGroupIconBuilder.h"
#include "renderer/culling/QzMapCullObjectKinds.h"
#include "renderer/culling/QzMapCullSystem.h"
#include "renderer/styles/QzMapGroupIconParams.h"

namespace {

using namespace Qz::math;

const Polyline eastwards{{0, 50, 0}, {1000, 50, 0}};
const Polyline hairpin{{0, 0, 0}, {500, 0, 0}, {0, 100, 0}};

// At the size of these styles the font's glyphs advance by 15 in cells of 32.
constexpr char plainStyles[] = R"({
  "flat_labels": {"default": {"render_size": 26, "text_overall_space": 0},
                  "line": {}, "point": {"style": "flat_point"}, "odd": {"style": "odd"},
                  "four": {"label_four_ways": true}, "standing": {"upright": true},
                  "roomy": {"cull_bounds_scale": 2}},
  "billboard_labels": {"default": {"render_size": 26, "text_overall_space": 0},
                       "bare": {"icon_name": "", "outline_color": "#ffffffff"}}})";

QzMapLabelPtr flat(const std::string& style, const char* text, Polyline points = eastwards) {
  return std::make_shared<QzMapLabel>("flat_labels." + style, text, eProjectionStyle_2D, points);
}
QzMapLabelPtr sign(const std::string& style, const char* text) {
  return std::make_shared<QzMapLabel>("billboard_labels." + style, text, eProjectionStyle_3D,
                                      Point3d(7, 8, 0));
}

struct TextBuilders : BuildersFixture {
  TextBuilders() { conf->ExtendFromJSON(plainStyles); }

  void load(const QzMapLabels& labels) {
    const QzMapFlatLabelBuildData data{std::make_shared<QzMapLabels>(labels), 60, 120, showCulled};
    tile->SetFlatLabelRenderData(nullptr, std::make_shared<QzMapFlatLabelBuildData>(data),
                                 QzMapTile::noTextZoom);
  }
  std::unique_ptr<QzMapFlatLabelBuilder> order(float zoom) {
    tile->MarkRequestedTextZoomLevel(zoom);
    return std::make_unique<QzMapFlatLabelBuilder>(device, tile, glyphs,
                                                   tile->GetFlatLabelBuildData(), boxes, styles);
  }
  const std::vector<QzMapFlatLabelSegment>& build(const QzMapLabels& labels, float zoom = 1) {
    load(labels);
    const auto builder = order(zoom);
    loadGlyphs();
    EXPECT_TRUE(builder->Deliver());
    return tile->GetFlatLabelRenderData()->GetSegments();
  }
  const QzMapQuadVertices& flatVertices() const {
    return verticesOf(tile->GetFlatLabelRenderData());
  }
  Point3f centreOfGlyph(const QzMapVertexRange& label, uint32_t glyph) const {
    return QzMapFindBoundingRect(flatVertices(), {label.first + 6 * glyph, 6}).center;
  }

  QzMapBillboardIcon icon(const std::string& style, eQzMapLayer layer, int64_t id = 0) {
    QzMapAnnotationParams params = styles->GetAnnotationParams(style, 0);
    params.SetAnnotationLayer(layer);
    params.SetText("95");
    return {params, glyphs->GetGlyphString(U"95", "Arial", 0, 26, 4),
            std::make_shared<QzMapPickable>(id)};
  }

  bool showCulled = false;
  BoundingBoxDisplayConfig boxes{*engineConf};
};

TEST_F(TextBuilders, EveryVariantOfALabelReadsUprightForItsOwnUp) {
  const auto& variants = build({flat("four", "abc", {{0, 0, 0}, {600, 800, 0}})});
  ASSERT_EQ(variants.size(), 4u);
  const Vec3f ups[] = {{0.6, 0.8, 0}, {-0.8, 0.6, 0}, {-0.6, -0.8, 0}, {0.8, -0.6, 0}};
  for (int i = 0; i < 4; ++i) {
    SCOPED_TRACE(i);
    const QzMapCullObject& object = *variants[i].cullObject;
    const Vec3f up = ups[i], right(up.y(), -up.x(), 0);
    EXPECT_NEAR(dot(normalize(object.UpVector()), up), 1, 1e-5);
    EXPECT_EQ(object.CullRange(), 90);
    const Vec3f step = centreOfGlyph(variants[i], 1) - centreOfGlyph(variants[i], 0);
    EXPECT_NEAR(magnitude(step - (i % 2 ? right * 30 : up * -56)), 0, 0.01);
    // From the upper left corner of the first glyph's cell to the lower right.
    const auto& first = flatVertices()[variants[i].first];
    const auto& last = flatVertices()[variants[i].first + 5];
    EXPECT_GT(first.tex_coord[0], last.tex_coord[0]);
    EXPECT_LT(first.tex_coord[1], last.tex_coord[1]);
    EXPECT_NEAR(magnitude(QzMapPositionOf(first) - QzMapPositionOf(last) - (right - up) * 64), 0,
                0.01);
    EXPECT_NEAR(areaOf(flatVertices(), variants[i]), 3 * 64 * 64, 1);
  }
  EXPECT_EQ(tile->GetFlatLabelCullObjects().size(), 4u);
}

TEST_F(TextBuilders, ALabelClaimsTheRoomOfItsGlyphs) {
  boxes.show = true;
  const Polyline diagonal{{0, 0, 0}, {1000, 1000, 0}};
  const auto& labels =
      build({flat("line", "abc", diagonal), flat("roomy", "abc"), flat("standing", "abc")});
  ASSERT_EQ(labels.size(), 6u);
  for (const auto& [label, centre, along, across] :
       {std::tuple(0, Point3f(500, 500, 0), 62, 32), std::tuple(2, Point3f(500, 50, 0), 94, 64)}) {
    const QzMapCullObject& object = *labels[label].cullObject;
    const QzMapCullObject::Rect& rect = object.RawRectBounds().at(0);
    EXPECT_NEAR(magnitude(rect.center - centre), 0, 1.1);
    EXPECT_NEAR(std::max(magnitude(rect.u), magnitude(rect.v)), along, 0.01);
    EXPECT_NEAR(std::min(magnitude(rect.u), magnitude(rect.v)), across, 0.01);
    EXPECT_EQ(object.GetStaticBoundingBoxVBO()->Count(), 6u * (3 + 2));
    EXPECT_EQ(object.GetPositionDM5(), tile->GetOrigin());
    EXPECT_EQ(object.IsTileSpecific(), tile->GetTileId().GetQuadCoord());
    EXPECT_EQ(object.GetProjectionStyle(), eProjectionStyle_2D);
  }
  const QzMapCullObject& standing = *labels[4].cullObject;
  EXPECT_TRUE(standing.RawRectBounds().empty());
  EXPECT_NEAR(standing.RawBoxBounds().at(0).axis[2].z(), 32, 0.01);
}

TEST_F(TextBuilders, APointLabelIsStackedAroundItsAnchorBothWaysUp) {
  const auto& variants = build({flat("point", "Lakes of Tears", {{10, 20, 0}, {30, 60, 0}})});
  ASSERT_EQ(variants.size(), 2u);
  for (const auto& [variant, up] : {std::pair(variants[0], -1), std::pair(variants[1], 1)}) {
    EXPECT_EQ(variant.count, 6u * 13);
    EXPECT_EQ(variant.cullObject->GetPositionDM5(), tile->GetOrigin() + Vec3d(20, 40, 0));
    EXPECT_EQ(normalize(variant.cullObject->UpVector()).y(), up);
    const Point3f firstOfUpper(-3.5f * 30 * up, 1.3f * 26 * up, 0);
    const Point3f lastOfLower(2.f * 30 * up, -1.3f * 26 * up, 0);
    EXPECT_NEAR(magnitude(centreOfGlyph(variant, 0) - firstOfUpper), 0, 1.1);
    EXPECT_NEAR(magnitude(centreOfGlyph(variant, 12) - lastOfLower), 0, 1.1);
  }
}

TEST_F(TextBuilders, LabelsThatCannotBeBuiltCostNoOther) {
  const QzMapLabels labels{
      flat("odd", "a"),
      flat("point", "b", {}),
      flat("line", "c", {}),
      flat("line", "d", {{1, 1, 0}, {1, 1, 0}}),
      flat("line", "e", {{0, 0, 0}, {NAN, 0, 0}}),
      flat("line", ""),
      flat("point", ""),
      flat("line", "bent", hairpin),
      flat("line", "good", {{0, 0, 0}, {0, 0, 0}, {9, 0, 0}, {9, 0, 0}, {20, 0, 0}})};
  const auto& built = build(labels);
  ASSERT_EQ(built.size(), 2u);
  EXPECT_EQ(QzMapGetString(built[0].glyphs), "good");
  EXPECT_EQ(log.count("(\"a\"): invalid style: odd"), 1);
  EXPECT_EQ(log.count("(\"b\"): invalid spline specified for point label"), 1);
  EXPECT_EQ(log.count("\"c\": no spline provided"), 2);
  EXPECT_EQ(log.count("(\"d\"): invalid spline of length 0. Point count: 2"), 2);
  for (const float zoom : {-3.f, 0.f, IQzMapCullTile::noTextZoom}) {
    build(labels, zoom);
    EXPECT_TRUE(allFinite(flatVertices())) << zoom;
  }

  showCulled = true;
  const auto& judged = build({flat("line", "bent", hairpin)});
  EXPECT_EQ(judged.at(0).textColor, QzMapColor(0, 255, 0, 255));
  EXPECT_TRUE(judged[0].cullObject->AlwaysShow());
}

TEST_F(TextBuilders, PackagesThatWaitForGlyphsLeaveTheLatestLabelsInAnyOrder) {
  for (const bool inOrder : {true, false}) {
    load({flat("line", "Old")});
    const auto outdated = order(2);
    load({flat("line", inOrder ? "Main" : "West")});
    auto first = order(1), second = order(2);
    EXPECT_FALSE(first->Deliver());
    EXPECT_EQ(first->Count(), 0u);
    loadGlyphs();
    if (!inOrder) std::swap(first, second);
    EXPECT_TRUE(first->Deliver());
    EXPECT_TRUE(second->Deliver());
    EXPECT_TRUE(outdated->Deliver());
    EXPECT_EQ(tile->GetTextZoomLevel(), 2);
    EXPECT_NEAR(areaOf(flatVertices(), {0, uint32_t(flatVertices().size())}), 8 * 128 * 128, 1);
  }
}

TEST_F(TextBuilders, ASignStretchesAroundItsTextAndKeepsItsPointer) {
  const auto labels = std::make_shared<QzMapLabels>(QzMapLabels{
      sign("street", "Main"), sign("street", "I"), sign("street", ""), sign("bare", "Main")});
  QzMapBillboardLabelBuilder builder(device, tile, glyphs, labels, styles);
  EXPECT_FALSE(builder.Deliver());
  loadGlyphs();
  EXPECT_EQ(builder.Count(), 2u * 30 + 9 * 6);
  EXPECT_TRUE(builder.Deliver());

  const auto data = tile->GetBillboardLabelRenderData();
  const auto& [signs, texts] = data->GetSegments();
  ASSERT_EQ(texts.size(), 3u);
  EXPECT_EQ(signs.at(texts[0].icon).iconName, "DEFSIGN.png");
  EXPECT_THAT(boundsOf(verticesOf(data), signs[0]), spans(-38, 0, 38, 40));
  EXPECT_THAT(boundsOf(verticesOf(data), {signs[0].first + 12, 6}), spans(-8, 0, 8, 40));
  EXPECT_THAT(boundsOf(verticesOf(data), signs[1]), spans(-16, 0, 16, 40));
  EXPECT_THAT(boundsOf(verticesOf(data), texts[0].text.text), spans(-38.5, 7, 38.5, 39, 0.6));
  EXPECT_EQ(texts[0].cullObject->RawRectBounds().at(0).u.x(), 38 * 1.5);
  EXPECT_EQ(texts[0].text.halo.count, 0u);
  EXPECT_EQ(texts[2].icon, -1);
  EXPECT_EQ(texts[2].text.halo.count, 4u * 6);
  EXPECT_EQ(tile->GetBillboardLabelCullObjects().size(), 3u);
}

TEST_F(TextBuilders, ASignAsAnAnnotationHasItsCullObjectBeforeItsGlyphs) {
  QzMapBillboardLabelBuilder label(device, glyphs, sign("street", "Home"),
                                   styles->GetBillboardLabelParams("billboard_labels.street", 0));
  label.AttachPickable(std::make_shared<QzMapPickable>(5));
  label.SetLocation({1, 2, 3});
  EXPECT_FALSE(label.GetRenderData());
  loadGlyphs();
  const QzMapCullObjectPtr object = label.GetRenderData()->GetSegments().texts.at(0).cullObject;
  EXPECT_EQ(object, label.CullPresentation()->CullObjectModel());
  EXPECT_EQ(object->GetPickable()->Id(), 5);
  EXPECT_EQ(object->GetPositionDM5(), Point3d(1, 2, 3));
  EXPECT_FALSE(object->IsTileSpecific());
  label.GetRenderData();
  EXPECT_EQ(object->RawRectBounds().size(), 1u);
}

TEST_F(TextBuilders, IconsShareQuadsWithinALayerAndReplaceIt) {
  const auto one = eQzMapLayer(1), two = eQzMapLayer(2);
  const auto deliver = [&](QzMapBillboardIcons icons, std::set<eQzMapLayer> cleared,
                           bool asLabels) {
    QzMapBillboardIconBuilder builder(device, tile,
                                      QzMapBillboardIconBuilder::eDestinationAnnotationIcons,
                                      std::make_shared<QzMapBillboardIcons>(icons),
                                      std::make_shared<std::set<eQzMapLayer>>(cleared), asLabels);
    const bool atOnce = builder.Deliver();
    loadGlyphs();
    EXPECT_TRUE(atOnce || builder.Deliver());
    return atOnce;
  };
  EXPECT_FALSE(deliver({icon("poi_annotations.bank", one, 42),
                        icon("poi_annotations.school", one),
                        icon("annotations.highway_USA_2", one),
                        icon("poi_annotations.bank", two),
                        {{}, nullptr, nullptr}},
                       {}, false));
  EXPECT_EQ(log.count("Invalid annotationParams"), 1);
  const auto data = tile->GetAnnotationIconRenderData().at(one);
  const auto& [quads, icons] = data->GetSegments();
  ASSERT_EQ(icons.size(), 3u);
  EXPECT_EQ(std::tuple(icons[0].icon, icons[1].icon, icons[2].icon), std::tuple(0, 0, 1));
  EXPECT_THAT(boundsOf(verticesOf(data), quads[0]), spans(-15, -15, 15, 15));
  EXPECT_EQ(icons[1].image->name, "poi_7372.png");
  EXPECT_EQ(icons[1].cullObject->RawRectBounds().size(), 2u);
  EXPECT_EQ(icons[1].cullObject->GetCheckSum(), QzMapCRC("95"));
  EXPECT_EQ(tile->GetBillboardIconCullObjects().size(), 4u);

  QzMapAnnotationParams changed = styles->GetAnnotationParams("poi_annotations.museum", 0);
  changed.SetTexCoordLeft(0.5);
  tile->SetDynamicTextureInfo(42, changed);
  EXPECT_EQ(icons[0].image->left, 0.5);

  EXPECT_TRUE(deliver({icon("poi_annotations.bank", two)}, {one}, true));
  EXPECT_EQ(tile->GetAnnotationIconRenderData().at(one)->VertexCount(), 0u);
  ASSERT_EQ(tile->GetBillboardIconCullObjects().size(), 1u);
  EXPECT_TRUE(
      dynamic_cast<QzMapBillboardLabelCullObject*>(tile->GetBillboardIconCullObjects()[0].get()));
}

TEST_F(TextBuilders, GroupIconsReachTheCullSystemWithTheirMembers) {
  TestView view;
  auto cull = std::make_shared<QzMapCullSystem>(conf, view.cameras, view.vehicle, glyphs);
  const auto family = std::make_shared<QzMapGroupIconParams>(conf, "traffic_annotation_group");
  const auto member = std::make_shared<QzMapSpriteAnnotationCullObject>(Point3d(), 0.f, "");
  const std::vector<QzMapGroupIcon> groups{
      {{1, 2, 0}, family, glyphs->GetGlyphString(U"12", "Arial", 0, 26, 4), nullptr, {member}},
      {{3, 4, 0}, family, nullptr, nullptr, {}}};
  QzMapGroupIconBuilder builder(device, cull, groups), late(device, cull, groups);
  EXPECT_FALSE(builder.Deliver());
  loadGlyphs();
  EXPECT_EQ(builder.Count(), 3u * 6);
  EXPECT_TRUE(builder.Deliver());

  const auto data = cull->GetGroupIconRenderData().at(0);
  const auto& [quads, texts] = data->GetSegments();
  ASSERT_EQ(texts.size(), 2u);
  EXPECT_EQ(quads.at(texts[1].icon).iconName, "group.png");
  EXPECT_THAT(boundsOf(verticesOf(data), quads[0]), spans(-20, 0, 20, 40));
  const Point3f textCentre = QzMapFindBoundingRect(verticesOf(data), texts[0].text.text).center;
  EXPECT_NEAR(magnitude(textCentre - Point3f(20, 20, 0)), 0, 0.5);
  EXPECT_EQ(texts[0].presentation->CullObjectModel()->Members(), QzMapCullObjects{member});
  EXPECT_EQ(texts[0].cullObject->IsGroupOf(), family);

  cull.reset();
  EXPECT_TRUE(late.Deliver());
}

TEST_F(TextBuilders, TheLettersOfAGroupIconStandOnOneBaseline) {
  TestView view;
  const auto cull = std::make_shared<QzMapCullSystem>(conf, view.cameras, view.vehicle, glyphs);
  const auto family = std::make_shared<QzMapGroupIconParams>(conf, "traffic_annotation_group");
  const auto letters = std::make_shared<QzMapGlyphString>();
  for (const uint32_t height : {20, 10}) {
    const auto& letter =
        letters->emplace_back(std::make_shared<QzMapGlyph>('a', "", 18, 0, 0, 30, 30, 0));
    const auto info = std::make_shared<QzMapGlyphInfo>();
    info->size = uint32_t(*family->renderSize);
    info->center = {0, 9};
    letter->SetData(info, {nullptr, 10, height, Qz::Graphics::eColorFormat_Alpha});
    letter->SetLoaded(64, 64);
  }
  QzMapGroupIconBuilder builder(device, cull, {{{}, family, letters, nullptr, {}}});
  ASSERT_TRUE(builder.Deliver());
  const auto data = cull->GetGroupIconRenderData().at(0);
  const uint32_t first = data->GetSegments().texts.at(0).text.text.first;
  const auto middleOf = [&](uint32_t letter) {
    return QzMapFindBoundingRect(verticesOf(data), {first + 6 * letter, 6}).center.y();
  };
  // The cells have their letters in the middle.
  EXPECT_FLOAT_EQ(middleOf(0) - 20 / 2, middleOf(1) - 10 / 2);
}

}  // namespace
