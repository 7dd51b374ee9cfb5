#include "gl/GLESGpuProgram.h"

#include "gl/GLESGpuProgramParam.h"
#include "gl/GLESResources.h"

namespace Qz::Graphics {
namespace {

constexpr uint32_t headerSize = 4;  // of a binary: its format code

// Counts the words of one element, so a vec3 array of 4 takes 3 * 4 = 12. The default of 1 covers
// float, int, bool and the samplers, whose value is a texture unit.
uint32_t wordsOf(GLenum type) {
  switch (type) {
    case GL_FLOAT_VEC2:
    case GL_INT_VEC2:
    case GL_BOOL_VEC2:
      return 2;
    case GL_FLOAT_VEC3:
    case GL_INT_VEC3:
    case GL_BOOL_VEC3:
      return 3;
    case GL_FLOAT_VEC4:
    case GL_INT_VEC4:
    case GL_BOOL_VEC4:
    case GL_FLOAT_MAT2:
      return 4;
    case GL_FLOAT_MAT3:
      return 9;
    case GL_FLOAT_MAT4:
      return 16;
    default:
      return 1;
  }
}

// A kind of shader, and what the log calls its parts.
struct Stage {
  GLenum type;
  std::string typeName, shader;
  const char* failure;
};

// Returns the shader even when it did not compile, with the log added to the report; the caller
// has to delete it. The text must end in a zero byte, as glShaderSource is given no length.
GLuint compile(const Stage& stage, const SharedBytes& text, std::string& report) {
  const auto call = [&](const std::string& function, const std::string& rest) {
    return function + "(" + stage.shader + rest + ")";
  };
  const GLuint shader =
      checkCall(glCreateShader(stage.type), ("glCreateShader(" + stage.typeName + ")").c_str());
  const char* source = text ? reinterpret_cast<const char*>(text.get()) : "";
  QZ_GL_AS(call("glShaderSource", ", 1, " + stage.shader + "Source, NULL").c_str(),
           glShaderSource(shader, 1, &source, nullptr));
  QZ_GL_AS(call("glCompileShader", "").c_str(), glCompileShader(shader));
  GLint status = GL_FALSE;
  QZ_GL_AS(call("glGetShaderiv", ", GL_COMPILE_STATUS, &status").c_str(),
           glGetShaderiv(shader, GL_COMPILE_STATUS, &status));
  if (status != GL_TRUE) {
    char errors[1024];
    // Stays 0 if the log call writes nothing, so that the append takes nothing from the unset
    // array.
    GLsizei errorLen = 0;
    QZ_GL_AS(call("glGetShaderInfoLog", ", 1024, &errorLen, errors").c_str(),
             glGetShaderInfoLog(shader, 1024, &errorLen, errors));
    report.append(stage.failure).append(errors, errorLen);
  }
  return shader;
}

}  // namespace

// A failed build still leaves an object, with an empty uniform list; the caller learns of the
// failure from errors.
GLESGpuProgram::GLESGpuProgram(const GLESSharedPtr& shared, const GpuProgramCode& code,
                               std::string& errors)
    : m_shared(shared), m_program(shared, GLESShared::Kind::Program) {
  if (code.type == eGpuProgramType_Glsl) {
    if (BuildFromSource(code, errors)) ListUniforms();
  } else if (code.type == eGpuProgramType_GlslBinary) {
    if (BuildFromBinary(code, errors)) ListUniforms();
  } else {
    errors = "Unsupported shader type";
  }
}

bool GLESGpuProgram::BuildFromSource(const GpuProgramCode& code, std::string& errors) {
  const GLuint vs =
      compile({GL_VERTEX_SHADER, "GL_VERTEX_SHADER", "vs", "Failed to compile vertex shader \n"},
              code.vertexShader, errors);
  const GLuint ps =
      compile({GL_FRAGMENT_SHADER, "GL_FRAGMENT_SHADER", "ps", "Failed to compile pixel shader \n"},
              code.pixelShader, errors);
  // A shader that failed does not end the build, so the report can hold the logs of both shaders
  // and of the link.
  m_program.Adopt(QZ_GL_RESULT(glCreateProgram()));
  QZ_GL(glAttachShader(m_program, vs));
  QZ_GL(glAttachShader(m_program, ps));
  QZ_GL(glLinkProgram(m_program));
  // GL keeps a deleted shader for as long as it is attached, so these two go away with the
  // program.
  QZ_GL(glDeleteShader(vs));
  QZ_GL(glDeleteShader(ps));
  return CheckLink("Failed to link shader program \n", errors);
}

bool GLESGpuProgram::BuildFromBinary(const GpuProgramCode& code, std::string& errors) {
  constexpr const char* failure = "Failed to link shader program for precompiled shader\n";
  // A size of 4 or less holds no payload, and turning it down here keeps the subtraction below
  // from wrapping.
  if (!glProgramBinary || !code.unifiedShader || code.sizeUnifiedShader <= headerSize) {
    errors += failure;
    return false;
  }
  GLenum binaryFormat = 0;
  // The lowest byte comes first, whatever the machine's byte order: 34 12 00 00 gives 0x1234.
  for (uint32_t i = 0; i < headerSize; ++i) binaryFormat |= GLenum(code.unifiedShader[i]) << 8 * i;
  m_program.Adopt(QZ_GL_RESULT(glCreateProgram()));
  QZ_GL(glProgramBinary(m_program, binaryFormat, code.unifiedShader.get() + headerSize,
                        code.sizeUnifiedShader - headerSize));
  return CheckLink(failure, errors);
}

bool GLESGpuProgram::CheckLink(const char* failure, std::string& report) const {
  GLint status = GL_FALSE;
  QZ_GL(glGetProgramiv(m_program, GL_LINK_STATUS, &status));
  if (status == GL_TRUE) return true;
  char errors[1024];
  GLsizei errorLen = 0;
  QZ_GL(glGetProgramInfoLog(m_program, 1024, &errorLen, errors));
  report.append(failure).append(errors, errorLen);
  return false;
}

void GLESGpuProgram::ListUniforms() {
  GLint count = 0;
  QZ_GL(glGetProgramiv(m_program, GL_ACTIVE_UNIFORMS, &count));
  // Offsets add up in GL's order: a vec4, a mat4[2] and a float get 0, 4 and 36, for 37 words in
  // all. A uniform with location -1 keeps its place too, as GL ignores uploads to it.
  for (GLint i = 0; i < count; ++i) {
    char name[256] = {};
    GLint size = 0;
    GLenum type = 0;
    QZ_GL_AS("glGetActiveUniform(m_program, i, 256, NULL, &size, &type, name)",
             glGetActiveUniform(m_program, i, 256, nullptr, &size, &type, name));
    const GLint location = QZ_GL_RESULT(glGetUniformLocation(m_program, name));
    m_uniforms.push_back({name, location, type, wordsOf(type), uint32_t(size), m_wordCount});
    m_wordCount += wordsOf(type) * size;
  }
}

// The program must be owned by a shared_ptr. The count is raised before use, so the first set is 1
// and 0 can mean that no set was applied.
GpuProgramParamPtr GLESGpuProgram::CreateParams() {
  return std::make_shared<GLESGpuProgramParam>(shared_from_this(), ++m_setCount, m_wordCount);
}

InputLayoutPtr GLESGpuProgram::CreateInputLayout(const InputComponent* components, uint32_t count) {
  return std::make_shared<GLESInputLayout>(m_program, components, count);
}

// Null without the entry point; a code with a type but no bytes when GL reports no length.
std::shared_ptr<GpuProgramCode> GLESGpuProgram::GetProgramCodeCompiled() {
  if (!glGetProgramBinary) return nullptr;
  auto code = std::make_shared<GpuProgramCode>();
  code->type = eGpuProgramType_GlslBinary;
  GLint binaryLength = 0;
  QZ_GL_AS("glGetProgramiv(m_program, GL_PROGRAM_BINARY_LENGTH, &binaryLength)",
           glGetProgramiv(m_program, GL_PROGRAM_BINARY_LENGTH_OES, &binaryLength));
  if (binaryLength <= 0) return code;

  // A binary of 1000 bytes takes 1004, with the payload after the format code.
  const SharedBytes buffer = std::make_shared<uint8_t[]>(headerSize + binaryLength);
  GLenum binaryFormat = 0;
  QZ_GL_AS(
      "glGetProgramBinary(m_program, binaryLength, NULL, &binaryFormat, buffer.get() + headerSize)",
      glGetProgramBinary(m_program, binaryLength, nullptr, &binaryFormat,
                         buffer.get() + headerSize));
  for (uint32_t i = 0; i < headerSize; ++i) buffer[i] = uint8_t(binaryFormat >> 8 * i);
  code->unifiedShader = buffer;
  code->sizeUnifiedShader = headerSize + binaryLength;
  return code;
}

}  // namespace Qz::Graphics
