#pragma once

#include <memory>
#include <string>

#include "renderer/config/QzMapEnums.h"
#include "renderer/config/QzMapParam.h"
#include "renderer/text/QzMapGlyph.h"

class QzMapConf;

// The style of the one icon that stands for colliding icons of a family. There is one object for
// each family, kept in the settings under its name, so its address tells the family. Unlike other
// styles it follows the settings, and has no default style and no zoom levels.
struct QzMapGroupIconParams {
  QzMapGroupIconParams(const std::shared_ptr<QzMapConf>& conf, const std::string& groupName);

  // Whether all that an icon needs was found.
  bool isValid() const;
  eQzMapFontStyle FontStyle() const {
    return (*fontBold ? eFontStyle_Bold : 0) | (*fontItalic ? eFontStyle_Italic : 0);
  }

  QzMapParam<std::string> iconName, text, fontFace, textColor, outlineColor, textAlignment,
      immunityGroup;
  QzMapParam<double> priority, fontSize, fontHaloSize, renderSize, textX, textY, iconX, iconY,
      iconWidth, iconHeight, texCoordLeft, texCoordBottom, texCoordRight, texCoordTop,
      textOverallSpace;
  QzMapParam<bool> fontBold, fontItalic, alwaysVisible;
  eAnnotationTransitionType animationType = eAnnotationTransition_Resizing;

 private:
  bool complete_ = true;
};
