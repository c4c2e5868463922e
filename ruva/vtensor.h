// A blob of a quantised network: weights, an input, or what a layer gives.
#pragma once

#include <cstdint>
#include <type_traits>

#include "ruva/ruva_mem_pool.h"

namespace kelo {

// What codes stand for: the code q is the value scale * (q - zero_point).
struct quant_param {
  float scale = 1;
  int32_t zero_point = 0;

  friend bool operator==(const quant_param&, const quant_param&) = default;
};

// The order of the elements in memory, the slowest dimension first.
enum tensor_format : uint8_t { FMT_NCHW, FMT_NHWC, FMT_HWCN, FMT_CHWN };

enum class half : uint16_t {};  // the bits of a float of 16 bits
float ruva_half_to_float(half value);

// Holds its values once, as one type in one order, and converts them when a layer asks for another.
class _vtensor_ {
 public:
  // Batch, channels, height and width. Values that were held for another number of elements are gone.
  int32_t n = 0, c = 0, h = 0, w = 0;
  quant_param quant;       // of the codes it holds
  quant_param next_quant;  // of those that the next layer is to write; that layer makes it the current one

  explicit _vtensor_(ruva_memp* pool = nullptr) : memory_(nullptr, {pool}) {}
  // Over uint8_t, int32_t, half or float values that stay the caller's and unchanged, such as the program's own
  // weights. The pool serves them in another order.
  template <class T>
  _vtensor_(const T* values, tensor_format format, int32_t n, int32_t c, int32_t h, int32_t w, quant_param quant = {},
            ruva_memp* pool = nullptr)
      : n(n),
        c(c),
        h(h),
        w(w),
        quant(quant),
        memory_(nullptr, {pool}),
        values_(values),
        held_(count()),
        type_(kType<T>),
        format_(format) {}

  int64_t count() const { return int64_t{n} * c * h * w; }
  tensor_format format() const { return format_; }  // in which the values are there already

  // The values in this order. Pointers that were given out before are no longer good. Throws std::logic_error when the
  // tensor has no values, and std::bad_alloc when there is no memory to convert them.
  const uint8_t* u8(tensor_format format) { return read<uint8_t>(format); }
  const int32_t* s32(tensor_format format) { return read<int32_t>(format); }
  const float* f32(tensor_format format) { return read<float>(format); }
  const uint8_t* u8_aux(tensor_format format) { return u8(format); }  // codes have one place, whoever asks for them

  // Room for new values in this order, all of which the caller writes. A tensor that held as many codes before gives
  // their own place, so that a layer may work in place. Throws std::bad_alloc.
  uint8_t* new_u8(tensor_format format) { return write<uint8_t>(format); }
  int32_t* new_s32(tensor_format format) { return write<int32_t>(format); }
  float* new_f32(tensor_format format) { return write<float>(format); }

  void dispose();  // lets go of the values and their memory

  // A tensor with the same values, its own memory and the same pool.
  _vtensor_ clone() const;
  // Copies the values and their quantisation. A tensor of another shape stays as it is, and the log says so.
  void copy_clone(_vtensor_& to) const;
  // The same for any shape, which the tensor takes over. It keeps its quantisation unless it gets codes.
  void copy_to(_vtensor_& to) const;
  double sum();  // of all values

 private:
  enum class Type : uint8_t { kCodes, kIntegers, kHalves, kFloats };
  template <class T>
  static constexpr Type kType = std::is_floating_point_v<T> ? Type::kFloats
                                : std::is_same_v<T, half>   ? Type::kHalves
                                : sizeof(T) == 1            ? Type::kCodes
                                                            : Type::kIntegers;

  template <class T>
  const T* read(tensor_format format);
  template <class T>
  T* write(tensor_format format);
  template <class To>
  void convert();
  template <class T>
  void reorder(tensor_format format);
  void hold(RuvaBlock memory, int64_t size);
  void copyValues(_vtensor_& to) const;

  RuvaBlock memory_;  // of its own
  int64_t capacity_ = 0;
  const void* values_ = nullptr;  // in its own memory or in the caller's
  int64_t held_ = 0;              // how many values there are
  Type type_ = Type::kCodes;
  tensor_format format_ = FMT_NCHW;
};

inline bool sameShape(const _vtensor_& a, const _vtensor_& b) {
  return a.n == b.n && a.c == b.c && a.h == b.h && a.w == b.w;
}

// Makes the tensor hold an interleaved image, whose rows are `stride` bytes apart.
void img2tensor(_vtensor_& tensor, const uint8_t* image, int32_t width, int32_t height, int64_t stride,
                int32_t channels);

}  // namespace kelo
