/*
 * Fills an annotation's style from the settings and works out what depends on it. The constructor
 * hands the settings and the key to the base class, reads the values below that key, and last
 * finds or makes the icon that the style's family shares. This order is needed because the
 * family's name is itself one of the values read. The remaining code checks a layer before it is
 * kept and gathers the text values into one layout.
 */
#include "renderer/styles/QzMapAnnotationParams.h"

#include "foundation/log/TopicLog.h"
#include "renderer/config/QzMapConf.h"
#include "renderer/styles/QzMapGroupIconParams.h"
#include "renderer/styles/QzMapStyleParamsUtil.h"

namespace {

const Qz::Foundation::Topic topic("QzMapAnnotationParams");

}  // namespace

// Both arguments are moved into the base class, so the body and its helpers must reach them
// through Config() and GetStyleKey().
QzMapAnnotationParams::QzMapAnnotationParams(std::shared_ptr<QzMapConf> conf, std::string styleKey,
                                             uint32_t zoomLevel)
    : QzMapStyleParams(std::move(conf), std::move(styleKey), zoomLevel) {
  ReadStyle();
  BuildSuperGroupParams();
}

// Values read by GetValue go straight into their members; those read by Get are converted or
// compared here first.
void QzMapAnnotationParams::ReadStyle() {
  const QzMapStyleParamsUtil style(*this);
  style.GetValue(".style", style_);
  style.GetValue(".icon_name", iconName_);
  style.GetValue(".icon_x", iconX_);
  style.GetValue(".icon_y", iconY_);
  style.GetValue(".icon_w", iconWidth_);
  style.GetValue(".icon_h", iconHeight_);
  style.GetValue(".texcoord_left", texCoordLeft_);
  style.GetValue(".texcoord_bottom", texCoordBottom_);
  style.GetValue(".texcoord_right", texCoordRight_);
  style.GetValue(".texcoord_top", texCoordTop_);

  style.GetValue(".text_x", textX_);
  style.GetValue(".text_y", textY_);
  style.GetValue(".font_face", fontFace_);
  // The flags are joined as bits, so a style that is both bold and italic gets eFontStyle_Bold |
  // eFontStyle_Italic.
  fontFaceStyle_ = (style.Get<bool>(".font_bold") ? eFontStyle_Bold : 0) |
                   (style.Get<bool>(".font_italic") ? eFontStyle_Italic : 0);
  style.GetValue(".font_size", fontSize_);
  style.GetValue(".font_halo_size", fontHaloSize_);
  renderSize_ = float(style.Get<double>(".render_size"));
  style.GetValue(".text_color", textColor_);
  style.GetValue(".outline_color", outlineColor_);
  style.GetValue(".text_overall_space", textOverallSpace_);
  // Text other than these two words, "center" included, keeps the default Center and is not
  // logged.
  const auto alignment = style.Get<std::string>(".text_alignment");
  if (alignment == "left") textAlignment_ = QzMapTextLayout::Left;
  if (alignment == "right") textAlignment_ = QzMapTextLayout::Right;

  style.GetValue(".priority", priority_);
  style.GetValue(".super_group", superGroup_);
  style.GetValue(".immunity_group", cullImmunityGroupName_);
  style.GetValue(".always_visible", alwaysVisible_);
  style.GetValue(".cull_distance", cullDistance_);
  style.GetValue(".alpha_effect_value", alphaEffectValue_);
  style.GetValue(".animation_time", animationTime_);
  ReadAnimationType(style.Get<std::string>(".animation_type"));
  // Other text keeps eProjectionStyle_Both.
  const auto projection = style.Get<std::string>(".show_in_map");
  if (projection == "2d") projection_ = eProjectionStyle_2D;
  if (projection == "3d") projection_ = eProjectionStyle_3D;
}

// Only the first letter counts.
void QzMapAnnotationParams::ReadAnimationType(const std::string& text) {
  // Case counts: "fade" gives Fading, but "Fade" is logged as unknown. Empty or unknown text keeps
  // the default, Resizing.
  if (text.starts_with('r'))
    animationType_ = eAnnotationTransition_Resizing;
  else if (text.starts_with('f'))
    animationType_ = eAnnotationTransition_Fading;
  else if (text.starts_with('d'))
    animationType_ = eAnnotationTransition_Dropping;
  else if (!text.empty())
    QZ_LOG(topic, Error) << "QzMapAnnotationParams: " << GetStyleKey()
                         << ": unknown animation type \"" << text << '"';
}

// The first style that names a family makes its group icon's style, and leaves it for the others.
void QzMapAnnotationParams::BuildSuperGroupParams() {
  // Without settings the name is still empty, so this also keeps the code below from using a null
  // Config().
  if (superGroup_.empty()) return;
  if (const auto known = Config()->GetObjectOpt<QzMapGroupIconParams>(superGroup_)) {
    superGroupParams_ = *known;
    return;
  }
  const std::string kindKey = superGroup_ + ".style";
  const auto kind = Config()->GetParam<std::string>(kindKey);
  // On failure nothing is stored and the pointer stays null, so the next style of the same family
  // checks and logs again.
  if (!kind || *kind != "super_group_icon") {
    QZ_LOG(topic, Error) << "QzMapAnnotationParams: " << kindKey
                         << (kind ? ": expected \"super_group_icon\""
                                  : ": failed to find style kind");
    return;
  }
  superGroupParams_ = std::make_shared<QzMapGroupIconParams>(Config(), superGroup_);
  // Stored under the bare family name, the key looked up at the top, so that later styles share
  // this object.
  Config()->CreateParam(superGroup_, superGroupParams_);
}

void QzMapAnnotationParams::SetAnnotationLayer(eQzMapLayer layer) {
  // eAnnotationLayer_Max itself is out of range.
  const bool valid = layer >= eAnnotationLayer_NoLayer && layer < eAnnotationLayer_Max;
  layer_ = valid ? layer : eAnnotationLayer_NoLayer;
  if (valid) return;
  QZ_LOG(topic, Error) << "Invalid layer enumeration, "
                       << "setting to IQzMapEngine::eAnnotationLayer_NoLayer. "
                       << "Max layer is " << eAnnotationLayer_Max << ", specified layer is "
                       << layer;
}

QzMapTextLayout QzMapAnnotationParams::GetTextLayout() const {
  // The size comes from the render size, not the font size, and is turned into a whole number.
  return {.size = QzMapTruncate<uint32_t>(renderSize_),
          .spacing = textOverallSpace_,
          .x = float(textX_),
          .y = float(textY_),
          .alignment = textAlignment_};
}
