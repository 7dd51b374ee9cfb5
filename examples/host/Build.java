import java.nio.file.Path;

/** Where the host finds things in a build folder. */
record Build(Path folder) {
  Path library() {
    return folder.resolve("libNavigationSDK.so");
  }

  Path resources() {
    return folder.resolve("resources");
  }

  Path surfaceHelper() {
    return folder.resolve("host/libSurface.so");
  }

  Path town() {
    return folder.resolve("host/town");
  }
}
