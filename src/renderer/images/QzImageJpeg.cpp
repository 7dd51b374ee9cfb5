#include <csetjmp>
#include <cstdio>
// It needs FILE and size_t declared.
#include <jpeglib.h>

#include "renderer/images/QzImageCodecs.h"

using namespace Qz::Graphics;

namespace {

// A block of 8 by 8 pixels takes a bit at least. Only a small picture may have fewer, as one that
// ends early does: else a header alone could ask for a gigabyte.
bool canHold(uint32_t fileSize, uint64_t pixelCount) {
  return pixelCount <= std::max<uint64_t>(uint64_t(fileSize) * 8 * 64, 1024 * 1024);
}

// libjpeg leaves by longjmp, so whatever has a destructor lives here and not in the frames it
// skips.
class JpegReader {
 public:
  JpegReader() {
    jpeg_.err = jpeg_std_error(&errors_);
    jpeg_.client_data = &onError_;
    errors_.error_exit = [](j_common_ptr jpeg) {
      std::longjmp(*static_cast<std::jmp_buf*>(jpeg->client_data), 1);
    };
    errors_.output_message = [](j_common_ptr) {};
  }
  ~JpegReader() { jpeg_destroy_decompress(&jpeg_); }
  JpegReader(const JpegReader&) = delete;
  JpegReader& operator=(const JpegReader&) = delete;

  QzImageResult decode(const uint8_t* file, uint32_t size) {
    const eQzImageStatus status = guardedRead(file, size);
    return {status, status == eQzImageStatus_Success ? bitmap_ : QzBitmap()};
  }

 private:
  eQzImageStatus guardedRead(const uint8_t* file, uint32_t size) {
    if (setjmp(onError_)) return eQzImageStatus_OutOfMemory;
    return read(file, size);
  }

  [[gnu::noinline]] eQzImageStatus read(const uint8_t* file, uint32_t size) {
    jpeg_create_decompress(&jpeg_);
    jpeg_mem_src(&jpeg_, file, size);  // which ends a short file with an end-of-image marker
    if (jpeg_read_header(&jpeg_, TRUE) != JPEG_HEADER_OK) return eQzImageStatus_UnknownFormat;
    jpeg_.dct_method = JDCT_IFAST;
    jpeg_.do_fancy_upsampling = FALSE;
    jpeg_.do_block_smoothing = FALSE;
    jpeg_calc_output_dimensions(&jpeg_);
    if (jpeg_.output_components < 1 || jpeg_.output_components > 4)
      return eQzImageStatus_Unsupported;
    if (!canHold(size, uint64_t(jpeg_.output_width) * jpeg_.output_height))
      return eQzImageStatus_OutOfMemory;
    bitmap_ = QzBitmap::Allocate(jpeg_.output_width, jpeg_.output_height,
                                 eColorFormat(jpeg_.output_components - 1));
    if (!bitmap_.pixels) return eQzImageStatus_OutOfMemory;

    if (!jpeg_start_decompress(&jpeg_)) return eQzImageStatus_DecodeError;
    for (uint32_t row = bitmap_.height; row-- > 0;) {
      JSAMPROW line = bitmap_.Row(row);
      if (jpeg_read_scanlines(&jpeg_, &line, 1) != 1) return eQzImageStatus_DecodeError;
    }
    return jpeg_finish_decompress(&jpeg_) ? eQzImageStatus_Success : eQzImageStatus_DecodeError;
  }

  jpeg_decompress_struct jpeg_{};
  jpeg_error_mgr errors_{};
  std::jmp_buf onError_;
  QzBitmap bitmap_;
};

}  // namespace

QzImageResult QzDecodeJPG(const QzMapBytes& bytes, uint32_t size) {
  return JpegReader().decode(bytes.get(), size);
}
