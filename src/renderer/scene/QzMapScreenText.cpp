/*
 * Lays out lines of text upwards from the lower left corner. SetText only stores the text and
 * marks it; Build asks for the glyphs and replaces the buffer when every line is ready. Until then
 * the old buffer and its glyphs stay in use.
 */
#include "renderer/scene/QzMapScreenText.h"

#include <algorithm>
#include <sstream>

#include "renderer/camera/QzMapCamera.h"
#include "renderer/text/QzMapTextLayout.h"
#include "renderer/text/QzUnicode.h"

using namespace Qz::math;

namespace {

// Pixels.
constexpr uint32_t fontSize = 26, renderSize = 14, haloSize = 4;
constexpr float leftMargin = 17, bottomMargin = 21;

constexpr float lineSpacing = 1.1f;

bool isReady(const QzMapGlyphStringPtr& line) { return line && QzMapGlyphStringIsLoaded(line); }

}  // namespace

void QzMapScreenText::SetText(const std::string& text) {
  std::lock_guard lock(mutex_);
  if (text == text_) return;
  text_ = text;
  dirty_ = true;
}

void QzMapScreenText::Build(const QzMapCamera&) {
  std::lock_guard lock(mutex_);
  if (!dirty_) return;
  std::vector<QzMapGlyphStringPtr> lines;
  std::istringstream text(text_);
  // Runs on each call while the text is dirty. The new strings are fetched before the former
  // pending ones are let go.
  for (std::string line; std::getline(text, line);) {
    lines.push_back(glyphServer_->GetGlyphString(QzUTF8StringToUnicodeString(line), "Arial", 0,
                                                 fontSize, haloSize));
  }
  pendingLines_ = std::move(lines);
  // An empty text has no lines and passes, so its empty buffer replaces the old text.
  if (!std::all_of(pendingLines_.begin(), pendingLines_.end(), isReady)) return;

  const auto vertices = std::make_shared<std::vector<VertexTP3>>();
  QzMapTextLayout layout{.size = renderSize, .yDown = true};
  for (const QzMapGlyphStringPtr& line : pendingLines_) {
    layout.y -= lineSpacing * QzMapAddText(*vertices, line, layout).height;
  }
  vbo_ = std::make_shared<QzMapVBO<VertexTP3>>(device_, vertices);
  // The old glyphs are let go only now that the new buffer has replaced theirs.
  shownLines_ = std::exchange(pendingLines_, {});
  dirty_ = false;
}

QzMapVBOPtr<VertexTP3> QzMapScreenText::GetTextVBO() const {
  std::lock_guard lock(mutex_);
  return vbo_;
}

Matrixf QzMapScreenText::GetTextViewMatrix(const QzMapCamera& camera) {
  return camera.GetAnnotation2DMatrix() *
         Matrixf(Vec3f(leftMargin, camera.GetScreenHeight() - bottomMargin, 0));
}
