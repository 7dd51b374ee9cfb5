/*
 * Gives tests a surface to draw on and watches the graphics calls made meanwhile. A hook on each
 * call collects errors and, during callsOf(), the names of the calls. The destructor expects that
 * no error is left and, if the test has failed, writes the picture to a file.
 */
#include "support/Drawing.h"

#include <algorithm>
#include <filesystem>
#include <iostream>

#include "gl/GLESRenderInterface.h"
#include "gl/QzGL.h"

namespace support {
namespace {

MATCHER_P2(IsNear, color, tolerance, "is about " + testing::PrintToString(color)) {
  return arg.isNear(color, tolerance);
}

std::string picturePath() {
  const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
  std::string name = std::string(test.test_suite_name()) + "." + test.name() + ".png";
  // Names of parameterized tests contain slashes, which would be taken for folders.
  std::ranges::replace(name, '/', '-');
  return std::filesystem::absolute(name);
}

}  // namespace

Drawing::Drawing(int width, int height)
    : Surface(width, height), device(std::make_shared<Qz::Graphics::GLESRenderInterface>()) {
  Qz::Graphics::setCallHook([this](const char* call, GLenum error) {
    if (calls_) calls_->push_back(call);
    if (error != GL_NO_ERROR)
      errors_.push_back(call + (": " + Qz::Graphics::GetGLErrorString(error)));
  });
  device->Begin();
  device->ClearFramebuffer(0, 0, 0, 1, true);
}

Drawing::~Drawing() {
  // The hook captures this object, so it must be gone before the members are destroyed.
  Qz::Graphics::setCallHook({});
  EXPECT_THAT(takeErrors(), testing::IsEmpty());
  if (!testing::Test::HasFailure()) return;
  picture().write(picturePath());
  std::cout << "What was drawn: " << picturePath() << "\n";
}

std::vector<std::string> Drawing::callsOf(const std::function<void()>& action) {
  std::vector<std::string> calls;
  calls_ = &calls;
  action();
  calls_ = nullptr;
  return calls;
}

std::vector<std::string> Drawing::takeErrors() {
  if (const std::string left = device->GetError().message; !left.empty()) errors_.push_back(left);
  // Empties the list, so errors a test has taken do not fail it in the destructor.
  return std::exchange(errors_, {});
}

testing::Matcher<Rgba> looksLike(const Rgba& color, int tolerance) {
  return IsNear(color, tolerance);
}

}  // namespace support
