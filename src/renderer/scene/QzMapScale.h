#pragma once

#include <mutex>
#include <string>

#include "renderer/buffers/QzMapVBO.h"
#include "renderer/config/QzMapConf.h"
#include "renderer/text/QzMapGlyphServer.h"

class QzMapCamera;

// The scale bar: a bar as long as a round distance, with that distance written above it. Its look
// is that of the "scalebar" settings. Build is for the build thread, the rest for any.
class QzMapScale {
 public:
  using VBOPtr = QzMapVBOPtr<Qz::math::VertexTP3>;

  struct Bar {
    std::string label;
    float width;  // pixels
  };
  // Buffers and the matrices that belong to them, from pixels to the device. A buffer is null until
  // it is built.
  struct Drawing {
    VBOPtr text;  // triangles
    Qz::math::Matrixf textViewMatrix;
    VBOPtr bar;  // a strip
    Qz::math::Matrixf barViewMatrix;
  };

  QzMapScale(Qz::Graphics::RenderInterfacePtr device, const QzMapConfPtr& conf,
             QzMapParam<bool> englishUnits, QzMapGlyphServerPtr glyphServer,
             QzMapTexturePtr barTexture, QzMapTexturePtr barHaloTexture);

  // Call it again and again: it does nothing unless the scale has changed or glyphs were missing.
  void Build(const QzMapCamera& camera);

  Drawing GetDrawing(const QzMapCamera& camera) const;
  QzMapColor GetForegroundColor() const;
  QzMapColor GetHaloColor() const;
  QzMapTexturePtr GetTextTexture() const { return glyphServer_->GetTexture(); }
  QzMapTexturePtr GetTextHaloTexture() const { return glyphServer_->GetHaloTexture(); }
  const QzMapTexturePtr& GetBarTexture() const { return barTexture_; }
  const QzMapTexturePtr& GetBarHaloTexture() const { return barHaloTexture_; }

  // The longest round bar within a width that stands for so many metres.
  static Bar CalcBar(float meters, float maxWidth, bool english);
  // The nearest lower of 1, 2 and 5 times a power of ten; only a power of ten is its own.
  static float Round(float x);

 private:
  enum Alignment { Start, Center, End };  // Start is left, or bottom

  struct Settings {
    explicit Settings(const QzMapConf& conf);

    QzMapParam<std::string> fontFace, textColor, outlineColor;
    QzMapParam<std::string> horizontalAlignment, verticalAlignment, textAlignment;
    QzMapParam<bool> bold, italic;
    QzMapParam<double> fontSize, renderSize, textSpacing;
    QzMapParam<double> horizontalMargin, verticalMargin, textMargin, textY;
    QzMapParam<double> maxBarWidth, barHeight;
  };
  // What is drawn, with all that its place depends on. Lengths are pixels.
  struct Shape {
    VBOPtr text, bar;
    QzMapGlyphStringPtr glyphs;  // held, so that they stay in the atlas
    float barWidth = 0, textWidth = 0, blockHeight = 0;
    Alignment horizontal = Center, vertical = Center, textAlignment = Center;
  };

  bool BuildText(const std::string& label, Shape& shape);
  VBOPtr BuildBar(float width) const;
  Qz::math::Vec3f CalcScreenOffset(const Shape& shape, const QzMapCamera& camera) const;
  Shape CurrentShape() const;

  const Qz::Graphics::RenderInterfacePtr device_;
  const Settings settings_;
  const QzMapParam<bool> englishUnits_;
  const QzMapGlyphServerPtr glyphServer_;
  const QzMapTexturePtr barTexture_;
  const QzMapTexturePtr barHaloTexture_;

  // The build thread's.
  std::string label_;
  std::string pendingLabel_;
  QzMapGlyphStringPtr pendingGlyphs_;

  mutable std::mutex mutex_;  // guards shape_
  Shape shape_;
};
