/*
 * Translates one sentence by beam search over a decoder model. Each step runs the decoder for the
 * live hypotheses, turns its logits into ranked candidates, and lets grow sort these into
 * hypotheses that go on and translations that are finished. The cached tensors hold one block for
 * each hypothesis in the order of live_, so they must be rearranged whenever live_ changes. An
 * object serves a single run, because the search uses up its own state.
 */
#include "pdf_engine/translation/beam_search.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>
#include <cmath>

namespace pdf_editor::translation {

namespace {

// Each hypothesis offers more tokens than there are beams, so candidates that end or repeat
// themselves still leave others to go on with.
constexpr size_t beams = 4, tokens_tried = 8;

/// The tensor's first dimension holds one block for each hypothesis.
onnx::Tensor blocks_of(const onnx::Tensor& tensor, const std::vector<size_t>& blocks) {
  // Blocks may be left out or taken twice: rows {0 1 2} and {3 4 5} with blocks {1, 1, 0} become 3
  // 4 5, 3 4 5, 0 1 2. The first dimension must not be zero.
  onnx::Tensor::Shape shape = tensor.shape();
  const size_t size = tensor.floats().size() / static_cast<size_t>(shape[0]);
  std::vector<float> values;
  values.reserve(size * blocks.size());
  for (const size_t block : blocks) {
    const auto part = tensor.floats().subspan(block * size, size);
    values.insert(values.end(), part.begin(), part.end());
  }
  shape[0] = static_cast<int64_t>(blocks.size());
  return {std::move(shape), std::move(values)};
}

/// How often the last tokens, so many of them, stand there in a row.
size_t times_at_end(std::span<const uint32_t> tokens, size_t length) {
  // For 7 8 7 8 7 8 and length 2 this gives 3. The result is at least 1, even if there are fewer
  // tokens than the length.
  size_t times = 1;
  for (; tokens.size() >= length * (times + 1); ++times)
    if (!std::ranges::equal(tokens.last(length),
                            tokens.subspan(tokens.size() - length * (times + 1), length)))
      break;
  return times;
}

}  // namespace

BeamSearch::BeamSearch(const MarianModel& model, Tensor encoded, std::span<const uint32_t> sentence)
    : model_(model), length_(static_cast<int64_t>(sentence.size())), encoded_(std::move(encoded)) {
  // What the sentence itself repeats is not lost: "1,000,000,000".
  for (size_t end = 1; end <= sentence.size(); ++end)
    for (size_t i = 0; i < most_times_.size(); ++i)
      most_times_[i] = std::max(most_times_[i], times_at_end(sentence.first(end), i + 1));
  // Before the first step the caches hold a single position of zeros, for the one empty hypothesis
  // that live_ begins with.
  const int64_t heads = model.heads_, size = model.head_size_;
  const Tensor nothing({1, heads, 1, size}, std::vector<float>(static_cast<size_t>(heads * size)));
  growing_.assign(model.growing_.size(), nothing);
  fixed_.assign(model.fixed_.size(), nothing);
}

/// What the decoder does not know yet of each translation, behind the padding that they begin with.
onnx::Tensor BeamSearch::next_input() const {
  std::vector<int64_t> tokens;
  for (const Hypothesis& it : live_) {
    if (it.tokens.empty() || !model_.keeps_tokens()) tokens.push_back(model_.pieces_.padding());
    // With a cache only the newest token is sent; without one, the padding and the whole beginning
    // are sent again. For the tokens 5 9 that is either 9 or padding 5 9.
    const auto known = model_.keeps_tokens() && !it.tokens.empty() ? it.tokens.size() - 1 : 0;
    tokens.insert(tokens.end(), it.tokens.begin() + static_cast<ptrdiff_t>(known), it.tokens.end());
  }
  const auto count = static_cast<int64_t>(live_.size());
  // The division comes out even because live hypotheses are equally long: grow adds exactly one
  // token to each in a step.
  return {{count, static_cast<int64_t>(tokens.size()) / count}, std::move(tokens)};
}

Result<onnx::Tensor, Failure> BeamSearch::run_decoder() {
  const auto count = static_cast<int64_t>(live_.size());
  // These copies depend only on the number of hypotheses, not on which ones they are, so they are
  // kept until that number changes or the first step clears them.
  if (shared_.empty() || shared_[0].shape()[0] != count) {
    const std::vector<size_t> same(live_.size(), 0);
    shared_ = {blocks_of(encoded_, same)};
    for (const Tensor& tensor : fixed_) shared_.push_back(blocks_of(tensor, same));
  }
  const Tensor input = next_input();
  const Tensor mask({count, length_},
                    std::vector<int64_t>(static_cast<size_t>(count * length_), 1));
  // False in the first step, when the caches hold nothing but placeholder zeros.
  const Tensor use_past = Tensor::flag(!is_first_);

  std::vector<std::string> names;
  for (const auto* kept : {&model_.growing_, &model_.fixed_})
    for (const std::string& name : *kept) names.push_back("past_key_values." + name);
  std::vector<onnx::Session::Named> inputs{{"input_ids", input},
                                           {"encoder_attention_mask", mask},
                                           {"encoder_hidden_states", shared_[0]}};
  if (model_.keeps_tokens()) inputs.push_back({"use_cache_branch", use_past});
  for (size_t i = 0; i < growing_.size(); ++i) inputs.push_back({names[i], growing_[i]});
  // The names of the fixed tensors come behind those of the growing ones, and shared_ has the
  // encoder's output at index 0, hence the two offsets.
  for (size_t i = 0; i < fixed_.size(); ++i)
    inputs.push_back({names[growing_.size() + i], shared_[i + 1]});

  std::vector<std::string> outputs{"logits"};
  for (const std::string& name : model_.growing_) outputs.push_back("present." + name);
  // The fixed tensors are asked for once only and then reused in the later steps.
  if (is_first_)
    for (const std::string& name : model_.fixed_) outputs.push_back("present." + name);
  auto answer = model_.decoder_.run(inputs, outputs);
  if (!answer) return Err(Failure::of_model(answer.error()));

  const auto kept = answer->begin() + 1, fixed = kept + static_cast<ptrdiff_t>(growing_.size());
  growing_.assign(kept, fixed);
  // The shared copies were made from the placeholders, so they have to be built anew from the real
  // tensors.
  if (is_first_) {
    fixed_.assign(fixed, answer->end());
    shared_.clear();
  }
  for (const Tensor& tensor : growing_)
    if (tensor.floats().empty() || tensor.shape()[0] != count)
      return Err(Failure::of_model("short cache"));
  // candidates reads a whole vocabulary from the end of each row; a shorter row would make its
  // offset wrap around.
  if (answer->front().floats().size() < live_.size() * model_.pieces_.size())
    return Err(Failure::of_model("short logits"));
  return answer->front();
}

std::vector<BeamSearch::Candidate> BeamSearch::candidates(const Tensor& logits) const {
  const size_t vocabulary = model_.pieces_.size();
  const size_t row = logits.floats().size() / live_.size();
  std::vector<Candidate> all;
  for (size_t from = 0; from < live_.size(); ++from) {
    // A row may hold logits for several positions, and only the last one predicts the next token.
    // With 2 hypotheses, 3 positions and 10 pieces, a row has 30 values and the slices begin at 20
    // and 50.
    const auto values = logits.floats().subspan((from + 1) * row - vocabulary, vocabulary);
    float highest = -INFINITY;
    for (const float value : values)
      if (std::isfinite(value)) highest = std::max(highest, value);
    float sum = 0;
    for (const float value : values)
      if (std::isfinite(value)) sum += std::exp(value - highest);
    // The logarithm of the sum of exponentials; taking off the highest first keeps exp from
    // overflowing. Logits 100 and 99 give a total of about 100.31, so log probabilities of -0.31
    // and -1.31.
    const float total = highest + std::log(sum);

    std::vector<Candidate> best;  // the highest first
    for (uint32_t token = 0; token < vocabulary; ++token) {
      const float score = values[token];
      if (!std::isfinite(score) || token == model_.pieces_.padding()) continue;
      // On a tie the token with the lower number stays.
      if (best.size() == tokens_tried && !(score > best.back().score)) continue;
      if (best.size() == tokens_tried) best.pop_back();
      const auto place =
          std::ranges::find_if(best, [&](const Candidate& it) { return score > it.score; });
      best.insert(place, {from, token, score});
    }
    for (const Candidate& it : best)
      all.push_back({it.from, it.token, live_[from].score + it.score - total});
  }
  std::ranges::stable_sort(all, std::greater(), &Candidate::score);
  return all;
}

/// A model that has lost its thread says the same again and again.
bool BeamSearch::repeats_itself(const Tokens& tokens) const {
  // The least length of the whole translation before a repeat of one, two, three or four tokens
  // counts. By default a sixth equal token in a row or a third equal pair is too much; a group of
  // three said twice passes while there are fewer than 9 tokens.
  constexpr std::array<size_t, 4> shortest = {6, 6, 9, 12};
  for (size_t i = 0; i < shortest.size(); ++i)
    if (tokens.size() >= shortest[i] && times_at_end(tokens, i + 1) > most_times_[i]) return true;
  return false;
}

void BeamSearch::finish(const Tokens& tokens, float score) {
  // The first one is taken whatever its score: best_score_ starts at 0, which sums of log
  // probabilities don't exceed.
  if (finished_++ == 0 || score >= best_score_) {
    best_ = tokens;
    best_score_ = score;
  }
}

void BeamSearch::grow(const std::vector<Candidate>& candidates) {
  std::vector<Hypothesis> next;
  for (const auto& [from, token, score] : candidates) {
    // Candidates come best first, so an ending ranked behind the fourth hypothesis that goes on is
    // not recorded.
    if (next.size() == beams) break;
    Tokens tokens = live_[from].tokens;
    // Scores are compared as means per token, or short translations would win. The end token
    // counts: a sum of -6 after two tokens and the end gives -2.
    const auto length = static_cast<float>(tokens.size() + 1);
    if (token == model_.pieces_.end()) {
      if (!tokens.empty()) finish(tokens, score / length);
      continue;
    }
    tokens.push_back(token);
    // A repeating translation stops here without its last token. The penalty of 1 on the mean
    // leaves it as a fallback.
    if (repeats_itself(tokens)) {
      tokens.pop_back();
      finish(tokens, score / length - 1);
    } else {
      next.push_back({std::move(tokens), score, from});
    }
  }
  live_ = std::move(next);
  std::vector<size_t> parents;
  for (const Hypothesis& it : live_) parents.push_back(it.parent);
  // The caches must follow their hypotheses: one parent may go on twice and another not at all.
  if (!live_.empty())
    for (Tensor& tensor : growing_) tensor = blocks_of(tensor, parents);
}

bool BeamSearch::is_settled() const {
  if (live_.empty()) return true;
  float best = -INFINITY;
  for (const Hypothesis& it : live_)
    best = std::max(best, it.score / static_cast<float>(it.tokens.size()));
  // Stops once enough translations are finished and no live one has a better mean at present.
  return finished_ >= beams && best_score_ >= best;
}

Result<std::vector<uint32_t>, Failure> BeamSearch::run(const JobControl& job) {
  // A sentence of 10 tokens gets a limit of 35, a very long one 463.
  const int64_t most_steps = std::min<int64_t>(2 * length_, 448) + 15;
  for (int64_t step = 0; step <= most_steps; ++step) {
    if (job.is_cancelled()) return Err(Failure::cancelled());
    const Tensor logits = TRY(run_decoder());
    is_first_ = false;
    grow(candidates(logits));
    if (is_settled()) break;
  }
  // Live hypotheses compete as they stand, so reaching the limit still gives a result if none has
  // ended.
  for (const Hypothesis& it : live_)
    finish(it.tokens, it.score / static_cast<float>(it.tokens.size()));
  return best_;
}

}  // namespace pdf_editor::translation
