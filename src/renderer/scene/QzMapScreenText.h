#pragma once

#include <mutex>
#include <string>
#include <vector>

#include "renderer/buffers/QzMapVBO.h"
#include "renderer/config/QzMapColor.h"
#include "renderer/text/QzMapGlyphServer.h"

class QzMapCamera;

// Lines of text in the lower left corner of a view, the first one lowest. Any thread may call it;
// its lock is taken before that of the glyph server.
class QzMapScreenText {
 public:
  QzMapScreenText(Qz::Graphics::RenderInterfacePtr device, QzMapGlyphServerPtr glyphServer)
      : device_(std::move(device)), glyphServer_(std::move(glyphServer)) {}

  // UTF-8, with line feeds.
  void SetText(const std::string& text);
  // Call it again and again: a new text replaces the old one once all its glyphs are loaded.
  void Build(const QzMapCamera& camera);

  // Triangles; null before the first text.
  QzMapVBOPtr<Qz::math::VertexTP3> GetTextVBO() const;
  static Qz::math::Matrixf GetTextViewMatrix(const QzMapCamera& camera);
  static QzMapColor GetForegroundColor() { return QzMapColor::FromRgba(0x001122ff); }
  static QzMapColor GetHaloColor() { return QzMapColor::FromRgba(0xffeeddaa); }
  QzMapTexturePtr GetTextTexture() const { return glyphServer_->GetTexture(); }
  QzMapTexturePtr GetTextHaloTexture() const { return glyphServer_->GetHaloTexture(); }

 private:
  const Qz::Graphics::RenderInterfacePtr device_;
  const QzMapGlyphServerPtr glyphServer_;

  mutable std::mutex mutex_;  // guards what follows
  std::string text_;
  bool dirty_ = false;
  // Held, so that they stay in the atlas.
  std::vector<QzMapGlyphStringPtr> shownLines_, pendingLines_;
  QzMapVBOPtr<Qz::math::VertexTP3> vbo_;
};
