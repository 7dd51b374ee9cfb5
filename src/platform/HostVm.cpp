/*
 * Finds or makes the calling thread's JNI environment, and turns host strings and pending
 * exceptions into plain C++ results.
 */
#include "platform/HostVm.h"

namespace Qz::Platform {
namespace {

struct Attachment {
  JavaVM* vm = nullptr;
  ~Attachment() {
    if (vm) vm->DetachCurrentThread();
  }
};

#ifdef __ANDROID__
using Environment = JNIEnv*;
#else
using Environment = void*;
#endif

// As a daemon, so that a host that ends without stopping the core ends all the same.
JNIEnv* attach(JavaVM* vm) {
  thread_local Attachment attachment;
  Environment env = nullptr;
  if (vm->AttachCurrentThreadAsDaemon(&env, nullptr) != JNI_OK) return nullptr;
  // Set only after attaching here, so the destructor detaches at the thread's end; a thread that
  // was attached already never gets this far.
  attachment.vm = vm;
  return static_cast<JNIEnv*>(env);
}

}  // namespace

JNIEnv* threadEnvironment(JavaVM* vm) {
  if (!vm) return nullptr;
  void* env = nullptr;
  const jint result = vm->GetEnv(&env, JNI_VERSION_1_2);
  if (result == JNI_EDETACHED) return attach(vm);
  return result == JNI_OK ? static_cast<JNIEnv*>(env) : nullptr;
}

std::optional<std::string> textOf(JNIEnv* env, jstring text) {
  const char* characters = text ? env->GetStringUTFChars(text, nullptr) : nullptr;
  if (!characters) {
    // A failed GetStringUTFChars can leave an exception pending, which would disturb later JNI
    // calls. A null string ends here too.
    clearException(env);
    return std::nullopt;
  }
  std::string result = characters;
  env->ReleaseStringUTFChars(text, characters);
  return result;
}

bool clearException(JNIEnv* env) {
  if (!env->ExceptionCheck()) return false;
  env->ExceptionClear();
  return true;
}

}  // namespace Qz::Platform
