/*
 * Finds a font file by the name of its face, renders single characters with FreeType and hands
 * them over as bitmaps with their metrics. A request runs from RequestGlyph into Draw, which finds
 * the face, renders into the face's glyph slot and copies the slot out. That slot and the table of
 * open faces are shared by all requests, so Draw holds the mutex from the search to the copy.
 */
#include "mapview/sources/DerUvoFreeTypeGlyphProxy.h"

#include <freetype/freetype.h>

#include <algorithm>
#include <filesystem>

#include "foundation/util/FileSystem.h"
#include "foundation/util/TaggedLog.h"
#include "renderer/text/QzMapGlyphData.h"

namespace Qz::Maps {
namespace {

using Foundation::SimpleFileSystem;

// In pixels. A glyph is drawn whole before it is cut, and a damaged font may claim a gigabyte.
constexpr unsigned largestGlyph = 2048;

// A missing file, an empty one and one that FreeType rejects each get a log line of their own, and
// all three return null, so the search can go on.
FT_Face openFace(FT_Library library, const std::string& path) {
  constexpr Common::TaggedLog openLog{"qz_ansi_stream_open"};
  std::error_code error;
  const uintmax_t size = std::filesystem::file_size(path, error);
  FT_Face face = nullptr;
  if (error)
    openLog.info("FT_Stream_Open: could not open ", path);
  else if (size == 0)
    openLog.info("FT_Stream_Open: opened ", path, " but zero-sized");
  else if (FT_New_Face(library, path.c_str(), 0, &face) == 0)
    return face;
  else
    Common::TaggedLog{"FreeTypeFaceData"}.info("failed to load font file ", path);
  return nullptr;
}

// A font's own bitmaps have one bit a pixel.
bool Render(FT_Face face, const QzMapGlyphData& request) {
  // The pixel size must be set before the character is loaded, and the size check stands before
  // FT_Render_Glyph: a side of 2048 passes, 2049 fails undrawn. A glyph without rows, such as a
  // space, succeeds whatever its pixel mode.
  return FT_Set_Pixel_Sizes(face, request.GetFontSize(), request.GetFontSize()) == 0 &&
         FT_Load_Char(face, request.GetCode(), FT_LOAD_NO_BITMAP) == 0 &&
         std::max(face->glyph->bitmap.width, face->glyph->bitmap.rows) <= largestGlyph &&
         FT_Render_Glyph(face->glyph, FT_RENDER_MODE_NORMAL) == 0 &&
         (face->glyph->bitmap.rows == 0 || face->glyph->bitmap.pixel_mode == FT_PIXEL_MODE_GRAY);
}

// White with the coverage as its alpha, bottom row first; what is too large keeps its upper left.
QzBitmap bitmapOf(const FT_Bitmap& coverage, const QzMapGlyphData& request) {
  QzBitmap bitmap(nullptr, std::min(request.GetMaxBitmapWidth(), coverage.width),
                  std::min(request.GetMaxBitmapHeight(), coverage.rows),
                  Graphics::eColorFormat_LuminanceAlpha);
  for (uint32_t row = 0; row < bitmap.height; ++row) {
    // The row is cast because pitch is signed; in unsigned arithmetic a negative pitch would wrap.
    const uint8_t* source = coverage.buffer + static_cast<int>(row) * coverage.pitch;
    uint8_t* target = bitmap.Row(bitmap.height - 1 - row);
    for (uint32_t column = 0; column < bitmap.width; ++column) {
      *target++ = 255;
      *target++ = source[column];
    }
  }
  return bitmap;
}

void Deliver(const FT_GlyphSlotRec& glyph, QzMapGlyphData& request) {
  const auto info = std::make_shared<QzMapGlyphInfo>();
  info->code = request.GetCode();
  info->face = request.GetFontFace();
  info->size = request.GetFontSize();
  // FreeType measures bitmap_top from the baseline up to the top row, so rows minus top is what
  // hangs below it: 20 rows with a top of 15 give 5.
  info->origin = math::Point2f(static_cast<float>(-glyph.bitmap_left),
                               static_cast<float>(glyph.bitmap.rows) - glyph.bitmap_top);
  // FreeType's metrics are in 64ths of a pixel: 640 is an advance of 10.
  info->horizontalAdvance = static_cast<float>(glyph.metrics.horiAdvance) / 64;
  info->verticalAdvance = static_cast<float>(glyph.metrics.vertAdvance) / 64;
  // The width is that of the whole glyph, even where bitmapOf cuts the bitmap to the request's
  // maximum.
  info->center = math::Point2f(info->origin.x() + static_cast<float>(glyph.bitmap.width) / 2,
                               info->origin.y() + static_cast<float>(info->size) / 3);
  request.SetGlyph(info, bitmapOf(glyph.bitmap, request));
}

}  // namespace

DerUvoFreeTypeGlyphProxy::DerUvoFreeTypeGlyphProxy() {
  if (FT_Init_FreeType(&library_) != 0) {
    library_ = nullptr;
    Common::TaggedLog{"FreeTypeGlyphProxyImpl"}.info("failed to initialise FreeType library");
  }
  const std::string own = SimpleFileSystem::GetResourceFileName("fonts/");
  const std::string downloaded = SimpleFileSystem::GetResourceFileName("qzresource/fonts/");
  const std::string card = "/sdcard/opengl_map_engine/Resources/fonts/";
  // The first file that opens wins, so a downloaded font goes before one of the same name in the
  // card's or the own folder, and there .otf goes before .ttf.
  fontPaths_ = {{"./fonts/Droid/DRD01-70-02-05-OTF/", ".otf"},
                {"./fonts/", ".ttf"},
                {downloaded, ".otf"},
                {downloaded, ".ttf"},
                {card, ".otf"},
                {own, ".otf"},
                {card, ".ttf"},
                {own, ".ttf"}};
}

DerUvoFreeTypeGlyphProxy::~DerUvoFreeTypeGlyphProxy() {
  if (library_) FT_Done_FreeType(library_);  // with its faces
}

// Call it with mutex_ held. Only a hit is remembered, so a name without a file is searched for
// again at the next request.
FT_Face DerUvoFreeTypeGlyphProxy::FindFace(const std::string& name) {
  if (const auto known = faces_.find(name); known != faces_.end()) return known->second;
  for (const auto& [folder, ending] : fontPaths_)
    if (const FT_Face face = openFace(library_, folder + name + ending)) return faces_[name] = face;
  return nullptr;
}

bool DerUvoFreeTypeGlyphProxy::Draw(QzMapGlyphData& request) {
  // The next load into the same face overwrites its glyph slot, so the lock must last until
  // Deliver has copied the bitmap.
  const std::lock_guard lock(mutex_);
  const FT_Face face = FindFace(request.GetFontFace());
  if (face && Render(face, request)) {
    Deliver(*face->glyph, request);
    return true;
  }
  Common::TaggedLog{"DerUvoFreeTypeGlyphProxy"}.info(
      "RequestGlyph: ", request.GetFontFace(),
      face ? " failed to render character code: " + std::to_string(request.GetCode())
           : " not found");
  return false;
}

void DerUvoFreeTypeGlyphProxy::RequestGlyph(const std::shared_ptr<QzMapGlyphData>& request) {
  // Draw has returned and released the mutex before the result is set.
  request->SetRequestResult(Draw(*request) ? eQzMapRequestResult_Complete
                                           : eQzMapRequestResult_Fail);
}

}  // namespace Qz::Maps
