/*
 * Checks that line breaks and control characters in a logged value are escaped, while letters such
 * as é stay.
 */
#include "foundation/log.h"

#include <gtest/gtest.h>

TEST(Log, WhatAFileSaysCannotLookLikeALineOfOurs) {
  std::string seen;
  foundation::set_log_sink([&](const foundation::LogRecord& record) { seen = record.message; });
  log_error("test", "link {}", "a\nERROR x: y\x1b[2J\xc2\x9b é");
  // The sink refers to a local string, so it is taken out here.
  foundation::set_log_sink({});
  EXPECT_EQ(seen, "link a\\nERROR x: y\\x1b[2J\\x9b é");
}
