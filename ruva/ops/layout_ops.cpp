// Layers that only bring codes to other places.
#include <algorithm>
#include <vector>

#include "ruva/elements.h"
#include "ruva/ops/common_ops.h"
#include "ruva/requantise.h"
#include "ruva/ruva_log.h"

namespace kelo {
namespace {

// Codes of channel groups that lie behind each other at a pixel, and as blocks of pixels in a wider image. `wide` is
// the extent of the latter.
struct SpaceBlocks {
  Extent deep, wide;
  int size;

  // With size 2, 12 channels of 4 x 4 match 3 channels of 8 x 8. The products are taken in 64
  // bits, so that large sizes can't overflow into a match.
  bool fit() const {
    return size > 0 && deep.n == wide.n && int64_t{wide.c} * size * size == deep.c &&
           int64_t{deep.h} * size == wide.h && int64_t{deep.w} * size == wide.w;
  }

  // Copies one channel group at a time. The wide image's steps are multiplied by `size`, so that
  // moving on by one deep pixel moves on by one block, while `beside` picks the pixel within the
  // block.
  void copy(tensor_format format, const uint8_t* in, uint8_t* out, bool toWide) const {
    const Strides deepSteps = stridesOf(deep, format), steps = stridesOf(wide, format);
    const Strides wideSteps = {steps.n, steps.c, steps.h * size, steps.w * size};
    const Extent group = {deep.n, wide.c, deep.h, deep.w};
    for (int y = 0; y < size; ++y) {
      for (int x = 0; x < size; ++x) {
        // With size 2 and 3 wide channels, the pixel at y 1, x 0 of a block belongs to group 2,
        // which starts at deep channel 6.
        const int64_t behind = deepSteps.offset(0, (y * size + x) * wide.c, 0, 0), beside = steps.offset(0, 0, y, x);
        if (toWide)
          copyElements(group, in + behind, deepSteps, out + beside, wideSteps);
        else
          copyElements(group, in + beside, wideSteps, out + behind, deepSteps);
      }
    }
  }
};

Status moveBlocks(tensor_format format, _vtensor_& input, _vtensor_& output, const SpaceBlocks& blocks, bool toWide) {
  // The counts are compared as well because common_ops_reorg works out the wide extent itself, so
  // fit() says nothing of the output's real height and width.
  if (!blocks.fit() || input.count() != output.count()) return Cause::kInvalid;
  const uint8_t* const in = input.u8(format);
  blocks.copy(format, in, output.new_u8(format), toWide);
  return {};
}

// Puts the input into an output that is larger by the padding.
Status padWith(uint8_t code, tensor_format format, _vtensor_& input, _vtensor_& output, const pad_param& p) {
  // Negative padding is refused, as it would place the input outside the output. The 64-bit sum
  // can't overflow.
  const auto fits = [](int before, int size, int after, int outputSize) {
    return before >= 0 && after >= 0 && int64_t{before} + size + after == outputSize;
  };
  if (!fits(p.n_before, input.n, p.n_after, output.n) || !fits(p.c_before, input.c, p.c_after, output.c) ||
      !fits(p.h_before, input.h, p.h_after, output.h) || !fits(p.w_before, input.w, p.w_after, output.w))
    return Cause::kInvalid;
  const uint8_t* const in = input.u8(format);
  uint8_t* const out = output.new_u8(format);
  // The whole output is filled first and the input copied over it, so the padding needs no loops
  // of its own; the other order would wipe out the input.
  std::fill_n(out, output.count(), code);
  // The input keeps its own steps while the output's steps find both its first element and the
  // ones after it.
  const Strides steps = stridesOf(extentOf(output), format);
  copyElements(extentOf(input), in, stridesOf(extentOf(input), format),
               out + steps.offset(p.n_before, p.c_before, p.h_before, p.w_before), steps);
  return {};
}

}  // namespace

// An output with fewer codes than the input is allowed and gets the leading ones; one with more is
// refused, since reading would run past the input's end.
Status common_ops_copy(const OpsContext& context, _vtensor_& input, _vtensor_& output) {
  if (input.count() < output.count()) return Cause::kInvalid;
  // Between equal shapes the order of the elements doesn't matter as long as both sides use the
  // same, so the input's own will do. Otherwise it decides which element ends up where, and the
  // context's counts.
  const tensor_format format = sameShape(input, output) ? input.format() : context.format;
  const uint8_t* const in = input.u8(format);
  std::copy_n(in, output.count(), output.new_u8(format));
  return {};
}

// Appends channels that hold the output's zero point, which stands for the value 0. The input's
// codes aren't rescaled. An output with fewer channels gives a negative c_after, which padWith
// refuses.
Status common_ops_channel_pad(const OpsContext& context, _vtensor_& input, _vtensor_& output) {
  const uint8_t zero = saturateU8(output.next_quant.zero_point);
  return padWith(zero, context.format, input, output, {.c_after = output.c - input.c});
}

// Unlike common_ops_channel_pad this fills with code 0, whatever the zero point, and passes the
// input's scale on to the output.
Status common_ops_pad(const OpsContext& context, _vtensor_& input, _vtensor_& output, const pad_param& param) {
  output.next_quant = input.quant;
  return padWith(0, context.format, input, output, param);
}

// Joins the inputs along their channels, in the order of the list. Shapes are checked for all of
// them before anything is written.
Status common_ops_concat(const OpsContext& context, const TensorList& inputs, _vtensor_& output) {
  int64_t channels = 0;
  for (const _vtensor_* input : inputs) {
    if (input->n != output.n || input->h != output.h || input->w != output.w) return Cause::kInvalid;
    channels += input->c;
  }
  if (inputs.empty()) return {};  // the output keeps what it has
  if (channels != output.c) return Cause::kInvalid;
  uint8_t* out = output.new_u8(context.format);
  const Strides steps = stridesOf(extentOf(output), context.format);
  std::pmr::vector<uint8_t> rescaled(context.memory);
  for (_vtensor_* input : inputs) {
    const uint8_t* codes = input->u8(context.format);
    // Codes can share a tensor only in one scale, so an input in another one is first converted
    // into `rescaled`. That buffer serves one input after the other, as its codes are copied out
    // before the next turn.
    if (input->quant != output.next_quant) {
      CodeScale plan;
      KELO_RETURN_IF_ERROR(ruva_requant_params(input->quant, output.next_quant, plan));
      rescaled.resize(static_cast<size_t>(input->count()));
      replaceCodes(codeMapOf(plan), codes, input->count(), rescaled.data());
      codes = rescaled.data();
    }
    copyElements(extentOf(*input), codes, stridesOf(extentOf(*input), context.format), out, steps);
    // Moves on to the first channel of the next input: after inputs of 3 and 5 channels the third
    // one starts at channel 8.
    out += steps.c * input->c;
  }
  return {};
}

// Cuts the input along one axis into consecutive pieces, one for each output, which all take its
// scale. Every shape is checked before the first output is written.
Status common_ops_split(const OpsContext& context, _vtensor_& input, const TensorList& outputs, int32_t axis) {
  if (axis < 0 || axis > 3) return Cause::kInvalid;
  // `axis` indexes both tables, so they have to keep the same order: n, c, h, w. Through them one
  // loop serves all four axes.
  constexpr int32_t _vtensor_::*kSizes[] = {&_vtensor_::n, &_vtensor_::c, &_vtensor_::h, &_vtensor_::w};
  constexpr int64_t Strides::*kSteps[] = {&Strides::n, &Strides::c, &Strides::h, &Strides::w};
  int64_t size = 0;
  for (const _vtensor_* output : outputs) {
    for (int other = 0; other < 4; ++other)
      if (other != axis && output->*kSizes[other] != input.*kSizes[other]) return Cause::kInvalid;
    size += output->*kSizes[axis];
  }
  // The outputs may cover less than the input. Of 8 channels, outputs of 3 and 4 take the first 7
  // and the last is dropped.
  if (size > input.*kSizes[axis]) return Cause::kInvalid;
  const uint8_t* in = input.u8(context.format);
  const Strides steps = stridesOf(extentOf(input), context.format);
  for (_vtensor_* output : outputs) {
    output->next_quant = input.quant;
    const Extent extent = extentOf(*output);
    // The output's extent with the input's steps cuts the piece out of the larger tensor; `in`
    // then moves past it along the axis.
    copyElements(extent, in, steps, output->new_u8(context.format), stridesOf(extent, context.format));
    in += steps.*kSteps[axis] * output->*kSizes[axis];
  }
  return {};
}

// Channel j of group i goes to channel j * groups + i. With 6 channels in 2 groups the output
// holds input channels 0, 3, 1, 4, 2, 5.
Status common_ops_shufflechannel(const OpsContext& context, _vtensor_& input, _vtensor_& output, int32_t groups) {
  // The test for groups <= 0 comes first because the remainder would otherwise divide by zero; the
  // log message guards its quotient likewise.
  if (groups <= 0 || input.c % groups != 0) {
    RUVA_LOG("group_column = %d, group_row = %d, chs = %d", groups > 0 ? input.c / groups : 0, groups, input.c);
    return refusal(kRuvaInvalidShuffle);
  }
  if (!sameShape(input, output)) return Cause::kInvalid;
  const uint8_t* const in = input.u8(context.format);
  uint8_t* const out = output.new_u8(context.format);
  output.next_quant = input.quant;
  const Extent group = {input.n, input.c / groups, input.h, input.w};
  const Strides steps = stridesOf(extentOf(input), context.format);
  // Channels of a group end up `groups` apart, which leaves room between them for those of the
  // other groups.
  const Strides apart = {steps.n, steps.c * groups, steps.h, steps.w};
  for (int i = 0; i < groups; ++i) copyElements(group, in + steps.c * i * group.c, steps, out + steps.c * i, apart);
  return {};
}

// The input is the deep tensor here. common_ops_space2depth swaps both the extents and the
// direction.
Status common_ops_depth2space(const OpsContext& context, _vtensor_& input, _vtensor_& output, int32_t block_size) {
  output.next_quant = input.quant;
  return moveBlocks(context.format, input, output, {extentOf(input), extentOf(output), block_size}, true);
}

Status common_ops_space2depth(const OpsContext& context, _vtensor_& input, _vtensor_& output, int32_t block_size) {
  output.next_quant = input.quant;
  return moveBlocks(context.format, input, output, {extentOf(output), extentOf(input), block_size}, false);
}

// Whichever tensor is the wide one, the input has the extent of the deep one.
Status common_ops_reorg(const OpsContext&, _vtensor_& input, _vtensor_& output, int32_t stride, bool spread) {
  // The wide extent is made up from the input's and doesn't depend on the direction, so output.c *
  // stride * stride has to equal input.c either way. Without `spread` the input's codes are read
  // as if they lay in that wide shape.
  const Extent deep = extentOf(input), wide = {deep.n, output.c, deep.h * stride, deep.w * stride};
  return moveBlocks(FMT_NCHW, input, output, {deep, wide, stride}, spread);
}

}  // namespace kelo
