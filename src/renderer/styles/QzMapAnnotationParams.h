/*
 * Holds everything needed to place and draw one annotation, as plain values with defaults. The
 * constructor overlays the defaults with the settings, once; later changes go through the setters,
 * which touch only this object and do not write back. Place, layer, rotation, text and priority
 * bias are not part of the style read, so they start at their defaults and are up to the caller.
 * The family's group icon is the exception to the plain values: it is held by pointer, so copies
 * share it.
 */
#pragma once

#include <optional>

#include "geometry/GlobalCoordinates.h"
#include "geometry/Matrix.h"
#include "renderer/config/QzMapColor.h"
#include "renderer/config/QzMapEnums.h"
#include "renderer/styles/QzMapStyleParams.h"
#include "renderer/text/QzMapTextLayout.h"

// Enough for the shared pointer below; code that looks inside the group icon must include its own
// header.
struct QzMapGroupIconParams;

// One icon or text on the map: its style, as read from the settings, and what the caller then sets
// on a copy (place, text, layer). Sizes and offsets are in pixels of the icon.
class QzMapAnnotationParams : public QzMapStyleParams {
 public:
  // Gives an object with defaults alone: no family, no group icon, and a render size of 0.
  QzMapAnnotationParams() = default;
  // Without settings every value keeps its default.
  QzMapAnnotationParams(std::shared_ptr<QzMapConf> conf, std::string styleKey, uint32_t zoomLevel);

  // Place
  double GetLatitudeDegrees() const { return latitude_; }
  double GetLongitudeDegrees() const { return longitude_; }
  double GetHeightMeters() const { return heightMeters_; }
  // Computed on each call from degrees and meters, so it follows the latest place set.
  Qz::math::Point3d GetGlobalPosition() const {
    return Qz::math::latLonToGlobal(latitude_, longitude_, heightMeters_);
  }
  // Leaves the height as it was; use the next method to replace all three.
  void SetLatitudeLongitude(double latitude, double longitude) {
    latitude_ = latitude;
    longitude_ = longitude;
  }
  void SetLatitudeLongitudeHeight(double latitude, double longitude, double heightMeters) {
    SetLatitudeLongitude(latitude, longitude);
    heightMeters_ = heightMeters;
  }
  eQzMapLayer GetAnnotationLayer() const { return layer_; }
  // One out of range is logged and becomes "no layer".
  void SetAnnotationLayer(eQzMapLayer layer);
  double GetRotation() const { return rotation_; }
  // Kept apart from the fixed rotation matrix: setting one does not change the other.
  void SetRotation(double value) { rotation_ = value; }
  eQzMapAnnotationType GetAnnotationType() const { return annotationType_; }
  void SetAnnotationType(eQzMapAnnotationType value) { annotationType_ = value; }
  // Empty until one is set.
  const std::optional<Qz::math::Matrixf>& GetFixedAnnotationRotationMatrix() const {
    return fixedRotation_;
  }
  // Both overloads write the same matrix, so the later call wins. No setter empties it again.
  void SetFixedAnnotationRotationMatrix(const Qz::math::Matrixf& matrix) {
    fixedRotation_ = matrix;
  }
  void SetFixedAnnotationRotationMatrix(const Qz::math::Vec3f& direction,
                                        const Qz::math::Vec3f& up) {
    fixedRotation_ = Qz::math::buildRotate(direction, up);
  }

  // Icon
  const std::string& GetStyle() const { return style_; }
  // Replaces the stored text only; nothing is read again from the settings for the new style.
  void SetStyle(std::string value) { style_ = std::move(value); }
  const std::string& GetIconName() const { return iconName_; }
  // Changes the name alone; the icon's size and texture coordinates keep their values and must be
  // set separately if they differ.
  void SetIconName(std::string value) { iconName_ = std::move(value); }
  int GetIconX() const { return iconX_; }
  void SetIconX(int value) { iconX_ = value; }
  int GetIconY() const { return iconY_; }
  void SetIconY(int value) { iconY_ = value; }
  int GetIconWidth() const { return iconWidth_; }
  void SetIconWidth(int value) { iconWidth_ = value; }
  int GetIconHeight() const { return iconHeight_; }
  void SetIconHeight(int value) { iconHeight_ = value; }
  double GetTexCoordLeft() const { return texCoordLeft_; }
  void SetTexCoordLeft(double value) { texCoordLeft_ = value; }
  double GetTexCoordBottom() const { return texCoordBottom_; }
  void SetTexCoordBottom(double value) { texCoordBottom_ = value; }
  double GetTexCoordRight() const { return texCoordRight_; }
  void SetTexCoordRight(double value) { texCoordRight_ = value; }
  double GetTexCoordTop() const { return texCoordTop_; }
  void SetTexCoordTop(double value) { texCoordTop_ = value; }
  // Whether the icon is only a part of its texture.
  bool TextureAtlased() const {
    // Compares exactly with 0, 0, 1, 1, the defaults, which stand for the whole texture. A left
    // edge of 0.25 is enough to make it true.
    return texCoordLeft_ != 0 || texCoordBottom_ != 0 || texCoordRight_ != 1 || texCoordTop_ != 1;
  }

  // Text
  const std::string& GetText() const { return text_; }
  // The text is not read from the settings, so it is empty until set here.
  void SetText(std::string value) { text_ = std::move(value); }
  int GetTextX() const { return textX_; }
  void SetTextX(int value) { textX_ = value; }
  int GetTextY() const { return textY_; }
  void SetTextY(int value) { textY_ = value; }
  // The font's face, style, size and halo size have no setters: they are fixed once the style is
  // read.
  const std::string& GetFontFace() const { return fontFace_; }
  eQzMapFontStyle GetFontFaceStyle() const { return fontFaceStyle_; }
  int GetFontSize() const { return fontSize_; }
  int GetFontHaloSize() const { return fontHaloSize_; }
  float GetRenderSize() const { return renderSize_; }
  // This is the size that GetTextLayout() passes on; the font size plays no part there.
  void SetRenderSize(float value) { renderSize_ = value; }
  QzMapColor GetTextColor() const { return textColor_; }
  void SetTextColor(QzMapColor value) { textColor_ = value; }
  QzMapColor GetOutlineColor() const { return outlineColor_; }
  void SetOutlineColor(QzMapColor value) { outlineColor_ = value; }
  QzMapTextLayout::Alignment GetTextAlignment() const { return textAlignment_; }
  double GetTextOverallSpace() const { return textOverallSpace_; }
  void SetTextOverallSpace(double value) { textOverallSpace_ = value; }
  // Its place, size, spacing and alignment together.
  QzMapTextLayout GetTextLayout() const;

  // Culling
  const std::string& GetCullImmunityGroupName() const { return cullImmunityGroupName_; }
  void SetCullImmunityGroupName(std::string value) { cullImmunityGroupName_ = std::move(value); }
  // Has no setter, because the group icon is looked up from this name once, in the constructor.
  // The name can be set while SuperGroupPtr() is null, when the settings hold no fitting icon
  // style.
  const std::string& GetSuperGroup() const { return superGroup_; }
  double GetAnimationTime() const { return animationTime_; }
  void SetAnimationTime(double value) { animationTime_ = value; }
  eAnnotationTransitionType GetAnimationType() const { return animationType_; }
  void SetAnimationType(eAnnotationTransitionType value) { animationType_ = value; }
  double GetCullDistance() const { return cullDistance_; }
  void SetCullDistance(double value) { cullDistance_ = value; }
  double GetAlphaEffectValue() const { return alphaEffectValue_; }
  void SetAlphaEffectValue(double value) { alphaEffectValue_ = value; }
  // The priority from the style has no setter; callers shift it through the bias, which leaves the
  // styled value intact.
  double GetPriority() const { return priority_; }
  double GetPriorityBias() const { return priorityBias_; }
  void SetPriorityBias(double value) { priorityBias_ = value; }
  // A priority of 5 with a bias of -2 gives 3. The sum is made on each call, so a new bias counts
  // at once.
  double GetBiasedPriority() const { return priority_ + priorityBias_; }
  bool AlwaysVisible() const { return alwaysVisible_; }
  void SetAlwaysVisible(bool always) { alwaysVisible_ = always; }
  eQzMapProjectionStyle ShowInMapProjection() const { return projection_; }
  void ShowInMapProjection(eQzMapProjectionStyle projection) { projection_ = projection; }
  // The family's group icon; null without one.
  const std::shared_ptr<QzMapGroupIconParams>& SuperGroupPtr() const { return superGroupParams_; }

 private:
  // Must run before BuildSuperGroupParams(), which needs the family name read here.
  void ReadStyle();
  // Called with the raw setting; changes the type only when the text is recognized.
  void ReadAnimationType(const std::string& text);
  // Leaves the pointer null when no family is named or its settings are not those of a group icon.
  void BuildSuperGroupParams();

  double latitude_ = 0;
  double longitude_ = 0;
  double heightMeters_ = 0;
  eQzMapLayer layer_ = eAnnotationLayer_NoLayer;
  // Being optional, it tells "no fixed rotation" apart from an identity matrix.
  std::optional<Qz::math::Matrixf> fixedRotation_;
  double rotation_ = 0;
  eQzMapAnnotationType annotationType_ = eAnnotationType_Sprite;
  std::string style_;
  std::string iconName_;
  int iconX_ = 0;
  int iconY_ = 0;
  int iconWidth_ = 0;
  int iconHeight_ = 0;
  // The four defaults cover the full texture, so an icon without coordinates in its style is not
  // atlased.
  double texCoordLeft_ = 0;
  double texCoordBottom_ = 0;
  double texCoordRight_ = 1;
  double texCoordTop_ = 1;
  std::string text_;
  int textX_ = 0;
  int textY_ = 0;
  std::string fontFace_;
  eQzMapFontStyle fontFaceStyle_ = eFontStyle_Regular;
  int fontSize_ = 0;
  int fontHaloSize_ = 4;
  float renderSize_ = 0;
  QzMapColor textColor_ = QzMapColor::Black();
  QzMapColor outlineColor_ = QzMapColor::Black();
  QzMapTextLayout::Alignment textAlignment_ = QzMapTextLayout::Center;
  double textOverallSpace_ = 1;
  // Used when neither the style nor the caller names a group.
  std::string cullImmunityGroupName_ = "sprite_annotation";
  std::string superGroup_;
  double animationTime_ = 0.5;
  eAnnotationTransitionType animationType_ = eAnnotationTransition_Resizing;
  // Negative until the style or the caller gives a distance.
  double cullDistance_ = -1;
  double alphaEffectValue_ = 1;
  double priority_ = 0;
  // Added to the priority on reading; 0 leaves the style's own value in force.
  double priorityBias_ = 0;
  bool alwaysVisible_ = false;
  eQzMapProjectionStyle projection_ = eProjectionStyle_Both;
  // Shared with the settings and with other styles of the family, so a change to the object
  // reaches them all.
  std::shared_ptr<QzMapGroupIconParams> superGroupParams_;
};
