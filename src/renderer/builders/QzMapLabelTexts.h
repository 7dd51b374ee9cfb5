#pragma once

#include <map>
#include <string>
#include <vector>

#include "renderer/builders/QzMapGlyphWait.h"
#include "renderer/features/QzMapLabel.h"
#include "renderer/styles/QzMapAnnotationParams.h"
#include "renderer/text/QzMapGlyphServer.h"

// Null when the atlas is full.
inline QzMapGlyphStringPtr QzMapRequestGlyphs(QzMapGlyphServer& server, const QzMapLabel& label,
                                              const QzMapAnnotationParams& style) {
  return server.GetGlyphString(label.UnicodeString(), style.GetFontFace(), style.GetFontFaceStyle(),
                               style.GetFontSize(), style.GetFontHaloSize());
}

// The labels of one package, each with its style and its glyphs, which are asked for at once.
template <class Params>
class QzMapLabelTexts {
 public:
  struct Text {
    const QzMapLabel& label;
    const Params& params;
    QzMapGlyphStringPtr glyphs;  // null without a server, and when its atlas is full
  };

  QzMapLabelTexts() = default;
  // styleOf(key) is called once for each style. The labels may be null.
  template <class StyleOf>
  QzMapLabelTexts(QzMapLabelsPtr labels, const QzMapGlyphServerPtr& server, StyleOf styleOf)
      : labels_(std::move(labels)) {
    if (!labels_) return;
    for (const QzMapLabelPtr& label : *labels_) {
      auto style = styles_.find(label->StyleKey());
      if (style == styles_.end())
        style = styles_.emplace(label->StyleKey(), styleOf(label->StyleKey())).first;
      const Params& params = style->second;
      texts_.push_back(
          {*label, params, server ? QzMapRequestGlyphs(*server, *label, params) : nullptr});
      glyphWait_.Add(texts_.back().glyphs);
    }
  }
  QzMapLabelTexts(const QzMapLabelTexts&) = delete;

  bool AreLoaded() { return glyphWait_.IsOver(); }
  const std::vector<Text>& Texts() const { return texts_; }
  const QzMapLabelsPtr& Labels() const { return labels_; }

 private:
  QzMapLabelsPtr labels_;
  std::map<std::string, Params> styles_;
  std::vector<Text> texts_;
  QzMapGlyphWait glyphWait_;
};
