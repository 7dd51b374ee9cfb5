/*
 * Looks up the optional program binary functions and checks GL for an error after each wrapped
 * call. The set-up state, the function pointers and the hook are globals without a lock, so they
 * belong to the context's thread.
 */
#include "gl/QzGL.h"

#include <sstream>

#include "foundation/log/TopicLog.h"

namespace Qz::Graphics {
namespace {

const Foundation::Topic errorTopic("OpenGLError");
const Foundation::Topic setUpTopic("QzGL");

bool isValid = false;
std::function<void(const char*, GLenum)> callHook;

// Tries the plain name, then the OES and AMD endings, and returns the first hit. Each miss is
// logged, even if a later ending succeeds.
template <class Function>
Function lookUp(GetProcAddrFunc lookup, const std::string& coreName) {
  for (const char* suffix : {"", "OES", "AMD"}) {
    const std::string name = coreName + suffix;
    if (void* address = lookup(name.c_str())) return reinterpret_cast<Function>(address);
    QZ_LOG(setUpTopic, Error) << "QzGlInitOpenGL: Recieved null pointer back from GetProAddrFunc: "
                              << name;
  }
  return nullptr;
}

}  // namespace

const Error Error::NoError;

PFNGLPROGRAMBINARYOESPROC glProgramBinary = nullptr;
PFNGLGETPROGRAMBINARYOESPROC glGetProgramBinary = nullptr;

bool QzGlInitOpenGL(GetProcAddrFunc lookup) {
  if (isValid) {
    QZ_LOG(setUpTopic, Error) << "QzGlInitOpenGL: OpenGL setup is already valid\n";
    return false;
  }
  if (!lookup) {
    QZ_LOG(setUpTopic, Error) << "Invalid OpenGL GetProcAddrFunc\n";
    return false;
  }
  // Set before the look-ups, so a second call is refused even if both functions stay null. A null
  // look-up returns earlier and leaves room for another try.
  isValid = true;
  glProgramBinary = lookUp<PFNGLPROGRAMBINARYOESPROC>(lookup, "glProgramBinary");
  glGetProgramBinary = lookUp<PFNGLGETPROGRAMBINARYOESPROC>(lookup, "glGetProgramBinary");
  return true;
}

bool QzGlIsValid() { return isValid; }

std::string GetGLErrorString(GLenum code) {
  switch (code) {
    case GL_NO_ERROR:
      return "GL_NO_ERROR";
    case GL_INVALID_ENUM:
      return "GL_INVALID_ENUM";
    case GL_INVALID_VALUE:
      return "GL_INVALID_VALUE";
    case GL_INVALID_OPERATION:
      return "GL_INVALID_OPERATION";
    case GL_OUT_OF_MEMORY:
      return "GL_OUT_OF_MEMORY";
    default:
      // Other codes appear as bare hex digits: 0x0506 reads 506.
      return (std::ostringstream() << std::hex << code).str();
  }
}

void checkCall(const char* call) {
  // Reading the error also clears it, so the next check starts afresh.
  const GLenum error = glGetError();
  if (callHook) callHook(call, error);
  if (error == GL_NO_ERROR) return;
  QZ_LOG(errorTopic, Error) << "  " << call << " <- " << GetGLErrorString(error);
}

void setCallHook(std::function<void(const char*, GLenum)> hook) { callHook = std::move(hook); }

}  // namespace Qz::Graphics
