/*
 * Tests the guided filters through their exported functions. Flat pictures have to stay flat, also
 * under wide windows, and noisy shapes are compared with filteredSlowly, a plain version in
 * floating point that repeats the reduction, the fit of each window and the enlargement. The
 * expected differences depend on the entry point and mode, since these round differently. The last
 * test covers refused arguments and a window wider than the picture.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "imagelib/base/cv_log.h"
#include "imagelib/filters/testing/slow_filters.h"
#include "kelo/filters.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::GuardedBlock;
using testing::GuardedImage;

// In a flat picture the variance is 0, so the slope is 0 and the offset alone has to bring back
// the value. A radius of 3 * factor gives windows of radius 1 at each factor.
TEST(GuidedFilter, flatPlanesStayFlat) {
  for (const int factor : {1, 2, 3, 4})
    for (const int mode : {0, 1, 2}) {
      SCOPED_TRACE(::testing::Message() << "factor " << factor << ", mode " << mode);
      GuardedImage image(kPixelGray, 40, 32), output(kPixelGray, 40, 32, 3);
      image.fill(0, 150);
      ASSERT_EQ(vozkGuidedfilter(image.get(), image.get(), output.get(), 3 * factor, factor, mode, 0.01f), 0);
      // A plane that guides itself has to come back exactly; the other modes may be off by one
      // from rounding.
      EXPECT_LE(testing::largestDifference(plane(*image), plane(*output)), mode == 2 ? 0 : 1);
      ASSERT_EQ(guideFilter_neon(image.get(), image.get(), output.get(), 3 * factor, factor, mode, 0.01f), 0);
      EXPECT_LE(testing::largestDifference(plane(*image), plane(*output)), 1);
      EXPECT_TRUE(output.intact());
    }
}

// At factor 1 these radii become 5, 23 and 90, windows of 121, 2209 and 32761 samples. A
// reciprocal of 11 bits would be 2048 / 121 = 16 for the first, which keeps 16 * 121 / 2048 =
// 0.945 and turns 200 into 189; for the other two it would be 0 and the picture black.
TEST(GuidedFilter, wideWindowsDontDarken) {
  for (const int radius : {11, 46, 180})
    for (const uint32_t guide : {kPixelGray, kPixelBGR}) {
      SCOPED_TRACE(::testing::Message() << "radius " << radius << ", guide " << guide);
      GuardedImage picture(guide, 40, 32), image(kPixelGray, 40, 32), output(kPixelGray, 40, 32, 3);
      picture.fill(0, 200);
      image.fill(0, 200);
      for (const auto filter : {vozkGuidedfilter, guideFilter_neon}) {
        ASSERT_EQ(filter(picture.get(), image.get(), output.get(), radius, 1, 0, 0.01f), 0);
        EXPECT_LE(testing::largestDifference(plane(*image), plane(*output)), 1);
      }
    }
}

using Grid = GuardedBlock<float>;

// The middle of each block of factor x factor samples, rounded for its rows and again for their mean.
Grid reduced(const Grid& full, int factor) {
  Grid small(full.plane().width / factor, full.plane().height / factor);
  // Factors 1, 2, 3 and 4 give the pairs 0 and 0, 0 and 1, 1 and 1, 1 and 2: an odd factor has one
  // middle sample, an even one lies between two.
  const int first = (factor - 1) / 2, second = factor / 2;
  for (int y = 0; y < small.plane().height; ++y)
    for (int x = 0; x < small.plane().width; ++x) {
      // Rounding twice matters: 1 and 2 over 1 and 1 give 2 and 1, then 2, though the mean of the
      // four is 1.25.
      const auto line = [&](int row) {
        return std::floor((full.at(factor * x + first, row) + full.at(factor * x + second, row) + 1) / 2);
      };
      small.at(x, y) = std::floor((line(factor * y + first) + line(factor * y + second) + 1) / 2);
    }
  return small;
}

// Solves matrix * x = target, all in one array of rows.
std::vector<double> solved(std::vector<std::vector<double>> rows) {
  // Gauss-Jordan elimination without a search for pivots. That works because the callers' matrices
  // are covariances with a positive eps added on the diagonal, which keeps the pivots above 0.
  // Each row holds its target as one more value at the end.
  const size_t count = rows.size();
  for (size_t i = 0; i < count; ++i)
    for (size_t j = 0; j < count; ++j) {
      if (i == j) continue;
      const double share = rows[j][i] / rows[i][i];
      for (size_t k = 0; k <= count; ++k) rows[j][k] -= share * rows[i][k];
    }
  std::vector<double> result;
  for (size_t i = 0; i < count; ++i) result.push_back(rows[i][count] / rows[i][i]);
  return result;
}

// The filter by the book. The last plane is the input, those before it are the guide's channels. The coefficients'
// means over the windows are taken `meanShare` times; 0 takes the coefficients themselves.
Grid filteredSlowly(const std::vector<Grid>& planes, int radius, int factor, double eps, double meanShare) {
  const int width = planes[0].plane().width, height = planes[0].plane().height,
            channels = static_cast<int>(planes.size()) - 1;
  // The same integer divisions as in GuidedSetup::of: radius 10 at factor 2 gives windows of
  // radius 2.
  const int smallWidth = width / factor, smallHeight = height / factor, window = radius / factor / 2;
  std::vector<Grid> small, coefficients;
  for (const Grid& plane : planes) {
    small.push_back(reduced(plane, factor));
    coefficients.emplace_back(smallWidth, smallHeight);
  }
  const auto mean = [&](int x, int y, auto&& value) {
    return testing::windowMean(smallWidth, smallHeight, x, y, window, Border::kMirrored, value);
  };
  for (int y = 0; y < smallHeight; ++y)
    for (int x = 0; x < smallWidth; ++x) {
      std::vector<double> means;
      for (const Grid& plane : small) means.push_back(mean(x, y, [&](int i, int j) { return plane.at(i, j); }));
      std::vector<std::vector<double>> covariances(channels);
      // One row for each channel of the guide. The last column, b == channels, is the covariance
      // with the input and gets no eps, since a never reaches it. An eps of 0.01 adds 650.25 to
      // the variances of bytes.
      for (int a = 0; a < channels; ++a)
        for (int b = 0; b <= channels; ++b)
          covariances[a].push_back(
              mean(x, y, [&](int i, int j) { return double{small[a].at(i, j)} * small[b].at(i, j); }) -
              means[a] * means[b] + (a == b ? eps * 255 * 255 : 0));
      const std::vector<double> slopes = solved(covariances);
      // The line has to pass through the window's means, so the offset is the input's mean less
      // each slope times its channel's mean.
      double offset = means[channels];
      for (int a = 0; a < channels; ++a) {
        coefficients[a].at(x, y) = static_cast<float>(slopes[a]);
        offset -= slopes[a] * means[a];
      }
      coefficients[channels].at(x, y) = static_cast<float>(offset);
    }
  Grid out(width, height);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      // Slopes multiply the guide at full size, where its edges are still sharp; just the
      // coefficients are enlarged. The offset counts as a channel that is 1 everywhere.
      double sum = 0;
      for (int a = 0; a <= channels; ++a)
        sum += (a < channels ? planes[a].at(x, y) : 1) *
               testing::enlarged(smallWidth, smallHeight, x, y, width, height, [&](int i, int j) {
                 const auto value = [&](int column, int row) { return coefficients[a].at(column, row); };
                 return meanShare > 0 ? meanShare * mean(i, j, value) : value(i, j);
               });
      out.at(x, y) = static_cast<float>(std::clamp(sum, 0.0, 255.0));
    }
  return out;
}

TEST(GuidedFilter, followsTheBook) {
  // Coefficients in 16 bits are averaged over 25 samples by a reciprocal of 11 or 12 bits.
  constexpr double kSkin = 81 * 25 / 2048.0, kMatte = 163 * 25 / 4096.0;
  // The shares come from reciprocals rounded down: 2048 / 25 gives 81 and 81 * 25 / 2048 = 0.989,
  // 4096 / 25 gives 163 and 0.995. The mean column is the expected bias, clearly negative for
  // guideFilter_neon in mode 0, where every step rounds down.
  const struct {
    int32_t (*filter)(const ozkImage*, const ozkImage*, ozkImage*, int32_t, int32_t, int32_t, float);
    int mode;
    uint32_t guide;
    double meanShare, largest, mean;  // how far the output may be off
  } cases[] = {
      {vozkGuidedfilter, 2, kPixelGray, 0, 0.7, 0},          {vozkGuidedfilter, 1, kPixelGray, 1, 0.51, 0},
      {vozkGuidedfilter, 0, kPixelGray, kSkin, 0.7, 0},      {vozkGuidedfilter, 0, kPixelBGR, kSkin, 1.1, -0.2},
      {guideFilter_neon, 1, kPixelGray, 1, 0.51, 0},         {guideFilter_neon, 0, kPixelGray, kMatte, 1.2, -0.55},
      {guideFilter_neon, 0, kPixelRGBA, kMatte, 2.1, -0.95}, {guideFilter_neon, 0, kPixelARGB, kMatte, 2.1, -0.95},
  };
  std::mt19937 random(1);
  for (const auto& c : cases)
    for (const int factor : {1, 2, 4}) {
      SCOPED_TRACE(::testing::Message() << "mode " << c.mode << ", guide " << c.guide << ", factor " << factor);
      // 52 x 36 divides by 2 and by 4, so the blocks that reduced takes cover the plane without a
      // rest.
      const int width = factor == 1 ? 37 : 52, height = factor == 1 ? 21 : 36;
      GuardedImage guide(c.guide, width, height, 8), input(kPixelGray, width, height, 3),
          out(kPixelGray, width, height);
      // In ARGB the alpha byte comes first and is skipped; it takes no part in the expected
      // result.
      const int pixelBytes = pixelFormat(c.guide).pixelBits / 8, first = c.guide == kPixelARGB;
      std::vector<Grid> planes;  // shapes with edges and some noise
      for (int i = 0; i <= (pixelBytes == 1 ? 1 : 3); ++i) planes.emplace_back(width, height);
      for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
          uint8_t* pixel = plane(*guide).row(y) + x * pixelBytes;
          // Steps every nine columns make the edges. The largest value is 40 * (2 + 2) + 63 = 223,
          // so no byte wraps around.
          for (size_t i = 0; i + 1 < planes.size(); ++i)
            planes[i].at(x, y) = pixel[first + i] = static_cast<uint8_t>(40 * (x / 9 % 3 + i) + random() % 64);
          uint8_t& sample = plane(*input).row(y)[x];
          // Mode 2 ignores the guide's pixels, so the input repeats them to make the slow filter
          // guide itself too. Otherwise the input follows the guide at half its contrast, at most
          // 71 + 99 = 170.
          sample = static_cast<uint8_t>(c.mode == 2 ? pixel[0] : pixel[first] / 2 + random() % 100);
          planes.back().at(x, y) = sample;
        }
      // A radius of 5 * factor gives windows of 5 x 5 at each factor, the 25 samples that the
      // shares above assume.
      ASSERT_EQ(c.filter(guide.get(), input.get(), out.get(), 5 * factor, factor, c.mode, 0.01f), 0);
      const Grid expected = filteredSlowly(planes, 5 * factor, factor, 0.01, c.meanShare);
      double sum = 0;
      for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
          ASSERT_NEAR(plane(*out).row(y)[x], expected.at(x, y), c.largest) << x << ", " << y;
          sum += plane(*out).row(y)[x] - expected.at(x, y);
        }
      // A small bias in every pixel would pass the bound for single pixels, but not this one for
      // their mean.
      EXPECT_NEAR(sum / (width * height), c.mean, 0.15);
      EXPECT_TRUE(out.intact());
      if (c.mode != 2) continue;
      // VGuidedfilter has to equal mode 2 even when it overwrites its source. This destroys the
      // input, so it comes after the comparisons.
      ASSERT_EQ(VGuidedfilter(input.get(), input.get(), input.get(), 5 * factor, factor, 0.01f), 0);
      EXPECT_TRUE(testing::samePixels(plane(*input), plane(*out))) << "in place";
    }
}

TEST(GuidedFilter, refusesWhatItCannotFilter) {
  testing::LogCapture log;
  // The images differ from the first in one respect each: `small` lacks a row, and `words` has a
  // format that is neither gray nor colour.
  GuardedImage image(kPixelGray, 20, 20), small(kPixelGray, 20, 19), words(kPixelS32, 20, 20);
  EXPECT_EQ(VGuidedfilter(image.get(), image.get(), image.get(), 5, 0, 0.01f), kCvInvalid);
  EXPECT_EQ(VGuidedfilter(image.get(), image.get(), small.get(), 5, 1, 0.01f), kCvInvalid);
  // 20 / 6 leaves 3 samples a side and a radius of 1, which GuidedSetup::of accepts; the refusal
  // comes from filterBySelf.
  EXPECT_EQ(VGuidedfilter(image.get(), image.get(), image.get(), 15, 6, 0.01f), kCvInvalid) << "3 x 3 after reduction";
  EXPECT_EQ(VGuidedfilter(words.get(), image.get(), image.get(), 5, 1, 0.01f), kCvUnsupported);
  // The radius becomes 25, so the window spans 51 samples over a plane of 20 and its border has to
  // be mirrored more than once.
  EXPECT_EQ(VGuidedfilter(image.get(), image.get(), image.get(), 50, 1, 0.01f), kCvOk)
      << "a window wider than the plane";
}

}  // namespace
}  // namespace kelo
