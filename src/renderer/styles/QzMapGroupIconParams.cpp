/*
 * Looks up the settings of a family's shared icon and notes whether the required ones were found.
 * Each value is kept as a parameter object, except the animation type, which is worked out once
 * here. A failed lookup does not stop construction, so callers should ask isValid() before they
 * use the values.
 */
#include "renderer/styles/QzMapGroupIconParams.h"

#include "foundation/log/TopicLog.h"
#include "renderer/config/QzMapConf.h"

namespace {

const Qz::Foundation::Topic topic("QzMapGroupIconParams");

bool isAlignment(const std::string& text) {
  return text == "left" || text == "center" || text == "right";
}

}  // namespace

QzMapGroupIconParams::QzMapGroupIconParams(const std::shared_ptr<QzMapConf>& conf,
                                           const std::string& groupName) {
  // The suffix is joined to the family name: "poi" and ".priority" give "poi.priority". The result
  // only says whether it was found.
  const auto want = [&]<class T>(const char* suffix, QzMapParam<T>& param) {
    param = conf->GetParam<T>(groupName + suffix);
    return bool(param);
  };
  // With &= the lookup runs even after an earlier miss, so every parameter is still filled.
  const auto need = [&](const char* suffix, auto& param) { complete_ &= want(suffix, param); };
  need(".priority", priority);
  need(".icon_name", iconName);
  need(".text", text);
  need(".font_face", fontFace);
  want(".font_bold", fontBold);
  want(".font_italic", fontItalic);
  need(".font_size", fontSize);
  need(".font_halo_size", fontHaloSize);
  need(".render_size", renderSize);
  need(".text_color", textColor);
  need(".outline_color", outlineColor);
  need(".text_x", textX);
  need(".text_y", textY);
  need(".icon_x", iconX);
  need(".icon_y", iconY);
  need(".icon_w", iconWidth);
  need(".icon_h", iconHeight);
  need(".texcoord_left", texCoordLeft);
  need(".texcoord_bottom", texCoordBottom);
  need(".texcoord_right", texCoordRight);
  need(".texcoord_top", texCoordTop);
  need(".text_alignment", textAlignment);
  need(".immunity_group", immunityGroup);
  need(".always_visible", alwaysVisible);
  want(".text_overall_space", textOverallSpace);

  const std::string animation = *conf->GetParam<std::string>(groupName + ".animation_type");
  // Whole words are compared here, not first letters; other text keeps Resizing.
  if (animation == "fading") animationType = eAnnotationTransition_Fading;
  if (animation == "dropping") animationType = eAnnotationTransition_Dropping;

  if (!textAlignment || !isAlignment(*textAlignment)) {
    const std::string about = "QzMapGroupIconParams: " + groupName + ".text_alignment";
    QZ_LOG(topic, Warning) << about << ": expected one of left/center/right.\n"
                           << about << ": found: "
                           << (textAlignment ? '"' + *textAlignment + '"' : "nothing");
  }
}

// complete_ is tested first, so the alignment is read only if it was found. Its text is checked on
// each call.
bool QzMapGroupIconParams::isValid() const { return complete_ && isAlignment(*textAlignment); }
