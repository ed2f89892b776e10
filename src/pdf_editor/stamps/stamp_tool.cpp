/*
 * Turns what the user enters in the panel into an edit of all pages of the document. settings()
 * reads the fields afresh on each call and gives nothing while there is no text, which decides
 * both whether the tool can be applied and whether add() goes on. For margin texts and page
 * numbers, a lookup of the texts already present starts with the tool; add() waits for it before
 * it reads the settings, since it may clear a box or move the numbers. Adding and removing both
 * run through change(), which keeps is_working_ set meanwhile.
 */
#include "pdf_editor/stamps/stamp_tool.h"

#include <algorithm>

#include "foundation/read_number.h"
#include "foundation/trim.h"
#include "pdf_editor/document/change.h"
#include "shell/home/file_facts.h"
#include "ui/notice.h"

namespace pdf_editor::stamps {

using namespace framework;
using content::stamps::HeaderFooter;
using content::stamps::Watermark;
using ui_base::input::InputBaseState;
using ui_base::input::InputEvent;

namespace {

// Goes on behind the inserted text, so a file named "{f}.pdf" is not replaced again and again.
// `what` must not be empty: it would be found at every step and the loop would not end.
void replace_all(std::string& text, std::string_view what, std::string_view with) {
  for (size_t at = text.find(what); at != std::string::npos; at = text.find(what, at + with.size()))
    text.replace(at, what.size(), with);
}

// The kind is a template argument, so that `open` knows it without a capture.
template <StampTool::Kind kind>
tool::ToolType type(foundation::TextKey title, foundation::TextKey about, const char* icon) {
  return {.title = title,
          .description = about,
          .search_words = "words.stamps"_text,
          .icon = SharedString(std::string_view(icon)),
          .group = tool::ToolGroup::Edit,
          .open = [](const tool::ToolContext& context) -> Entity<tool::Tool> {
            return make_entity<StampTool>(context, kind);
          },
          .apply = "stamps.add"_text};
}

}  // namespace

// A const at namespace scope is private to its file unless it is declared extern first.
extern const tool::ToolType watermark, header_footer, page_numbers;
const tool::ToolType watermark = type<StampTool::Kind::Watermark>(
    "tool.watermark"_text, "tool.watermark_about"_text, "icons/stamp.svg");
const tool::ToolType header_footer = type<StampTool::Kind::HeaderFooter>(
    "tool.header_footer"_text, "tool.header_footer_about"_text, "icons/panel-top.svg");
const tool::ToolType page_numbers = type<StampTool::Kind::PageNumbers>(
    "tool.page_numbers"_text, "tool.page_numbers_about"_text, "icons/hash.svg");

StampTool::StampTool(const tool::ToolContext& context, Kind kind)
    : document_(context.document),
      kind_(kind),
      text_(make_entity<InputBaseState>(ui_base::input::InputMode{}, tr("mark.draft").view())),
      first_number_(make_entity<InputBaseState>(ui_base::input::InputMode{}, "1")) {
  // Only box 4, the footer's centre, starts with a text, in English "Page {n} of {N}".
  for (size_t i = 0; i < boxes_.size(); ++i) {
    boxes_[i] = make_entity<InputBaseState>(ui_base::input::InputMode{},
                                            i == 4 ? numbering(3, "{n}", "{N}") : std::string());
    subscribe<InputEvent>(boxes_[i], [this, i](const InputEvent& event) {
      if (event.kind == InputEvent::Kind::Focus) target_ = i;
      notify();
    });
  }
  for (const Field& it : {text_, first_number_})
    subscribe<InputEvent>(it, [this](const InputEvent&) { notify(); });
  if (kind_ != Kind::Watermark) looking_ = spawn(heed_present_texts());

  // What the user is about to write comes first.
  if (kind_ == Kind::PageNumbers) return;
  const Field& first = kind_ == Kind::Watermark ? text_ : boxes_[0];
  first.update([&](InputBaseState& it) {
    it.select_all();
    it.focus(context.window);
  });
}

Task<void> StampTool::heed_present_texts() {
  // Place and text are noted before the wait, to tell afterwards whether the user has changed them
  // in the meantime.
  const size_t usual_place = position_;
  const std::string usual_text = boxes_[usual_place]->value();
  const auto present =
      co_await content::stamps::margin_texts(document_->engine(), document_->engine_id());
  if (!present) co_return;
  const auto texts = content::stamps::texts_of(*present);
  const auto numbers =
      std::ranges::find_if(texts, [](const std::string* text) { return text->contains("{n}"); });
  const bool has_numbers = numbers != texts.end();
  // The suggested text gives way if there are page numbers anywhere or its place is taken, but not
  // once the user has edited it.
  if ((has_numbers || !texts[usual_place]->empty()) && boxes_[usual_place]->value() == usual_text)
    boxes_[usual_place].update([](InputBaseState& it) { it.set_value(""); });
  if (position_ != usual_place) co_return;  // the user has chosen another one
  // New numbers take the place of the old ones, and no other text's.
  if (has_numbers) position_ = static_cast<size_t>(numbers - texts.begin());
  // The footer is tried before the header. After a move texts[position_] is empty and the
  // condition fails, so the first free place wins: with 4 and 5 taken it is 3. If all six are
  // taken, position_ stays.
  for (const size_t free : {4, 5, 3, 1, 2, 0})
    if (!has_numbers && !texts[position_]->empty() && texts[free]->empty()) position_ = free;
  notify();
}

std::string StampTool::numbering(size_t style, std::string_view number, std::string_view count) {
  switch (style) {
    case 1:
      return tr("stamps.page", {{"n", number}}).str();
    case 2:
      return tr("stamps.of", {{"n", number}, {"total", count}}).str();
    case 3:
      return tr("stamps.page_of", {{"n", number}, {"total", count}}).str();
    default:
      return std::string(number);
  }
}

/// 1 for what is no number.
uint32_t StampTool::first_number() const {
  const std::string text = first_number_->value();
  const std::string_view digits = foundation::without_plus(foundation::trimmed(text));
  constexpr uint32_t highest = 1'000'000;
  // Digits only, so "-3" and "1.5" give 1, while "0" stays 0. "5000000" is cut to 1000000, and so
  // are digits for which read_number has no value.
  const bool is_number =
      !digits.empty() && digits.find_first_not_of("0123456789") == std::string_view::npos;
  return is_number ? std::min(foundation::read_number<uint32_t>(digits).value_or(highest), highest)
                   : 1;
}

std::string StampTool::file_name() const {
  const auto& path = document_->path();
  return path && path->has_filename() ? path->filename().string() : document_->name().str();
}

std::optional<content::stamps::StampSettings> StampTool::settings() const {
  const std::string date = shell::home::day_text(foundation::wall_now()).str();
  if (kind_ == Kind::Watermark) {
    std::string text(foundation::trimmed(text_->value()));
    if (text.empty()) return std::nullopt;
    // The date goes in first, so a "{d}" in the file's name stays as it is.
    replace_all(text, "{d}", date);
    replace_all(text, "{f}", file_name());
    return Watermark{.text = std::move(text),
                     .opacity = static_cast<float>(strength_ / 100),
                     .scale = static_cast<float>(size_ / 100),
                     .diagonal = is_diagonal_,
                     .colour = colors[color_].color};
  }
  // Unlike the watermark's text, these keep their placeholders; the date and the file's name are
  // handed on beside them.
  std::array<std::string, 6> texts;
  if (kind_ == Kind::PageNumbers)
    texts[position_] = numbering(style_, "{n}", "{N}");
  else
    std::ranges::transform(boxes_, texts.begin(), [](const Field& it) {
      return std::string(foundation::trimmed(it->value()));
    });
  if (std::ranges::all_of(texts, &std::string::empty)) return std::nullopt;
  return HeaderFooter{.header_left = texts[0],
                      .header_center = texts[1],
                      .header_right = texts[2],
                      .footer_left = texts[3],
                      .footer_center = texts[4],
                      .footer_right = texts[5],
                      .date = date,
                      .file_name = file_name(),
                      .size = font_size_,
                      .first_number = first_number(),
                      .skip_first = skips_first_};
}

engine::PageIds StampTool::all_pages() const {
  engine::PageIds all;
  for (const engine::PageEntry& page : *document_->pages()) all.push_back(page.key.id);
  return all;
}

void StampTool::apply(Window&) {
  if (!is_working_) spawn(add()).detach();
}

Task<void> StampTool::add() {
  is_working_ = true;
  // The exchange leaves looking_ empty, so a later call does not wait again. During the wait
  // is_working_ keeps apply() from starting a second add().
  if (looking_) co_await std::exchange(looking_, {});
  // change() sets this again; if it stayed set, the return for want of text would leave the tool
  // blocked.
  is_working_ = false;
  auto wanted = settings();
  if (!wanted) co_return notify();
  // In the order of Kind, which is the index below.
  constexpr foundation::TextKey done[] = {"stamps.watermark_added"_text, "stamps.header_added"_text,
                                          "stamps.numbers_added"_text};
  co_await change(content::AddStamps{all_pages(), std::move(*wanted)},
                  done[static_cast<size_t>(kind_)]);
}

Task<void> StampTool::change(engine::DocumentEdit edit, foundation::TextKey done) {
  is_working_ = true;
  notify();
  const bool is_done = co_await document::change(document_, std::move(edit), window());
  // Cleared whether or not the change succeeded, so the user can try again; the notice is for
  // success alone.
  is_working_ = false;
  notify();
  if (is_done) document::tell_done(document_, tr(done), window());
}

}  // namespace pdf_editor::stamps
