package com.quilfex.modules;

/** The two folders that the host gives the SDK, before any other call. */
public final class Foundation {
  public static native void nativeSetDataCachePath(String path);

  public static native void nativeSetDataStoragePath(String path);

  private Foundation() {}
}
