/*
 * Runs a small quantised convolutional network over the patch of an eye and turns its four outputs
 * into findings. The layers write by turns into two tensors that trade places, up to a dense layer
 * from which the four outputs branch off. load() must succeed before look(), since it sets up the
 * back end and prepares the net with the same pass that look() runs later.
 */
#include "engines/face_lrot/eye_network.h"

#include <algorithm>
#include <utility>

#include "engines/face_lrot/eye_view.h"
#include "engines/face_lrot/trained.h"
#include "ruva/ruva_layers.h"

namespace kelo {
namespace {

void setShape(_vtensor_& tensor, int channels, int size, quant_param quant) {
  tensor.n = 1, tensor.c = channels, tensor.h = tensor.w = size;
  tensor.next_quant = quant;
}

// Layers that each work on what the one before has made.
class Chain {
 public:
  Chain(ruva_net& net, _vtensor_& values, _vtensor_& room) : net_(net), values_(values), room_(room) {}

  Status normalise(const char* name, float mean, float deviation, quant_param output) {
    const float means[] = {mean, mean, mean};
    _vtensor_ blob(means, FMT_NCHW, 1, 1, 1, 3);
    setShape(room_, values_.c, values_.h, output);
    return advance(ops_data(name, net_, values_, room_, blob, 1 / deviation));
  }

  template <int kInputs, int kOutputs, int kKernel>
  Status convolve(const char* name, const ConvolutionCodes<kInputs, kOutputs, kKernel>& codes, int pad,
                  quant_param weightQuant, quant_param output) {
    _vtensor_ weights(codes.weights, FMT_NHWC, kOutputs, kInputs, kKernel, kKernel, weightQuant);
    _vtensor_ bias(codes.bias, FMT_NCHW, 1, 1, 1, kOutputs);
    // The kernel moves by one pixel: a size of 5 with a pad of 2 keeps the input's size, and one
    // of 3 without a pad takes 2 off.
    setShape(room_, kOutputs, values_.h + 2 * pad - kKernel + 1, output);
    return advance(ops_conv(name, net_, values_, room_, weights, &bias, {kKernel, kKernel, pad, pad, pad, pad}));
  }

  Status relu(const char* name, float scale) {
    // Works in place, so nothing is swapped. No result is negative, so the zero point can be 0 and
    // all codes serve the values from 0 up.
    values_.next_quant = {scale, 0};
    return ops_relu(name, net_, values_, values_);
  }

  Status pool(const char* name, int kernel) {
    constexpr int kStride = 2;
    // Rounds up, so that a rest at the edge still gets a cell: size 7 with kernel 2 gives (7 - 2 +
    // 1) / 2 + 1 = 4. A maximum is one of the input's own codes, which is why the quantisation
    // stays.
    setShape(room_, values_.c, (values_.h - kernel + kStride - 1) / kStride + 1, values_.quant);
    return advance(ops_maxpooling(name, net_, values_, room_, nullptr, {kernel, kernel, kStride, kStride}));
  }

  template <int kInputs, int kOutputs>
  Status multiply(const char* name, const ProductCodes<kInputs, kOutputs>& codes, quant_param weightQuant,
                  quant_param output) {
    return advance(multiply(name, codes, weightQuant, output, room_));
  }

  // Into a tensor of its own, so that others can start from the same values.
  template <int kInputs, int kOutputs>
  Status multiply(const char* name, const ProductCodes<kInputs, kOutputs>& codes, quant_param weightQuant,
                  quant_param output, _vtensor_& result) {
    _vtensor_ weights(codes.weights, FMT_NCHW, 1, 1, kInputs, kOutputs, weightQuant);
    _vtensor_ bias(codes.bias, FMT_NCHW, 1, 1, 1, kOutputs, output);
    setShape(result, kOutputs, 1, output);
    return ops_innerproduct(name, net_, values_, result, weights, &bias);
  }

 private:
  Status advance(const Status& status) {
    std::swap(values_, room_);
    return status;
  }

  ruva_net& net_;
  _vtensor_ &values_, &room_;
};

// Codes can be compared as they are, because all classes of a tensor share one scale and zero
// point. The first of equal classes wins.
int largest(_vtensor_& classes) {
  const uint8_t* const codes = classes.u8(FMT_NCHW);
  return static_cast<int>(std::max_element(codes, codes + classes.c) - codes);
}

// The network gives places from -1 to 1.
template <size_t kPoints>
void readPoints(_vtensor_& values, std::array<PointF, kPoints>& points) {
  const float* place = values.f32(FMT_NCHW);
  for (PointF& point : points) {
    // -1 becomes 0, 0 the middle of the patch and 1 its far edge at kPatch.
    point = PointF{place[0] + 1, place[1] + 1} * (kPatch / 2.0f);
    place += 2;
  }
}

}  // namespace

Status EyeNetwork::load() {
  KELO_RETURN_IF_ERROR(net_.impl_init("QOPT|lowp", 1));
  net_.parse_ops_spec("Dense:4\nfc1:4\nfc2:4\nfc3:4\nfc4:4");  // whose weights have that back end's order
  // The later shapes follow from this one, and there is no patch yet to set it.
  setShape(values_, 3, kPatch, {});
  return net_.prepare([this] { return forward(); });
}

Status EyeNetwork::look(const uint8_t* patch, EyeFindings& found) {
  img2tensor(values_, patch, kPatch, kPatch, kPatch * 3, 3);
  // The patch holds plain bytes, but the tensor may still carry the quantisation of a layer from
  // the pass before.
  values_.quant = {};
  KELO_RETURN_IF_ERROR(forward());
  found.hasFold = largest(hasFold_) == 1;
  found.glasses = static_cast<Glasses>(largest(glasses_));
  readPoints(fold_, found.fold);
  readPoints(rim_, found.rim);
  return {};
}

// The scales and zero points are those that the network was trained with.
Status EyeNetwork::forward() {
  const Trained& trained = kelo_eye_network;
  Chain chain(net_, values_, room_);
  // (255 - 127.5) / 128 is about 0.996; a scale of 1/128 and a zero point of 128 bring it to the
  // top of the byte range.
  KELO_RETURN_IF_ERROR(chain.normalise("data", 127.5f, 128, {0.0078125f, 128}));
  KELO_RETURN_IF_ERROR(chain.convolve("Conv1", trained.conv1, 2, {0.00225555f, 130}, {0.0359875f, 122}));
  KELO_RETURN_IF_ERROR(chain.relu("Relu1", 0.018712f));
  KELO_RETURN_IF_ERROR(chain.pool("Pool1", 2));
  KELO_RETURN_IF_ERROR(chain.convolve("Conv2", trained.conv2, 2, {0.00204829f, 165}, {0.0615644f, 152}));
  KELO_RETURN_IF_ERROR(chain.relu("Relu2", 0.0249579f));
  KELO_RETURN_IF_ERROR(chain.pool("Pool2", 2));
  KELO_RETURN_IF_ERROR(chain.convolve("Conv3", trained.conv3, 0, {0.00162121f, 144}, {0.0848042f, 162}));
  KELO_RETURN_IF_ERROR(chain.relu("Relu3", 0.0307735f));
  KELO_RETURN_IF_ERROR(chain.pool("Pool3", 3));
  KELO_RETURN_IF_ERROR(chain.convolve("Conv4", trained.conv4, 0, {0.00147759f, 138}, {0.0665925f, 163}));
  KELO_RETURN_IF_ERROR(chain.relu("Relu4", 0.0240183f));
  KELO_RETURN_IF_ERROR(chain.multiply("Dense", trained.dense, {0.00107056f, 125}, {0.0394527f, 149}));
  KELO_RETURN_IF_ERROR(chain.relu("Relu5", 0.016366f));
  // From here on each product reads the same values of Relu5 and fills a tensor of its own,
  // without a swap.
  KELO_RETURN_IF_ERROR(chain.multiply("fc1", trained.rim, {0.00242398f, 111}, {0.0119881f, 73}, rim_));
  KELO_RETURN_IF_ERROR(chain.multiply("fc2", trained.fold, {0.00276826f, 69}, {0.0141852f, 33}, fold_));
  KELO_RETURN_IF_ERROR(chain.multiply("fc3", trained.glasses, {0.00610686f, 136}, {0.0992537f, 135}, glasses_));
  return chain.multiply("fc4", trained.hasFold, {0.00357066f, 126}, {0.0811437f, 133}, hasFold_);
}

}  // namespace kelo
