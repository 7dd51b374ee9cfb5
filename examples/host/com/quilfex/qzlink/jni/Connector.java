package com.quilfex.qzlink.jni;

import java.util.function.Predicate;

/** The host's end of the link: packets go to the SDK and come from it as bytes. */
public final class Connector {
  private final Predicate<byte[]> receiver;

  /** The receiver runs on the SDK's own thread: it must return soon, and never stop the SDK. */
  public Connector(Predicate<byte[]> receiver) {
    this.receiver = receiver;
  }

  public native void initNative();

  public native void destroyNative();

  public native void sendToNativeBus(byte[] packet);

  /** Called by the SDK; true when the host took the packet. */
  private boolean sendToJavaBus(byte[] packet) {
    return receiver.test(packet);
  }
}
