/*
 * Keeps one question with its growing answer and draws both as a card. Exchange::apply folds
 * events into the state: progress, the pages read, pieces of the answer, and at last an outcome
 * that sets `end`. ExchangeView reads that state, and render() picks the sections by what is
 * filled and by `end`, so the card goes from progress to an answer or a note. Brackets become
 * links just for pages in `read`, so that list has to arrive before links can show. Page numbers
 * count from 1 here and are turned into places from 0 when on_page is called.
 */
#include "pdf_editor/assistant/exchange.h"

#include <fmt/ranges.h>

#include "foundation/log.h"
#include "foundation/split.h"
#include "foundation/texts.h"
#include "foundation/trim.h"
#include "framework/app.h"
#include "framework/elements.h"
#include "ui/icon_button.h"
#include "ui/notice.h"
#include "ui/palette.h"
#include "ui/tip.h"
#include "ui_base/text_selection.h"
#include "ui_component/button.h"
#include "ui_component/progress.h"

namespace pdf_editor::assistant {

using namespace framework;
using foundation::trimmed;
using ui_base::text_selection::SelectableText;
using ui_component::button::Button;
using ui_component::button::Size;

namespace {

// Joins lambdas into one object whose overloads std::visit chooses from. An alternative that no
// lambda takes does not compile, so a new one can't be forgotten.
template <class... F>
struct Each : F... {
  using F::operator()...;
};
template <class... F>
Each(F...) -> Each<F...>;

// An Input error counts as NoText if its text is exactly no_text; other Input errors end as
// Failed, like the kinds that are not named here.
Exchange::End end_of(const shell::ml::Error& error) {
  using Kind = shell::ml::Error::Kind;
  if (error == Kind::Cancelled) return Exchange::End::Stopped;
  if (error == Kind::NotInstalled || error == Kind::Damaged) return Exchange::End::NeedsModel;
  if (error == Kind::Input && error.text == no_text) return Exchange::End::NoText;
  return Exchange::End::Failed;
}

SharedString progress_text(const Progress& progress) {
  return std::visit(
      Each{[](const Reading&) { return tr("assistant.reading"); },
           [](const LoadingModel&) { return tr("assistant.loading"); },
           [](const ReadingPart& it) {
             return tr(
                 it.first == it.last ? "assistant.reading_page"_text
                                     : "assistant.reading_part"_text,
                 {{"first", it.first}, {"last", it.last}, {"part", it.part}, {"parts", it.parts}});
           },
           [](const CombiningNotes&) { return tr("assistant.combining"); },
           [](const Writing&) { return tr("assistant.writing"); }},
      progress);
}

/// In per cent; none where nobody knows.
std::optional<float> progress_value(const Progress& progress) {
  if (const auto* reading = std::get_if<Reading>(&progress)) return 100 * reading->done;
  // The current part does not count as done yet: part 1 of 4 gives 0, part 3 of 4 gives 50.
  if (const auto* part = std::get_if<ReadingPart>(&progress))
    return 100 * static_cast<float>(part->part - 1) / static_cast<float>(part->parts);
  return std::nullopt;
}

// Empty for an answered exchange, and status() then draws nothing.
SharedString note_of(const Exchange& exchange) {
  switch (exchange.end) {
    case Exchange::End::Stopped:
      return tr("assistant.stopped");
    case Exchange::End::NoText:
      return tr("assistant.no_text");
    case Exchange::End::NeedsModel:
      return tr("assistant.needs_model");
    case Exchange::End::Failed:
      return tr("assistant.failed", {{"reason", exchange.reason}});
    default:
      return {};
  }
}

void remove_all(std::string& text, std::string_view mark) {
  for (size_t at; (at = text.find(mark)) != text.npos;) text.erase(at, mark.size());
}

/// A line as the model wrote it: headings and bold, which it was told to leave out, are plain.
struct Line {
  std::string text;
  bool is_item = false;

  // Works from the outside in: "## **Total**" first loses its hashes and the blank, then the bold
  // marks, and leaves "Total".
  explicit Line(std::string_view written) {
    written = trimmed(written);
    while (written.starts_with('#')) written.remove_prefix(1);
    written = trimmed(written);
    // The blank belongs to the mark, so "-5" and "**bold**" do not start an item. One mark at most
    // is taken: "* - x" becomes an item with the text "- x".
    for (const std::string_view mark : {"* ", "- ", "• "})
      if (!is_item && written.starts_with(mark)) {
        written.remove_prefix(mark.size());
        is_item = true;
      }
    text = trimmed(written);
    remove_all(text, "**");
    remove_all(text, "__");
  }
};

}  // namespace

// Pieces are appended as they come, so events have to be applied in the order in which they were
// sent.
void Exchange::apply(const Event& event) {
  std::visit(Each{[this](const Progress& it) { progress = it; },
                  [this](const Pages& it) { read = it.read, skipped = it.skipped; },
                  [this](const TextPiece& it) {
                    answer += it.text;
                    progress = Writing{};
                  },
                  [this](const Outcome& it) {
                    if (it) {
                      // The outcome has the last word: its text replaces what the pieces have
                      // built up.
                      answer = it->text;
                      cited = it->cited;
                      end = End::Answered;
                      return;
                    }
                    // The pieces received so far stay in `answer`, so render() still shows a
                    // stopped or failed answer as far as it got. `reason` is set for each error,
                    // but logged and shown for Failed alone.
                    end = end_of(it.error());
                    reason = it.error().message();
                    if (end == End::Failed)
                      log_warn("pdf_editor::assistant", "the assistant failed: {}", reason);
                  }},
             event);
}

// The number keeps the ids of several cards apart: "copy" in exchange 7 becomes
// "assistant-copy-7".
ElementId ExchangeView::id(const char* name) const {
  return fmt::format("assistant-{}-{}", name, exchange.number);
}

Element ExchangeView::heading() const {
  using Kind = Question::Kind;
  const Kind kind = exchange.question.kind;
  const SharedString title = kind == Kind::Summary     ? tr("assistant.summary")
                             : kind == Kind::KeyPoints ? tr("assistant.key_points")
                                                       : SharedString(exchange.question.text);
  const std::string_view icon = kind == Kind::Summary     ? "icons/scroll-text.svg"
                                : kind == Kind::KeyPoints ? "icons/list-checks.svg"
                                                          : "icons/message-square-text.svg";
  auto line =
      row()
          .align_items(Align::Start)
          .gap(8)
          .child(row().height(18).child(
              svg(SharedString(icon)).size(15).text_color(ui::palette().text_secondary)))
          .child(div().flex().min_width(0).font_weight(600).role(Role::Heading).child(title));
  // A stopped or failed answer gets no copy button. The handler holds its own copy of the text,
  // because the view has just a reference and the click comes later. It is the raw answer, with
  // the marks that Line would drop.
  if (exchange.end == Exchange::End::Answered && !exchange.answer.empty())
    line.child(ui::widgets::IconButton{
        .id = id("copy"),
        .icon = "icons/copy.svg",
        .tip = ui::Tip{tr("assistant.copy")},
        .width = 24,
        .height = 20,
        .on_click = [text = exchange.answer](const ClickEvent&, Window& window) {
          app().platform().write_clipboard({.text = text});
          ui::Notice::show({.text = tr("assistant.copied"),
                            .tone = ui::Notice::Tone::Done,
                            .window = WindowHandle(window.id())});
        }});
  return line;
}

Element ExchangeView::line(size_t number, std::string_view text) const {
  const Line shown(text);
  std::vector<Highlight> looks;
  std::vector<ui_base::text_selection::Link> links;
  // Citations are looked for in the cleaned text, since highlights and links are positions in what
  // SelectableText shows. Positions in `text` would be off by the marks that Line has removed.
  for (const Citation& citation : find_citations(shown.text, exchange.read)) {
    looks.push_back({.start = citation.start,
                     .end = citation.end,
                     .color = ui::palette().primary_text,
                     .weight = 500});
    // A link leads to the first page of its list: "[p. 7-9]" gets the target "7", and on_link
    // passes 6 to on_page. There is a first page, as read_page_list returns no empty list.
    links.push_back({.start = citation.start,
                     .end = citation.end,
                     .target = std::to_string(citation.pages.front()),
                     .title = tr("assistant.go_to_page", {{"n", citation.pages.front()}})});
  }
  const Element words = SelectableText{
      .id = fmt::format("assistant-text-{}-{}", exchange.number, number),
      .text = shown.text,
      .looks = std::move(looks),
      .links = std::move(links),
      .on_link =
          [on_page = on_page](const auto& link, Window&) {
            on_page(static_cast<uint32_t>(std::stoul(link.target.str())) - 1);
          },
      .link_tip = [](const auto& link, Window& window) { return ui::Tip{link.title}(window); }};
  if (!shown.is_item) return words;
  return row()
      .align_items(Align::Start)
      .gap(8)
      .child(row().height(19).child(
          div().size(4).radius(2).margin_left(4).background(ui::palette().text_muted)))
      .child(div().flex().min_width(0).child(words));
}

Element ExchangeView::answer() const {
  auto lines = column().gap(5).text(13, 19);
  size_t number = 0;
  for (std::string_view text : foundation::split(exchange.answer, '\n')) {
    if (!trimmed(text).empty()) lines.child(line(number, text));
    // Blank lines count too, though they are not drawn: a line's number is its place in the
    // answer, and its id stays the same while more text arrives below.
    ++number;
  }
  return ui_base::text_selection::together(id("reply"), lines);
}

Element ExchangeView::status() const {
  const auto muted = [](SharedString text) {
    return div().text_color(ui::palette().text_muted).child(std::move(text));
  };
  if (exchange.end != Exchange::End::None) {
    const SharedString note = note_of(exchange);
    // An empty element makes render() leave this section out.
    if (note.empty()) return {};
    auto lines = column().align_items(Align::Start).gap(8).child(muted(note));
    if (exchange.end == Exchange::End::NoText) lines.child(recognise_button());
    return lines;
  }
  auto text = column().flex().min_width(0).gap(4).child(muted(progress_text(exchange.progress)));
  // There is no bar while the model loads, combines notes or writes, as progress_value has no
  // number for these.
  if (const auto value = progress_value(exchange.progress))
    text.child(ui_component::progress::Progress{
        .id = id("progress"), .value = *value, .name = progress_text(exchange.progress)});
  return row().gap(12).child(text).child(Button{
      .id = id("stop"), .label = tr("common.stop"), .size = Size::Small, .on_click = on_stop});
}

Element ExchangeView::pages() const {
  auto line = row().wrap().gap(6).child(
      div().text(12, 16).text_color(ui::palette().text_muted).child(tr("assistant.pages")));
  // `cited` has to hold a page just once, or two buttons would share an id. The handler copies
  // on_page and the page, because it runs after this loop is done.
  for (const uint32_t page : exchange.cited)
    line.child(Button{.id = fmt::format("assistant-page-{}-{}", exchange.number, page),
                      .label = std::to_string(page),
                      .size = Size::Small,
                      .name = tr("assistant.go_to_page", {{"n", page}}),
                      .tooltip = ui::Tip{tr("assistant.go_to_page", {{"n", page}})},
                      .on_click = [on_page = on_page, page] { on_page(page - 1); }});
  return line;
}

// Serves status() for NoText and render() for the skipped pages of an answered exchange. `end`
// can't be both, so the id made from "ocr" occurs at most once in a card.
Element ExchangeView::recognise_button() const {
  return Button{.id = id("ocr"),
                .label = tr("tool.recognise"),
                .size = Size::Small,
                .on_click = on_recognise};
}

Element ExchangeView::render(Window&) const {
  const ui::Palette& colors = ui::palette();
  auto card = column()
                  .id(id("exchange"))
                  .width(full())
                  .padding(10, 12)
                  .gap(8)
                  .radius(8)
                  .background(colors.card)
                  .shadow({{.spread = 1, .color = colors.card_ring}})
                  .child(heading());
  // Tests the text and not `end`, so the answer appears with its first piece, above the progress
  // that status() draws.
  if (!exchange.answer.empty()) card.child(answer());
  if (Element now = status()) card.child(now);
  if (!exchange.cited.empty()) card.child(pages());
  // Skipped pages are held back until the answer is complete; 2 and 5 are listed as "2, 5".
  if (!exchange.skipped.empty() && exchange.end == Exchange::End::Answered)
    card.child(column()
                   .align_items(Align::Start)
                   .gap(8)
                   .child(div()
                              .text(12, 16)
                              .text_color(colors.text_muted)
                              .child(tr("assistant.skipped",
                                        {{"pages",
                                          fmt::format("{}", fmt::join(exchange.skipped, ", "))}})))
                   .child(recognise_button()));
  return card;
}

}  // namespace pdf_editor::assistant
