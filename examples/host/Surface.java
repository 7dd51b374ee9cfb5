import java.nio.file.Path;

/** An OpenGL ES 2 context without a screen, in place of the one that a device's view brings. */
final class Surface {
  /** Makes one that is the calling thread's for good. */
  static void makeCurrent(Path helper, int width, int height) {
    System.load(helper.toAbsolutePath().toString());
    if (!open(width, height)) throw new IllegalStateException("there is no GL context");
  }

  private static native boolean open(int width, int height);

  private Surface() {}
}
