/*
 * Receives the native calls of the host's Connector class. They pass its start, its end and its
 * packets on to JniState, with guarded keeping C++ exceptions from the virtual machine.
 */
#include "host/connector/JniState.h"
#include "host/jni/Entry.h"
#include "platform/HostVm.h"

using Qz::Qzlink::Jni::jniState;

NATIVE_METHOD(void, qzlink_jni_Connector_initNative)(JNIEnv* env, jobject connector) {
  Qz::guarded(__func__, [&] { jniState().init(env, connector); });
}

NATIVE_METHOD(void, qzlink_jni_Connector_destroyNative)(JNIEnv* env, jobject) {
  Qz::guarded(__func__, [&] { jniState().destroy(env); });
}

NATIVE_METHOD(void, qzlink_jni_Connector_sendToNativeBus)
(JNIEnv* env, jobject, jbyteArray packet) {
  Qz::guarded(__func__, [&] {
    if (!packet) return;
    std::string bytes(static_cast<size_t>(env->GetArrayLength(packet)), '\0');
    env->GetByteArrayRegion(packet, 0, static_cast<jsize>(bytes.size()),
                            reinterpret_cast<jbyte*>(bytes.data()));
    // If the copy failed, bytes doesn't hold the packet, so nothing is sent and the exception is
    // cleared.
    if (!Qz::Platform::clearException(env)) jniState().sendPacketToNativeBus(bytes);
  });
}
