#pragma once

#include <gmock/gmock.h>

#include <functional>
#include <string>
#include <vector>

#include "gl/RenderInterface.h"
#include "support/Surface.h"

namespace support {

// What every test draws on: a surface with a device, cleared to black. Make it first, so that it
// ends last. A GL error fails the test, and a test that fails leaves its picture behind as a file.
class Drawing : public Surface {
 public:
  explicit Drawing(int width = 64, int height = 64);
  ~Drawing();

  // The GL calls that our devices make during the action, as they are written in the code.
  std::vector<std::string> callsOf(const std::function<void()>& action);
  // For a test that provokes errors: those so far, which then no longer count.
  std::vector<std::string> takeErrors();

  const Qz::Graphics::RenderInterfacePtr device;

 private:
  std::vector<std::string> errors_;
  std::vector<std::string>* calls_ = nullptr;
};

// EXPECT_THAT(picture.at(10, 20), looksLike(support::red));
testing::Matcher<Rgba> looksLike(const Rgba& color, int tolerance = 2);

}  // namespace support
