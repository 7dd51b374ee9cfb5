import Qz.DerUvo.Events.Impl.MapEvents.MapCacheClearRequest;
import Qz.DerUvo.Events.Impl.NavigationEvents.EtaRequest;
import Qz.DerUvo.Events.Impl.NavigationEvents.EtaResponse;
import com.quilfex.deruvo.NavigationSDK;
import com.quilfex.modules.Foundation;
import com.quilfex.qzlink.jni.Connector;
import java.lang.reflect.Method;
import java.lang.reflect.Modifier;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.List;
import java.util.Map;
import java.util.TreeSet;
import java.util.concurrent.CopyOnWriteArrayList;
import java.util.concurrent.CountDownLatch;
import java.util.concurrent.atomic.AtomicBoolean;
import java.util.stream.Collectors;
import java.util.stream.Stream;

/**
 * What only a real virtual machine shows. Each scenario has a process of its own: a scenario fails by
 * an exception, or by not ending. Arguments: the scenario, the build folder, the dump reader.
 */
final class Scenarios {
  private interface Scenario {
    void run(Path folder) throws Exception;
  }

  private static Build build;
  private static String dumpReader;

  public static void main(String[] arguments) throws Exception {
    build = new Build(Path.of(arguments[1]));
    dumpReader = arguments[2];
    Map<String, Scenario> scenarios =
        Map.ofEntries(
            Map.entry("exports", Scenarios::exports),
            Map.entry("roundTrip", Scenarios::roundTrip),
            Map.entry("restart", Scenarios::restart),
            Map.entry("otherDevice", Scenarios::otherDevice),
            Map.entry("rudeHost", Scenarios::rudeHost),
            Map.entry("stopAtAnyTime", Scenarios::stopAtAnyTime),
            Map.entry("endWithoutStop", Scenarios::endWithoutStop),
            Map.entry("nullDereference", Scenarios::nullDereference),
            Map.entry("crash", Scenarios::crash),
            Map.entry("crashNow", Scenarios::crashNow),
            Map.entry("trip", folder -> TripScenario.run(build, folder)),
            Map.entry("mapView", folder -> new MapViewScenario(build, folder).run()));
    Path folder = Files.createTempDirectory("host");
    boolean hasFailed = false;
    try {
      scenarios.get(arguments[0]).run(folder);
    } catch (Throwable failure) {
      failure.printStackTrace();
      hasFailed = true;
    } finally {
      try (Stream<Path> files = Files.walk(folder)) {
        files.sorted((a, b) -> b.compareTo(a)).forEach(file -> file.toFile().delete());
      }
    }
    if (hasFailed) System.exit(1); // whatever threads the scenario has left
  }

  static void check(boolean holds, Object what) {
    if (!holds) throw new AssertionError(what);
  }

  /** A request that is answered at once. */
  private static EtaRequest.Builder eta(int id) {
    return EtaRequest.newBuilder().setRequestId(id);
  }

  /** The library shows the natives that the host's classes declare, and nothing else. */
  private static void exports(Path folder) throws Exception {
    TreeSet<String> wanted = new TreeSet<>();
    for (Class<?> type : List.of(Foundation.class, Connector.class, NavigationSDK.class))
      for (Method method : type.getDeclaredMethods())
        if (Modifier.isNative(method.getModifiers()))
          wanted.add("Java_" + type.getName().replace('.', '_') + "_" + method.getName());
    check(wanted.size() == 23, wanted);
    String library = build.library().toString();
    TreeSet<String> found =
        output("nm", "-D", "--defined-only", library)
            .lines()
            .map(line -> line.substring(line.lastIndexOf(' ') + 1))
            .collect(Collectors.toCollection(TreeSet::new));
    check(found.equals(wanted), found);
    // Its threads go on when the host's class loader is collected.
    check(output("readelf", "-d", library).contains("NODELETE"), "it can be unloaded");
  }

  /** An answer comes once, marked for the host alone, and nothing that the host sends comes back. */
  private static void roundTrip(Path folder) throws Exception {
    Host host = new Host(build, folder, "");
    host.sdk.uninit(); // nothing to stop yet
    check(host.sdk.getSnapshot("map", 0, 0, 8, 8) == null, "a snapshot without a map");
    host.sdk.init();
    host.sdk.init(); // changes nothing
    host.sdk.render();
    host.sdk.handleTap("map", 1, 2);
    check(host.sdk.getSnapshot("map", 0, 0, 8, 8) == null, "a snapshot without a map");
    check(host.sdk.getDeviceType().isEmpty(), "device type");
    List<MapCacheClearRequest> echoes = new CopyOnWriteArrayList<>();
    host.listen(MapCacheClearRequest.class, echoes::add);
    host.send(MapCacheClearRequest.newBuilder());
    for (int id = 1; id <= 2; ++id) host.send(eta(id));
    for (int id = 1; id <= 2; ++id) {
      Host.Event answer = host.next(EtaResponse.class);
      check(answer.as(EtaResponse.class).getRequestId() == id, answer);
      check(answer.packet().getSeenByFlag() == ~2, answer);
    }
    host.end();
    check(echoes.isEmpty(), echoes);
  }

  /** What the host sends while the SDK is stopped waits for its next start. */
  private static void restart(Path folder) throws Exception {
    Host host = new Host(build, folder, "");
    for (int round = 0; round < 3; ++round) {
      host.sdk.init();
      host.sdk.uninit();
      host.send(eta(round));
    }
    host.sdk.init();
    for (int round = 0; round < 3; ++round)
      check(host.await(EtaResponse.class).getRequestId() == round, round);
    host.end();
  }

  /** Its settings are still where the first versions left them. */
  private static void otherDevice(Path folder) throws Exception {
    Host host = new Host(build, folder, "\"DeviceType\":\"1\",");
    Files.move(folder.resolve("config/secretSettings.json"), folder.resolve("secretSettings.json"));
    Files.writeString(folder.resolve("featureLists.bin"), "x");
    host.sdk.init();
    check(host.sdk.getDeviceType().equals("1"), "device type");
    host.send(eta(0));
    check(host.next(EtaResponse.class).packet().getSeenByFlag() == ~8, "the host side's bit");
    host.end();
  }

  /** A host that throws, sends rubbish and leaves in the middle harms nobody. */
  private static void rudeHost(Path folder) throws Exception {
    Host host = new Host(build, folder, "");
    host.sdk.init();
    host.connector.destroyNative();
    AtomicBoolean hasThrown = new AtomicBoolean();
    Connector rude =
        new Connector(
            packet -> {
              hasThrown.set(true);
              throw new IllegalStateException("thrown on purpose");
            });
    rude.initNative();
    rude.sendToNativeBus(null);
    rude.sendToNativeBus(new byte[0]);
    rude.sendToNativeBus(new byte[] {(byte) 0xff, 1, 2});
    host.send(eta(0));
    while (!hasThrown.get()) Thread.onSpinWait();

    Thread sender =
        new Thread(
            () -> {
              for (int i = 0; i < 2000; ++i) host.send(eta(i));
            });
    sender.start();
    while (sender.isAlive()) {
      rude.destroyNative();
      host.connector.initNative();
      host.connector.destroyNative();
      rude.initNative();
    }
    rude.destroyNative();
    host.connector.initNative();
    host.send(eta(9999));
    while (host.await(EtaResponse.class).getRequestId() != 9999) {}
    host.end();
  }

  /** A stop may come beside any other call, beside another stop, and from the bus thread. */
  private static void stopAtAnyTime(Path folder) throws Exception {
    Host host = new Host(build, folder, "");
    Runnable restarts =
        () -> {
          for (int round = 0; round < 30; ++round) {
            host.sdk.init();
            host.sdk.uninit();
          }
        };
    Thread first = new Thread(restarts);
    Thread second = new Thread(restarts);
    first.start();
    second.start();
    while (first.isAlive() || second.isAlive()) host.sdk.handleTap("map", 1, 2);

    host.sdk.init();
    host.connector.destroyNative();
    CountDownLatch answers = new CountDownLatch(2);
    Connector stopper =
        new Connector(
            packet -> {
              host.sdk.uninit();
              answers.countDown();
              return true;
            });
    stopper.initNative();
    for (int id = 1; id <= 2; ++id) host.send(eta(id));
    answers.await();
    host.end();
  }

  /** The bus thread, once it has called the host, must not keep the machine from ending. */
  private static void endWithoutStop(Path folder) throws Exception {
    Host host = new Host(build, folder, "");
    host.sdk.init();
    host.send(eta(0));
    host.await(EtaResponse.class);
  }

  /** The machine turns faults of compiled code into exceptions; the crash handler must let it. */
  private static void nullDereference(Path folder) throws Exception {
    Host host = new Host(build, folder, "");
    host.sdk.init();
    int[][] arrays = new int[50_000][1];
    for (int round = 0; round < 20; ++round) sum(arrays);
    arrays[arrays.length - 1] = null;
    for (int round = 0; round < 20; ++round)
      try {
        sum(arrays);
        check(false, "no exception");
      } catch (NullPointerException expected) {
        // survived
      }
    host.end();
  }

  private static int sum(int[][] arrays) {
    int sum = 0;
    for (int[] array : arrays) sum += array[0];
    return sum;
  }

  private static void crashNow(Path folder) throws Exception {
    Host host = new Host(build, Path.of(System.getProperty("dumps")), "");
    host.sdk.init();
    host.sdk.debugCrash();
  }

  /** A crash leaves a dump that names its reason and the library. */
  private static void crash(Path folder) throws Exception {
    String java = ProcessHandle.current().info().command().orElseThrow();
    Process process =
        new ProcessBuilder(
                java, "-XX:-CreateCoredumpOnCrash", "-XX:ErrorFile=" + folder + "/error",
                "-Ddumps=" + folder, "-cp", System.getProperty("java.class.path"),
                "Scenarios", "crashNow", build.folder().toString(), dumpReader)
            .redirectErrorStream(true)
            .start();
    String log = new String(process.getInputStream().readAllBytes());
    check(process.waitFor() != 0, "the process did not crash");
    List<Path> dumps;
    try (Stream<Path> files = Files.list(folder)) {
      dumps = files.filter(file -> file.toString().endsWith(".dmp")).toList();
    }
    check(dumps.size() == 1, dumps + log);
    check(log.contains("E/NavigationSDKCrashLog: Crashed!!! Dump path: " + folder + "/"), log);
    String dump = output(dumpReader, dumps.get(0).toString());
    check(dump.contains("SIGSEGV"), dump);
    check(dump.lines().anyMatch(line -> line.startsWith(" 0  libNavigationSDK.so")), dump);
  }

  private static String output(String... command) throws Exception {
    Process process =
        new ProcessBuilder(command).redirectError(ProcessBuilder.Redirect.DISCARD).start();
    return new String(process.getInputStream().readAllBytes());
  }
}
