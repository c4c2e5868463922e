/*
 * Packs records with Builder and reads them back with Reader, and lays out older packets by hand,
 * since Builder writes version 7. The fixture holds a filled record and one reader that takes
 * packet after packet. The helpers for old packets put head, settings and data at the offsets that
 * the old parser reads, so a change of those offsets has to be made in both places. Other tests
 * alter bytes, cut packets short or let memory run out, and check the status and what the record
 * then holds.
 */
#include "fenx/codec/depth_packet.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <turbojpeg.h>

#include <cstring>
#include <random>
#include <vector>

#include "fenx/base/log.h"
#include "fenx/codec/png_codec.h"
#include "imagelib/base/exception_guard.h"
#include "testing/failing_memory.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"
#include "testing/made_jpeg.h"

namespace kelo {
namespace {

using ::testing::ElementsAre;
using testing::GuardedImage;

using Packet = std::vector<uint8_t>;

// The read image `b` is checked for pixels before its plane is compared, so one that stayed empty
// gives false. The expected image `a` must have pixels.
bool sameImage(const VImage& a, const VImage& b) {
  return hasPixels(b) && a.u32PixelArrayFormat == b.u32PixelArrayFormat && testing::samePixels(plane(a), plane(b));
}

// Pictures with gaps between their rows, and a setting of each kind.
class DepthPacket : public ::testing::Test {
 protected:
  DepthPacket() {
    meta_.mask = *mask_.fillRandom(random_);
    meta_.disp = *disparity_.fillRandom(random_);
    meta_.spotMask = *spots_.fillRandom(random_);
    meta_.spotData = spotData_;
    meta_.depthType = 6;
    meta_.galleryFlipFlag = -1;
    meta_.zoomRatio = 1.5f;
    meta_.focusPoint = {100, -20};
    meta_.mattingRegion = {1, 2, 3, 4};
    meta_.face = {2, {{1, 2, 3, 4}, {5, 6, 7, 8}}, {30, -40}};
  }

  // The capacity is just the room offered; the packet is cut to the length that pack reports, so
  // tests can compare sizes and cut off its last byte.
  Packet pack(size_t capacity = 100'000) {
    Packet packet(capacity);
    uint32_t size = 0;
    EXPECT_TRUE(Builder::pack(meta_, packet, size).ok());
    packet.resize(size);
    return packet;
  }

  std::mt19937 random_{1};
  GuardedImage mask_{kPixelGray, 33, 20}, disparity_{kPixelU16, 21, 9, 6}, spots_{kPixelGray, 13, 10};
  const Packet spotData_ = {1, 2, 3, 4, 5};
  DepthPacketMeta meta_;
  oqe::MemAlloctor allocator_{nullptr, "test", "packet"};
  Reader reader_{&allocator_};
};

TEST_F(DepthPacket, comesBackAsItWas) {
  for (const int compressed : {1, 0}) {
    SCOPED_TRACE(compressed);
    meta_.useCompress = compressed;
    const Packet packet = pack();
    ASSERT_TRUE(reader_.parse(packet).ok());
    ASSERT_TRUE(reader_.decodeAll().ok());
    const DepthPacketMeta& read = reader_.meta();
    EXPECT_TRUE(sameImage(meta_.mask, read.mask));
    EXPECT_TRUE(sameImage(meta_.disp, read.disp));
    EXPECT_TRUE(sameImage(meta_.spotMask, read.spotMask));
    // The record had no depth image, so the packet lacks one and the reader leaves it without
    // pixels.
    EXPECT_EQ(read.depth.ppu8Plane[0], nullptr);
    EXPECT_THAT(std::vector(read.spotData.begin(), read.spotData.end()), ElementsAre(1, 2, 3, 4, 5));
    EXPECT_EQ(read.version, 7);
    // The packed record left sdkMajor at 0, yet 6 comes back: the packer writes a number of its
    // own there, as it does for the version.
    EXPECT_THAT((std::array{read.sdkMajor, read.depthType, read.galleryFlipFlag}), ElementsAre(6, 6, -1));
    EXPECT_EQ(read.zoomRatio, 1.5f);
    EXPECT_EQ(read.focusPoint, meta_.focusPoint);
    EXPECT_EQ(read.mattingRegion.bottom, 4);
    EXPECT_EQ(read.face.faceNum, 2);
    EXPECT_EQ(read.face.rect[1].right, 7);
    EXPECT_EQ(read.face.roll[1], -40);
  }
}

TEST_F(DepthPacket, hasItsSectionsInOrder) {
  meta_ = {};
  const Packet packet = pack();
  // A table of entries of 28 bytes each starts at byte 24. An entry has its key in its first byte,
  // and the walk ends at the first whose byte 4 isn't 1.
  constexpr size_t kTable = 24, kSection = 28;
  std::vector<int> keys;
  for (size_t at = kTable; packet[at + 4] == 1; at += kSection) keys.push_back(packet[at]);
  EXPECT_THAT(
      keys, ElementsAre(2, 3, 4, 43, 35, 36, 40, 41, 42, 55, 57, 58, 59, 45, 39, 37, 38, 44, 49, 65, 53, 66, 50, 51, 52,
                        54, 34, 75, 30, 31, 32, 33, 77, 78, 46, 47, 56, 76, 79, 80, 81, 82, 83, 84, 48, 60, 27));
}

TEST_F(DepthPacket, needsRoomForAllThatItHolds) {
  meta_ = {};
  Packet buffer(3000, 0xCD);
  uint32_t size = 0;
  constexpr int kSmallest = 2512;
  // With 2403 bytes the buffer is refused before anything is written, as the fill byte shows. With
  // 2511 a packet could begin but not this one, which is a different status and leaves the size at
  // 0.
  EXPECT_EQ(Builder::pack(meta_, std::span(buffer).first(2403), size), Cause::kInvalid);
  EXPECT_EQ(buffer[0], 0xCD);
  EXPECT_EQ(Builder::pack(meta_, std::span(buffer).first(kSmallest - 1), size), kPacketFull);
  EXPECT_EQ(size, 0u);
  EXPECT_TRUE(Builder::pack(meta_, std::span(buffer).first(kSmallest), size).ok());
  EXPECT_EQ(size, kSmallest);
  // The byte right behind the packet keeps its fill, so nothing was written past the reported
  // length.
  EXPECT_EQ(buffer[kSmallest], 0xCD);
}

TEST_F(DepthPacket, isRefusedWhenItIsNoneOrCutOff) {
  const Packet packet = pack();
  // The changed copy ends with the call while the record points into it, so only the status is
  // used.
  const auto parseChanged = [&](size_t size, int at, uint8_t byte) {
    Packet changed(packet.begin(), packet.begin() + size);
    changed[at] = byte;
    return reader_.parse(changed);
  };
  EXPECT_EQ(reader_.parse({}), Cause::kInvalid);
  EXPECT_EQ(parseChanged(packet.size(), 0, 'o'), Cause::kInvalid);
  // Byte 3 is the version, and 8 is one above the newest.
  EXPECT_EQ(parseChanged(packet.size(), 3, 8), Cause::kUnsupported);
  // 23 bytes are one short of where the table of sections begins. The next case lacks just the
  // last byte of the data.
  EXPECT_EQ(parseChanged(23, 0, 'O'), kPacketDamaged);
  EXPECT_EQ(parseChanged(packet.size() - 1, 0, 'O'), kPacketDamaged);
}

// A packet as the first versions wrote it. Its settings have their places from byte 64 on.
class OldPacket {
 public:
  // 64 bytes of head and 280 of settings, all zero but for the signature, the version and the
  // length of the settings, which stands at their beginning.
  explicit OldPacket(uint8_t version) : bytes_(64 + 280) {
    std::copy_n("OQE", 3, bytes_.begin());
    bytes_[3] = version;
    set(64, 280);
  }
  OldPacket& set(size_t offset, uint32_t value) {
    std::memcpy(&bytes_[offset], &value, sizeof value);
    return *this;
  }
  // Data goes to the end, so its offset is the size before the packet grows: 64 + 280 = 344 for
  // the first piece. The marker is added to the offset only.
  OldPacket& setData(size_t offsetAt, size_t lengthAt, const Packet& data, uint32_t marker = 0) {
    set(offsetAt, static_cast<uint32_t>(bytes_.size()) + marker).set(lengthAt, static_cast<uint32_t>(data.size()));
    bytes_.resize(bytes_.size() + data.size());
    std::ranges::copy(data, bytes_.end() - static_cast<ptrdiff_t>(data.size()));
    return *this;
  }
  const Packet& bytes() const { return bytes_; }

 private:
  Packet bytes_;
};

// With a null buffer TurboJPEG allocates the file itself, so the bytes are copied out before
// tjFree releases it.
Packet jpegOf(const VImage& gray) {
  const tjhandle encoder = tjInitCompress();
  unsigned char* file = nullptr;
  unsigned long size = 0;
  tjCompress2(encoder, gray.ppu8Plane[0], gray.i32Width, gray.pi32Pitch[0], gray.i32Height, TJPF_GRAY, &file, &size,
              TJSAMP_GRAY, 95, 0);
  const Packet bytes(file, file + size);
  tjFree(file);
  tjDestroy(encoder);
  return bytes;
}

OldPacket oldPacket(uint8_t version, uint32_t form, const VImage& mask, const Packet& stored) {
  // A count, 16 rectangles of 16 bytes and 16 rolls of 4 bytes, 324 bytes in all. Versions before
  // 4 read the same block with 5 slots, so their rolls begin at byte 84 instead of 260.
  Packet faces(4 + 16 * 16 + 16 * 4);
  faces[0] = 9;
  OldPacket packet(version);
  packet.set(8, mask.i32Width).set(12, mask.i32Height).setData(20, 16, stored);
  // Among the settings, 112 holds the form of the images, 88 the depth type and 96 the intensity;
  // 36 and 40 name the faces.
  packet.set(64 + 112, form).set(64 + 88, 3).set(64 + 96, 70).setData(64 + 36, 64 + 40, faces);
  return packet;
}

TEST_F(DepthPacket, ofEveryAgeIsRead) {
  GuardedImage smooth(kPixelGray, 33, 20);
  // The largest value is 4 * 32 + 3 * 19 = 185, which fits a byte, and the even slope survives
  // JPEG nearly unchanged.
  for (int y = 0; y < 20; ++y)
    for (int x = 0; x < 33; ++x) plane(*smooth).row(y)[x] = static_cast<uint8_t>(4 * x + 3 * y);
  Packet png, raw(33 * 20);
  ASSERT_TRUE(pngEncodingToMemory(plane(*smooth), png).ok());
  for (int y = 0; y < 20; ++y) std::copy_n(plane(*smooth).row(y), 33, &raw[33 * y]);
  png[1] = 0;  // signatures may have been altered
  // The order follows StoredImage::Form, so that the form is also the index.
  const Packet stored[] = {raw, jpegOf(*smooth), png};

  // The versions lie on both sides of 4, from which on the depth type is read and 16 faces have
  // room.
  for (const uint8_t version : {0, 3, 4, 6})
    for (const uint32_t form : {0, 1, 2}) {
      SCOPED_TRACE(::testing::Message() << "version " << int{version} << ", form " << form);
      const OldPacket packet = oldPacket(version, form, *smooth, stored[form]);
      ASSERT_TRUE(reader_.parse(packet.bytes()).ok());
      ASSERT_TRUE(reader_.decodeAll().ok());
      const DepthPacketMeta& read = reader_.meta();
      EXPECT_EQ(read.intensity, 70);
      EXPECT_EQ(read.depthType, version < 4 ? 0 : 3);
      // The block claims 9 faces; 5 slots cut that to 5, 16 slots leave it.
      EXPECT_EQ(read.face.faceNum, version < 4 ? 5 : 9);
      EXPECT_EQ(read.galleryFlipFlag, -1);
      ASSERT_TRUE(hasPixels(read.mask));
      // The pixel is 110. JPEG loses a little even at quality 95 and may be off by 3, while the
      // other forms must be exact.
      EXPECT_NEAR(plane(read.mask).row(10)[20], 4 * 20 + 3 * 10, form == 1 ? 3 : 0);
    }
}

// The work allowed depends on the size as well as on the scans: 400 scans of 8 * 8 pixels pass,
// but 120 scans of 4096 * 4096 would mean about 2 billion pixels.
TEST_F(DepthPacket, canNotKeepAReaderBusy) {
  const struct {
    int side, scans;
    bool isRead;
  } cases[] = {{8, 400, true}, {8, 600, false}, {4096, 2, true}, {4096, 120, false}};
  for (const auto& [side, scans, isRead] : cases) {
    SCOPED_TRACE(::testing::Message() << scans << " scans of " << side);
    GuardedImage mask(kPixelGray, side, side);
    testing::MadeJpeg jpeg(side);
    for (int i = 0; i < scans; ++i) jpeg.addScan();
    const OldPacket packet = oldPacket(6, 1, *mask, jpeg.bytes());
    ASSERT_TRUE(reader_.parse(packet.bytes()).ok());
    EXPECT_EQ(reader_.decodeAll().ok(), isRead);
  }
}

// A few bytes can unpack to any size.
TEST_F(DepthPacket, leavesNotesInPngFilesPacked) {
  constexpr uint8_t kDamagedNote[] = {0, 0, 0, 4, 'z', 'T', 'X', 't', 'a', 0, 0, 'x', 0xBE, 0xE3, 0x3A, 0x68};
  Packet file;
  ASSERT_TRUE(pngEncodingToMemory(plane(*mask_), file).ok());
  // A PNG signature has 8 bytes and the IHDR chunk 25, so byte 33 is the first place for another
  // chunk.
  file.insert(file.begin() + 33, std::begin(kDamagedNote), std::end(kDamagedNote));  // behind the header
  const int32_t usual = logLevel();
  setLogLevel(4);
  const testing::LogCapture log;
  EXPECT_TRUE(pngDecodingFromMemory(file, plane(*mask_)).ok());
  setLogLevel(usual);
  // An attempt to unpack the note would leave a message of libpng in the log.
  EXPECT_EQ(log.count("libpng: "), 0);
}

// 64 pixels wide.
Packet pngOfHeight(int height) {
  GuardedImage image(kPixelGray, 64, height);
  Packet file;
  EXPECT_TRUE(pngEncodingToMemory(plane(*image), file).ok());
  return file;
}

// The mask claims 64 * 64 pixels. Raw data and PNG files pass with 32 rows and fail just below
// that, and a JPEG file of side 40 fails since it has another size.
TEST_F(DepthPacket, takesMemoryOnlyForWhatItHolds) {
  const struct {
    uint32_t form;
    Packet stored;
    Status expected;
  } cases[] = {{0, Packet(64 * 32), {}},
               {0, Packet(64 * 32 - 1), kPacketDamaged},
               {2, pngOfHeight(32), {}},
               {2, pngOfHeight(31), kPacketDamaged},
               {1, testing::MadeJpeg(40).addScan().bytes(), kPacketDamaged}};
  GuardedImage mask(kPixelGray, 64, 64);
  for (const auto& [form, stored, expected] : cases) {
    const OldPacket packet = oldPacket(6, form, *mask, stored);
    ASSERT_TRUE(reader_.parse(packet.bytes()).ok());
    EXPECT_EQ(reader_.decodeAll(), expected) << "form " << form << ", " << stored.size() << " bytes";
  }
}

// Each of the two could do so alone.
TEST_F(DepthPacket, canNotClaimMoreMemoryThanPhotosNeed) {
  GuardedImage mask(kPixelGray, 64, 64);
  Packet huge = pngOfHeight(1);
  // PNG keeps width and height as big-endian numbers at bytes 16 and 20, so 0x40 in their third
  // byte with 0 in the last makes 0x4000.
  huge[18] = huge[22] = 0x40;  // its width and height become 2^14
  huge[19] = huge[23] = 0;
  huge.resize(40'000);  // enough for so many pixels of one colour
  OldPacket packet = oldPacket(6, 2, *mask, pngOfHeight(64));
  // These are the head's places for the depth image. Its gray pixels would take 2^28 bytes,
  // besides the 4096 of the mask.
  packet.set(24, 1 << 14).set(28, 1 << 14).setData(36, 32, huge);
  ASSERT_TRUE(reader_.parse(packet.bytes()).ok());
  EXPECT_EQ(reader_.decodeAll(), kPacketDamaged);
}

TEST_F(DepthPacket, ofTheFirstVersionsMarksItsSpotData) {
  // Version 2 counts only a marked offset. Version 3 takes the offset as it is, so with the marker
  // it points far beyond the packet and the data stays empty.
  for (const uint8_t version : {2, 3})
    for (const uint32_t marker : {0u, 0x0F000000u}) {
      const OldPacket packet = OldPacket(version).setData(64 + 20, 64 + 16, spotData_, marker);
      ASSERT_TRUE(reader_.parse(packet.bytes()).ok());
      EXPECT_EQ(reader_.meta().spotData.size(), (version == 2) == (marker != 0) ? 5u : 0u);
    }
}

TEST_F(DepthPacket, withDamageIsReadWithinItsBounds) {
  std::vector<Packet> packets;
  for (meta_.useCompress = 0; meta_.useCompress < 2; ++meta_.useCompress) packets.push_back(pack());
  Packet png;
  ASSERT_TRUE(pngEncodingToMemory(plane(*mask_), png).ok());
  const Packet jpeg = jpegOf(*mask_);
  for (uint8_t version = 0; version < 7; ++version) {
    // Even versions get a JPEG mask and odd ones a PNG mask, so both decoders meet damage.
    const uint32_t form = 1 + version % 2;
    packets.push_back(oldPacket(version, form, *mask_, form == 1 ? jpeg : png).bytes());
  }

  constexpr uint8_t kTelling[] = {0, 1, 0x7F, 0x80, 0xFF};
  int whole = 0;
  for (int i = 0; i < 800; ++i) {
    Packet packet = packets[i % packets.size()];
    // Three of four changes fall into the first 2404 bytes, where sizes and offsets stand; the
    // others may hit any byte.
    const size_t head = std::min<size_t>(packet.size(), 2404);
    for (int changes = 1 + static_cast<int>(random_() % 8); changes > 0; --changes)
      packet[random_() % (random_() % 4 ? head : packet.size())] = kTelling[random_() % std::size(kTelling)];
    if (random_() % 8 == 0) packet.resize(random_() % packet.size());
    // A cut vector keeps its capacity. Giving that back lets a memory checker notice reads behind
    // the new end.
    packet.shrink_to_fit();
    if (!reader_.parse(packet).ok()) continue;
    whole += reader_.decodeAll().ok();
    // Each byte of the span is touched, so one that leaves the packet shows up; the sum keeps the
    // reads from being optimized away.
    for (const uint8_t byte : reader_.meta().spotData) whole += byte == 0xAA;
  }
  // Without a lower bound the test would also pass if all packets were refused at once and nothing
  // was decoded.
  EXPECT_GT(whole, 50);
}

TEST_F(DepthPacket, isWholeOrReportsThatMemoryRanOut) {
  const Packet packet = pack();
  // The buffer is made before the rounds, so that only allocations of the packer itself can fail.
  Packet buffer(packet.size() + 64);
  for (testing::FailingMemory memory; memory.nextRound();) {
    uint32_t size = 0;
    const Status packed = memory.during([&] { return Builder::pack(meta_, buffer, size); });
    EXPECT_EQ(packed.ok(), size == packet.size());
    EXPECT_TRUE(packed.ok() || memory.hasFailed());
  }
  for (testing::FailingMemory memory; memory.nextRound();) {
    const Status read = memory.during([&] {
      return guarded([&] {
        const Status parsed = reader_.parse(packet);
        return parsed.ok() ? reader_.decodeAll() : parsed;
      });
    });
    // Success has to come with the right pixels, and an error is accepted only in a round in which
    // memory did run out.
    EXPECT_TRUE(read.ok() ? sameImage(meta_.mask, reader_.meta().mask) : memory.hasFailed());
  }
}

}  // namespace
}  // namespace kelo
