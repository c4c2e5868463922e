// Work on a thread of its own, beside whoever asked for it. Where no thread can be had, it runs when somebody waits for
// it. std::async promises the same, but in phones' library of C++ it hangs when its thread fails to start.
#pragma once

#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <thread>
#include <utility>

namespace kelo {

enum class Start { kAtOnce, kWhenWaitedFor };

template <class Result>
class Background {
 public:
  Background() = default;
  // Throws std::bad_alloc.
  explicit Background(std::function<Result()> function, Start start = Start::kAtOnce)
      : work_(std::make_unique<Work>(Work{std::move(function)})) {
    if (start == Start::kWhenWaitedFor) return;
    try {
      thread_ = std::thread([work = work_.get()] { work->run(); });
    } catch (const std::exception&) {
    }
  }
  Background(Background&&) = default;
  Background& operator=(Background&& other) {
    if (thread_.joinable()) thread_.join();
    work_ = std::move(other.work_);
    thread_ = std::move(other.thread_);
    return *this;
  }
  ~Background() {
    if (thread_.joinable()) thread_.join();
  }

  bool valid() const { return work_ != nullptr; }  // until somebody took the result
  void wait() {
    if (thread_.joinable()) thread_.join();
    if (work_ && !work_->result && !work_->thrown) work_->run();
  }
  // Once. Throws what the function has thrown.
  Result get() {
    wait();
    const std::unique_ptr<Work> work = std::move(work_);
    if (work->thrown) std::rethrow_exception(work->thrown);
    return std::move(*work->result);
  }

 private:
  struct Work {
    std::function<Result()> function;
    std::optional<Result> result = {};
    std::exception_ptr thrown = nullptr;

    void run() {
      try {
        result.emplace(function());
      } catch (...) {
        thrown = std::current_exception();
      }
    }
  };

  std::unique_ptr<Work> work_;
  std::thread thread_;
};

}  // namespace kelo
