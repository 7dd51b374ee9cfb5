// Cuts a sheet of pictures into textures: cut_sheet SHEET.png FOLDER [NAME X Y WIDTH HEIGHT]...

#include <png.h>

#include <array>
#include <cstdint>
#include <cstdlib>
#include <iostream>
#include <optional>
#include <queue>
#include <string>
#include <vector>

namespace {

// Pixels lie row by row from the top, as red, green, blue and alpha. The size must stay declared
// before the pixels, whose initialiser allocates by it: Picture{width, height} is ready to be
// filled.
struct Picture {
  using Pixel = std::array<uint8_t, 4>;

  // Doesn't check its range; callers test with `holds` or stay within the size. The cast makes the
  // product a size_t before it can overflow an int.
  Pixel& at(int x, int y) { return pixels[size_t(y) * width + x]; }
  bool holds(int x, int y) const { return x >= 0 && y >= 0 && x < width && y < height; }

  int width = 0, height = 0;
  std::vector<Pixel> pixels = std::vector<Pixel>(size_t(width) * height);
};

png_image describe(int width, int height) {
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = width;
  image.height = height;
  image.format = PNG_FORMAT_RGBA;
  return image;
}

std::optional<Picture> load(const char* path) {
  png_image image = describe(0, 0);
  if (!png_image_begin_read_from_file(&image, path)) return std::nullopt;
  // Reading the header has replaced the format with the file's own. Setting it again makes libpng
  // convert to four bytes a pixel, which is what the buffer has room for.
  image.format = PNG_FORMAT_RGBA;
  Picture picture{int(image.width), int(image.height)};
  if (!png_image_finish_read(&image, nullptr, picture.pixels.data(), 0, nullptr))
    return std::nullopt;
  return picture;
}

bool save(const Picture& picture, const std::string& path) {
  png_image image = describe(picture.width, picture.height);
  return png_image_write_to_file(&image, path.c_str(), 0, picture.pixels.data(), 0, nullptr);
}

// Filtering mixes the colours of invisible pixels into a picture's rim, and a rasteriser leaves
// them black. Here each takes the colour of the nearest visible one.
void bleed(Picture& picture) {
  std::vector<bool> coloured(picture.pixels.size());
  std::queue<std::pair<int, int>> front;
  const auto reach = [&](int x, int y) {
    coloured[size_t(y) * picture.width + x] = true;
    front.emplace(x, y);
  };
  // All visible pixels start in the front together. If there are none, the picture stays as it is.
  for (int y = 0; y < picture.height; ++y) {
    for (int x = 0; x < picture.width; ++x) {
      if (picture.at(x, y)[3] != 0) reach(x, y);
    }
  }
  // A breadth-first search, so a pixel is first reached from the nearest visible one, counted in
  // steps along rows and columns. In a row with red at 0 and blue at 3, pixel 1 turns red and
  // pixel 2 blue. Marking a pixel when it is queued lets it enter only once.
  for (; !front.empty(); front.pop()) {
    const auto [fromX, fromY] = front.front();
    const Picture::Pixel from = picture.at(fromX, fromY);
    for (const auto& [dx, dy] : {std::pair(1, 0), {-1, 0}, {0, 1}, {0, -1}}) {
      const int x = fromX + dx, y = fromY + dy;
      if (!picture.holds(x, y) || coloured[size_t(y) * picture.width + x]) continue;
      // The alpha stays 0: the colour matters for filtering, but the pixel remains invisible.
      picture.at(x, y) = {from[0], from[1], from[2], 0};
      reach(x, y);
    }
  }
}

bool cut(Picture& sheet, const std::string& path, char** rectangle) {
  const int left = std::atoi(rectangle[0]), top = std::atoi(rectangle[1]);
  const int width = std::atoi(rectangle[2]), height = std::atoi(rectangle[3]);
  // The first and last pixel decide: on a sheet 64 wide, 32 from the left with a width of 32 ends
  // at 63 and fits, while a width of 33 is refused.
  if (width <= 0 || height <= 0 || !sheet.holds(left, top) ||
      !sheet.holds(left + width - 1, top + height - 1))
    return false;
  Picture picture{width, height};
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) picture.at(x, y) = sheet.at(left + x, top + y);
  }
  // Done on the copy, so colours can't come from neighbours on the sheet.
  bleed(picture);
  return save(picture, path);
}

int fail(const std::string& reason) {
  std::cerr << "cut_sheet: " << reason << "\n";
  return EXIT_FAILURE;
}

}  // namespace

int main(int count, char** arguments) {
  constexpr int first = 3, perPicture = 5;
  if (count < first || (count - first) % perPicture != 0)
    return fail("expected SHEET.png FOLDER [NAME X Y WIDTH HEIGHT]...");
  std::optional<Picture> sheet = load(arguments[1]);
  if (!sheet) return fail(std::string("cannot read ") + arguments[1]);
  // Stops at the first picture that fails; textures written before it remain.
  for (int i = first; i < count; i += perPicture) {
    const std::string path = std::string(arguments[2]) + "/" + arguments[i] + ".png";
    if (!cut(*sheet, path, arguments + i + 1)) return fail("cannot make " + path);
  }
  return EXIT_SUCCESS;
}
