#include "platform/system_text.h"

#include <gtest/gtest.h>

#include <cerrno>

#include "foundation/texts.h"

namespace platform {
namespace {

TEST(SystemText, IsInTheLanguageOfTheProgram) {
  EXPECT_EQ(system_text(ENOSPC), "No space left on device.");
  foundation::set_language(foundation::Language::Romanian);
  EXPECT_EQ(system_text(ENOSPC), "Nu mai este spațiu pe disc.");
  foundation::set_language(foundation::Language::English);
  EXPECT_FALSE(system_text(ELOOP).empty());
}

}  // namespace
}  // namespace platform
