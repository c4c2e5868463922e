/*
 * Keeps a tensor's values in one block and replaces that block when they are asked for in another
 * element type or order. Readers come through read(), which changes the type first and the order
 * second; writers come through write(), which only makes room and relabels it. The shape is public
 * and can change under the values, so held_ remembers how many there are and read() refuses them
 * once count() differs. Conversions fill a new block before hold() drops the old one, so borrowed
 * values are only read.
 */
#include "ruva/vtensor.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <numeric>
#include <stdexcept>
#include <utility>

#include "imagelib/base/saturate.h"
#include "ruva/elements.h"
#include "ruva/ruva_log.h"

namespace kelo {
namespace {

// Orders don't differ where only dimensions of one element lie elsewhere.
bool sameOrder(const _vtensor_& tensor, const Strides& a, const Strides& b) {
  // A dimension of one element has only index 0, so its stride doesn't matter. The batch needs no
  // test: where it is innermost it multiplies the other strides, so a move of it shows there.
  return (tensor.c == 1 || a.c == b.c) && (tensor.h == 1 || a.h == b.h) && (tensor.w == 1 || a.w == b.w);
}

// Integers are codes that didn't fit a byte: the same scale and zero point hold for them.
template <class To, class From>
To converted(From value, const quant_param& quant) {
  // Halves become floats first. The zero point is added before rounding: -0.25 at scale 0.5 gives
  // -1 with zero point 0, but 9.5 and so 10 with zero point 10.
  if constexpr (std::is_same_v<From, half>)
    return converted<To>(ruva_half_to_float(value), quant);
  else if constexpr (std::is_same_v<To, From>)
    return value;
  else if constexpr (std::is_same_v<To, float>)
    return quant.scale * static_cast<float>(value - quant.zero_point);
  else if constexpr (std::is_same_v<From, float>)
    return saturate<To>(std::round(value / quant.scale + static_cast<float>(quant.zero_point)));
  else
    return saturate<To>(int64_t{value});
}

}  // namespace

float ruva_half_to_float(half value) {
  const int bits = static_cast<int>(value), exponent = bits >> 10 & 31, fraction = bits & 0x3FF;
  if (exponent == 31 && fraction != 0) return std::numeric_limits<float>::quiet_NaN();
  // Normal numbers have a hidden bit worth 1024: 0x3C00 has exponent 15 and fraction 0, so it is
  // 1024 * 2^-10 = 1. Exponent 0 has no such bit and counts in steps of 2^-24.
  const float magnitude = exponent == 31  ? std::numeric_limits<float>::infinity()
                          : exponent == 0 ? std::ldexp(static_cast<float>(fraction), -24)
                                          : std::ldexp(static_cast<float>(fraction + 1024), exponent - 25);
  return bits >> 15 ? -magnitude : magnitude;
}

void _vtensor_::dispose() {
  // The pool is kept in the deleter, which reset() leaves alone, so the tensor can allocate again
  // later.
  memory_.reset();
  capacity_ = 0;
  values_ = nullptr;
}

template <class T>
const T* _vtensor_::read(tensor_format format) {
  if (count() == 0) return static_cast<const T*>(values_);  // an empty batch has nothing to convert
  if (!values_ || held_ != count()) throw std::logic_error("a tensor is read before it has values");
  // This has to come first, because reorder() takes values_ to be of type T already.
  if (type_ != kType<T>) convert<T>();
  if (format_ != format) reorder<T>(format);
  return static_cast<const T*>(values_);
}

template <class T>
T* _vtensor_::write(tensor_format format) {
  const int64_t size = count() * int64_t{sizeof(T)};
  // capacity_ is in bytes, so a block of 4 floats can serve 16 codes. A tensor over borrowed
  // values has no block and gets its own here.
  if (!memory_ || capacity_ < size) hold(mem_alloc(memory_.get_deleter().pool, size), size);
  values_ = memory_.get();
  held_ = count();
  type_ = kType<T>;
  format_ = format;
  return static_cast<T*>(memory_.get());
}

void _vtensor_::hold(RuvaBlock memory, int64_t size) {
  memory_ = std::move(memory);
  capacity_ = size;
  values_ = memory_.get();
}

template <class To>
void _vtensor_::convert() {
  const int64_t size = held_ * int64_t{sizeof(To)};
  RuvaBlock memory = mem_alloc(memory_.get_deleter().pool, size);
  const auto from = [&](const auto* values) {
    std::transform(values, values + held_, static_cast<To*>(memory.get()),
                   [this](auto value) { return converted<To>(value, quant); });
  };
  switch (type_) {
    case Type::kCodes:
      from(static_cast<const uint8_t*>(values_));
      break;
    case Type::kIntegers:
      from(static_cast<const int32_t*>(values_));
      break;
    case Type::kHalves:
      from(static_cast<const half*>(values_));
      break;
    case Type::kFloats:
      from(static_cast<const float*>(values_));
      break;
  }
  hold(std::move(memory), size);
  type_ = kType<To>;
}

template <class T>
void _vtensor_::reorder(tensor_format format) {
  const Extent extent = extentOf(*this);
  const Strides from = stridesOf(extent, std::exchange(format_, format)), to = stridesOf(extent, format);
  if (sameOrder(*this, from, to)) return;
  const int64_t size = held_ * int64_t{sizeof(T)};
  RuvaBlock memory = mem_alloc(memory_.get_deleter().pool, size);
  copyElements(extent, static_cast<const T*>(values_), from, static_cast<T*>(memory.get()), to);
  hold(std::move(memory), size);
}

// `to` has to be another tensor, because its values go before these are read. The copy owns its
// memory even where these values are borrowed.
void _vtensor_::copyValues(_vtensor_& to) const {
  const int64_t elementSize = type_ == Type::kCodes ? 1 : type_ == Type::kHalves ? 2 : 4;
  to.dispose();
  if (values_) {
    to.hold(mem_alloc(to.memory_.get_deleter().pool, held_ * elementSize), held_ * elementSize);
    std::memcpy(to.memory_.get(), values_, static_cast<size_t>(held_ * elementSize));
  }
  to.held_ = held_;
  to.type_ = type_;
  to.format_ = format_;
}

_vtensor_ _vtensor_::clone() const {
  _vtensor_ copy(memory_.get_deleter().pool);
  // The shape comes first, as copy_clone() refuses a tensor of another one.
  copy.n = n, copy.c = c, copy.h = h, copy.w = w;
  copy_clone(copy);
  return copy;
}

void _vtensor_::copy_clone(_vtensor_& to) const {
  if (to.n != n) RUVA_LOG("t2->n = %d, n = %d", to.n, n);
  if (to.c != c) RUVA_LOG("t2->c = %d, c = %d", to.c, c);
  if (to.h != h) RUVA_LOG("t2->h = %d, h = %d", to.h, h);
  if (to.w != w) RUVA_LOG("t2->w = %d, w = %d", to.w, w);
  if (!sameShape(*this, to)) return;
  copyValues(to);
  to.quant = quant;
  to.next_quant = next_quant;
}

void _vtensor_::copy_to(_vtensor_& to) const {
  to.n = n, to.c = c, to.h = h, to.w = w;
  copyValues(to);
  if (type_ == Type::kCodes) to.quant = quant, to.next_quant = next_quant;
}

// Turns the tensor itself into floats in NHWC order, which can end earlier pointers. Starting from
// 0.0 makes the additions run in double.
double _vtensor_::sum() {
  const float* const values = f32(FMT_NHWC);
  return std::accumulate(values, values + count(), 0.0);
}

// The header's inline functions call these templates, whose bodies are here, so the types they use
// are instantiated for other callers to link.
template const uint8_t* _vtensor_::read(tensor_format);
template const int32_t* _vtensor_::read(tensor_format);
template const float* _vtensor_::read(tensor_format);
template uint8_t* _vtensor_::write(tensor_format);
template int32_t* _vtensor_::write(tensor_format);
template float* _vtensor_::write(tensor_format);

void img2tensor(_vtensor_& tensor, const uint8_t* image, int32_t width, int32_t height, int64_t stride,
                int32_t channels) {
  tensor.n = 1, tensor.c = channels, tensor.h = height, tensor.w = width;
  const int64_t rowBytes = int64_t{width} * channels;
  uint8_t* out = tensor.new_u8(FMT_NHWC);
  for (int y = 0; y < height; ++y) std::memcpy(out + y * rowBytes, image + y * stride, static_cast<size_t>(rowBytes));
}

}  // namespace kelo
