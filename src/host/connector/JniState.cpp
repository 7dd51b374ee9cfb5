/*
 * Carries packets between the native connector and the Java one. The host's side is guarded by
 * hostLock_ and the native connector's pointer by connectorLock_, so the two directions don't wait
 * for each other's lock. init must have stored the host's object before sendPacketToJavaBus can
 * deliver; destroy drops the references and lets a later init start afresh.
 */
#include "host/connector/JniState.h"

#include "host/connector/Connector.h"
#include "host/connector/DebugLog.h"
#include "messages/car/ConnectorData.pb.h"
#include "platform/HostVm.h"

namespace Qz::Qzlink::Jni {
namespace {

using Platform::clearException;

// A local reference that goes with its scope: the bus thread returns to no Java frame that would
// drop it.
class LocalReference {
 public:
  LocalReference(JNIEnv* env, jobject object) : env_(env), object_(object) {}
  ~LocalReference() {
    if (object_) env_->DeleteLocalRef(object_);
  }
  LocalReference(const LocalReference&) = delete;
  LocalReference& operator=(const LocalReference&) = delete;

  jobject get() const { return object_; }

 private:
  JNIEnv* const env_;
  const jobject object_;
};

// The packet's bytes, written right into the host's array: it may hold a picture or a sound.
jbyteArray arrayOf(JNIEnv* env, const CarConnect::Events::Impl::ConnectorPacket& packet) {
  // ByteSizeLong also stores the sizes that SerializeWithCachedSizesToArray relies on, so the
  // packet must not change in between.
  const jbyteArray array = env->NewByteArray(static_cast<jsize>(packet.ByteSizeLong()));
  // Until the release below, the thread must make no other JNI call and must not block, so only
  // the serializing stands between.
  void* const bytes = array ? env->GetPrimitiveArrayCritical(array, nullptr) : nullptr;
  if (!bytes) return nullptr;
  packet.SerializeWithCachedSizesToArray(static_cast<std::uint8_t*>(bytes));
  env->ReleasePrimitiveArrayCritical(array, bytes, 0);
  return array;
}

}  // namespace

JniState& jniState() {
  static JniState* const state = new JniState;
  return *state;
}

void JniState::init(JNIEnv* env, jobject connector) {
  debug_msg("[JniState::init()] called");
  const std::lock_guard guard(hostLock_);
  if (javaVm_ || env->GetJavaVM(&javaVm_) != JNI_OK) return;
  // Gives false here, as connectorObject_ isn't set yet, but a class and method id that were found
  // are kept. On the host's thread FindClass uses the class loader of the calling Java code; on an
  // attached native thread it would use the system's.
  loadJavaReferences(env);
  connectorObject_ = env->NewGlobalRef(connector);
}

void JniState::destroy(JNIEnv* env) {
  const std::lock_guard guard(hostLock_);
  if (connectorObject_) env->DeleteGlobalRef(connectorObject_);
  if (connectorClass_) env->DeleteGlobalRef(connectorClass_);
  connectorObject_ = nullptr;
  connectorClass_ = nullptr;
  javaVm_ = nullptr;
}

void JniState::setConnector(Connector* connector) {
  const std::lock_guard guard(connectorLock_);
  nativeConnector_ = connector;
}

void JniState::removeConnector(const Connector* connector) {
  const std::lock_guard guard(connectorLock_);
  if (nativeConnector_ == connector) nativeConnector_ = nullptr;
}

bool JniState::sendPacketToNativeBus(const std::string& bytes) {
  // Shared, so several packets may enter at once, while removeConnector has to wait until they are
  // through.
  const std::shared_lock guard(connectorLock_);
  return nativeConnector_ && nativeConnector_->broadcastReceivedPacket(bytes);
}

// With hostLock_ held. Leaves no exception behind.
bool JniState::loadJavaReferences(JNIEnv* env) {
  debug_msg("[Connector-JNI] loadJavaReferences called");
  if (connectorClass_ && connectorObject_) return true;
  const LocalReference found(env, env->FindClass("com/quilfex/qzlink/jni/Connector"));
  if (clearException(env) || !found.get()) return false;
  debug_msg("Successfully loaded class ref to com.quilfex.qzlink.jni.Connector");
  if (connectorClass_) env->DeleteGlobalRef(connectorClass_);
  connectorClass_ = static_cast<jclass>(env->NewGlobalRef(found.get()));
  if (!connectorClass_) return false;
  debug_msg("Successfully created global ref to class com.quilfex.qzlink.jni.Connector");
  sendToJavaBusMethod_ = env->GetMethodID(connectorClass_, "sendToJavaBus", "([B)Z");
  if (clearException(env)) sendToJavaBusMethod_ = nullptr;
  if (sendToJavaBusMethod_)
    debug_msg("Successfully initialized method id for 'boolean sendToJavaBus(byte[])'");
  return connectorObject_ != nullptr;
}

bool JniState::sendPacketToJavaBus(const CarConnect::Events::ConnectorPacket& packet) {
  std::unique_lock guard(hostLock_);
  JNIEnv* const env = Platform::threadEnvironment(javaVm_);
  if (!env || !loadJavaReferences(env) || !sendToJavaBusMethod_) return false;
  const jmethodID method = sendToJavaBusMethod_;
  // Keeps the host's object alive after the unlock, even if destroy deletes the global reference
  // meanwhile. Unlocking before the call lets the Java method call init or destroy without a
  // deadlock.
  const LocalReference connector(env, env->NewLocalRef(connectorObject_));
  guard.unlock();

  const LocalReference array(env, arrayOf(env, *packet.getHandle()));
  if (clearException(env) || !array.get()) return false;
  const bool taken = env->CallBooleanMethod(connector.get(), method, array.get()) == JNI_TRUE;
  // clearException comes first so that it runs even when the host refused the packet or threw.
  return !clearException(env) && taken;
}

}  // namespace Qz::Qzlink::Jni
