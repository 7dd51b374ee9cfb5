#pragma once

#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "gl/QzGL.h"

namespace Qz::Graphics {

// What a device and its handles share, so that neither needs the other to live.
class GLESShared {
 public:
  enum class Kind { Buffer, Texture, FrameBuffer, RenderBuffer, Program };

  // From any thread: GL ignores a deletion where its context is not current.
  void DeleteLater(Kind kind, GLuint name);

  // The rest is for the thread that owns the context.
  void DeleteDeadNames();
  // Makes the program current unless it is known to be.
  void ApplyProgram(GLuint program);
  void ForgetProgram() { currentProgram_ = 0; }

 private:
  std::mutex mutex_;
  std::vector<std::pair<Kind, GLuint>> deadNames_;  // under mutex_
  GLuint currentProgram_ = 0;
};

using GLESSharedPtr = std::shared_ptr<GLESShared>;

// The owner of one GL object, which is deleted in the frame after the owner's end.
class GLESName {
 public:
  GLESName(GLESSharedPtr shared, GLESShared::Kind kind) : shared_(std::move(shared)), kind_(kind) {}
  ~GLESName() {
    if (name_ != 0) shared_->DeleteLater(kind_, name_);
  }
  GLESName(const GLESName&) = delete;
  GLESName& operator=(const GLESName&) = delete;

  void Adopt(GLuint name) { name_ = name; }
  // It stands in GL calls as the name itself would, also where glGen... writes one.
  operator GLuint() const { return name_; }
  GLuint* operator&() { return &name_; }

 private:
  GLESSharedPtr shared_;
  GLESShared::Kind kind_;
  GLuint name_ = 0;
};

}  // namespace Qz::Graphics
