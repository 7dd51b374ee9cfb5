import Qz.DerUvo.Events.Impl.MapViewData.*;
import Qz.DerUvo.Events.Impl.MapViewEvents.*;
import Qz.DerUvo.Events.Impl.NavigationEvents.NavigateUsingRouteRequest;
import Qz.DerUvo.Events.Impl.NavigationEvents.NavigateUsingRouteResponse;
import Qz.DerUvo.Events.Impl.PointOfInterestData.Location;
import com.google.protobuf.ByteString;
import java.awt.Point;
import java.nio.file.Path;
import java.time.Instant;
import java.util.concurrent.Callable;

/** Every map-view event and map native, each judged by the frames or by an answer. */
final class MapViewScenario {
  private static final String view = Screen.view;
  private static final Point middle = new Point(Screen.width / 2, Screen.height / 2);
  private static final Location park = Vehicle.at(37.3976, -121.9966);
  private static final Location pond = Vehicle.at(37.3960, -121.9944);
  private static final int green = 0x00c800;

  private final Trip trip;
  private final Host host;
  private final Screen screen;

  MapViewScenario(Build build, Path folder) throws Exception {
    trip = Drive.startInTown(build, folder, folder.resolve("output"));
    host = trip.host;
    screen = trip.screen;
  }

  void run() throws Exception {
    host.sdk.loadConfiguration("host_view.json");
    host.send(
        MapViewSetPropertiesRequest.newBuilder()
            .setViewName(view)
            .setTransitionTime(0)
            .setZoomLevel(2));
    camera();
    gestures();
    tilt();
    annotations();
    routes();
    surface();
    trip.close();
  }

  private void camera() throws Exception {
    until("the view is on the vehicle", () -> looksAt(Drive.startInTown));
    host.send(MapViewZoomInRequest.newBuilder().setViewName(view));
    until("it zooms in", () -> zoom() == 1);
    host.send(MapViewZoomOutRequest.newBuilder().setViewName(view));
    until("it zooms out", () -> zoom() == 2);
    host.send(
        MapViewLookAtRegionRequest.newBuilder()
            .setViewName(view)
            .setLocation(pond)
            .setLatitudeDelta(0.002)
            .setLongitudeDelta(0.002));
    until("it is on the pond", () -> looksAt(pond));
    host.send(MapViewLookAtViewpointRequest.newBuilder().setViewName(view).setLocation(park));
    until("it is on the park", () -> looksAt(park));
  }

  private void gestures() throws Exception {
    host.sdk.handleTouchBegin(view, middle.x, middle.y);
    host.sdk.handleTouchMove(view, middle.x + 100, middle.y + 80);
    until(
        "the park stays under the finger",
        () -> isNear(seenAt(new Point(middle.x + 100, middle.y + 80)), park));
    host.sdk.handleTouchEnd(view, middle.x + 100, middle.y + 80);
    screen.settle();

    float before = zoom();
    host.sdk.handlePinchBegin(view, middle.x, middle.y, 100);
    host.sdk.handlePinchMove(view, middle.x, middle.y, 200);
    until("spread fingers zoom in", () -> zoom() < before - 0.5);
    host.sdk.handlePinchEnd(view, middle.x, middle.y, 200);
  }

  /** The tilt holds over the one that belongs to the zoom of the same request. */
  private void tilt() throws Exception {
    var properties = MapViewSetPropertiesRequest.newBuilder().setViewName(view);
    host.send(
        properties
            .clone()
            .setRenderingMode(RenderingMode.RENDERING_MODE_3D_NORTH_UP)
            .setZoomLevel(0)
            .setDeclination(-85));
    screen.settle();
    double centre = seenAt(middle).getLatitude();
    double ahead = seenAt(new Point(middle.x, middle.y + 100)).getLatitude() - centre;
    double behind = centre - seenAt(new Point(middle.x, middle.y - 100)).getLatitude();
    Scenarios.check(ahead > behind && ahead < 1.2 * behind, ahead / behind);
    host.send(properties.setRenderingMode(RenderingMode.RENDERING_MODE_2D_NORTH_UP));
  }

  private void annotations() throws Exception {
    screen.addMarker("pin", pond);
    host.send(
        MapViewLookAtAnnotationsRequest.newBuilder()
            .setViewName(view)
            .addAnnotationNames("pin")
            .addAnnotationNames("vehicle")
            .setMargin(0.2f));
    screen.settle();
    Point pin = pixels(Pixels.marker).middle();
    Scenarios.check(pin.x > middle.x && pin.y < middle.y && isNear(seenAt(pin), pond), pin);
    host.sdk.handleTap(view, pin.x, pin.y);
    MapViewAnnotationsTouched touched;
    do touched = host.await(MapViewAnnotationsTouched.class);
    while (touched.getState() != AnnotationTouchState.ANNOTATION_TOUCH_STATE_TAP);
    Scenarios.check(touched.getAnnotations(0).getAnnotationName().equals("pin"), touched);

    host.send(
        MapViewMoveAnnotationsRequest.newBuilder()
            .setViewName(view)
            .addAnnotations(
                AnnotationLocation.newBuilder().setAnnotationName("pin").setLocation(park)));
    until("the pin moves", () -> isNear(seenAt(pixels(Pixels.marker).middle()), park));

    byte[] square = new byte[4 * 16 * 16];
    for (int i = 0; i < square.length; i += 4) {
      square[i + 1] = (byte) (green >> 8);
      square[i + 3] = (byte) 0xff;
    }
    host.send(
        MapViewLoadAssetRequest.newBuilder()
            .setAssetName("square")
            .setAssetData(ByteString.copyFrom(square))
            .setImageWidth(16)
            .setImageHeight(16));
    host.send(
        MapViewUpdateAnnotationRequest.newBuilder()
            .setViewName(view)
            .setAnnotationName("pin")
            .setAssetName("square")
            .setIsSharedAsset(true));
    until("it takes another image", () -> shows(green) && !shows(Pixels.marker));
    host.send(
        MapViewOperateAnnotationsRequest.newBuilder()
            .setViewName(view)
            .addAnnotationNames("pin")
            .setOperation(AnnotationOperation.ANNOTATION_OPERATION_REMOVE));
    until("it goes", () -> !shows(green));

    host.send(MapViewUnloadAssetRequest.newBuilder().setAssetName("square"));
    screen.addMarker("square", pond);
    until("an unloaded name is free again", () -> shows(Pixels.marker));
  }

  private void routes() throws Exception {
    String route = trip.plan(trip.search.place("cafe")).getRouteName();
    Scenarios.check(shows(Pixels.plannedRoute), "no planned route");
    host.send(NavigateUsingRouteRequest.newBuilder().setRouteName(route));
    host.await(NavigateUsingRouteResponse.class);
    screen.showRoute(route);
    host.send(MapViewEnableAllTurnArrowsRequest.newBuilder().setViewName(view).setRouteName(route));
    until("route and arrows show", () -> shows(Pixels.route) && shows(Pixels.turnArrow));
    host.send(
        MapViewDisableAllTurnArrowsRequest.newBuilder().setViewName(view).setRouteName(route));
    until("the arrows go", () -> !shows(Pixels.turnArrow));
    host.send(
        MapViewEnableTurnArrowsRequest.newBuilder()
            .setViewName(view)
            .setRouteName(route)
            .addSegmentIndexes(1));
    until("one comes back", () -> shows(Pixels.turnArrow));
    host.send(
        MapViewDisableTurnArrowsRequest.newBuilder()
            .setViewName(view)
            .setRouteName(route)
            .addSegmentIndexes(1));
    until("and goes", () -> !shows(Pixels.turnArrow));
    host.send(MapViewFollowVehicleRequest.newBuilder().setViewName(view));
    until("the view is on the vehicle again", () -> looksAt(Drive.startInTown));
  }

  private void surface() throws Exception {
    paintGround(green);
    until("the ground changes its colour", () -> shows(green));

    host.send(MapViewResizeRequest.newBuilder().setViewName(view).setWidth(300).setHeight(200));
    Scenarios.check(host.await(MapViewResizeResponse.class).getWidth() == 300, "the new width");
    host.send(MapViewScreenshotRequest.newBuilder().setViewName(view));
    MapViewScreenshot shot = host.await(MapViewScreenshot.class);
    Scenarios.check(shot.getWidth() == 300 && shot.getHeight() == 200, "the screenshot's size");
    Scenarios.check(
        Pixels.of(green, Screen.imageOf(shot.getImageData(), 300, 200)).count() > 10_000,
        "the screenshot's ground");

    host.send(MapViewCloseRequest.newBuilder().setViewName(view));
    paintGround(Pixels.turnArrow);
    zoom(); // its answer shows that both have been handled
    for (int frame = 0; frame < 20; ++frame)
      Scenarios.check(!shows(Pixels.turnArrow), "a closed view is drawn");
    host.send(MapViewOpenRequest.newBuilder().setViewName(view));
    until("it is drawn again", () -> shows(Pixels.turnArrow));
  }

  private void paintGround(int color) {
    String json = String.format("{\"view\": {\"ground_color\": \"#%06xff\"}}", color);
    host.send(
        MapViewChangeConfigRequest.newBuilder()
            .setViewName(view)
            .addConfigFiles(
                MapViewConfigObject.newBuilder().setContent(ByteString.copyFromUtf8(json))));
  }

  private static void until(String what, Callable<Boolean> holds) throws Exception {
    for (Instant end = Instant.now().plus(Host.patience); !holds.call(); )
      Scenarios.check(Instant.now().isBefore(end), "it never comes that " + what);
  }

  private Pixels pixels(int color) throws Exception {
    return Pixels.of(color, screen.picture());
  }

  private boolean shows(int color) throws Exception {
    return pixels(color).count() > 30;
  }

  private float zoom() throws InterruptedException {
    host.send(MapViewGetPropertiesRequest.newBuilder().setViewName(view));
    return host.await(MapViewGetPropertiesResponse.class).getZoomLevel();
  }

  private Location seenAt(Point point) throws InterruptedException {
    host.send(
        MapViewProjectionRequest.newBuilder()
            .setViewName(view)
            .addPoints(MapViewScreenPoint.newBuilder().setX(point.x).setY(point.y)));
    MapViewProjectionResponse seen = host.await(MapViewProjectionResponse.class);
    return seen.getLocationsCount() > 0 ? seen.getLocations(0) : Location.getDefaultInstance();
  }

  private boolean looksAt(Location place) throws InterruptedException {
    return isNear(seenAt(middle), place);
  }

  // Within about 15 metres.
  private static boolean isNear(Location one, Location other) {
    return Math.hypot(
            one.getLatitude() - other.getLatitude(), one.getLongitude() - other.getLongitude())
        < 0.00015;
  }
}
