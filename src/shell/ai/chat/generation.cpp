/*
 * Turns a conversation into tokens, lets llama.cpp read them and draws the answer one token at a
 * time. Each call makes its own context and sampler and frees them at the end, so nothing carries
 * over between answers. Every drawn token is decoded to bytes, added to the answer, told to the
 * listener as far as it is whole and visible, and read back by the model before the next draw. The
 * library must have been started and the model loaded before.
 */
#include "shell/ai/chat/generation.h"

#include <algorithm>

#include "foundation/trim.h"
#include "foundation/utf8.h"
#include "shell/ai/chat/llama_library.h"
#include "shell/ai/chat/visible_text.h"

namespace shell::ai::chat {

using Kind = ml::Error::Kind;
using Tokens = std::vector<llama_token>;

namespace {

// Both the context's batch limit and the size of the slices in `read`; a slice above the limit
// would not be accepted.
constexpr uint32_t batch_size = 512;

enum class Marks : bool { AreText, HaveMeaning };

/// `convert` writes into the values and tells how many there are; when there is too little room, it
/// tells below 0 how much it needs.
template <class Values, class Convert>
void fill(Values& values, const Convert& convert) {
  // With room for 64 and a need of 80, the first call gives -80, the values grow to 80 and the
  // second call fills them. Growing may move the memory, so `convert` has to ask for pointer and
  // size anew each time.
  int32_t count = convert();
  if (count < 0) {
    values.resize(static_cast<size_t>(-count));
    count = convert();
  }
  // Cuts unused room off. A second failure leaves the values empty.
  values.resize(static_cast<size_t>(std::max(count, 0)));
}

Tokens tokens_of(const llama_vocab* vocabulary, std::string_view text, Marks marks,
                 bool is_start = false) {
  Tokens tokens(text.size() + 8);
  fill(tokens, [&] {
    return LLAMA_CALL(llama_tokenize)(vocabulary, text.data(), static_cast<int32_t>(text.size()),
                                      tokens.data(), static_cast<int32_t>(tokens.size()), is_start,
                                      marks == Marks::HaveMeaning);
  });
  return tokens;
}

/// The conversation as the model knows it. Marks between the turns have a meaning only here: a
/// document that contains them cannot speak for the user.
Tokens prompt_of(const llama_vocab* vocabulary, const std::vector<Message>& messages) {
  Tokens prompt;
  const auto add = [&](std::string_view text, Marks marks) {
    // Only the first piece counts as a start, so a vocabulary that opens texts with a token of its
    // own does so once and not at each turn.
    const Tokens more = tokens_of(vocabulary, text, marks, prompt.empty());
    prompt.insert(prompt.end(), more.begin(), more.end());
  };
  for (const Message& message : messages) {
    add(message.role == Message::Role::System ? "<|im_start|>system\n" : "<|im_start|>user\n",
        Marks::HaveMeaning);
    add(foundation::trimmed(message.content), Marks::AreText);
    add("<|im_end|>\n", Marks::HaveMeaning);
  }
  // It has thought already.
  add("<|im_start|>assistant\n<think>\n\n</think>\n\n", Marks::HaveMeaning);
  return prompt;
}

template <class T>
using Owned = std::unique_ptr<T, void (*)(T*)>;

// The steps run in the order they are added: repeated tokens are made less likely, at most 20
// candidates remain, then those that make up 0.8 of the probability, and the last step draws one.
// The chain owns what is added to it and frees it. The seed is fixed, so chance does not differ
// between runs.
Owned<llama_sampler> make_sampler(const llama_vocab* vocabulary) {
  Owned<llama_sampler> chain(
      LLAMA_CALL(llama_sampler_chain_init)(LLAMA_CALL(llama_sampler_chain_default_params)()),
      LLAMA_CALL(llama_sampler_free));
  const auto add = [&](llama_sampler* it) { LLAMA_CALL(llama_sampler_chain_add)(chain.get(), it); };
  add(LLAMA_CALL(llama_sampler_init_penalties)(LLAMA_CALL(llama_vocab_n_tokens)(vocabulary), 256,
                                               1.05f, 0, 0));
  add(LLAMA_CALL(llama_sampler_init_top_k)(20));
  add(LLAMA_CALL(llama_sampler_init_top_p)(0.8f, 1));
  add(LLAMA_CALL(llama_sampler_init_temp)(0.6f));
  add(LLAMA_CALL(llama_sampler_init_dist)(20261215));
  return chain;
}

bool is_cancelled(void* job) {
  return static_cast<const JobControl*>(job)->is_cancelled();
}

/// Bytes at the end that begin a character whose rest is still to come.
size_t unfinished_bytes(std::string_view text) {
  // The euro sign is e2 82 ac. After e2 82 the search passes one continuing byte, finds a lead of
  // length 3 two bytes back and returns 2; once ac is there it returns 0. Three bytes are enough
  // to look at, since a character of four lacks at least one while unfinished.
  for (size_t back = 1; back <= std::min<size_t>(3, text.size()); ++back) {
    const auto byte = static_cast<unsigned char>(text[text.size() - back]);
    if (foundation::continues_character(text[text.size() - back])) continue;
    const size_t length = byte >= 0xf0 ? 4 : byte >= 0xe0 ? 3 : byte >= 0xc0 ? 2 : 1;
    return length > back ? back : 0;
  }
  return 0;
}

/// The answer so far, and how much of it was told.
class Answer {
 public:
  explicit Answer(const ChatModel::OnText& on_text) : on_text_(on_text) {}

  void add(std::string_view piece) {
    text_ += piece;
    const size_t whole = text_.size() - unfinished_bytes(text_);
    const auto start = visible_start(std::string_view(text_).substr(0, whole));
    if (!start || !on_text_) return;
    // If "caf" was told and the first byte of "é" arrives, `whole` is still 3 and nothing is told.
    // With the second byte `whole` is 5, and bytes 3 and 4 go out together.
    const size_t from = std::max(*start, told_);
    if (from >= whole) return;
    on_text_(std::string_view(text_).substr(from, whole - from));
    told_ = whole;
  }
  // Drops a character that the token limit cut in half.
  std::string finished() const {
    return finished_answer(
        std::string_view(text_).substr(0, text_.size() - unfinished_bytes(text_)));
  }

 private:
  const ChatModel::OnText& on_text_;
  std::string text_;
  size_t told_ = 0;
};

std::string piece_of(const llama_vocab* vocabulary, llama_token token) {
  std::string piece(64, '\0');
  fill(piece, [&] {
    return LLAMA_CALL(llama_token_to_piece)(vocabulary, token, piece.data(),
                                            static_cast<int32_t>(piece.size()), 0, false);
  });
  return piece;
}

Result<void, ml::Error> read(llama_context* context, std::span<llama_token> tokens,
                             const JobControl& job) {
  // A prompt of 1200 tokens goes in as 512, 512 and 176.
  for (; !tokens.empty(); tokens = tokens.subspan(std::min<size_t>(batch_size, tokens.size()))) {
    if (job.is_cancelled()) return Err(ml::Error{Kind::Cancelled});
    const size_t count = std::min<size_t>(batch_size, tokens.size());
    const int code = LLAMA_CALL(llama_decode)(
        context, LLAMA_CALL(llama_batch_get_one)(tokens.data(), static_cast<int32_t>(count)));
    // Asked before the code is looked at: a stop inside the decoder also gives an error code, and
    // reported as a model failure it would make the caller repeat the work on the processor.
    if (job.is_cancelled()) return Err(ml::Error{Kind::Cancelled});
    if (code != 0) return Err(llama_failure(fmt::format("decode error {}", code)));
  }
  return {};
}

}  // namespace

size_t count_tokens(const llama_model* model, std::string_view text) {
  // In pieces: some vocabularies need far longer for long texts.
  constexpr size_t usual_piece = 4096;
  size_t count = 0;
  while (!text.empty()) {
    // Cuts at the first blank from byte 4096 on, or takes the rest if there is none. The blank
    // opens the next piece, so no piece is empty and the loop gets on. Tokens cannot span a cut,
    // so the sum may differ a little from a count in one go.
    const size_t blank =
        text.size() > usual_piece ? text.find_first_of(" \n", usual_piece) : text.npos;
    const std::string_view piece = text.substr(0, blank);
    count += tokens_of(LLAMA_CALL(llama_model_get_vocab)(model), piece, Marks::AreText).size();
    text.remove_prefix(piece.size());
  }
  return count;
}

Result<std::string, ml::Error> generate(const Generation& options,
                                        const std::vector<Message>& messages, size_t most_tokens,
                                        const ChatModel::OnText& on_text, const JobControl& job) {
  const llama_vocab* vocabulary = LLAMA_CALL(llama_model_get_vocab)(options.model);
  Tokens prompt = prompt_of(vocabulary, messages);
  // Room for the longest answer is reserved up front, so generating cannot run out of context
  // halfway.
  const size_t needed = prompt.size() + most_tokens;
  if (needed > options.context_size)
    return Err(ml::Error{Kind::Input, fmt::format("{} tokens do not fit the model's {}", needed,
                                                  options.context_size)});

  llama_context_params settings = LLAMA_CALL(llama_context_default_params)();
  // Memory is taken for what this answer needs, in whole blocks.
  settings.n_ctx = std::min<uint32_t>(static_cast<uint32_t>(needed + 255) / 256 * 256,
                                      std::max(options.context_size, 256u));
  settings.n_batch = settings.n_ubatch = batch_size;
  settings.n_threads = settings.n_threads_batch =
      static_cast<int32_t>(std::max(options.threads, 1u));
  // Reading a batch may take seconds: the stop is heard inside, too.
  settings.abort_callback = is_cancelled;
  // The context keeps this pointer, and `job` outlives it. The callback only reads, so casting
  // const away changes nothing.
  settings.abort_callback_data = const_cast<JobControl*>(&job);
  const Owned<llama_context> context(
      LLAMA_CALL(llama_init_from_model)(const_cast<llama_model*>(options.model), settings),
      LLAMA_CALL(llama_free));
  if (!context) return Err(ml::Error{Kind::Model, "llama.cpp context: not enough memory"});

  TRY(read(context.get(), prompt, job));
  const Owned<llama_sampler> sampler = make_sampler(vocabulary);
  Answer answer(on_text);
  for (size_t i = 0; i < most_tokens; ++i) {
    // -1 means the last token read, which is why the prompt has to be read before the first draw.
    llama_token token = LLAMA_CALL(llama_sampler_sample)(sampler.get(), context.get(), -1);
    if (LLAMA_CALL(llama_vocab_is_eog)(vocabulary, token)) break;
    answer.add(piece_of(vocabulary, token));
    // An error here gives up the whole answer, though pieces already told stay told.
    TRY(read(context.get(), {&token, 1}, job));
  }
  return answer.finished();
}

}  // namespace shell::ai::chat
