import Qz.DerUvo.Events.Impl.NavigationData.*;
import Qz.DerUvo.Events.Impl.NavigationEvents.*;
import Qz.DerUvo.Events.Impl.PointOfInterestData.Location;
import Qz.DerUvo.Events.Impl.PointOfInterestData.PointOfInterest;
import Qz.DerUvo.Events.Impl.SystemData.NetworkStatus;
import Qz.DerUvo.Events.Impl.SystemEvents.DataConnectionStatusUpdate;
import Qz.DerUvo.Events.Impl.SystemEvents.OnNetworkStatusChangedRequest;
import Qz.DerUvo.Events.Impl.UserManagementData.DebugOption;
import Qz.DerUvo.Events.Impl.UserManagementData.Feature;
import Qz.DerUvo.Events.Impl.UserManagementData.FeatureStatus;
import Qz.DerUvo.Events.Impl.UserManagementEvents.DebugSettingsRequest;
import Qz.DerUvo.Events.Impl.UserManagementEvents.FeatureListUpdateRequest;
import java.io.IOException;
import java.nio.file.Files;
import java.nio.file.Path;
import java.time.Instant;
import java.util.ArrayList;
import java.util.List;
import java.util.function.Consumer;
import java.util.stream.Stream;
import javax.imageio.ImageIO;

/**
 * What a navigation app does, without a network, in the order of the methods here. Each step prints
 * what came of it, or fails with an exception.
 */
final class Trip {
  private static final List<String> features =
      List.of(
          "FE_HYBRID",
          "FE_MAP_DATA_PATH",
          "FE_VISUAL_NAVIGATION_AUDIO",
          "FE_VISUAL_NAVIGATION_AUTO_REROUTE",
          "FE_NAV_LANE_ASSIST",
          "FE_NAV_SPEED_LIMIT");
  private static final int arrivalMetres = 60;
  private static final int pictureMetres = 100;

  final Host host;
  final Search search;
  final Vehicle vehicle;
  final Screen screen;

  /** The maneuver of each prompt, and the routes that took the place of the planned one. */
  final List<RouteTurn> prompts = new ArrayList<>();

  final List<RouteSummary> reroutes = new ArrayList<>();

  private final Build build;
  private final Path output;
  private final Player player;
  private final long startNanoseconds;

  // Of the drive.
  private RouteSummary route;
  private NavigationStatus last = NavigationStatus.getDefaultInstance();
  private Instant lastProgress;
  private Instant tiltedAt;
  private boolean isPromptUntold;
  private boolean hasTurnPicture;

  /** Starts the SDK on a region, in an empty folder, and gives it the vehicle's place. */
  Trip(Build build, Path region, Path folder, Path output, Location start, double heading)
      throws Exception {
    this.build = build;
    this.output = Files.createDirectories(output);
    if (!Files.exists(region.resolve("DataInfo.xml")))
      throw new IOException(region + " holds no DataInfo.xml");
    install(region, folder.resolve("data/microdata"));
    install(build.resources().resolve("ttsdata"), folder.resolve("data/qzresource/ttsdata"));

    host = new Host(build, folder, "\"EnableLog\":\"1\",");
    player = new Player(host);
    search = new Search(host);
    startNanoseconds = System.nanoTime();
    host.sdk.init();
    goOffline();
    switchFeaturesOn();
    vehicle = new Vehicle(host, start, heading);
    host.await(VehiclePosition.class);
    Words.say("start", "the SDK runs, without a network");

    screen = new Screen(host, build);
    screen.addVehicle(start);
  }

  // As links, which the SDK may replace without harm to the files.
  private static void install(Path from, Path to) throws IOException {
    Path source = from.toRealPath();
    try (Stream<Path> files = Files.walk(source)) {
      for (Path file : files.toList()) {
        Path copy = to.resolve(source.relativize(file));
        if (Files.isDirectory(file)) Files.createDirectories(copy);
        else Files.createSymbolicLink(copy, file);
      }
    }
  }

  // While the network counts as up, requests go to the server.
  private void goOffline() throws InterruptedException {
    host.send(
        OnNetworkStatusChangedRequest.newBuilder()
            .setStatus(NetworkStatus.NetworkStatus_Disconnected));
    while (host.await(DataConnectionStatusUpdate.class).getConnected()) {}
  }

  private void switchFeaturesOn() {
    var request = FeatureListUpdateRequest.newBuilder();
    for (String name : features)
      request.addFeatures(
          Feature.newBuilder().setName(name).setStatus(FeatureStatus.FeatureStatus_Available));
    host.send(request);
  }

  /** Gives the best route, and leaves overview.png. */
  RouteSummary plan(PointOfInterest destination) throws Exception {
    Path guidance = build.resources().resolve("guidance");
    var request =
        RoutePlanRequest.newBuilder()
            .setRequestId(1)
            .setNav(
                NavigationParameters.newBuilder()
                    .addWaypoints(destination)
                    .addDestinationType(1)
                    .setComputationMode(RouteComputationMode.RouteComputationMode_1)
                    .setVoicePromptsForDirectionsEnabled(true)
                    .setVoicePromptsForTrafficEnabled(true)
                    .setLaneAssistEnabled(true)
                    .setDistanceUnit(DistanceUnit.DistanceUnit_0)
                    .setAudioFilePath(guidance.resolve("clips").toString())
                    .setAudioFileFormat("mp3hi")
                    .setAudioRuleFilePath(guidance.resolve("rules").toString()));
    List<RouteSummary> routes =
        host.ask(request, RoutePlanResponse.class, RoutePlanError.class).getPlan().getRoutesList();
    long milliseconds = (System.nanoTime() - startNanoseconds) / 1_000_000;
    Words.say(
        "plan",
        String.format(
            "%s; the best of %d, %d ms after the start",
            Words.of(routes.get(0)), routes.size(), milliseconds));

    screen.addMarker("destination", destination.getLocation());
    screen.showPlan(routes.stream().map(RouteSummary::getRouteName).toList());
    screen.settle();
    savePicture("overview.png");
    return routes.get(0);
  }

  /** Lets the SDK move the vehicle along the route, in place of fixes. */
  void simulate(int metresASecond) {
    vehicle.close();
    host.send(
        DebugSettingsRequest.newBuilder()
            .addSettings(DebugOption.newBuilder().setKey("SimulateNav").setValue("1"))
            .addSettings(
                DebugOption.newBuilder().setKey("SimulateNavSpeed").setValue("" + metresASecond)));
  }

  /** Drives until the vehicle stands at the destination, and leaves turn.png. */
  void drive(RouteSummary planned, Consumer<RouteSummary> onStart) throws Exception {
    route = planned;
    host.send(
        NavigateUsingRouteRequest.newBuilder().setRequestId(2).setRouteName(route.getRouteName()));
    screen.followVehicle();
    tiltedAt = Instant.now().plusSeconds(5);
    lastProgress = Instant.now();
    for (boolean hasArrived = false; !hasArrived; ) {
      Host.Event event =
          host.next(
              NavigationStatus.class,
              VoiceGuidancePlayNotification.class,
              RouteSummaryResponse.class,
              NavigateUsingRouteResponse.class,
              NavigateUsingRouteError.class,
              NavigationDeviation.class,
              NavigationDeviationError.class);
      switch (event.name()) {
        case "NavigationStatus" -> hasArrived = progress(event.as(NavigationStatus.class));
        case "VoiceGuidancePlayNotification" -> isPromptUntold = true;
        case "RouteSummaryResponse" -> route = event.as(RouteSummaryResponse.class).getSummary();
        case "NavigateUsingRouteResponse" -> {
          Words.say("navigate", "the guidance has begun");
          screen.showRoute(route.getRouteName());
          onStart.accept(route);
        }
        case "NavigationDeviation" -> reroute(event.as(NavigationDeviation.class).getNewRoute());
        case "NavigateUsingRouteError" ->
            throw Host.failure(event.as(NavigateUsingRouteError.class));
        default -> throw Host.failure(event.as(NavigationDeviationError.class));
      }
      if (Instant.now().isAfter(lastProgress.plus(Host.patience)))
        throw new IllegalStateException("stuck " + metresLeft(last) + " m before the destination");
    }
  }

  /** True when the vehicle stands at the destination. */
  private boolean progress(NavigationStatus status) throws Exception {
    if (!status.hasNextTurn()) return false;
    int turnIndex = status.getRouteProgress().getNextTurnIndex();
    if (turnIndex != last.getRouteProgress().getNextTurnIndex())
      screen.showArrow(route.getRouteName(), turnIndex);
    if (isPromptUntold) tellPrompt(status);
    photographTurn(status);
    boolean hasMoved = metresLeft(status) != metresLeft(last);
    if (hasMoved) lastProgress = Instant.now();
    last = status;
    return !hasMoved && isAtDestination(status);
  }

  private void reroute(RouteSummary newRoute) {
    route = newRoute;
    last = NavigationStatus.getDefaultInstance();
    reroutes.add(route);
    Words.say("reroute", Words.of(route));
    screen.showRoute(route.getRouteName());
    vehicle.follow(route);
  }

  // The status that follows a prompt is the one that it was made for.
  private void tellPrompt(NavigationStatus status) {
    isPromptUntold = false;
    prompts.add(status.getNextTurn());
    double metres = status.getRouteProgress().getMetersToNextManeuver();
    Words.say("prompt", String.format("%5.0f m  %s", metres, Words.of(status.getNextTurn())));
  }

  // Once, when the camera has had the time to tilt.
  private void photographTurn(NavigationStatus status) throws Exception {
    boolean isDue =
        status.getRouteProgress().getMetersToNextManeuver() <= pictureMetres
            && Instant.now().isAfter(tiltedAt);
    if (hasTurnPicture || !(isDue || isAtDestination(status))) return;
    savePicture("turn.png");
    hasTurnPicture = true;
  }

  private static double metresLeft(NavigationStatus status) {
    return status.getRouteProgress().getMetersToDestination();
  }

  // No event tells of the arrival.
  private static boolean isAtDestination(NavigationStatus status) {
    int type = status.getNextTurn().getTurnType().getNumber();
    return type >= 17 && type <= 19 && metresLeft(status) <= arrivalMetres;
  }

  /** Lets the last prompt end, stops the guidance and the SDK, and leaves prompts.wav. */
  void stop() throws Exception {
    player.finish();
    Words.say("arrive", "the vehicle stands at the destination");
    host.ask(
        StopNavigationRequest.newBuilder(),
        StopNavigationResponse.class,
        StopNavigationError.class);
    double seconds = player.save(output.resolve("prompts.wav"));
    if (prompts.isEmpty() || seconds == 0) throw new IllegalStateException("nothing was spoken");
    Words.say("sound", String.format("prompts.wav, %.0f s", seconds));
    close();
    Words.say("stop", "the SDK has stopped");
  }

  void close() {
    vehicle.close();
    screen.close();
    host.end();
    player.close();
  }

  private void savePicture(String name) throws Exception {
    ImageIO.write(screen.picture(), "png", output.resolve(name).toFile());
    Words.say("picture", name);
  }
}
