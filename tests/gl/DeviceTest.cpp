/*
 * Drives the OpenGL ES device against a 6 by 6 surface and checks the pixels, the GL calls that
 * were made and the log. The fixture supplies a device, a program and a square that fills the
 * surface; a test usually calls use, sets parameters and reads the middle pixel through drawn.
 * Depth carries over from one draw to the next, so a test that draws twice at the same depth has
 * to clear, turn the depth test off or use an offset.
 */
#include <thread>

#include "gl/GLESRenderInterface.h"
#include "gl/QzGL.h"
#include "support/Drawing.h"
#include "support/LogLines.h"

namespace Qz::Graphics {
namespace {

using support::looksLike;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;
using Bytes = RenderInterface::LevelBytes;

constexpr const char* vertexSource = R"(
  attribute vec3 position; varying vec2 uv;
  void main() { uv = position.xy * 0.5 + 0.5; gl_Position = vec4(position, 1.0); })";
constexpr const char* plain = "uniform vec4 color; void main() { gl_FragColor = color; }";
constexpr const char* textured =
    "uniform sampler2D image; varying vec2 uv; void main() { gl_FragColor = texture2D(image, uv); "
    "}";
constexpr float red[] = {1, 0, 0, 1}, green[] = {0, 1, 0, 1};

SharedBytes bytesOf(const std::string& text) {
  // The extra byte stays zero and ends the text, since sourceCode passes no sizes along.
  const SharedBytes bytes = std::make_shared<uint8_t[]>(text.size() + 1);
  std::ranges::copy(text, bytes.get());
  return bytes;
}

GpuProgramCode sourceCode(const std::string& vertex, const std::string& fragment) {
  GpuProgramCode code;
  code.vertexShader = bytesOf(vertex);
  // Fragment shaders in GLSL ES have no default precision for floats, so one has to be declared.
  code.pixelShader = bytesOf("precision mediump float;" + fragment);
  return code;
}

struct Device : testing::Test {
  // Binds the program, with a square that fills the surface.
  GpuProgramParamPtr use(const GpuProgramCode& code) {
    std::string errors;
    program = device.CreateGpuProgram(code, errors);
    EXPECT_EQ(errors, "");
    // A vertex takes 16 bytes: three floats and two shorts. The shader has no attribute called
    // "unused", so the layout must cope with an input that the program lacks.
    const InputComponent inputs[] = {{eComponentType_Float, 3, "position", 0, 12, true},
                                     {eComponentType_Short, 2, "unused", 12, 4, true}};
    device.BindGpuProgram(program);
    device.BindInputLayout(program->CreateInputLayout(inputs, 2));
    placeSquare(0);
    return program->CreateParams();
  }
  GpuProgramParamPtr use(const std::string& fragment) {
    return use(sourceCode(vertexSource, fragment));
  }

  void placeSquare(float z) {
    // The fourth float of each corner only fills the 4 bytes of the two shorts.
    const float corners[] = {-1, -1, z, 0, 1, -1, z, 0, -1, 1, z, 0, 1, 1, z, 0};
    device.BindGpuBuffer(device.CreateGpuBuffer({.data = corners, .size = sizeof corners}));
  }
  void draw() { device.DrawArray(ePrimitiveTopology_TriangleStrip, 0, 4); }
  // The colour in the middle after a draw with these values.
  support::Rgba drawn(const GpuProgramParamPtr& params) {
    params->Apply();
    draw();
    return drawing.picture().at(3, 3);
  }

  // The order matters: device and sampler are initialised from drawing, and members are destroyed
  // in reverse, so the program and sampler go before it.
  support::Drawing drawing{6, 6};
  RenderInterface& device = *drawing.device;
  const SamplerStatePtr sampler = device.CreateSamplerState(
      {eSamplerFilter_Nearest, eSamplerAddressMode_Clamp, eSamplerAddressMode_Clamp});
  GpuProgramPtr program;
  support::LogLines log;
};

TEST_F(Device, SendsOnlyWhatHasChangedAndAllAgainInANewFrame) {
  const auto params = use(plain);
  params->SetFloat("color", 1, red);
  EXPECT_EQ(drawn(params), support::red);
  // Repeats the state that is already set, so nothing but the draw itself may reach GL.
  const auto again = [&] {
    device.SetBlendParam(false, eBlendFactor_One, eBlendFactor_Zero);
    device.SetScissorTest(false, 0, 0, 0, 0);
    device.BindGpuProgram(program);
    params->SetFloat("color", 1, red);
    params->Apply();
    draw();
  };
  EXPECT_THAT(drawing.callsOf(again), ElementsAre(StartsWith("glDrawArrays")));
  // Set before the recording starts, yet glDisable turns up in it: the state is sent when
  // something is drawn.
  device.SetCullFaceParam(eCullFaceOption_None);
  EXPECT_THAT(drawing.callsOf(again),
              ElementsAre("glDisable(GL_CULL_FACE)", StartsWith("glDrawArrays")));

  glUseProgram(0);  // as the host may, between frames
  glEnable(GL_CULL_FACE);
  glCullFace(GL_FRONT);
  glDisableVertexAttribArray(0);
  // Begin has to forget what it believes GL's state to be. Otherwise the device would take its
  // program and attribute as still set and draw without them.
  device.Begin();
  // The clear also resets the depth, as the square is drawn again at the depth it already has.
  device.ClearFramebuffer(0, 0, 0, 1, true);
  EXPECT_EQ(drawn(params), support::red);
}

TEST_F(Device, ObeysDepthBlendingCullingAndScissor) {
  const auto params = use(plain);
  params->SetFloat("color", 1, red);
  drawn(params);
  params->SetFloat("color", 1, green);
  placeSquare(0.5);
  EXPECT_EQ(drawn(params), support::red) << "behind";
  // Depth 0.5 is greater than the 0 in the buffer, so the square now passes the depth test and
  // only culling can stop it.
  device.SetDepthBufferParam(true, false, eCompareFunction_Greater);
  device.SetCullFaceParam(eCullFaceOption_Front);
  EXPECT_EQ(drawn(params), support::red) << "culled";
  device.SetCullFaceParam(eCullFaceOption_Back);
  device.SetBlendParam(true, eBlendFactor_One, eBlendFactor_One);
  device.SetScissorTest(true, 0, 0, 6, 3);
  // Green is added to the red underneath. The scissor box covers the lower three rows, which are
  // rows 3 to 5 of the picture, so row 2 keeps its red.
  EXPECT_EQ(drawn(params), (support::Rgba{255, 255, 0}));
  EXPECT_EQ(drawing.picture().at(3, 2), support::red);

  device.ClearFramebuffer(0, 0, 1, 1, true);
  // Clearing the depth needs depth writes on, so the next draw must switch them off again.
  EXPECT_THAT(drawing.callsOf([&] { draw(); }), Contains(StartsWith("glDepthMask")));
  // After the clear nothing is greater than the stored depth. Had the old depth 0 survived, the
  // square at 0.5 would pass and add its green.
  EXPECT_EQ(drawing.picture().at(3, 3), support::blue) << "the depth is cleared though not written";
}

TEST_F(Device, APolygonOffsetDecidesBetweenEqualDepths) {
  const auto params = use(plain);
  params->SetFloat("color", 1, red);
  drawn(params);
  params->SetFloat("color", 1, green);
  // With the offset switched off its value must have no effect, and a second square at an equal
  // depth loses.
  device.SetPolygonOffsetParam(false, 0, -100);
  EXPECT_EQ(drawn(params), support::red);
  device.SetPolygonOffsetParam(true, 0, -100);
  EXPECT_EQ(drawn(params), support::green);
}

TEST_F(Device, DrawsByIndicesThatCanBeRewritten) {
  const auto params = use(plain);
  params->SetFloat("color", 1, red);
  params->Apply();
  // No index buffer is bound yet, so the draw must be dropped and logged.
  device.DrawIndexed(ePrimitiveTopology_Triangles, 0, 3);
  EXPECT_EQ(log.count("skipped"), 1);
  const uint16_t indices[] = {0, 0, 0, 0}, upperRight[] = {2, 1, 3};
  const auto buffer =
      device.CreateGpuBuffer({eGpuBufferType_Index, eGpuBufferUsage_Dynamic, indices, 8});
  device.BindGpuBuffer(buffer);
  // The start is in bytes: 2 skips one index and leaves the last three of the four. They are all 0
  // here, so this triangle has no area.
  device.DrawIndexed(ePrimitiveTopology_Triangles, 2, 3);
  // Replaces 6 bytes from byte 2 on, which are the same three indices.
  device.UpdateGpuBuffer(buffer, upperRight, 6, 2);
  device.DrawIndexed(ePrimitiveTopology_Triangles, 2, 3);
  EXPECT_EQ(drawing.picture().at(5, 0), support::red);
  EXPECT_EQ(drawing.picture().at(0, 5), support::black);
}

TEST_F(Device, TakesRowsOfAnyLengthAndRefusesShortLevels) {
  const auto params = use(textured);
  // Three RGB texels make a row of 9 bytes without padding, whereas GL by default expects rows to
  // start at multiples of 4.
  Bytes levels{std::vector<uint8_t>(27)};
  // Rows run from the bottom up, so texel 6 starts the top row; + 1 picks its green.
  levels[0][3 * 6 + 1] = 255;  // the upper left texel
  const TexturePtr texture = device.CreateTexture2D({3, 3, eColorFormat_RGB}, levels, sampler);
  device.BindTexture(texture, 0);
  drawn(params);
  EXPECT_EQ(drawing.picture().at(0, 0), support::green);

  // One texel wide and two high, placed at column 1: the second texel, blue, lands on the middle
  // one at (1, 1).
  device.UpdateTexture2D(texture, {1, 2, eColorFormat_RGB}, Bytes{{0, 0, 0, 0, 0, 255}}, 1, 0);
  device.CreateTexture2D({1, 1, eColorFormat_RGB}, Bytes(), sampler);  // disturbs the unit
  device.EnableDepthBufferTest(false);
  EXPECT_EQ(drawn(params), support::blue);

  // This size needs 4 * 3 * 3 = 36 bytes, but the level holds 27.
  EXPECT_FALSE(device.CreateTexture2D({4, 3, eColorFormat_RGB}, levels, sampler));
  EXPECT_FALSE(device.CreateTexture2D({4, 4, eColorFormat_PVRTC_RGB_2BPP}, levels, sampler));
  EXPECT_THAT(drawing.callsOf([&] {
    device.UpdateTexture2D(texture, {3, 3, eColorFormat_RGBA}, levels, 0, 0);
    device.UpdateTexture2D(nullptr, {3, 3, eColorFormat_RGB}, levels, 0, 0);
  }),
              IsEmpty());
  EXPECT_EQ(log.count("QzGLESRenderInterface"), 3);
}

TEST_F(Device, TakesCompressedTexturesThatTheGpuKnows) {
  ASSERT_THAT(device.GetSupportedCompressedTextureFormat(), Contains(eColorFormat_DXT1_RGB));
  const Bytes blueBlock{{0x1f, 0, 0, 0, 0, 0, 0, 0}};
  // DXT1 packs 4 by 4 texels into one block of 8 bytes, so this is the smallest full image.
  const Texture2DParam block{4, 4, eColorFormat_DXT1_RGB};
  const TexturePtr texture = device.CreateTexture2D(block, blueBlock, sampler);
  const auto params = use(textured);
  device.EnableDepthBufferTest(false);
  device.BindTexture(texture, 0);
  EXPECT_EQ(drawn(params), support::blue);
  device.UpdateTexture2D(texture, block, Bytes{{0, 0xf8, 0, 0, 0, 0, 0, 0}}, 0, 0);
  EXPECT_EQ(drawn(params), support::red);
}

TEST_F(Device, DrawsIntoATexture) {
  const TexturePtr target = device.CreateTexture2D({6, 6, eColorFormat_RGBA}, Bytes(), sampler);
  const auto fbo = device.CreateFrameBufferObject(6, 6);
  device.AttachTextureFBO(fbo, target);
  device.BindFrameBufferObject(fbo);
  device.ClearFramebuffer(0, 1, 0, 1, true);
  device.UnbindFrameBufferObject(fbo);
  // The bytes start out as letters, so a 0 afterwards shows that the read took place, and that the
  // green went to the texture and not to the surface.
  const SharedBytes pixel = bytesOf("none");
  device.ReadPixels(0, 0, 1, 1, pixel);
  EXPECT_EQ(pixel[1], 0);
  device.BindTexture(target, 0);
  EXPECT_EQ(drawn(use(textured)), support::green);
}

TEST_F(Device, HandlesMayEndOnAnyThreadAndAfterTheirDevice) {
  std::string errors;
  std::vector<std::shared_ptr<void>> handles{
      device.CreateTexture2D({1, 1}, Bytes(), sampler), device.CreateGpuBuffer({.size = 4}),
      device.CreateFrameBufferObject(1, 1),
      device.CreateGpuProgram(sourceCode(vertexSource, plain), errors)->CreateParams()};
  // Takes the first object of each kind to have the name 1, so nothing of these kinds may be
  // created before the handles.
  ASSERT_TRUE(glIsTexture(1) && glIsBuffer(1) && glIsFramebuffer(1));
  // The other thread has no GL context, so letting go of a handle there can only note the
  // deletion. Begin carries it out on the thread that draws.
  std::thread([&] { handles.clear(); }).join();
  EXPECT_THAT(drawing.callsOf([&] { device.Begin(); }), Contains(StartsWith("glDelete")).Times(5));
  EXPECT_FALSE(glIsTexture(1) || glIsBuffer(1) || glIsFramebuffer(1));

  // The temporary device is gone at the end of this statement, and the program must still be
  // usable without it.
  const auto orphan =
      GLESRenderInterface().CreateGpuProgram(sourceCode(vertexSource, plain), errors);
  orphan->CreateParams()->Apply();
}

TEST_F(Device, EachParameterSetDrawsWithItsOwnValues) {
  device.EnableDepthBufferTest(false);
  const auto first = use(plain), second = program->CreateParams();
  first->SetFloat("color", 1, red);
  second->SetFloat("color", 1, green);
  EXPECT_EQ(drawn(first), support::red);
  EXPECT_EQ(drawn(second), support::green);
  // Uniforms belong to the GL program, which both sets share, so Apply must send the first set's
  // red again after the second set's green.
  EXPECT_EQ(drawn(first), support::red);

  // Neither an unknown name nor a count larger than the uniform may change the stored red.
  first->SetFloat("colour", 1.0f);
  first->SetFloat("color", 2, green);
  EXPECT_EQ(drawn(first), support::red);
  EXPECT_EQ(log.count("Invalid constant (SetFloat)!"), 1);
  EXPECT_EQ(log.count("Invalid constant count (SetFloat array)!"), 1);
}

TEST_F(Device, UploadsArraysAndTransposedMatrices) {
  const auto params = use(R"(uniform vec3 v[2]; uniform mat3 m[2]; uniform ivec2 n;
      void main() { gl_FragColor = vec4(v[0].x + v[1].x, m[1][2][0] + m[0][0][0], float(n.y) / 5.0, 1.0); })");
  const float vectors[] = {0, 1, 1, 0.2f, 1, 1};
  // Element 11 is row 0, column 2 of the second matrix. GLSL indexes by column first, so after the
  // transpose it is m[1][2][0], and 0.4 * 255 = 102.
  const float rows[18] = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0.4f};
  const int32_t integers[] = {0, 3};
  params->SetFloat("v[0]", 2, vectors);
  params->SetMatrix("m[0]", 2, rows, true);
  params->SetInteger("n", 1, integers);
  EXPECT_THAT(drawn(params), looksLike({51, 102, 153}));
}

TEST_F(Device, TellsWhyAProgramFails) {
  const auto errorsOf = [&](const GpuProgramCode& code) {
    std::string errors;
    // A program object comes back even when building it failed; the error text is what tells the
    // difference.
    EXPECT_TRUE(device.CreateGpuProgram(code, errors));
    return errors;
  };
  EXPECT_THAT(errorsOf(sourceCode("?", plain)),
              AllOf(StartsWith("Failed to compile vertex shader \n"), HasSubstr("Failed to link")));
  EXPECT_THAT(errorsOf(sourceCode(vertexSource, "?")),
              StartsWith("Failed to compile pixel shader \n"));
  GpuProgramCode code;
  code.unifiedShader = bytesOf("binary");
  code.sizeUnifiedShader = 6;
  code.type = eGpuProgramType_GlslBinary;
  EXPECT_THAT(errorsOf(code), HasSubstr("precompiled"));
  code.type = eGpuProgramType_Hlsl;
  EXPECT_EQ(errorsOf(code), "Unsupported shader type");
}

TEST_F(Device, KnowsProgramBinariesOnceItHasALookUp) {
  use(plain);
  EXPECT_FALSE(program->GetProgramCodeCompiled());
  EXPECT_FALSE(device.InitGraphicsLibrary(nullptr));
  EXPECT_THAT(device.GetSupportedGpuProgramTypes(), ElementsAre(eGpuProgramType_Glsl));

  EXPECT_TRUE(device.InitGraphicsLibrary([](const char* name) {
    // Finds only the names that end in OES, so the device must make do with the extension's
    // functions.
    return std::string_view(name).ends_with("OES") ? support::Surface::lookUp(name) : nullptr;
  }));
  EXPECT_EQ(log.count("Recieved null pointer"), 2);
  EXPECT_FALSE(device.InitGraphicsLibrary(support::Surface::lookUp));
  ASSERT_THAT(device.GetSupportedGpuProgramTypes(),
              ElementsAre(eGpuProgramType_GlslBinary, eGpuProgramType_Glsl));
  // Builds a second program from the first one's binary and draws with it, which shows that the
  // binary is complete.
  const auto params = use(*program->GetProgramCodeCompiled());
  params->SetFloat("color", 1, green);
  EXPECT_EQ(drawn(params), support::green);
}

TEST_F(Device, LogsACallThatFails) {
  device.SetViewPort(0, 0, -1, 1);
  EXPECT_EQ(
      log.count("LogLevel_Error(OpenGLError):   glViewport(x, y, dx, dy) <- GL_INVALID_VALUE\n"),
      1);
  EXPECT_EQ(drawing.takeErrors().size(), 1u);
  // A code without a name is given in hexadecimal: 1286 is 0x506.
  EXPECT_EQ(GetGLErrorString(1286), "506");
}

}  // namespace
}  // namespace Qz::Graphics
