import Qz.DerUvo.Events.Impl.MapViewData.MapViewConfigObject;
import Qz.DerUvo.Events.Impl.MapViewData.RenderingMode;
import Qz.DerUvo.Events.Impl.MapViewEvents.*;
import Qz.DerUvo.Events.Impl.PointOfInterestData.Location;
import com.google.protobuf.ByteString;
import java.awt.image.BufferedImage;
import java.time.Instant;
import java.util.Arrays;
import java.util.List;
import java.util.concurrent.ExecutionException;
import java.util.concurrent.Executors;
import java.util.concurrent.ScheduledExecutorService;
import java.util.concurrent.TimeUnit;

/** The host's map: one view that fills a surface, and the thread that draws it. */
final class Screen implements AutoCloseable {
  static final String view = "map";
  static final int width = 960;
  static final int height = 600;
  private static final int frameMilliseconds = 100;
  private static final int vehicleZorder = 65;

  // Digits of the engine's state.
  private static final int complete = 0x1;
  private static final int animating = 0x10;
  private static final int valid = 0x100;

  private final Host host;
  private final ScheduledExecutorService glThread = Executors.newSingleThreadScheduledExecutor();

  Screen(Host host, Build build) throws InterruptedException, ExecutionException {
    this.host = host;
    glThread
        .submit(
            () -> {
              Surface.makeCurrent(build.surfaceHelper(), width, height);
              host.sdk.initMapEngine("host_engine.json");
              host.sdk.startBuildingAtInterval(20);
            })
        .get();
    glThread.scheduleWithFixedDelay(host.sdk::render, 0, frameMilliseconds, TimeUnit.MILLISECONDS);
    host.send(
        MapViewOpenRequest.newBuilder()
            .setViewName(view)
            .setWidth(width)
            .setHeight(height)
            .setDotsPerInch(160)
            .addConfigurations(MapViewConfigObject.newBuilder().setFile("host_view.json")));
  }

  /** From then on it moves by itself. */
  void addVehicle(Location place) {
    host.send(
        MapViewLoadAssetRequest.newBuilder()
            .setViewName(view)
            .setAssetName("vehicle")
            .setAssetFileName("vehicle.mod"));
    host.send(annotation("vehicle", place).setZorder(vehicleZorder));
  }

  /** A red dot with a white rim, which can be tapped. */
  void addMarker(String name, Location place) {
    int side = 28;
    byte[] pixels = new byte[4 * side * side];
    for (int i = 0; i < side * side; ++i) {
      double inside = side / 2.0 - Math.hypot(i % side + 0.5 - side / 2, i / side + 0.5 - side / 2);
      double red = Math.max(0, Math.min(inside - 4, 1));
      pixels[4 * i] = (byte) (255 - 35 * red);
      pixels[4 * i + 1] = pixels[4 * i + 2] = (byte) (255 - 215 * red);
      pixels[4 * i + 3] = (byte) (255 * Math.max(0, Math.min(inside, 1)));
    }
    host.send(
        MapViewLoadAssetRequest.newBuilder()
            .setViewName(view)
            .setAssetName(name)
            .setAssetData(ByteString.copyFrom(pixels))
            .setImageWidth(side)
            .setImageHeight(side));
    host.send(annotation(name, place).setZorder(10).setPivotX(0.5f).setPivotY(0.5f));
  }

  /** The routes of a plan from above, the first one in bold. */
  void showPlan(List<String> routes) {
    String chosen = routes.get(0) + "Selected";
    List<String> previews =
        routes.stream()
            .map(name -> name.equals(routes.get(0)) ? chosen : name + "Unselected")
            .toList();
    host.send(
        MapViewDisplayRoutesRequest.newBuilder()
            .setViewName(view)
            .addAllRouteNames(previews)
            .setHighlightRoute(chosen));
    host.send(
        MapViewLookAtRoutesRequest.newBuilder()
            .setViewName(view)
            .addAllRouteNames(previews)
            .setMargin(0.12f));
  }

  /** Tilted, from behind the vehicle. */
  void followVehicle() {
    host.send(
        MapViewSetPropertiesRequest.newBuilder()
            .setViewName(view)
            .setRenderingMode(RenderingMode.RENDERING_MODE_3D_HEADING_UP)
            .setZoomLevel(0)
            .setDeclination(-42)
            .setVerticalOffset(-0.35f));
    host.send(MapViewFollowVehicleRequest.newBuilder().setViewName(view));
  }

  void showRoute(String route) {
    host.send(MapViewDisplayRoutesRequest.newBuilder().setViewName(view).addRouteNames(route));
  }

  /** The only arrow is that of this turn. */
  void showArrow(String route, int turnIndex) {
    host.send(
        MapViewDisableAllTurnArrowsRequest.newBuilder().setViewName(view).setRouteName(route));
    host.send(
        MapViewEnableTurnArrowsRequest.newBuilder()
            .setViewName(view)
            .setRouteName(route)
            .addSegmentIndexes(turnIndex));
  }

  /** Waits until all is loaded and a second changes nothing: names fade in behind the rest. */
  void settle() throws InterruptedException, ExecutionException {
    Instant end = Instant.now().plus(Host.patience);
    int state = 0;
    byte[] last = null;
    for (boolean isStill = false; !isStill; ) {
      byte[] now = glThread.schedule(this::pixels, 1, TimeUnit.SECONDS).get();
      state = glThread.submit(() -> host.sdk.getOGLEngineState(view)).get();
      isStill =
          (state & (valid | complete | animating)) == (valid | complete)
              && Arrays.equals(now, last);
      last = now;
      if (Instant.now().isAfter(end))
        throw new IllegalStateException(String.format("the map stays in the state %x", state));
    }
  }

  /** Draws a frame and gives it. */
  BufferedImage picture() throws InterruptedException, ExecutionException {
    byte[] pixels = glThread.submit(this::pixels).get();
    if (pixels == null) throw new IllegalStateException("the map gives no picture");
    return imageOf(ByteString.copyFrom(pixels), width, height);
  }

  private byte[] pixels() {
    host.sdk.render();
    return host.sdk.getSnapshot(view, 0, 0, width, height);
  }

  /** The SDK's pictures are RGBA, from the bottom row upward. */
  static BufferedImage imageOf(ByteString pixels, int columns, int rows) {
    BufferedImage image = new BufferedImage(columns, rows, BufferedImage.TYPE_INT_RGB);
    var rgba = pixels.asReadOnlyByteBuffer().asIntBuffer();
    for (int y = rows - 1; y >= 0; --y)
      for (int x = 0; x < columns; ++x) image.setRGB(x, y, rgba.get() >>> 8);
    return image;
  }

  @Override
  public void close() {
    glThread.shutdown();
    host.sdk.stopBuilding();
  }

  private static MapViewAddAnnotationRequest.Builder annotation(String name, Location place) {
    return MapViewAddAnnotationRequest.newBuilder()
        .setViewName(view)
        .setAnnotationName(name)
        .setAssetName(name)
        .setLocation(place)
        .setVisible(true)
        .setClickable(true);
  }
}
