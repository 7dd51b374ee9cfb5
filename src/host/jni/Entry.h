#pragma once

#include <jni.h>

#include <exception>
#include <string>

#include "platform/Log.h"

// A native method of the host's class; `method` is its class and name as JNI joins them. These and
// nothing else are what the shared library exports.
#define NATIVE_METHOD(type, method) extern "C" JNIEXPORT type JNICALL Java_com_quilfex_##method

namespace Qz {

// Runs the body of a native method. Nothing that the libraries throw may reach the virtual machine:
// it is logged, and the method gives what it gives when there is nothing to give.
template <typename Body>
auto guarded(const char* method, Body body) -> decltype(body()) {
  try {
    return body();
  } catch (const std::exception& failure) {
    Platform::log(Platform::LogPriority::Error, "NavigationSDK",
                  std::string(method) + " failed: " + failure.what());
  } catch (...) {
    Platform::log(Platform::LogPriority::Error, "NavigationSDK", std::string(method) + " failed");
  }
  return decltype(body())();
}

}  // namespace Qz
