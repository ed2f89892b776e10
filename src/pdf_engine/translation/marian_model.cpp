/*
 * Loads a translation model from a list of files and runs it on single sentences. load reads the
 * vocabulary, opens encoder and decoder, and lets read_layout learn from the decoder's inputs
 * which caches it takes. translate encodes the sentence once and leaves the decoding to a
 * BeamSearch, which holds the changing state, so the model itself stays constant.
 */
#include "pdf_engine/translation/marian_model.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

#include "pdf_engine/translation/beam_search.h"
#include "platform/read_file.h"

namespace pdf_editor::translation {

namespace {

// Checked by is_too_long only; translate takes a sentence of whatever length it is given.
constexpr size_t most_tokens = 400;

Result<std::filesystem::path, Failure> find_file(const std::vector<std::filesystem::path>& files,
                                                 std::string_view beginning) {
  // The first match in the order of the list wins, so that order decides between files that begin
  // alike.
  for (const auto& file : files)
    if (file.filename().string().starts_with(beginning)) return file;
  return Err(Failure::of_model(fmt::format("{} is missing", beginning)));
}

Result<std::string, Failure> read_file(const std::filesystem::path& path) {
  auto bytes = platform::read_file(path);
  // An empty file counts as unreadable, so the parser always has something to read.
  if (!bytes || bytes->empty())
    return Err(Failure::of_model(path.filename().string() + " cannot be read"));
  return std::move(*bytes);
}

Result<onnx::Session, Failure> open(const std::filesystem::path& path) {
  auto session = onnx::Session::open(path);
  if (!session) return Err(Failure::of_model(session.error()));
  return std::move(*session);
}

}  // namespace

Result<MarianModel, Failure> MarianModel::load(const std::vector<std::filesystem::path>& files) {
  const std::string scores = TRY(read_file(TRY(find_file(files, "source.spm"))));
  const std::string vocabulary = TRY(read_file(TRY(find_file(files, "vocab"))));
  SentencePieces pieces = TRY(SentencePieces::read(scores, vocabulary));
  onnx::Session encoder = TRY(open(TRY(find_file(files, "encoder"))));
  MarianModel model(std::move(pieces), std::move(encoder),
                    TRY(open(TRY(find_file(files, "decoder")))));
  // Needs both sessions open, as it looks at the inputs of each.
  TRY(model.read_layout());
  return model;
}

/// How many layers the decoder has, and how large what they keep is.
Result<void, Failure> MarianModel::read_layout() {
  const auto& inputs = decoder_.inputs();
  const auto find = [&](const std::string& name) {
    return std::ranges::find(inputs, "past_key_values." + name, &onnx::Session::Input::name);
  };
  // translate feeds the encoder two inputs, the tokens and their mask.
  if (encoder_.inputs().size() < 2) return Err(Failure::of_model("not a Marian translation model"));
  const auto first = find("0.decoder.key");
  // A decoder without caches is valid: both lists of names stay empty, and the search passes it no
  // past tensors.
  if (first == inputs.end()) return {};
  // The heads and the size of each must be fixed positive numbers, because the search builds its
  // first caches from them. The other two dimensions are not checked.
  if (first->shape.size() != 4 || first->shape[1] <= 0 || first->shape[3] <= 0)
    return Err(Failure::of_model(fmt::format("unexpected cache shape {}", first->shape)));
  heads_ = first->shape[1];
  head_size_ = first->shape[3];
  // Layers are counted up to the first number that is missing.
  for (size_t layer = 0; find(fmt::format("{}.decoder.key", layer)) != inputs.end(); ++layer)
    for (const char* part : {"key", "value"}) {
      // Names are kept without their prefix, since the same ones serve for "past_key_values."
      // inputs and "present." outputs. Their order, key before value and layer by layer, is the
      // order of the tensors in the search.
      growing_.push_back(fmt::format("{}.decoder.{}", layer, part));
      fixed_.push_back(fmt::format("{}.encoder.{}", layer, part));
    }
  return {};
}

bool MarianModel::is_too_long(std::string_view sentence) const {
  return pieces_.encode(sentence).size() > most_tokens;
}

Result<std::string, Failure> MarianModel::translate(std::string_view sentence,
                                                    const JobControl& job) const {
  const std::vector<uint32_t> tokens = pieces_.encode(sentence);
  const auto length = static_cast<int64_t>(tokens.size());
  const onnx::Tensor ids({1, length}, std::vector<int64_t>(tokens.begin(), tokens.end()));
  // A single sentence needs no padding, so the mask is ones throughout.
  const onnx::Tensor mask({1, length}, std::vector<int64_t>(tokens.size(), 1));
  const onnx::Session::Named inputs[] = {{"input_ids", ids}, {"attention_mask", mask}};
  const std::string output = "last_hidden_state";
  auto encoded = encoder_.run(inputs, {&output, 1});
  if (!encoded) return Err(Failure::of_model(encoded.error()));
  if (encoded->front().floats().empty())
    return Err(Failure::of_model("the encoder gave no hidden state"));
  // A cancelled search comes back as a Failure too, before anything is decoded into text.
  return pieces_.decode(TRY(BeamSearch(*this, encoded->front(), tokens).run(job)));
}

}  // namespace pdf_editor::translation
