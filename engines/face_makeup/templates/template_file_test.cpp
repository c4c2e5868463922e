/*
 * Checks the reader of template files with files built in memory. Short ones are written word by
 * word, as tags and values behind an empty header, to pin down the format and its limits. Full
 * ones come from FullTemplates by way of writeTemplates(), raw and with PNG artwork, and are read
 * back, damaged at random or read while memory runs out. Throughout, a refused file must leave the
 * set as it was.
 */
#include "engines/face_makeup/templates/template_file.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <random>

#include "engines/face_makeup/samples/template_writer.h"
#include "testing/failing_memory.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using Words = std::vector<uint32_t>;

// The words behind a good header.
Status readWords(const Words& words, TemplateSet& set) {
  // 33 zero words, one for the kind and 32 for the 128 bytes of the version.
  Words file(1 + 128 / 4);
  file.insert(file.end(), words.begin(), words.end());
  return readTemplates({reinterpret_cast<const uint8_t*>(file.data()), 4 * file.size()}, set);
}

Words operator+(Words first, const Words& second) {
  first.insert(first.end(), second.begin(), second.end());
  return first;
}
Words repeated(const Words& words, int count) {
  Words all;
  for (int i = 0; i < count; ++i) all = all + words;
  return all;
}

TEST(TemplateFile, IsReadToTheLetter) {
  TemplateSet set;
  // 0x60 and the unknown 0x999 have no value, so the word right behind each is already the next
  // tag.
  const Words brow = {0x10, 0x10, 0x20, 1, 0x50, 0x11223344, 0x60, 0x999, 0x70, 9};
  // Width 2, height 2, stride 6 and format 4, then 2 * 6 = 12 bytes of pixels in three words.
  const Words image = {0x90, 2, 2, 6, 4, 0x04030201, 0x08070605, 0x0C0B0A09};  // two rows of one and a half pixels
  // The first template ends at the first 0x100. The second sets two numbers that default to 1, and
  // a third starts but has no end tag.
  ASSERT_TRUE(readWords(brow + image + Words{0x160, 0, 0x100, 0x120, 0, 0x170, 7, 0x100, 0x10, 0x70}, set).ok());
  ASSERT_EQ(set.templates().size(), 2u) << "the last one has no end";
  const MakeupTemplate& first = set.templates()[0];
  EXPECT_EQ(first.iType, kMakeupEyebrow);
  EXPECT_EQ(first.iEnable, 1);
  EXPECT_EQ(first.uColor, 0x11223344u);
  EXPECT_EQ(first.iMergeType, kMakeupAlpha);
  EXPECT_NE(first.pPoints, nullptr);
  const Plane pixels = plane(*first.pTemplImg);
  // Six bytes come from the file, and the missing half pixel is filled with zeros.
  EXPECT_EQ(std::vector(pixels.row(0), pixels.row(0) + 8), (std::vector<uint8_t>{1, 2, 3, 4, 5, 6, 0, 0}));
  EXPECT_EQ(std::vector(pixels.row(1), pixels.row(1) + 8), (std::vector<uint8_t>{7, 8, 9, 10, 11, 12, 0, 0}));
  EXPECT_EQ(first.iIsHeavyMakeUp, 1);
  EXPECT_EQ(first.iTempLoopNum, 1);
  EXPECT_EQ(first.iIs3DLight, kMakeupPhongLight);
  EXPECT_EQ(set.templates()[1].iIsHeavyMakeUp, 0);
  EXPECT_EQ(set.templates()[1].iTempLoopNum, 7);
}

TEST(TemplateFile, DamagedOnesAreRefused) {
  // The wide image needs 401 bytes, but the 101 words put behind it have 404. The three zeros left
  // over shift what follows, so the end tag is read as an unknown tag 0 and three stray bytes,
  // which is no damage.
  const Words image = {0x90, 1, 1, 4, 4, 0}, wide = {0x90, 401, 1, 401, 4};
  // Each case gets an end tag appended. The overflowing table is refused at its first size,
  // negative as an int32_t, before anything is multiplied. The unused triangle fills the list to
  // its fixed length of 4436 + 1 = 3 * 1479 numbers, and as iTriNum stays 0, its -1 doesn't
  // matter.
  const struct {
    const char* name;
    Words words;
    Cause expected = Cause::kFailed;
  } cases[] = {
      {"wider than a brow", Words{0x10, 0x10} + wide + Words(101)},
      {"not wider than large lips", Words{0x10, 0x80, 0x140, 1} + wide + Words(101), Cause::kNone},
      {"an image twice", image + image},
      {"rows that end early", {0x90, 100, 100, 400, 4, 0}},
      {"rows longer than the image", {0x90, 1, 1, 8, 4, 0, 0}},
      {"not a PNG", {0x91, 1, 1, 4, 4, 8, 1, 2}},
      {"a PNG of negative length", {0x91, 1, 1, 4, 4, 0x80000000}},
      {"three lights", {0x190, 3}},
      {"a negative number of lights", {0x190, 0xFFFFFFFF}},
      {"lists that end early", {0x190, 2, 0x210, 0}},
      {"a colour table whose size overflows", {0x160, 1, 0x80000000, 0x80000000, 4}},
      {"a colour table that isn't there", {0x160, 1, 17, 17, 17}},
      {"too many triangles", {0x450, 1480}},
      {"a triangle that nobody uses", Words{0x440} + Words(4436) + Words{0xFFFFFFFF}, Cause::kNone},
      {"surroundings that are too large", {0x380, 513, 1, 3}},
      {"more than 50 templates", repeated({0x100}, 50) + Words{0x999}, Cause::kNone},
  };
  for (const auto& [name, words, expected] : cases) {
    SCOPED_TRACE(name);
    TemplateSet set;
    // Starts with one template, so that the check below can tell an untouched set from an emptied
    // one.
    ASSERT_TRUE(readWords({0x100}, set).ok());
    EXPECT_EQ(readWords(words + Words{0x100}, set).cause, expected);
    if (expected != Cause::kNone) {
      EXPECT_EQ(set.templates().size(), 1u);
    }
  }
  TemplateSet set;
  EXPECT_EQ(readTemplates({}, set), Cause::kFailed);
  // As long as a whole header, so it is the kind that is refused and not the length.
  const std::vector<uint8_t> otherKind(132, 1);
  EXPECT_EQ(readTemplates(otherKind, set), Cause::kFailed);
  EXPECT_EQ(readTemplateFile("/no/such.fmd", set), Cause::kFailed);
  // A file without an end has to fail rather than be read on and on.
  EXPECT_EQ(readTemplateFile("/dev/zero", set), Cause::kFailed);
  EXPECT_EQ(readTemplateFile(nullptr, set), Cause::kMissing);
}

// Templates that use every field.
class FullTemplates {
 public:
  // The records point at members of this object and own nothing, so they are good only as long as
  // it lives.
  FullTemplates() : records_(2) {
    // A fixed seed, so each run has the same pixels and table.
    std::mt19937 random(5);
    for (testing::GuardedImage* image : {&image_, &texture_}) image->fillRandom(random);
    for (size_t i = 0; i < table_.size(); ++i) table_[i] = static_cast<uint8_t>(random());
    std::iota(values_.begin(), values_.end(), 0.5f);
    for (MakeupTemplate& t : records_) {
      // Fields that aren't named become zero or null. The named ones have to stand in the order of
      // their declaration.
      t = {.iEnable = 1, .pTemplImg = image_.get(), .uColor = 7, .iType = kMakeup3DWarp, .iMergeType = 3};
      t.piOptLevel = levels_.data();
      t.iLutEnable = 1;
      t.pLut = table_.data();
      std::ranges::copy(std::array{3, 4, 5}, t.iLutDim);
      t.iLightNum = 2;
      // All lists share the same 30 values, as many as the longest of them, pfMtlParams, needs.
      for (float** list : {&t.pfLightValuesA, &t.pfLightValuesB, &t.pfLightColor, &t.pfLightDir, &t.pfLightSpecVec3,
                           &t.pfLightSpecLevel, &t.pfLightShininess, &t.pfMtlParams, &t.pfGlitterParams})
        *list = values_.data();
      for (VImage** image : {&t.pNormal, &t.pMaterial, &t.pGlitter, &t.pBump}) *image = texture_.get();
      t.pIblHdri = t.pIblIrr = &light_;
      t.piTriangles = triangles_;
      t.iTriNum = 3;
      t.fRoughness = 0.25f;
    }
  }
  const std::vector<MakeupTemplate>& records() const { return records_; }

 private:
  testing::GuardedImage image_{kPixelBGRA, 37, 21}, texture_{kPixelBGRA, 9, 5};
  std::array<int32_t, MAKEUP_OPTION_LEVELS> levels_ = {1, 2, 3};
  std::vector<uint8_t> table_ = std::vector<uint8_t>(3 * 3 * 4 * 5);
  std::array<float, 30> values_ = {};
  // 3 channels, 5 wide and 2 high, which makes exactly the 30 floats of values_.
  MakeupFloatImage light_ = {3, 5, 2, values_.data()};
  int32_t triangles_[MAKEUP_MAX_TRIANGLES][3] = {};
  std::vector<MakeupTemplate> records_;
};

// Compares only the bytes that belong to pixels, since the two images may have different gaps
// between their rows.
bool areEqual(const VImage& a, const VImage& b) {
  if (a.i32Width != b.i32Width || a.i32Height != b.i32Height) return false;
  for (int y = 0; y < a.i32Height; ++y)
    if (!std::equal(plane(a).row(y), plane(a).row(y) + plane(a).width, plane(b).row(y))) return false;
  return true;
}

TEST(TemplateFile, KeepsEveryField) {
  const FullTemplates written;
  for (const ArtworkCoding coding : {ArtworkCoding::kRaw, ArtworkCoding::kPng}) {
    TemplateSet set;
    ASSERT_TRUE(readTemplates(writeTemplates(written.records(), coding), set).ok());
    ASSERT_EQ(set.templates().size(), 2u);
    // Looks at the second template, which comes out right only if every field of the first took up
    // exactly its own bytes.
    const MakeupTemplate &is = set.templates()[1], &was = written.records()[1];
    EXPECT_TRUE(areEqual(*is.pTemplImg, *was.pTemplImg));
    for (const auto image :
         {&MakeupTemplate::pNormal, &MakeupTemplate::pMaterial, &MakeupTemplate::pGlitter, &MakeupTemplate::pBump})
      EXPECT_TRUE(areEqual(*(is.*image), *(was.*image)));
    EXPECT_TRUE(std::equal(was.pLut, was.pLut + 180, is.pLut));
    // Two lights of three values each.
    EXPECT_TRUE(std::equal(was.pfLightColor, was.pfLightColor + 6, is.pfLightColor));
    EXPECT_TRUE(std::equal(was.pfMtlParams, was.pfMtlParams + 30, is.pfMtlParams));
    EXPECT_TRUE(std::equal(was.pIblIrr->pfData, was.pIblIrr->pfData + 30, is.pIblIrr->pfData));
    EXPECT_EQ(is.piOptLevel[2], 3);
    EXPECT_EQ(is.iTriNum, 3);
    EXPECT_EQ(is.fRoughness, 0.25f);
  }
}

// The sanitizers watch.
TEST(TemplateFile, SurvivesDamageOfAnyKind) {
  const FullTemplates written;
  for (const ArtworkCoding coding : {ArtworkCoding::kRaw, ArtworkCoding::kPng}) {
    const std::vector<uint8_t> good = writeTemplates(written.records(), coding);
    // Seeded anew for each coding, so a failing round can be repeated.
    std::mt19937 random(24);
    const auto below = [&](size_t limit) { return random() % limit; };
    int refused = 0;
    constexpr int kRounds = 3000;
    for (int round = 0; round < kRounds; ++round) {
      std::vector<uint8_t> file = good;
      for (size_t changes = 1 + below(4); changes > 0; --changes) {
        const size_t at = below(file.size());
        // One change in eight cuts the file off, one removes up to 63 bytes, and the others
        // overwrite a byte, so lengths and positions go wrong as well as values.
        if (const size_t kind = below(8); kind == 0)
          file.resize(at + 1);
        else if (kind == 1)
          file.erase(file.begin() + static_cast<ptrdiff_t>(at),
                     file.begin() + static_cast<ptrdiff_t>(std::min(at + below(64), file.size())));
        else
          file[at] = static_cast<uint8_t>(kind == 2 ? 0xFF : random());
      }
      TemplateSet set;
      refused += !readTemplates(file, set).ok();
      // Comparing an image with itself reads all of its pixels, which lets a sanitizer notice rows
      // outside their memory.
      for (const MakeupTemplate& templ : set.templates())
        for (const VImage* image : {templ.pTemplImg, templ.pNormal, templ.pBump})
          EXPECT_TRUE(!image || areEqual(*image, *image));
    }
    // More than 300 of the 3000 files have to be refused and at least one accepted. Otherwise the
    // damage would be too mild, or would never get past the first checks.
    EXPECT_GT(refused, kRounds / 10);
    EXPECT_LT(refused, kRounds);
  }
}

TEST(TemplateFile, SaysSoWithoutMemoryAndLeavesNothingBehind) {
  const FullTemplates written;
  for (const ArtworkCoding coding : {ArtworkCoding::kRaw, ArtworkCoding::kPng}) {
    const std::vector<uint8_t> file = writeTemplates(written.records(), coding);
    for (testing::FailingMemory memory; memory.nextRound();) {
      TemplateSet set;
      const Status status = memory.during([&] { return readTemplates(file, set); });
      // A round in which an allocation failed must say so, even if the failure happened deep
      // inside the PNG decoder.
      EXPECT_EQ(status.cause, memory.hasFailed() ? Cause::kNoMemory : Cause::kNone);
      // Nothing half read may show up in the set.
      EXPECT_EQ(set.templates().size(), status.ok() ? 2u : 0u);
    }
  }
}

}  // namespace
}  // namespace kelo
