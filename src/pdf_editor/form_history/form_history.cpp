/*
 * Remembers what was typed into form fields, offers it again for fields with the same key, and
 * keeps it in a state file as JSON. A value passes the filters of remember, goes into the one
 * History in use, and the whole file is written again after each change. Reading checks the
 * entries for secrets once more, so the file is not relied on. The functions at the end work on
 * the shared History; the class itself only handles its list.
 */
#include "pdf_editor/form_history/form_history.h"

#include <algorithm>
#include <limits>

#include "foundation/json.h"
#include "foundation/split.h"
#include "foundation/time.h"
#include "foundation/trim.h"
#include "foundation/utf8.h"
#include "framework/global.h"
#include "pdf_editor/preferences/preferences.h"
#include "shell/folders.h"
#include "shell/state_files.h"

namespace pdf_editor::forms::history {

using foundation::Json;
using foundation::trimmed;

namespace {

constexpr const char* file_name = "form-history.json";
// More values are kept for a key than are offered at once, so that typing a beginning can still
// reach the others. It takes at least 100 keys to fill all places.
constexpr size_t most_of_a_key = 20, most_entries = 2000, most_offered = 6, longest_value = 300;

// An entry that lacks a part or has one of the wrong kind is dropped as a whole; no part is
// replaced by a default.
std::optional<Entry> read_entry(const Json& json) {
  if (!json.is_object()) return std::nullopt;
  auto text = [&](const char* key) {
    auto found = json.find(key);
    return found != json.end() && found->is_string() ? found->get<std::string>() : "";
  };
  auto used = json.find("used"), last = json.find("last");
  Entry entry{text("key"), text("value")};
  if (entry.key.empty() || entry.value.empty() || used == json.end() || last == json.end() ||
      !used->is_number_unsigned() || !last->is_number_integer())
    return std::nullopt;
  // A count too large for the field stays at the top instead of wrapping: 5000000000 becomes
  // 4294967295 and not 705032704.
  entry.used = static_cast<uint32_t>(
      std::min<uint64_t>(used->get<uint64_t>(), std::numeric_limits<uint32_t>::max()));
  entry.last = last->get<int64_t>();
  return entry;
}

/// Somebody may have written into the file what would never have been kept.
bool is_secret(const Entry& entry) {
  // field_key joins the words of a key with blanks, so splitting there gives back the words that
  // is_secret_name expects.
  const auto words = foundation::split(entry.key, ' ');
  return is_payment_number(entry.value) || is_secret_name({words.begin(), words.end()});
}

bool is_short_number(std::string_view text) {
  return (text.size() == 3 || text.size() == 4) &&
         std::ranges::all_of(text, [](char c) { return c >= '0' && c <= '9'; });
}

}  // namespace

History::History() : History(read(shell::read_state_file(file_name))) {}

// Text that is no JSON object, or has no list of entries, gives an empty history, and a bad entry
// costs only itself. The limits on the number of entries are applied later, in add.
History History::read(std::string_view file) {
  std::vector<Entry> entries;
  auto json = foundation::parse_json(file);
  // The empty iterator only fills the gap when there is no object; the condition below asks for
  // the object again before it compares.
  auto list = json && json->is_object() ? json->find("entries") : Json::iterator();
  if (json && json->is_object() && list != json->end() && list->is_array())
    for (const Json& it : *list)
      if (auto entry = read_entry(it); entry && !is_secret(*entry))
        entries.push_back(std::move(*entry));
  return History(std::move(entries));
}

std::string History::text() const {
  Json list = Json::array();
  for (const Entry& it : entries_)
    list.push_back({{"key", it.key}, {"value", it.value}, {"used", it.used}, {"last", it.last}});
  return foundation::write_json({{"entries", std::move(list)}}, 2);
}

std::vector<std::string> History::suggestions(std::string_view key, std::string_view typed) const {
  constexpr std::string_view blanks = " \t\n\v\f\r";  // addresses have several lines
  // With nothing typed this is empty and every value of the key fits.
  const std::string start = folded(trimmed(typed));
  auto fits = [&](const Entry& entry) {
    if (entry.key != key) return false;
    const std::string value = folded(entry.value);
    // A value already typed in full is not offered, and neither case nor accents make a difference
    // here.
    if (value == start) return false;
    if (value.starts_with(start)) return true;
    // A single word may also begin a later word of the value: "str" finds "Main Street 5". Once a
    // blank is typed, only the beginning of the whole value counts, so "street 5" does not find
    // it.
    if (start.find_first_of(blanks) != start.npos) return false;
    for (size_t blank = value.find_first_of(blanks); blank != value.npos;
         blank = value.find_first_of(blanks, blank + 1))
      if (std::string_view(value).substr(blank + 1).starts_with(start)) return true;
    return false;
  };
  std::vector<const Entry*> found;
  for (const Entry& entry : entries_)
    if (fits(entry)) found.push_back(&entry);
  // The most used come first, and among equals the one used last.
  std::ranges::stable_sort(found, std::greater{},
                           [](const Entry* it) { return std::pair(it->used, it->last); });
  std::vector<std::string> values;
  for (const Entry* it : found)
    if (values.size() < most_offered) values.push_back(it->value);
  return values;
}

void History::add(std::string_view key, std::string_view value, int64_t now) {
  // A clock that is set back must not make the newest value the oldest.
  for (const Entry& it : entries_) now = std::max(now, it.last + 1);
  // Compared exactly and not folded, so "Zurich" and "Zürich" are two entries with their own
  // counts.
  auto same = std::ranges::find_if(
      entries_, [&](const Entry& it) { return it.key == key && it.value == value; });
  if (same != entries_.end()) {
    // Adds 0 at the largest number, so that the count does not start again from 0.
    same->used += same->used < std::numeric_limits<uint32_t>::max();
    same->last = now;
    return;
  }
  entries_.push_back({std::string(key), std::string(value), 1, now});
  auto drop_oldest = [&](auto counts, size_t most) {
    while (static_cast<size_t>(std::ranges::count_if(entries_, counts)) > most) {
      auto oldest = entries_.end();
      for (auto it = entries_.begin(); it != entries_.end(); ++it)
        if (counts(*it) && (oldest == entries_.end() || it->last < oldest->last)) oldest = it;
      entries_.erase(oldest);
    }
  };
  // The key's own limit goes first. With 2000 entries stored and 20 for this key, a new value then
  // costs only the oldest of that key; the other way round, another key would lose one as well.
  drop_oldest([&](const Entry& it) { return it.key == key; }, most_of_a_key);
  drop_oldest([](const Entry&) { return true; }, most_entries);
}

bool History::remove(std::string_view key, std::string_view value) {
  return std::erase_if(entries_,
                       [&](const Entry& it) { return it.key == key && it.value == value; }) > 0;
}

// --- The one in use ------------------------------------------------------------------------------

namespace {

// Each change of the shared History goes through here, so that the file follows what is in memory.
template <class F>
void change(F f) {
  framework::update_global<History>([&](History& it) {
    f(it);
    shell::save_state_file(file_name, it.text());
  });
}

}  // namespace

const History& current() {
  return framework::global_or_make<History>();
}

// The tests see the trimmed value, which is also the one stored, so blanks around a security code
// cannot hide that it has three or four digits.
void remember(const FieldKey& field, std::string_view value) {
  value = trimmed(value);
  if (!preferences::current().form_history || value.empty() ||
      foundation::count_characters(value) > longest_value || is_payment_number(value) ||
      (field.short_numbers_are_secret && is_short_number(value)))
    return;
  auto now = std::chrono::floor<std::chrono::seconds>(foundation::wall_now());
  change([&](History& it) {
    it.add(field.key, value, std::max<int64_t>(now.time_since_epoch().count(), 0));
  });
}

std::vector<std::string> suggestions(const FieldKey& field, std::string_view typed) {
  if (!preferences::current().form_history) return {};
  return current().suggestions(field.key, typed);
}

// Looks first, so that the file is not written when there is nothing to remove. This works with
// the preference switched off too, as does clear.
void forget(const FieldKey& field, std::string_view value) {
  const std::vector<Entry>& all = current().entries();
  if (std::ranges::any_of(
          all, [&](const Entry& it) { return it.key == field.key && it.value == value; }))
    change([&](History& it) { it.remove(field.key, value); });
}

void clear() {
  change([](History& it) { it.clear(); });
}

}  // namespace pdf_editor::forms::history
