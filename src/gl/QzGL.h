#pragma once

#include <GLES2/gl2.h>
#include <GLES2/gl2ext.h>

#include <functional>
#include <string>

#include "gl/RenderInterface.h"

// Makes a GL call and logs it, as it is written, when it fails.
#define QZ_GL(call) (call, ::Qz::Graphics::checkCall(#call))
// The same under another text.
#define QZ_GL_AS(text, call) (call, ::Qz::Graphics::checkCall(text))
// The same for a call with a result, which it yields.
#define QZ_GL_RESULT(call) ::Qz::Graphics::checkCall(call, #call)

// All here is for the thread that owns the context.
namespace Qz::Graphics {

// Null until QzGlInitOpenGL has found them.
extern PFNGLPROGRAMBINARYOESPROC glProgramBinary;
extern PFNGLGETPROGRAMBINARYOESPROC glGetProgramBinary;

// Looks the optional functions up. True for the first call with a look-up, whatever it finds.
bool QzGlInitOpenGL(GetProcAddrFunc lookup);
bool QzGlIsValid();

std::string GetGLErrorString(GLenum code);

void checkCall(const char* call);
template <class Result>
Result checkCall(Result result, const char* call) {
  checkCall(call);
  return result;
}

// Tells a test of every call and its error; an empty hook ends that.
void setCallHook(std::function<void(const char* call, GLenum error)> hook);

}  // namespace Qz::Graphics
