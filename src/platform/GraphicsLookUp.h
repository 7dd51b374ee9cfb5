#pragma once

namespace Qz::Platform {

// The address of an optional OpenGL ES function, from the EGL that the host made its context with;
// null when the process has loaded none. An address does not prove that the driver has the feature.
void* lookUpGraphicsFunction(const char* name);

}  // namespace Qz::Platform
