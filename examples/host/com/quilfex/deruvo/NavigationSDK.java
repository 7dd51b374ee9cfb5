package com.quilfex.deruvo;

/** Start and stop of the SDK, and the surface that it draws its map on. */
public final class NavigationSDK {
  public native void init();

  public native void uninit();

  public native String getDeviceType();

  /** Crashes the process, to try the crash reports. */
  public native void debugCrash();

  public native void initMapEngine(String configuration);

  public native void loadConfiguration(String configuration);

  public native void render();

  public native void startBuildingAtInterval(int milliseconds);

  public native void stopBuilding();

  public native void handleTouchBegin(String view, float x, float y);

  public native void handleTouchMove(String view, float x, float y);

  public native void handleTouchEnd(String view, float x, float y);

  public native void handlePinchBegin(String view, float x, float y, float pinch);

  public native void handlePinchMove(String view, float x, float y, float pinch);

  public native void handlePinchEnd(String view, float x, float y, float pinch);

  public native void handleTap(String view, float x, float y);

  public native int getOGLEngineState(String view);

  public native byte[] getSnapshot(String view, int x, int y, int width, int height);
}
