import java.awt.Point;
import java.awt.image.BufferedImage;

/** The pixels of about one colour in a picture. Their middle counts from its bottom left. */
record Pixels(int count, Point middle) {
  static final int plannedRoute = 0x3f7cf0;
  static final int route = 0x5577dd;
  static final int turnArrow = 0xff9000;
  static final int marker = 0xdc2828;

  static Pixels of(int color, BufferedImage picture) {
    int count = 0;
    Point sum = new Point();
    for (int y = 0; y < picture.getHeight(); ++y)
      for (int x = 0; x < picture.getWidth(); ++x)
        if (isNear(picture.getRGB(x, y), color)) {
          ++count;
          sum.translate(x, picture.getHeight() - 1 - y);
        }
    return new Pixels(count, count == 0 ? sum : new Point(sum.x / count, sum.y / count));
  }

  private static boolean isNear(int one, int other) {
    for (int shift = 0; shift < 24; shift += 8)
      if (Math.abs((one >> shift & 0xff) - (other >> shift & 0xff)) > 12) return false;
    return true;
  }
}
