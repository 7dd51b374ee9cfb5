/*
 * Keeps a copy of the GL state that callers ask for and sends it when a draw needs it. Setters
 * record a value and mark its group; DrawArray and DrawIndexed go through ApplyState, which sends
 * the marked groups and clears their marks. Begin marks the groups again for each frame, and
 * Finish drops the bound objects after the last one. Framebuffers, viewport, scissor and clears go
 * to GL at once, without waiting for a draw.
 */
#include "gl/GLESRenderInterface.h"

#include <algorithm>
#include <bit>

#include "foundation/log/TopicLog.h"
#include "gl/GLESGpuProgram.h"
#include "gl/GLESResources.h"

// The device's state and its draws; GLESTextures.cpp has its textures.
namespace Qz::Graphics {
namespace {

const Foundation::Topic topic("QzGLESRenderInterface");

// The index is a position in the table. The cast turns a negative index into a huge one, so a
// single comparison sends both ends out of range to the fallback: with four entries, -1 and 4 both
// give it.
template <size_t N>
GLenum lookUp(const GLenum (&table)[N], int32_t index, GLenum otherwise) {
  return uint32_t(index) < N ? table[index] : otherwise;
}

// The cast is unchecked, so the handle has to come from this kind of device. Null stays null.
const GLESGpuBuffer* asBuffer(const GpuBufferPtr& handle) {
  return static_cast<const GLESGpuBuffer*>(handle.get());
}

const GLESFrameBufferOjbect* asFrameBuffer(const FrameBufferOjbectPtr& handle) {
  return static_cast<const GLESFrameBufferOjbect*>(handle.get());
}

// Rows of pixels are packed tightly, where GL assumes multiples of four bytes.
void setRowAlignment() { QZ_GL(glPixelStorei(GL_UNPACK_ALIGNMENT, 1)); }

}  // namespace

// The tables here follow the order of the enumerators, so a new enumerator needs its entry at the
// matching place; what lies past the end becomes the last argument.
uint32_t GLESRenderInterface::GetPrimitiveMode(ePrimitiveTopology topology) {
  return lookUp({GL_LINES, GL_LINE_STRIP, GL_TRIANGLES, GL_TRIANGLE_STRIP}, topology, GL_POINTS);
}

uint32_t GLESRenderInterface::GetCompareFunction(eCompareFunction function) {
  return lookUp({GL_LESS, GL_LEQUAL, GL_GREATER, GL_GEQUAL, GL_EQUAL, GL_NOTEQUAL, GL_NEVER},
                function, GL_ALWAYS);
}

uint32_t GLESRenderInterface::GetBlendFactor(eBlendFactor factor) {
  return lookUp(
      {GL_ZERO, GL_ONE, GL_SRC_COLOR, GL_ONE_MINUS_SRC_COLOR, GL_DST_COLOR, GL_ONE_MINUS_DST_COLOR,
       GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_DST_ALPHA, GL_ONE_MINUS_DST_ALPHA},
      factor, GL_ZERO);
}

GLESRenderInterface::GLESRenderInterface() : m_shared(std::make_shared<GLESShared>()) {
  setRowAlignment();
  ListProgramTypes();
}

bool GLESRenderInterface::InitGraphicsLibrary(GetProcAddrFunc lookup) {
  const bool loaded = QzGlInitOpenGL(lookup);
  // Loading can make the program binary entry points available, so the list from the constructor
  // may be out of date.
  ListProgramTypes();
  return loaded;
}

void GLESRenderInterface::ListProgramTypes() {
  GLint binaryFormats = 0;
  // Without the entry points the count stays 0 and the query, which GL might not know, is not
  // made. A driver may also have the functions and yet offer no format.
  if (glProgramBinary && glGetProgramBinary) {
    QZ_GL(glGetIntegerv(GL_NUM_PROGRAM_BINARY_FORMATS_OES, &binaryFormats));
  }
  m_programTypes.clear();
  // The binary type goes in front of source, for callers that take the first entry.
  if (binaryFormats > 0) m_programTypes.push_back(eGpuProgramType_GlslBinary);
  m_programTypes.push_back(eGpuProgramType_Glsl);
}

void GLESRenderInterface::Begin() {
  if (m_formats.empty()) ListFormats();
  m_shared->DeleteDeadNames();
  m_shared->ForgetProgram();
  // Three RGB pixels make a row of 9 bytes, which GL's default alignment of 4 would step over as
  // 12.
  setRowAlignment();
  // Whatever else used the context between frames may have changed its state, so the recorded
  // values are sent again even if they are the same.
  m_changed |= EachFrame;
  // Units without a texture are not marked and keep what GL has bound there. Unit 2 sets bit 16 +
  // 2 = 18.
  for (uint32_t unit = 0; unit < unitCount; ++unit) {
    if (m_textures[unit]) m_changed |= FirstUnit << unit;
  }
}

// The references go first, so that objects held by nothing else give up their names before the
// last deletion. Program 0 is applied because GL puts off deleting a program that is in use.
void GLESRenderInterface::Finish() {
  m_program = nullptr;
  m_vertexBuffer = m_indexBuffer = nullptr;
  m_layout = nullptr;
  m_textures = {};
  m_shared->ApplyProgram(0);
  m_shared->DeleteDeadNames();
}

void GLESRenderInterface::SetDepthBufferParam(bool test, bool write, eCompareFunction function) {
  EnableDepthBufferTest(test);
  EnableDepthBufferWrite(write);
  SetDepthBufferFunction(function);
}

void GLESRenderInterface::SetBlendParam(bool enable, eBlendFactor source,
                                        eBlendFactor destination) {
  Record(m_blend, enable, Blend);
  Record(m_blendSrc, source, Blend);
  Record(m_blendDst, destination, Blend);
}

void GLESRenderInterface::SetPolygonOffsetParam(bool enable, float factor, float units) {
  Record(m_polyOffset, enable, PolygonOffset);
  Record(m_polyOffsetFactor, factor, PolygonOffset);
  Record(m_polyOffsetUnit, units, PolygonOffset);
}

void GLESRenderInterface::BindTexture(const TexturePtr& texture, uint32_t unit) {
  // The limit also guards the shift: unit 15 uses bit 31, and unit 16 would push the bit out of
  // the word.
  if (unit < unitCount) Record(m_textures[unit], texture, FirstUnit << unit);
}

// Fills units from 0 upwards; those from count on keep their textures.
void GLESRenderInterface::BindTextures(const TexturePtr* textures, uint32_t count) {
  for (uint32_t unit = 0; unit < std::min(count, unitCount); ++unit)
    BindTexture(textures[unit], unit);
}

void GLESRenderInterface::UnbindTextures(uint32_t count) {
  for (uint32_t unit = 0; unit < std::min(count, unitCount); ++unit) UnbindTexture(unit);
}

GpuBufferPtr GLESRenderInterface::CreateGpuBuffer(const GpuBufferParam& param) {
  // Marks the group so that the next draw binds its own buffer again, whatever the creation leaves
  // bound to the target.
  m_changed |= param.type == eGpuBufferType_Index ? Index : VertexInput;
  return std::make_shared<GLESGpuBuffer>(m_shared, param);
}

// The range must lie within the buffer's storage, as glBufferSubData cannot enlarge it. Null is
// ignored.
void GLESRenderInterface::UpdateGpuBuffer(const GpuBufferPtr& buffer, const void* data,
                                          uint32_t size, uint32_t offset) {
  const GLESGpuBuffer* glBuffer = asBuffer(buffer);
  if (!glBuffer) return;
  QZ_GL(glBindBuffer(glBuffer->m_target, glBuffer->m_buffer));
  QZ_GL(glBufferSubData(glBuffer->m_target, offset, size, data));
  QZ_GL(glBindBuffer(glBuffer->m_target, 0));
  // The binding is now 0, and an indexed draw would take its indices from client memory; the mark
  // brings the recorded index buffer back. For vertex data it makes the next draw set the
  // attribute pointers again.
  m_changed |= glBuffer->m_target == GL_ARRAY_BUFFER ? VertexInput : Index;
}

// Null changes nothing, since it does not tell which of the two bindings is meant; UnbindGpuBuffer
// clears one.
void GLESRenderInterface::BindGpuBuffer(const GpuBufferPtr& buffer) {
  if (!buffer) return;
  if (asBuffer(buffer)->m_target == GL_ARRAY_BUFFER) {
    Record(m_vertexBuffer, buffer, VertexInput);
  } else {
    Record(m_indexBuffer, buffer, Index);
  }
}

void GLESRenderInterface::UnbindGpuBuffer(const GpuBufferPtr& buffer) {
  if (buffer == m_vertexBuffer) Record(m_vertexBuffer, nullptr, VertexInput);
  if (buffer == m_indexBuffer) Record(m_indexBuffer, nullptr, Index);
}

// Passes 0 for the program, where GLESGpuProgram::CreateInputLayout passes its own.
InputLayoutPtr GLESRenderInterface::CreateInputLayout(const InputComponent* components,
                                                      uint32_t count) {
  return std::make_shared<GLESInputLayout>(0, components, count);
}

void GLESRenderInterface::BindInputLayout(const InputLayoutPtr& layout) {
  Record(m_layout, layout, VertexInput);
}

void GLESRenderInterface::UnbindInputLayout(const InputLayoutPtr& layout) {
  if (layout == m_layout) BindInputLayout(nullptr);
}

GpuProgramPtr GLESRenderInterface::CreateGpuProgram(const GpuProgramCode& code,
                                                    std::string& errors) {
  return std::make_shared<GLESGpuProgram>(m_shared, code, errors);
}

void GLESRenderInterface::BindGpuProgram(const GpuProgramPtr& program) {
  // Makes the next parameter set applied to this program upload all its values. Binding the
  // program that is bound already leaves them alone.
  if (program && program != m_program) static_cast<GLESGpuProgram&>(*program).ForgetValues();
  // Attribute locations can differ between programs, so the vertex input is set up again.
  Record(m_program, program, VertexInput);
}

void GLESRenderInterface::UnbindGpuProgram(const GpuProgramPtr& program) {
  if (program == m_program) BindGpuProgram(nullptr);
}

void GLESRenderInterface::DrawArray(ePrimitiveTopology topology, uint32_t base, uint32_t count) {
  if (ApplyState(false)) QZ_GL(glDrawArrays(GetPrimitiveMode(topology), base, count));
}

// The offset is in bytes into the bound index buffer, which must hold 16-bit indices: to start at
// index 6, pass 12.
void GLESRenderInterface::DrawIndexed(ePrimitiveTopology topology, uint32_t offset,
                                      uint32_t count) {
  const uintptr_t base = offset;
  if (!ApplyState(true)) return;
  QZ_GL(glDrawElements(GetPrimitiveMode(topology), count, GL_UNSIGNED_SHORT, (void*)base));
}

bool GLESRenderInterface::TakeChange(uint32_t group) {
  // Gives the old bits of the group and clears them in one step. With Depth and Blend marked (2 |
  // 4 = 6), taking Blend leaves 2 and returns true.
  return std::exchange(m_changed, m_changed & ~group) & group;
}

bool GLESRenderInterface::ApplyState(bool indexed) {
  // Tested before any mark is taken, so a skipped draw loses no change and the next good one sends
  // it. The steps below use these pointers without a further test.
  if (!m_program || !m_layout || !m_vertexBuffer || (indexed && !m_indexBuffer)) {
    QZ_LOG(topic, Error) << "A draw without program, input layout or buffer is skipped";
    return false;
  }
  ApplyRasterState();
  // Done for each draw and not by a mark, because GLESGpuProgramParam::Apply may have made another
  // program current since.
  static_cast<const GLESGpuProgram&>(*m_program).Use();
  if (TakeChange(VertexInput)) ApplyVertexInput();
  // Runs for plain draws as well, where the index buffer may be null; binding one later marks the
  // group again.
  if (TakeChange(Index)) {
    const GLESGpuBuffer* buffer = asBuffer(m_indexBuffer);
    buffer ? QZ_GL(glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffer->m_buffer))
           : QZ_GL(glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, 0));
  }
  ApplyTextures();
  return true;
}

void GLESRenderInterface::ApplyRasterState() {
  if (TakeChange(Depth)) {
    m_depthTest ? QZ_GL(glEnable(GL_DEPTH_TEST)) : QZ_GL(glDisable(GL_DEPTH_TEST));
    QZ_GL(glDepthMask(m_depthWrite ? GL_TRUE : GL_FALSE));
    QZ_GL(glDepthFunc(GetCompareFunction(m_depthFunc)));
  }
  if (TakeChange(Blend)) {
    m_blend ? QZ_GL(glEnable(GL_BLEND)) : QZ_GL(glDisable(GL_BLEND));
    QZ_GL(glBlendFunc(GetBlendFactor(m_blendSrc), GetBlendFactor(m_blendDst)));
  }
  if (TakeChange(PolygonOffset)) {
    m_polyOffset ? QZ_GL(glEnable(GL_POLYGON_OFFSET_FILL))
                 : QZ_GL(glDisable(GL_POLYGON_OFFSET_FILL));
    QZ_GL(glPolygonOffset(m_polyOffsetFactor, m_polyOffsetUnit));
  }
  if (TakeChange(Cull)) {
    // Returns early, so Cull has to stay the last group here. The face need not be sent, as any
    // other option marks the group anew.
    if (m_cull == eCullFaceOption_None) return QZ_GL(glDisable(GL_CULL_FACE));
    QZ_GL(glEnable(GL_CULL_FACE));
    QZ_GL(glCullFace(m_cull == eCullFaceOption_Front ? GL_FRONT : GL_BACK));
  }
}

void GLESRenderInterface::ApplyVertexInput() {
  const GLESGpuBuffer* buffer = asBuffer(m_vertexBuffer);
  // Must precede Bind, because an attribute pointer takes the buffer that is bound when it is set.
  QZ_GL(glBindBuffer(GL_ARRAY_BUFFER, buffer->m_buffer));
  const uint32_t enabled = static_cast<const GLESInputLayout&>(*m_layout).Bind();
  // Turns off the arrays that the last layout used and this one does not, so that no draw reads
  // through an old pointer. From 0111 to 0101, 0010 is left and location 1 is disabled; the last
  // step clears the lowest bit.
  for (uint32_t unused = m_enabledAttributes & ~enabled; unused != 0; unused &= unused - 1) {
    const GLuint i = std::countr_zero(unused);
    QZ_GL(glDisableVertexAttribArray(i));
  }
  m_enabledAttributes = enabled;
  // The attribute pointers keep their buffer, so this does not affect the draw.
  QZ_GL(glBindBuffer(GL_ARRAY_BUFFER, 0));
}

void GLESRenderInterface::ApplyTextures() {
  // Ends when no bit from FirstUnit up is left. With units 0 and 2 marked it runs for 0, 1 and 2
  // and binds twice. No other group may use a bit above FirstUnit, or the loop would not end
  // properly.
  for (uint32_t i = 0; m_changed >= FirstUnit; ++i) {
    if (!TakeChange(FirstUnit << i)) continue;
    const auto* texture = static_cast<const GLESTexture*>(m_textures[i].get());
    QZ_GL(glActiveTexture(GL_TEXTURE0 + i));
    QZ_GL_AS("glBindTexture(GL_TEXTURE_2D, texture != NULL ? texture->m_texture : 0)",
             glBindTexture(GL_TEXTURE_2D, texture ? GLuint(texture->m_texture) : 0));
  }
}

FrameBufferOjbectPtr GLESRenderInterface::CreateFrameBufferObject(uint32_t width, uint32_t height) {
  return std::make_shared<GLESFrameBufferOjbect>(m_shared, width, height);
}

// Attaching needs the framebuffer bound, so the current one is asked for and put back. A null
// texture detaches what was there. No reference to the texture is kept here.
void GLESRenderInterface::AttachTextureFBO(const FrameBufferOjbectPtr& fbo, TexturePtr texture) {
  const GLESFrameBufferOjbect* fboRef = asFrameBuffer(fbo);
  if (!fboRef) return;
  const auto* texRef = static_cast<const GLESTexture*>(texture.get());
  GLint current = 0;
  QZ_GL(glGetIntegerv(GL_FRAMEBUFFER_BINDING, &current));
  QZ_GL(glBindFramebuffer(GL_FRAMEBUFFER, fboRef->m_target));
  texRef ? QZ_GL(glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D,
                                        texRef->m_texture, 0))
         : QZ_GL(glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, 0, 0));
  QZ_GL(glBindFramebuffer(GL_FRAMEBUFFER, current));
}

void GLESRenderInterface::BindFrameBufferObject(const FrameBufferOjbectPtr& fbo) {
  const GLESFrameBufferOjbect* ref = asFrameBuffer(fbo);
  ref ? QZ_GL(glBindFramebuffer(GL_FRAMEBUFFER, ref->m_target))
      : QZ_GL(glBindFramebuffer(GL_FRAMEBUFFER, 0));
}

// Ignores its argument: framebuffer 0 gets bound whichever was bound before.
void GLESRenderInterface::UnbindFrameBufferObject(const FrameBufferOjbectPtr&) {
  BindFrameBufferObject(nullptr);
}

void GLESRenderInterface::ClearFramebuffer(float r, float g, float b, float a, bool clearDepth) {
  QZ_GL(glClearColor(r, g, b, a));
  QZ_GL(glClearDepthf(1.0f));
  GLbitfield bits = GL_COLOR_BUFFER_BIT;
  if (clearDepth) {
    QZ_GL(glEnable(GL_DEPTH_TEST));
    // glClear obeys the depth mask, so with writing off the depth would stay as it was.
    QZ_GL(glDepthMask(GL_TRUE));
    // GL may now differ from the recorded values, so the next draw has to send them again.
    m_changed |= Depth;
    bits |= GL_DEPTH_BUFFER_BIT;
  }
  QZ_GL(glClear(bits));
}

void GLESRenderInterface::SetViewPort(int32_t x, int32_t y, int32_t dx, int32_t dy) {
  QZ_GL(glViewport(x, y, dx, dy));
}

void GLESRenderInterface::SetScissorTest(bool enable, int32_t x, int32_t y, int32_t dx,
                                         int32_t dy) {
  Record(m_scissorTest, enable, Scissor);
  Record(m_scissorX, x, Scissor);
  Record(m_scissorY, y, Scissor);
  Record(m_scissorDX, dx, Scissor);
  Record(m_scissorDY, dy, Scissor);
  // Sent at once and not with the next draw, since glClear obeys the scissor too and does not pass
  // through ApplyState.
  if (!TakeChange(Scissor)) return;
  enable ? QZ_GL(glEnable(GL_SCISSOR_TEST)) : QZ_GL(glDisable(GL_SCISSOR_TEST));
  QZ_GL(glScissor(m_scissorX, m_scissorY, m_scissorDX, m_scissorDY));
}

// Reads from the bound framebuffer, four bytes a pixel: 100 by 50 needs room for 20000 bytes.
void GLESRenderInterface::ReadPixels(uint32_t x, uint32_t y, uint32_t width, uint32_t height,
                                     const SharedBytes& pixels) {
  QZ_GL(glReadPixels(x, y, width, height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.get()));
}

Error GLESRenderInterface::GetError() const {
  // Reading an error also clears it in GL, so a second call does not report it again.
  const GLenum code = glGetError();
  return code == GL_NO_ERROR ? Error::NoError : Error{GetGLErrorString(code)};
}

}  // namespace Qz::Graphics
