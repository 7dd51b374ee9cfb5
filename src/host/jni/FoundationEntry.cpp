/*
 * Takes the cache and storage folders from the host and hands them to SimpleFileSystem. If textOf
 * gives no text, the path isn't set.
 */
#include "foundation/util/FileSystem.h"
#include "host/jni/Entry.h"
#include "platform/HostVm.h"

using Qz::Foundation::SimpleFileSystem;

NATIVE_METHOD(void, modules_Foundation_nativeSetDataCachePath)
(JNIEnv* env, jclass, jstring path) {
  Qz::guarded(__func__, [&] {
    if (const auto text = Qz::Platform::textOf(env, path))
      SimpleFileSystem::SetDataCachePath(*text);
  });
}

NATIVE_METHOD(void, modules_Foundation_nativeSetDataStoragePath)
(JNIEnv* env, jclass, jstring path) {
  Qz::guarded(__func__, [&] {
    if (const auto text = Qz::Platform::textOf(env, path))
      SimpleFileSystem::SetDataStoragePath(*text);
  });
}
