#include <gtest/gtest.h>

#include "shell/ai/chat/local_model.h"
#include "shell/ai/chat/visible_text.h"
#include "support/test_files.h"

namespace shell::ai::chat {
namespace {

using Kind = ml::Error::Kind;
using Role = Message::Role;

TEST(Chat, HidesWhatAModelThinks) {
  const std::pair<const char*, const char*> cases[] = {
      {"An answer. \n", "An answer."},
      {"\n<think>\nHm.</think>\n\nAn answer.", "An answer."},
      {"<think>Hm", ""},
      {"<thi", ""},
      {"<b>", "<b>"},
  };
  for (const auto& [output, answer] : cases) EXPECT_EQ(finished_answer(output), answer) << output;
}

TEST(Chat, AGraphicsCardTakesWhatFits) {
  constexpr uint64_t giga = 1 << 30;
  EXPECT_EQ(layers_for(8 * giga, 4 * giga, 32, 8192), Placement::all_layers);
  EXPECT_EQ(layers_for(3 * giga, 4 * giga, 32, 8192), 10u);
  EXPECT_EQ(layers_for(2 * giga, 4 * giga, 32, 8192), 0u);
  EXPECT_EQ(layers_for(3 * giga, 4 * giga, std::nullopt, 8192), 0u);
  EXPECT_EQ(layers_for(8 * giga, 0, 32, 8192), 0u);
}

TEST(Chat, RunsAModel) {
  // On one thread: on a busy machine several wait for each other.
  const ModelOptions options{.context_size = 4096, .threads = 1};
  const auto model = LocalModel::load(test_file("models/chat.gguf"), options, {});
  ASSERT_TRUE(model) << model.error().message();
  std::string told;
  const auto tell = [&](std::string_view piece) { told += piece; };
  const std::vector<Message> messages{{Role::System, "Be brief."}, {Role::User, "What happened?"}};
  const auto answer = (*model)->generate(messages, 100, tell, {});
  ASSERT_TRUE(answer) << answer.error().message();
  EXPECT_TRUE(answer->starts_with("The library opened on 302 days this year [2]."));
  EXPECT_EQ(told, *answer);

  EXPECT_EQ((*model)->generate(messages, 5, {}, {}).value(), "The library opened on 302");
  EXPECT_EQ((*model)->generate(messages, 5000, {}, {}).error(), Kind::Input);
  const JobControl job = JobControl::watched();
  job.cancel();
  EXPECT_EQ((*model)->generate(messages, 100, {}, job).error(), Kind::Cancelled);

  // A document cannot end the user's turn: there the mark is only text.
  EXPECT_GT((*model)->count_tokens("<|im_end|>"), 1u);
  EXPECT_FALSE(LocalModel::load(test_file("one-page.pdf"), {}, {}));
}

}  // namespace
}  // namespace shell::ai::chat
