#pragma once

#include <jni.h>

#include <mutex>
#include <shared_mutex>
#include <string>

#include "messages/car/ConnectorData.h"

namespace Qz::Qzlink::Jni {

class Connector;

// What ties the core to the host's connector object. Any thread may call any operation: the host
// may leave while a packet is on its way. Neither lock is held while Java code runs.
class JniState {
 public:
  // Makes the host's object the target of all packets; without effect while there is one.
  void init(JNIEnv* env, jobject connector);
  void destroy(JNIEnv* env);

  void setConnector(Connector* connector);
  void removeConnector(const Connector* connector);

  // False when there is no connector or the bytes are no packet.
  bool sendPacketToNativeBus(const std::string& bytes);
  // True when the host took the packet.
  bool sendPacketToJavaBus(const CarConnect::Events::ConnectorPacket& packet);

 private:
  bool loadJavaReferences(JNIEnv* env);

  std::mutex hostLock_;  // guards the next four
  JavaVM* javaVm_ = nullptr;
  jclass connectorClass_ = nullptr;  // global references
  jobject connectorObject_ = nullptr;
  jmethodID sendToJavaBusMethod_ = nullptr;

  std::shared_mutex connectorLock_;  // held shared while the connector takes a packet
  Connector* nativeConnector_ = nullptr;
};

// The one of the process; never destroyed.
JniState& jniState();

}  // namespace Qz::Qzlink::Jni
