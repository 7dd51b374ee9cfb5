#pragma once

#include <jni.h>

#include <optional>
#include <string>

namespace Qz::Platform {

// The calling thread's environment, null when there is none. A native thread is attached to the
// host's virtual machine for as long as it lives: the machine would never exit while a thread that
// is gone counts as attached.
JNIEnv* threadEnvironment(JavaVM* vm);

// The bytes of a host string in modified UTF-8; nothing when they can't be had.
std::optional<std::string> textOf(JNIEnv* env, jstring text);

// Drops an exception that the host's code has thrown; true when there was one.
bool clearException(JNIEnv* env);

}  // namespace Qz::Platform
