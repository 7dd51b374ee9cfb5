import com.quilfex.deruvo.NavigationSDK;
import com.quilfex.modules.Foundation;
import com.quilfex.qzlink.jni.Connector;
import java.io.IOException;
import java.nio.charset.StandardCharsets;
import java.nio.file.Files;
import java.nio.file.Path;
import java.util.TreeMap;
import java.util.concurrent.BlockingQueue;
import java.util.concurrent.LinkedBlockingQueue;
import java.util.concurrent.TimeUnit;

/** What a host does with the SDK: loads it, starts it, sends it events and takes its events. */
final class Host {
  /** One event from the SDK, with the set of parties that have seen it. */
  record Event(String name, TreeMap<Integer, Object> fields, long seenBy) {
    long number(int field) {
      return (Long) fields.getOrDefault(field, 0L);
    }

    String text(int field) {
      return new String((byte[]) fields.getOrDefault(field, new byte[0]), StandardCharsets.UTF_8);
    }
  }

  final Path folder;
  final NavigationSDK sdk = new NavigationSDK();
  final BlockingQueue<Event> events = new LinkedBlockingQueue<>();
  final Connector connector = new Connector(packet -> events.add(decode(packet)));

  /**
   * Loads the library and links up with it. The settings are the members of a JSON object. Folders
   * hold for the whole process, so it has one host.
   */
  Host(String library, Path folder, String settings) throws IOException {
    this.folder = folder;
    Files.createDirectories(folder.resolve("config"));
    Files.writeString(folder.resolve("config/secretSettings.json"), "{" + settings + "}");
    System.load(Path.of(library).toAbsolutePath().toString());
    Foundation.nativeSetDataCachePath(folder.toString());
    Foundation.nativeSetDataStoragePath(folder.resolve("resources").toString());
    connector.initNative();
  }

  void send(String name, Message event) {
    // The data is there even when it is empty: without it a packet counts for nothing.
    connector.sendToNativeBus(new Message().text(1, name).bytes(2, event.toBytes()).toBytes());
  }

  /** The next event of this name; others that come before it are dropped. */
  Event await(String name) throws InterruptedException {
    for (; ; ) {
      Event event = events.poll(20, TimeUnit.SECONDS);
      if (event == null) throw new IllegalStateException("no " + name + " came");
      if (event.name.equals(name)) return event;
    }
  }

  void end() {
    sdk.uninit();
    connector.destroyNative();
  }

  private static Event decode(byte[] packet) {
    TreeMap<Integer, Object> fields = Message.read(packet);
    return new Event(
        new String((byte[]) fields.get(1), StandardCharsets.UTF_8),
        Message.read((byte[]) fields.get(2)),
        (Long) fields.getOrDefault(4, 0L));
  }
}
