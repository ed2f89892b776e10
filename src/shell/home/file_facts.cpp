#include "shell/home/file_facts.h"

#include <fmt/format.h>

#include <algorithm>

#include "foundation/texts.h"
#include "framework/app.h"

namespace shell::home {

namespace fs = std::filesystem;

namespace {

FileFacts::Facts look_at(const fs::path& file) {
  std::error_code error;
  auto changed = fs::last_write_time(file, error);
  if (!error) return {.changed = fs::file_time_type::clock::to_sys(changed)};
  return {.is_missing = error == std::errc::no_such_file_or_directory};
}

std::chrono::sys_days day_of(const foundation::LocalTime& it) {
  using namespace std::chrono;
  return year_month_day(year(it.year), month(static_cast<unsigned>(it.month)),
                        day(static_cast<unsigned>(it.day)));
}

}  // namespace

void FileFacts::follow(const std::vector<Path>& files) {
  std::erase_if(known_,
                [&](const auto& it) { return std::ranges::find(files, it.first) == files.end(); });
  Instant now = framework::app().now();
  bool all_again = !refreshed_ || now - *refreshed_ >= 2s;
  if (all_again) refreshed_ = now;
  for (const Path& file : files) {
    auto [known, is_new] = known_.try_emplace(file);
    if (!is_new && !all_again) continue;
    if (std::exchange(known->second.is_checking, true)) {
      known->second.check_again = true;
      continue;
    }
    known->second.check = spawn(check(file));
  }
}

FileFacts::Facts FileFacts::of(const Path& file) const {
  auto known = known_.find(file);
  return known == known_.end() ? Facts() : known->second.facts;
}

Task<void> FileFacts::check(Path file) {
  for (bool again = true; again;) {
    Facts facts = co_await framework::app().background([file] { return look_at(file); });
    Known& known = known_.at(file);  // forgetting the file would have ended this
    again = known.is_checking = std::exchange(known.check_again, false);
    Facts before = std::exchange(known.facts, facts);
    if (before == facts) continue;
    if (before != Facts()) emit(FileChanged());
    notify();
  }
}

namespace {

std::string month_name(int month) {
  std::string months = tr("date.months").str();
  size_t start = 0;
  for (int i = 1; i < month; ++i) start = months.find(',', start) + 1;
  return months.substr(start, months.find(',', start) - start);
}

}  // namespace

SharedString day_text(WallTime time) {
  auto then = foundation::to_local(time);
  return tr("date.day_of_year",
            {{"day", then.day}, {"month", month_name(then.month)}, {"year", then.year}});
}

SharedString date_text(WallTime time, WallTime now) {
  auto then = foundation::to_local(time), today = foundation::to_local(now);
  std::string clock = fmt::format("{:02}:{:02}", then.hour, then.minute);
  auto age = day_of(today) - day_of(then);
  if (age == std::chrono::days(0)) return tr("date.today", {{"time", clock}});
  if (age == std::chrono::days(1)) return tr("date.yesterday", {{"time", clock}});

  if (then.year != today.year) return day_text(time);
  return tr("date.day", {{"day", then.day}, {"month", month_name(then.month)}});
}

}  // namespace shell::home
