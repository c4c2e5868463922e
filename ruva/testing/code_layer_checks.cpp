// Layers without weights.
#include <cmath>

#include "ruva/testing/layer_checks.h"

namespace kelo::testing {
namespace {

// The real value that a code stands for: with scale 0.02 and zero point 128, code 130 gives 0.02 *
// 2 = 0.04.
double valueOf(const SlowBlob& blob, int image, int channel, int y, int x) {
  return double{blob.quant.scale} * static_cast<double>(blob.value(image, channel, y, x));
}

// Takes its values from the generator that the whole check shares, so one more call, or another
// order of calls, changes the data drawn after it.
std::vector<float> randomFloats(int count, float lowest, float highest, std::mt19937& random) {
  std::vector<float> floats(static_cast<size_t>(count));
  for (float& value : floats) value = std::uniform_real_distribution<float>(lowest, highest)(random);
  return floats;
}

// One value for each channel, along the last dimension, with 1 for the others. The tensor is made
// from the vector's address, so callers keep the vector outside the closure that runs the layer.
_vtensor_ channelFloats(const std::vector<float>& floats) {
  return {floats.data(), FMT_NCHW, 1, 1, 1, static_cast<int32_t>(floats.size())};
}

// A layer that makes `result(channel, value)` of each value.
void expectMapped(const LayerCase& layer, std::mt19937& random, const std::function<double(size_t, double)>& result,
                  const std::function<Status(ruva_net&, _vtensor_& in, _vtensor_& out)>& run) {
  const SlowBlob input = inputOf(layer, random);
  std::vector<double> values;
  // expectValues compares by position, so the values have to come in the order of forEachElement,
  // which is that of FMT_NCHW.
  forEachElement(input, [&](int image, int channel, int y, int x) {
    values.push_back(result(static_cast<size_t>(channel), valueOf(input, image, channel, y, x)));
  });
  _vtensor_ in = tensorOf(input);
  // The input also describes the output: the shape is the same, and expectValues sets another
  // quantisation in its own copy.
  expectValues(layer, input, values, random,
               [&](ruva_net& net, const BackEnd&, _vtensor_& out) { return run(net, in, out); });
}

// A layer that only moves codes: `code` says which one an element of the output gets.
void expectMoved(const LayerCase& layer, const SlowBlob& input, SlowBlob output,
                 const std::function<int(int image, int channel, int y, int x)>& code, const Run& run) {
  // With one scale and zero point on both sides, a moved code stays the same number and the
  // comparison can be exact.
  output.quant = input.quant;
  Codes codes;
  // `code` gets coordinates of the output and maps them back to the input. The loop reads only the
  // dimensions of output, so its codes may be empty.
  forEachElement(output, [&](int image, int channel, int y, int x) {
    codes.push_back(static_cast<uint8_t>(code(image, channel, y, x)));
  });
  expectCodes(layer, output, run, [&](const BackEnd&) { return codes; });
}

// Filled by position, so the order here has to match the fields of pool_param.
pool_param poolOf(const conv_param& p) {
  return {p.kernel_h, p.kernel_w, p.stride_h, p.stride_w, p.pad_top, p.pad_left, p.pad_bottom, p.pad_right};
}

// Large enough for windows that reach over the edge.
SlowBlob pooledShape(const LayerCase& layer) {
  // Divides rounding up, where a convolution rounds down. For height 5, kernel 2, stride 2 and no
  // padding this gives (5 - 2 + 1) / 2 + 1 = 3 rows, and the last window covers rows 4 and 5, of
  // which only row 4 exists.
  const conv_param& p = layer.param;
  return {layer.n, layer.c, (layer.h + p.pad_top + p.pad_bottom - p.kernel_h + p.stride_h - 1) / p.stride_h + 1,
          (layer.w + p.pad_left + p.pad_right - p.kernel_w + p.stride_w - 1) / p.stride_w + 1};
}

}  // namespace

void maxPooling(const LayerCase& layer, std::mt19937& random) {
  const pool_param pool = poolOf(layer.param);
  const SlowBlob input = inputOf(layer, random);
  SlowBlob output = pooledShape(layer);
  output.quant = input.quant;
  // Codes can be compared in place of values because a larger code is a larger value at the same
  // positive scale. Pixels outside the input are passed over, and a window without a pixel gives
  // code 0.
  const Codes largest = largestCodes(input, pool, output);
  _vtensor_ in = tensorOf(input);
  const Run run = [&](ruva_net& net, const BackEnd&, _vtensor_& out) {
    return ops_maxpooling("", net, in, out, nullptr, pool);
  };
  // First with the input's quantisation, where the layer has to give exactly the largest code.
  expectCodes(layer, output, run, [&](const BackEnd&) { return largest; });
  // Then with the scale and zero point that expectValues picks, so that the layer has to convert
  // the codes as well.
  std::vector<double> values;
  for (const int code : largest) values.push_back(double{input.quant.scale} * (code - input.quant.zero_point));
  expectValues(layer, output, values, random, run);
}

void averagePooling(const LayerCase& layer, std::mt19937& random) {
  const pool_param pool = poolOf(layer.param);
  const SlowBlob input = inputOf(layer, random);
  SlowBlob output = pooledShape(layer);
  output.quant = input.quant;
  // Windows may reach past the padding, since the shape is rounded up. Positions from here on do
  // not count, and the larger of the two paddings sets the limit on this side.
  const int bottom = input.h + std::max(pool.pad_top, pool.pad_bottom);
  const int right = input.w + std::max(pool.pad_left, pool.pad_right);
  Codes averages;
  forEachElement(output, [&](int image, int channel, int y, int x) {
    int sum = 0, count = 0;
    for (int row = y * pool.stride_h - pool.pad_top, i = 0; i < pool.kernel_h; ++i, ++row) {
      for (int column = x * pool.stride_w - pool.pad_left, j = 0; j < pool.kernel_w; ++j, ++column) {
        // Padding raises the count but adds nothing to the sum: a 3 x 3 window with padding 1 at
        // the corner of a larger image adds up 4 codes and divides by 9. Without padding, a window
        // on rows 2 to 4 of a height of 4 counts rows 2 and 3 only.
        count += row < bottom && column < right;
        if (row >= 0 && row < input.h && column >= 0 && column < input.w)
          sum += input.code(image, channel, row, column);
      }
    }
    // Adding half the divisor rounds to the nearest code, with halves going up: sum 10 and count 4
    // give (20 + 4) / 8 = 3. A window that counts no position would divide by 0, so it gets the
    // zero point.
    averages.push_back(count == 0 ? clamped(input.quant.zero_point) : clamped((2 * sum + count) / (2 * count)));
  });
  _vtensor_ in = tensorOf(input);
  expectCodes(
      layer, output,
      [&](ruva_net& net, const BackEnd&, _vtensor_& out) { return ops_avepooling("", net, in, out, pool); },
      [&](const BackEnd&) { return averages; });
}

void interpolation(const LayerCase& layer, std::mt19937& random) {
  const SlowBlob input = inputOf(layer, random);
  const SlowBlob output = {layer.n, layer.c, layer.outputs, layer.outputs};
  // Both ways to place the output's pixels on the input: aligned, the last pixels of both meet;
  // otherwise the step is the plain ratio of the sizes.
  for (const bool aligned : {false, true}) {
    const auto place = [&](int i, int size) {
      // The flag counts as 0 or 1. From size 4 to 7, aligned, the step is 3 / 6 = 0.5 and pixel 6
      // lands on 3; not aligned it is 4 / 7. The aligned pass divides by outputs - 1, so outputs
      // has to be above 1.
      return static_cast<float>(size - aligned) / static_cast<float>(layer.outputs - aligned) * static_cast<float>(i);
    };
    std::vector<double> values;
    forEachElement(output, [&](int image, int channel, int y, int x) {
      const float row = place(y, input.h), column = place(x, input.w);
      // Positions are not negative, so the cast rounds down to the pixel before.
      const int top = static_cast<int>(row), left = static_cast<int>(column);
      // The fraction becomes a weight in steps of 1/256, cut off and not rounded, so the reference
      // loses precision here on purpose of its integer arithmetic below.
      const int down = static_cast<int>((row - static_cast<float>(top)) * 256);
      const int across = static_cast<int>((column - static_cast<float>(left)) * 256);
      const auto stretched = [&](int line) {
        // The line below the last one is the last one again; the column to the right is held back
        // likewise.
        line = std::min(line, input.h - 1);
        return (256 - across) * input.code(image, channel, line, left) +
               across * input.code(image, channel, line, std::min(left + 1, input.w - 1));
      };
      // Each direction has weights that add up to 256, so the total is 65536 times too large and
      // the shift takes that out, rounding down. With codes 10 and 20 side by side on both lines
      // and across = 128, a line gives 3840, and 256 * 3840 >> 16 = 15.
      const int code = ((256 - down) * stretched(top) + down * stretched(top + 1)) >> 16;
      values.push_back(double{input.quant.scale} * (code - input.quant.zero_point));
    });
    _vtensor_ in = tensorOf(input);
    expectValues(layer, output, values, random,
                 [&](ruva_net& net, const BackEnd&, _vtensor_& out) { return ops_interp("", net, in, out, aligned); });
  }
}

void relu(const LayerCase& layer, std::mt19937& random) {
  // Negative values become 0, which is the output's zero point and not code 0.
  expectMapped(
      layer, random, [](size_t, double value) { return std::max(value, 0.0); },
      [](ruva_net& net, _vtensor_& in, _vtensor_& out) { return ops_relu("", net, in, out); });
}

void slopes(const LayerCase& layer, std::mt19937& random) {
  // The range holds negative slopes, which turn negative values positive, and slopes above 1,
  // which stretch them.
  const std::vector<float> slopes = randomFloats(layer.c, -0.5f, 1.5f, random);
  expectMapped(
      layer, random, [&](size_t channel, double value) { return value > 0 ? value : slopes[channel] * value; },
      [&](ruva_net& net, _vtensor_& in, _vtensor_& out) {
        _vtensor_ slope = channelFloats(slopes);
        return ops_prelu("", net, in, out, slope);
      });
  // The same rule with a single slope for all channels, here the one of the first channel.
  expectMapped(
      layer, random, [&](size_t, double value) { return value > 0 ? value : slopes[0] * value; },
      [&](ruva_net& net, _vtensor_& in, _vtensor_& out) { return ops_leakyrelu("", net, in, out, slopes[0]); });
}

void scaling(const LayerCase& layer, std::mt19937& random) {
  const std::vector<float> factors = randomFloats(layer.c, -2, 3, random), added = randomFloats(layer.c, -2, 2, random);
  // Multiplies first and adds after. Without a bias the layer gets a null pointer and the
  // reference adds 0.
  expectMapped(
      layer, random,
      [&](size_t channel, double value) { return value * factors[channel] + (layer.biased ? added[channel] : 0); },
      [&](ruva_net& net, _vtensor_& in, _vtensor_& out) {
        _vtensor_ scales = channelFloats(factors), bias = channelFloats(added);
        return ops_scale("", net, in, out, scales, layer.biased ? &bias : nullptr);
      });
  // Kept at 0.5 or more, since values are divided by them; the first changes its sign so that a
  // negative divisor occurs too.
  std::vector<float> divisors = randomFloats(layer.c, 0.5f, 2, random);
  divisors[0] = -divisors[0];
  // Subtracts before it divides, the reverse of the scaling above, and takes the offset whether or
  // not the case is biased.
  expectMapped(
      layer, random, [&](size_t channel, double value) { return (value - added[channel]) / divisors[channel]; },
      [&](ruva_net& net, _vtensor_& in, _vtensor_& out) {
        _vtensor_ offset = channelFloats(added), divisor = channelFloats(divisors);
        return ops_channel_affine("", net, in, out, offset, divisor);
      });
}

void power(const LayerCase& layer, std::mt19937& random) {
  // Factor first, then the added constant, in the order of the parameters below: 2 becomes -3 +
  // 0.7 = -2.3. The negative factor reverses the order of the values.
  expectMapped(
      layer, random, [](size_t, double value) { return value * -1.5 + 0.7; },
      [](ruva_net& net, _vtensor_& in, _vtensor_& out) {
        return ops_power("", net, in, out, {-1.5f, 0.7f});
      });
}

void sum(const LayerCase& layer, std::mt19937& random) {
  std::vector<SlowBlob> blobs;
  std::vector<_vtensor_> tensors;
  // Starts at 0 and gathers the real values of one input after the other. Codes could not be added
  // like this, as each input has its own random zero point.
  std::vector<double> values(static_cast<size_t>(layer.n * layer.c * layer.h * layer.w));
  for (int i = 0; i < layer.outputs; ++i) {
    const SlowBlob& blob = blobs.emplace_back(inputOf(layer, random));
    // Back to the first element for each input; the loop below visits elements in the same order
    // each time.
    auto value = values.begin();
    forEachElement(blob,
                   [&](int image, int channel, int y, int x) { *value++ += valueOf(blob, image, channel, y, x); });
  }
  for (const SlowBlob& blob : blobs) tensors.push_back(tensorOf(blob));
  TensorList inputs;
  // Pointers are taken only once `tensors` has its final size, because growth would move its
  // elements.
  for (_vtensor_& tensor : tensors) inputs.push_back(&tensor);
  expectValues(layer, {layer.n, layer.c, layer.h, layer.w}, values, random,
               [&](ruva_net& net, const BackEnd&, _vtensor_& out) { return ops_esum("", net, inputs, out); });
}

// Of equal shapes, and with some dimensions of one element.
void product(const LayerCase& layer, std::mt19937& random) {
  const SlowBlob input = inputOf(layer, random);
  // Each bit of the mask sets one dimension of the other tensor to 1: bit 0 for n, 1 for c, 2 for
  // h and 3 for w. Mask 6 gives n x 1 x 1 x w, and mask 0 keeps the full shape.
  for (int missing = 0; missing < 16; ++missing) {
    const auto size = [&](int bit, int whole) { return missing >> bit & 1 ? 1 : whole; };
    const SlowBlob other =
        randomBlob(size(0, layer.n), size(1, layer.c), size(2, layer.h), size(3, layer.w), 0.03f, random);
    std::vector<double> values;
    // The remainder repeats a dimension of one element, as index % 1 is 0, and leaves an index
    // into a full dimension as it is.
    forEachElement(input, [&](int image, int channel, int y, int x) {
      values.push_back(valueOf(input, image, channel, y, x) *
                       valueOf(other, image % other.n, channel % other.c, y % other.h, x % other.w));
    });
    _vtensor_ a = tensorOf(input), b = tensorOf(other);
    // Masks divisible by 3 put the smaller tensor first, so both orders of the inputs are tried.
    const TensorList inputs = missing % 3 ? TensorList{&a, &b} : TensorList{&b, &a};
    expectValues(layer, input, values, random, [&](ruva_net& net, const BackEnd&, _vtensor_& out) {
      // ops_emul gets the pair of equal shapes from mask 0, ops_mul the others.
      return missing == 0 ? ops_emul("", net, inputs, out) : ops_mul("", net, inputs, out);
    });
  }
}

void concatenation(const LayerCase& layer, std::mt19937& random) {
  const SlowBlob first = inputOf(layer, random);
  // Another scale than the first tensor's 0.02, so the layer has to convert its inputs to one
  // common quantisation.
  const SlowBlob second = randomBlob(layer.n, layer.outputs, layer.h, layer.w, 0.013f, random);
  const int both = layer.c + layer.outputs;
  SlowBlob output = {layer.n, both + layer.c, layer.h, layer.w};
  std::vector<double> values;
  // The output is first, second, first again. With 3 and 2 channels, channels 0 to 2 and 5 to 7
  // come from the first tensor, as 5 % 5 = 0, and 3 and 4 from the second.
  forEachElement(output, [&](int image, int channel, int y, int x) {
    values.push_back(channel % both < layer.c ? valueOf(first, image, channel % both, y, x)
                                              : valueOf(second, image, channel - layer.c, y, x));
  });
  _vtensor_ a = tensorOf(first), b = tensorOf(second);
  expectValues(layer, output, values, random, [&](ruva_net& net, const BackEnd&, _vtensor_& out) {
    return ops_concat("", net, {&a, &b, &a}, out);
  });

  // Now input and output share one quantisation, so codes have to pass through unchanged.
  const Run twice = [&](ruva_net& net, const BackEnd&, _vtensor_& out) { return ops_concat("", net, {&a, &a}, out); };
  output.c = 2 * layer.c;
  expectMoved(
      layer, first, output,
      [&](int image, int channel, int y, int x) { return first.code(image, channel % layer.c, y, x); }, twice);
}

void splitting(const LayerCase& layer, std::mt19937& random) {
  const SlowBlob input = inputOf(layer, random);
  for (int axis = 0; axis < 4; ++axis) {
    SlowBlob start = {layer.n, layer.c, layer.h, layer.w}, rest = start;
    // Picks the dimension to cut, so that the lines below work for each axis.
    int SlowBlob::*const size =
        std::array{&SlowBlob::n, &SlowBlob::c, &SlowBlob::h, &SlowBlob::w}[static_cast<size_t>(axis)];
    // The first part gets `outputs` elements and the rest what remains, so `outputs` has to be
    // smaller than each dimension of the input.
    start.*size = layer.outputs, rest.*size -= layer.outputs;
    // How far the rest starts into the input, which is 0 on the axes that are not cut. With 8
    // channels cut after 3, channel 0 of the rest is channel 3 of the input.
    const auto from = [&](int other) { return axis == other ? layer.outputs : 0; };
    expectMoved(
        layer, input, rest,
        [&](int image, int channel, int y, int x) {
          return input.code(image + from(0), channel + from(1), y + from(2), x + from(3));
        },
        [&](ruva_net& net, const BackEnd&, _vtensor_& out) {
          // The first part is only given its shape here; the codes compared are those of the rest.
          _vtensor_ in = tensorOf(input), first;
          first.n = start.n, first.c = start.c, first.h = start.h, first.w = start.w;
          return ops_split("", net, in, {&first, &out}, axis);
        });
  }
}

void padding(const LayerCase& layer, std::mt19937& random) {
  const SlowBlob input = inputOf(layer, random);
  _vtensor_ in = tensorOf(input);
  const pad_param p = {1, 2, 0, 3, 0, 1, 2, 1};
  expectMoved(
      layer, input, {layer.n + 1, layer.c + 3, layer.h + 2, layer.w + 4},
      [&](int image, int channel, int y, int x) {
        // From the output's coordinates to the input's; those in front of the input become
        // negative.
        image -= p.n_before, channel -= p.c_before, y -= p.h_before, x -= p.w_before;
        // Images are added only before and rows only after, so image < layer.n and y >= 0 hold
        // without a test. Other paddings would need both.
        const bool inside = image >= 0 && channel >= 0 && channel < layer.c && y < layer.h && x >= 0 && x < layer.w;
        // This layer fills with code 0, whatever real value that is, while the channel padding
        // below fills with the zero point, the real value 0.
        return inside ? input.code(image, channel, y, x) : 0;
      },
      [&](ruva_net& net, const BackEnd&, _vtensor_& out) { return ops_pad("", net, in, out, p); });
  expectMoved(
      layer, input, {layer.n, layer.c + 2, layer.h, layer.w},
      [&](int image, int channel, int y, int x) {
        return channel < layer.c ? input.code(image, channel, y, x) : input.quant.zero_point;
      },
      [&](ruva_net& net, const BackEnd&, _vtensor_& out) { return ops_channel_pad("", net, in, out); });
}

void shuffling(const LayerCase& layer, std::mt19937& random) {
  const SlowBlob input = inputOf(layer, random);
  _vtensor_ in = tensorOf(input);
  const int groups = layer.outputs;
  expectMoved(
      layer, input, input,
      [&](int image, int channel, int y, int x) {
        // Reads the channels as a table with a row for each group and walks down its columns. With
        // 6 channels and 2 groups the output takes channels 0, 3, 1, 4, 2, 5. The channels have to
        // divide evenly into the groups.
        return input.code(image, channel % groups * (layer.c / groups) + channel / groups, y, x);
      },
      [&](ruva_net& net, const BackEnd&, _vtensor_& out) { return ops_shufflechannel("", net, in, out, groups); });
}

void blocks(const LayerCase& layer, std::mt19937& random) {
  const SlowBlob deep = inputOf(layer, random);
  const int size = layer.outputs;
  // Channels turn into size x size blocks of pixels, so layer.c has to be a multiple of size *
  // size for both shapes to hold the same number of codes.
  SlowBlob wide = {layer.n, layer.c / size / size, layer.h * size, layer.w * size, deep.quant};
  const auto code = [&](int image, int channel, int y, int x) {
    // The place within the block selects a run of wide.c channels. With size 2 and 12 deep
    // channels, wide.c is 3, and channel 1 at y = 1, x = 0 comes from channel (1 * 2 + 0) * 3 + 1
    // = 7 of deep pixel (0, 0).
    return deep.code(image, (y % size * size + x % size) * wide.c + channel, y / size, x / size);
  };
  _vtensor_ in = tensorOf(deep);
  expectMoved(layer, deep, wide, code,
              [&](ruva_net& net, const BackEnd&, _vtensor_& out) { return ops_depth2space("", net, in, out, size); });
  expectMoved(layer, deep, wide, code,
              [&](ruva_net& net, const BackEnd&, _vtensor_& out) { return ops_reorg("", net, in, out, size, true); });

  // The checks so far needed only the shape of `wide`; from here on its codes serve as input.
  forEachElement(wide, [&](int image, int channel, int y, int x) {
    wide.codes.push_back(static_cast<uint8_t>(code(image, channel, y, x)));
  });
  // Back again: the codes of the wide tensor, with the shape of the deep one.
  _vtensor_ gathered(wide.codes.data(), FMT_NCHW, deep.n, deep.c, deep.h, deep.w, deep.quant);
  // The output has the wide shape, yet its codes, read in FMT_NCHW, are those of `deep` in their
  // own order.
  expectCodes(
      layer, wide,
      [&](ruva_net& net, const BackEnd&, _vtensor_& out) { return ops_reorg("", net, gathered, out, size, false); },
      [&](const BackEnd&) { return deep.codes; });
  // Made after the codes are complete, since filling them could move their memory.
  _vtensor_ back = tensorOf(wide);
  const auto original = [&](int image, int channel, int y, int x) { return deep.code(image, channel, y, x); };
  expectMoved(layer, deep, deep, original,
              [&](ruva_net& net, const BackEnd&, _vtensor_& out) { return ops_space2depth("", net, back, out, size); });
}

}  // namespace kelo::testing
