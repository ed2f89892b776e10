#pragma once

#include <cstdint>
#include <filesystem>
#include <initializer_list>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/result.h"

// Models in the ONNX format, run by ONNX Runtime. The library comes with the program and is loaded
// by the first who needs it.

namespace pdf_editor::translation::onnx {

/// Numbers in a box of some dimensions.
class Tensor {
 public:
  using Shape = std::vector<int64_t>;
  Tensor(Shape shape, std::vector<float> values);
  Tensor(Shape shape, std::vector<int64_t> values);
  static Tensor flag(bool value);

  const Shape& shape() const { return shape_; }
  /// Empty if it holds something else.
  std::span<const float> floats() const { return floats_; }

 private:
  friend class Session;
  Tensor() = default;

  Shape shape_;
  int type_ = 0;                ///< as the library counts them
  std::shared_ptr<void> keep_;  ///< what the values lie in
  void* data_ = nullptr;
  size_t bytes_ = 0;
  std::span<const float> floats_;
};

class Session {
 public:
  struct Input {
    std::string name;
    Tensor::Shape shape;  ///< -1 for what the model leaves open; empty if it is no tensor
  };
  struct Named {
    std::string_view name;
    const Tensor& tensor;
  };

  static Result<Session, std::string> open(const std::filesystem::path& model);
  const std::vector<Input>& inputs() const { return inputs_; }
  const std::vector<std::string>& outputs() const { return outputs_; }

  /// The outputs named, in this order. One run at a time.
  Result<std::vector<Tensor>, std::string> run(std::span<const Named> inputs,
                                               std::span<const std::string> outputs) const;

 private:
  std::shared_ptr<void> session_;
  std::vector<Input> inputs_;
  std::vector<std::string> outputs_;
};

}  // namespace pdf_editor::translation::onnx
