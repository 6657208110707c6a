// A setting has another value until the scope ends.
#pragma once

#include <utility>

template <class T>
class Meanwhile {
 public:
  Meanwhile(T& setting, T value) : setting_(setting), before_(std::exchange(setting, value)) {}
  ~Meanwhile() { setting_ = before_; }
  Meanwhile(const Meanwhile&) = delete;
  Meanwhile& operator=(const Meanwhile&) = delete;

 private:
  T& setting_;
  const T before_;
};
