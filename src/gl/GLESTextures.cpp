/*
 * Creates and updates 2D textures from mip levels given either as bare pointers or as byte
 * vectors. Both forms check the format and become a list of spans, which CreateLevels or
 * UpdateLevels sends to GL through texture unit 0. The pointer form takes uncompressed formats
 * straight from glFormats, while the vector form relies on the m_formats map that ListFormats
 * fills, so ListFormats has to run before it.
 */
#include <algorithm>

#include "foundation/log/TopicLog.h"
#include "gl/GLESRenderInterface.h"
#include "gl/GLESResources.h"

// The textures of GLESRenderInterface.
namespace Qz::Graphics {
namespace {

const Foundation::Topic textureTopic("QzGLESRenderInterface");

using Levels = std::vector<std::span<const uint8_t>>;

// By eColorFormat.
constexpr GLenum glFormats[] = {
    GL_ALPHA,
    GL_LUMINANCE_ALPHA,
    GL_RGB,
    GL_RGBA,
    GL_COMPRESSED_RGB_S3TC_DXT1_EXT,
    GL_COMPRESSED_RGBA_S3TC_DXT1_EXT,
    GL_COMPRESSED_RGBA_S3TC_DXT3_EXT,
    GL_COMPRESSED_RGBA_S3TC_DXT5_EXT,
    GL_COMPRESSED_RGB_PVRTC_4BPPV1_IMG,
    GL_COMPRESSED_RGB_PVRTC_2BPPV1_IMG,
    GL_COMPRESSED_RGBA_PVRTC_4BPPV1_IMG,
    GL_COMPRESSED_RGBA_PVRTC_2BPPV1_IMG,
};

// A compressed format has no components to count; its size comes from the caller's data.
bool isPlain(eColorFormat format) { return componentCount(format) != 0; }

// Each level halves the side but never goes below 1: a side of 20 is 5 at level 2 and 1 at level
// 5. The shift stops at 31 because shifting 32 bits by 32 or more is undefined.
uint32_t sideAt(uint32_t side, size_t level) {
  return level == 0 ? side : std::max(side >> std::min<size_t>(level, 31), 1u);
}

// The caller of this form vouches for the sizes, and no plain upload asks for them.
Levels toLevels(const RenderInterface::LevelPointers& pointers) {
  Levels levels;
  for (const uint8_t* pixels : pointers) levels.emplace_back(pixels, 0);
  return levels;
}

// The spans only point into the caller's vectors, which must outlive the upload. An empty vector
// becomes a null pointer, the mark of a missing level, since data() of an empty vector need not be
// null.
Levels toLevels(const RenderInterface::LevelBytes& vectors) {
  Levels levels;
  for (const auto& bytes : vectors)
    levels.emplace_back(bytes.empty() ? nullptr : bytes.data(), bytes.size());
  return levels;
}

// GL would read beyond the end of a short level.
bool areWhole(const RenderInterface::LevelBytes& levels, const Texture2DParam& param) {
  for (size_t m = 0; m < levels.size(); ++m) {
    // Widened to 64 bits before multiplying, as 65536 * 65536 would wrap to 0 in 32. A 4 x 4
    // texture of 4 components needs 16 bytes at level 1. For compressed formats the count is 0, so
    // this check passes them at any length.
    const uint64_t needed =
        uint64_t(sideAt(param.width, m)) * sideAt(param.height, m) * componentCount(param.format);
    if (!levels[m].empty() && levels[m].size() < needed) {
      QZ_LOG(textureTopic, Error) << "Texture level " << m << " has " << levels[m].size()
                                  << " bytes but needs " << needed;
      return false;
    }
  }
  return true;
}

bool canUpdate(const TexturePtr& texture) {
  if (texture) return true;
  QZ_LOG(textureTopic, Error) << "Null texture in GLESRenderInterface::UpdateTexture2D()";
  return false;
}

void refuseUpdate(eColorFormat format) {
  QZ_LOG(textureTopic, Error) << "eColorFormat:" << int32_t(format)
                              << " is not supported by GLESRenderInterface::UpdateTexture2D()";
}

}  // namespace

// Uncompressed formats enter m_formats regardless of the driver's list; compressed ones enter it,
// and m_compressedFormats, only when the driver offers them.
void GLESRenderInterface::ListFormats() {
  GLint count = 0;
  QZ_GL(glGetIntegerv(GL_NUM_COMPRESSED_TEXTURE_FORMATS, &count));
  std::vector<GLint> offered(std::max(count, 0));
  if (GLint* formats = offered.data()) QZ_GL(glGetIntegerv(GL_COMPRESSED_TEXTURE_FORMATS, formats));
  for (size_t i = 0; i < std::size(glFormats); ++i) {
    const auto format = eColorFormat(i);
    const bool compressed = std::ranges::count(offered, GLint(glFormats[i])) > 0;
    if (compressed) m_compressedFormats.push_back(format);
    if (compressed || isPlain(format)) m_formats[format] = glFormats[i];
  }
}

SamplerStatePtr GLESRenderInterface::CreateSamplerState(const SamplerStateParam& param) {
  return std::make_shared<GLESSamplerState>(param);
}

TexturePtr GLESRenderInterface::CreateTexture2D(const Texture2DParam& param,
                                                const LevelPointers& levels,
                                                const SamplerStatePtr& sampler) {
  // Bare pointers carry no byte count, which glCompressedTexImage2D needs, so compressed formats
  // are turned away.
  if (!isPlain(param.format)) return nullptr;
  return CreateLevels(param, glFormats[param.format], toLevels(levels), sampler);
}

TexturePtr GLESRenderInterface::CreateTexture2D(const Texture2DParam& param,
                                                const LevelBytes& levels,
                                                const SamplerStatePtr& sampler) {
  // The format is checked before m_formats is indexed, since indexing a map with a missing key
  // would add an entry and make the format look supported.
  if (!m_formats.contains(param.format) || !areWhole(levels, param)) return nullptr;
  return CreateLevels(param, m_formats[param.format], toLevels(levels), sampler);
}

void GLESRenderInterface::UpdateTexture2D(const TexturePtr& texture, const Texture2DParam& param,
                                          const LevelPointers& levels, uint32_t x, uint32_t y) {
  if (!canUpdate(texture)) return;
  if (!isPlain(param.format)) return refuseUpdate(param.format);
  UpdateLevels(texture, param, glFormats[param.format], toLevels(levels), x, y);
}

void GLESRenderInterface::UpdateTexture2D(const TexturePtr& texture, const Texture2DParam& param,
                                          const LevelBytes& levels, uint32_t x, uint32_t y) {
  if (!canUpdate(texture)) return;
  if (!m_formats.contains(param.format)) return refuseUpdate(param.format);
  if (!areWhole(levels, param)) return;
  UpdateLevels(texture, param, m_formats[param.format], toLevels(levels), x, y);
}

void GLESRenderInterface::BindForUpload(const GLESTexture* texture) {
  QZ_GL(glActiveTexture(GL_TEXTURE0));
  QZ_GL(glBindTexture(GL_TEXTURE_2D, texture->m_texture));
  // The upload has replaced what unit 0 had bound, so the unit is marked as changed for its
  // recorded texture to be sent again.
  m_changed |= FirstUnit;
}

TexturePtr GLESRenderInterface::CreateLevels(const Texture2DParam& param, uint32_t format,
                                             const Levels& levels,
                                             const SamplerStatePtr& samplerState) {
  // The sampler must not be null and must come from this kind of device: the cast is unchecked and
  // the pointer is used below.
  const auto* sampler = static_cast<const GLESSamplerState*>(samplerState.get());
  const auto texture = std::make_shared<GLESTexture>(m_shared);
  BindForUpload(texture.get());
  // Without levels, one null level stands in, so that level 0 still gets storage with undefined
  // contents, ready for a later update.
  const Levels data = levels.empty() ? Levels(1) : levels;
  const GLfloat minFilter = sampler->MinFilter(param.generateMipmaps || data.size() > 1);
  QZ_GL(glTexParameterf(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, minFilter));
  QZ_GL(glTexParameterf(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, sampler->m_magFilter));
  QZ_GL(glTexParameterf(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, sampler->m_wrapS));
  QZ_GL(glTexParameterf(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, sampler->m_wrapT));
  for (size_t m = 0; m < data.size(); ++m) {
    const uint32_t width = sideAt(param.width, m), height = sideAt(param.height, m);
    const uint8_t* bytes = data[m].data();
    if (isPlain(param.format)) {
      // OpenGL ES 2 wants the internal format and the pixel format to be the same, hence format
      // twice.
      QZ_GL(glTexImage2D(GL_TEXTURE_2D, m, format, width, height, 0, format, GL_UNSIGNED_BYTE,
                         bytes));
    } else {
      QZ_GL(glCompressedTexImage2D(GL_TEXTURE_2D, m, format, width, height, 0, data[m].size(),
                                   bytes));
    }
  }
  // This has to follow the upload, because GL derives the smaller levels from level 0 and replaces
  // those given.
  if (param.generateMipmaps) QZ_GL(glGenerateMipmap(GL_TEXTURE_2D));
  return texture;
}

void GLESRenderInterface::UpdateLevels(const TexturePtr& texture, const Texture2DParam& param,
                                       uint32_t format, const Levels& data, uint32_t xoffset,
                                       uint32_t yoffset) {
  BindForUpload(static_cast<const GLESTexture*>(texture.get()));
  // The offset shrinks with the level: a rectangle at x = 8 goes to 4 in level 1 and 2 in level 2.
  // A missing level is skipped, but the offsets still halve.
  for (size_t m = 0; m < data.size(); ++m, xoffset /= 2, yoffset /= 2) {
    const uint32_t width = sideAt(param.width, m), height = sideAt(param.height, m);
    const uint8_t* bytes = data[m].data();
    if (bytes && isPlain(param.format)) {
      QZ_GL(glTexSubImage2D(GL_TEXTURE_2D, m, xoffset, yoffset, width, height, format,
                            GL_UNSIGNED_BYTE, bytes));
    } else if (bytes) {
      QZ_GL(glCompressedTexSubImage2D(GL_TEXTURE_2D, m, xoffset, yoffset, width, height, format,
                                      data[m].size(), bytes));
    }
    // Leaves in the first round, so only level 0 is sent and GL rebuilds the others from it. Later
    // entries in data are then ignored.
    if (param.updateMipmaps) return QZ_GL(glGenerateMipmap(GL_TEXTURE_2D));
    // A 4 x 2 rectangle becomes 2 x 1 and then 1 x 1, which is the last level sent.
    if (width <= 1 && height <= 1) return;
  }
}

}  // namespace Qz::Graphics
