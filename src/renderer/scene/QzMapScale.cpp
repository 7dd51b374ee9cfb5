/*
 * Finds a round distance that fits the allowed width, and builds a bar of that length and its
 * label. Build works on a copy of the shape and swaps it in under the lock, so a reader sees
 * either the old state or the new one. A label whose glyphs are still loading leaves the old text
 * in place, and a later Build tries again. GetDrawing takes one copy of the shape and derives both
 * matrices from it, so buffers and places belong together.
 */
#include "renderer/scene/QzMapScale.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "foundation/log/TopicLog.h"
#include "renderer/camera/QzMapCamera.h"
#include "renderer/text/QzMapTextLayout.h"
#include "renderer/text/QzUnicode.h"

using namespace Qz::math;

namespace {

const Qz::Foundation::Topic topic("QzMapScale (Scale Bar)");

constexpr float feetPerMeter = 3.2808399f;
constexpr float feetPerMile = 5280;
constexpr float maxDistance = 1e9f;  // in any unit
constexpr uint32_t haloPixels = 4;
constexpr float barTolerance = 2;  // pixels by which the bar may be off

// The place of a word among three; an unknown one counts as the second.
int parseAlignment(const std::string& word, const std::array<const char*, 3>& words,
                   const char* which) {
  // The index found is cast to Alignment, so the words have to be listed in the order Start,
  // Center, End.
  const auto found = std::find(words.begin(), words.end(), word);
  if (found != words.end()) return int(found - words.begin());
  QZ_LOG(topic, Warning) << "QzMapScale::Get" << which << "Alignment(\"" << word
                         << "\"): expected one of " << words[0] << ", " << words[1] << ", "
                         << words[2];
  return 1;
}

// Where a thing begins that is set at the start, the centre or the end of some room.
float align(int alignment, float room, float length, double margin) {
  // The margin counts only at the two ends. With a room of 200, a length of 50 and a margin of 10,
  // the starts are 10, 75 and 140.
  const float starts[] = {float(margin), (room - length) / 2, room - length - float(margin)};
  return starts[alignment];
}

}  // namespace

QzMapScale::Settings::Settings(const QzMapConf& conf)
    : fontFace(conf.GetParam<std::string>("scalebar.font_face")),
      textColor(conf.GetParam<std::string>("scalebar.text_color")),
      outlineColor(conf.GetParam<std::string>("scalebar.outline_color")),
      horizontalAlignment(conf.GetParam<std::string>("scalebar.horizontal_alignment")),
      verticalAlignment(conf.GetParam<std::string>("scalebar.vertical_alignment")),
      textAlignment(conf.GetParam<std::string>("scalebar.text_alignment")),
      bold(conf.GetParam<bool>("scalebar.font_bold")),
      italic(conf.GetParam<bool>("scalebar.font_italic")),
      fontSize(conf.GetParam<double>("scalebar.font_size")),
      renderSize(conf.GetParam<double>("scalebar.render_size")),
      textSpacing(conf.GetParam<double>("scalebar.text_overall_space")),
      horizontalMargin(conf.GetParam<double>("scalebar.horizontal_margin")),
      verticalMargin(conf.GetParam<double>("scalebar.vertical_margin")),
      textMargin(conf.GetParam<double>("scalebar.text_margin")),
      textY(conf.GetParam<double>("scalebar.text_y")),
      maxBarWidth(conf.GetParam<double>("scalebar.bar_width_maximum")),
      barHeight(conf.GetParam<double>("scalebar.bar_height")) {}

QzMapScale::QzMapScale(Qz::Graphics::RenderInterfacePtr device, const QzMapConfPtr& conf,
                       QzMapParam<bool> englishUnits, QzMapGlyphServerPtr glyphServer,
                       QzMapTexturePtr barTexture, QzMapTexturePtr barHaloTexture)
    : device_(std::move(device)),
      settings_(*conf),
      englishUnits_(std::move(englishUnits)),
      glyphServer_(std::move(glyphServer)),
      barTexture_(std::move(barTexture)),
      barHaloTexture_(std::move(barHaloTexture)) {}

float QzMapScale::Round(float x) {
  // Ends as the largest power of ten not above x, or as 1 for a smaller x. The limit ends the loop
  // even for an infinite x. For 7 the power is 1 and the result 5; for 20 it is 10 and the result
  // 10, as the bounds below belong to the lower step.
  float power = 1;
  while (power * 10 <= std::min(x, maxDistance)) power *= 10;
  if (x <= 2 * power) return power;
  return x <= 5 * power ? 2 * power : 5 * power;
}

// The width shrinks by the same ratio as the value does in rounding. With 1500 metres in 100
// pixels, the value is 1.5 km, the label "1 km" and the width about 67. The bar takes from 0.4 of
// the room, where 5 becomes 2, up to all of it.
QzMapScale::Bar QzMapScale::CalcBar(float meters, float maxWidth, bool english) {
  float value = english ? meters * feetPerMeter : meters;
  const char* unit = english ? " ft" : " m";
  if (const float largeUnit = english ? feetPerMile : 1000; value >= largeUnit) {
    value /= largeUnit;
    unit = english ? " mi" : " km";
  }
  // Anything below 1, and also NaN, becomes 1, which avoids a division by zero and gives a bar of
  // full width. The upper limit keeps the conversion to an integer in range.
  value = value > 1 ? std::min(value, maxDistance) : 1;
  const float rounded = Round(value);
  return {std::to_string(int64_t(rounded)) + unit, maxWidth * rounded / value};
}

void QzMapScale::Build(const QzMapCamera& camera) {
  const auto maxWidth = float(*settings_.maxBarWidth);
  // The metres that the widest bar would span: a view of 10000 metres on 1000 pixels gives 1000
  // for a bar of 100.
  const float meters = float(camera.GetMetersHorizontal()) * maxWidth / camera.GetScreenSize().x();
  const Bar bar = CalcBar(meters, maxWidth, *englishUnits_);

  Shape shape = CurrentShape();
  // The label is remembered only once its text is built, so a failed attempt is repeated by the
  // next Build.
  if (bar.label != label_ && BuildText(bar.label, shape)) label_ = bar.label;
  // Compared with the width last built, not the last one calculated, so a slow zoom cannot drift
  // past the tolerance.
  if (std::abs(bar.width - shape.barWidth) > barTolerance) {
    shape.barWidth = bar.width;
    shape.bar = BuildBar(bar.width);
  }
  // The buffers are made before this, so readers wait only for the swap. The old shape is
  // destroyed after the lock is released, because it was declared first.
  std::lock_guard lock(mutex_);
  std::swap(shape_, shape);
}

bool QzMapScale::BuildText(const std::string& label, Shape& shape) {
  // While the glyphs load, repeated calls keep the same request; only another label starts a new
  // one.
  if (label != pendingLabel_ || !pendingGlyphs_) {
    pendingLabel_ = label;
    const eQzMapFontStyle style =
        settings_.bold.ValueOr(false) + 2 * settings_.italic.ValueOr(false);
    pendingGlyphs_ =
        glyphServer_->GetGlyphString(QzUTF8StringToUnicodeString(label), *settings_.fontFace, style,
                                     QzMapTruncate<uint32_t>(*settings_.fontSize), haloPixels);
  }
  // Up to here the shape is untouched, so the caller can go on using its old text.
  if (!pendingGlyphs_ || !QzMapGlyphStringIsLoaded(pendingGlyphs_)) return false;

  const QzMapTextLayout layout{.size = QzMapTruncate<uint32_t>(*settings_.renderSize),
                               .spacing = *settings_.textSpacing,
                               .yDown = true};
  const auto vertices = std::make_shared<std::vector<VertexTP3>>();
  shape.glyphs = std::exchange(pendingGlyphs_, nullptr);
  shape.textWidth = QzMapAddText(*vertices, shape.glyphs, layout).width;
  shape.text = std::make_shared<QzMapVBO<VertexTP3>>(device_, vertices);
  shape.blockHeight = float(layout.size + *settings_.textY);

  // The alignments are read only along with new text, and stay as they are until the label
  // changes.
  constexpr std::array across{"left", "center", "right"}, upwards{"bottom", "center", "top"};
  shape.horizontal =
      Alignment(parseAlignment(*settings_.horizontalAlignment, across, "Horizontal"));
  shape.vertical = Alignment(parseAlignment(*settings_.verticalAlignment, upwards, "Vertical"));
  shape.textAlignment = Alignment(parseAlignment(*settings_.textAlignment, across, "Text"));
  return true;
}

// The left half of the texture is the cap of both ends, and its middle column the bar.
QzMapScale::VBOPtr QzMapScale::BuildBar(float width) const {
  const float half = float(*settings_.barHeight) / 2;
  // The caps reach half a bar height beyond 0 and width, and the right one mirrors the left. For a
  // height of 10 and a width of 100, x runs through -5, 5, 95 and 105, and y from -15 to 5.
  const std::pair<float, float> columns[] = {
      {-half, 0}, {half, 0.5f}, {width - half, 0.5f}, {width + half, 0}};
  const auto vertices = std::make_shared<std::vector<VertexTP3>>();
  for (const auto& [x, u] : columns) {
    addVertex(*vertices, Point2f(x, -3 * half), Point2f(u, 1));
    addVertex(*vertices, Point2f(x, half), Point2f(u, 0));
  }
  return std::make_shared<QzMapVBO<VertexTP3>>(device_, vertices);
}

QzMapScale::Shape QzMapScale::CurrentShape() const {
  std::lock_guard lock(mutex_);
  return shape_;
}

Vec3f QzMapScale::CalcScreenOffset(const Shape& shape, const QzMapCamera& camera) const {
  const float height = camera.GetScreenHeight(), margin = float(*settings_.verticalMargin);
  // In the order of Alignment, with y growing downwards. On a height of 600 with a margin of 20
  // and a block of 30, the bottom baseline is at 580 and the top one at 50, which leaves room for
  // the text above the bar.
  const float baselines[] = {height - margin, (height - shape.blockHeight) / 2,
                             margin + shape.blockHeight};
  return {
      align(shape.horizontal, camera.GetScreenWidth(), shape.barWidth, *settings_.horizontalMargin),
      baselines[shape.vertical], 0};
}

QzMapScale::Drawing QzMapScale::GetDrawing(const QzMapCamera& camera) const {
  const Shape shape = CurrentShape();
  const Matrixf bar = camera.GetAnnotation2DMatrix() * Matrixf(CalcScreenOffset(shape, camera));
  // Relative to the start of the bar, so the text moves with it; the negative y lifts it above the
  // bar.
  const Vec3f toText(
      align(shape.textAlignment, shape.barWidth, shape.textWidth, *settings_.textMargin),
      float(-*settings_.textY), 0);
  return {shape.text, bar * Matrixf(toText), shape.bar, bar};
}

QzMapColor QzMapScale::GetForegroundColor() const {
  return settings_.textColor ? QzMapColor(*settings_.textColor) : QzMapColor::Black();
}

QzMapColor QzMapScale::GetHaloColor() const {
  return settings_.outlineColor ? QzMapColor(*settings_.outlineColor) : QzMapColor();
}
