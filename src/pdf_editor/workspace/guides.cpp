#include <algorithm>

#include "foundation/split.h"
#include "foundation/texts.h"
#include "pdf_editor/workspace/start_source.h"
#include "pdf_editor/workspace/tools.h"
#include "pdf_editor/workspace/workspace.h"
#include "shell/home/samples.h"
#include "ui/notice.h"

// The guides of the start screen.

namespace pdf_editor::workspace {

using foundation::TextKey;
using shell::home::Sample;
using shell::learn::Guide;

namespace {

struct GuideRow {
  const char* id;
  std::optional<TextKey> topic;
  TextKey title, about, text, steps, tip, search_words;
  const char* sample;  ///< to practise on; none: "Show me" is not offered
  const char* tool;    ///< that it begins with
};

constexpr std::nullopt_t kStartHere = std::nullopt;

const GuideRow guide_rows[] = {
    {"open", kStartHere, "guide.open"_text, "guide.open_about"_text, "guide.open_text"_text,
     "guide.open_steps"_text, "guide.open_tip"_text, "words.open"_text, "report", nullptr},
    {"fill-sign", kStartHere, "guide.fill_sign"_text, "guide.fill_sign_about"_text,
     "guide.fill_sign_text"_text, "guide.fill_sign_steps"_text, "guide.fill_sign_tip"_text,
     "words.fill"_text, "form", nullptr},
    {"annotate", kStartHere, "guide.annotate"_text, "guide.annotate_about"_text,
     "guide.annotate_text"_text, "guide.annotate_steps"_text, "guide.annotate_tip"_text,
     "words.annotate"_text, "report", "marks::highlight"},
    {"save", kStartHere, "guide.save"_text, "guide.save_about"_text, "guide.save_text"_text,
     "guide.save_steps"_text, "guide.save_tip"_text, "words.save"_text, "leaflet", nullptr},
    {"edit-text", "tools.edit"_text, "guide.edit_text"_text, "guide.edit_text_about"_text,
     "guide.edit_text_text"_text, "guide.edit_text_steps"_text, "guide.edit_text_tip"_text,
     "words.edit"_text, "agreement", "content_edit::edit_content"},
    {"stamps", "tools.edit"_text, "guide.stamps"_text, "guide.stamps_about"_text,
     "guide.stamps_text"_text, "guide.stamps_steps"_text, "guide.stamps_tip"_text,
     "words.stamps"_text, "report", "stamps::page_numbers"},
    {"organize", "tools.organise"_text, "guide.organize"_text, "guide.organize_about"_text,
     "guide.organize_text"_text, "guide.organize_steps"_text, "guide.organize_tip"_text,
     "words.organise"_text, "report", "organizer::organizer"},
    {"combine", "tools.organise"_text, "guide.combine"_text, "guide.combine_about"_text,
     "guide.combine_text"_text, "guide.combine_steps"_text, "guide.combine_tip"_text,
     "words.merge"_text, nullptr, nullptr},
    {"compress", "tools.organise"_text, "guide.compress"_text, "guide.compress_about"_text,
     "guide.compress_text"_text, "guide.compress_steps"_text, "guide.compress_tip"_text,
     "words.compress"_text, "leaflet", "compress::compress"},
    {"compare", "tools.organise"_text, "guide.compare"_text, "guide.compare_about"_text,
     "guide.compare_text"_text, "guide.compare_steps"_text, "guide.compare_tip"_text,
     "words.compare"_text, "agreement", "compare::compare"},
    {"export", "tools.convert"_text, "guide.export"_text, "guide.export_about"_text,
     "guide.export_text"_text, "guide.export_steps"_text, "guide.export_tip"_text,
     "words.export"_text, "report", "exporting::export_pages"},
    {"ocr", "tools.convert"_text, "guide.ocr"_text, "guide.ocr_about"_text, "guide.ocr_text"_text,
     "guide.ocr_steps"_text, "guide.ocr_tip"_text, "words.recognise"_text, "scan",
     "recognise::recognise_text"},
    {"protect", "tools.protect"_text, "guide.protect"_text, "guide.protect_about"_text,
     "guide.protect_text"_text, "guide.protect_steps"_text, "guide.protect_tip"_text,
     "words.protect"_text, "invoice", "protect::protect"},
    {"redact", "tools.protect"_text, "guide.redact"_text, "guide.redact_about"_text,
     "guide.redact_text"_text, "guide.redact_steps"_text, "guide.redact_tip"_text,
     "words.redact"_text, "agreement", "redact::redact"},
};

std::vector<SharedString> lines_of(const SharedString& text) {
  const auto lines = foundation::split(text.view(), '\n');
  return {lines.begin(), lines.end()};
}

Task<void> practise(framework::WeakEntity<Workspace> workspace, Sample sample,
                    const tool::ToolType* tool, framework::WindowHandle window) {
  auto copy =
      co_await framework::app().background([sample] { return shell::home::copy_sample(sample); });
  if (!copy) {
    ui::Notice::show({.text = tr("start.sample_failed", {{"error", copy.error()}}),
                      .tone = ui::Notice::Tone::Failure,
                      .window = window});
    co_return;
  }
  auto owner = workspace.upgrade();
  if (!owner) co_return;
  auto opening = owner.update([&](Workspace& it) { return it.open_file(*copy); });
  if (!co_await std::move(opening) || !tool) co_return;
  window.update([tool](framework::Window& it) { it.dispatch(::pdf::StartTool{tool}); });
}

}  // namespace

std::vector<Guide> StartSource::guides() const {
  using Kind = Guide::Block::Kind;
  auto all_samples = samples();
  std::vector<Guide> guides;
  for (const GuideRow& row : guide_rows) {
    std::string id = row.id;
    Guide guide{.id = SharedString(id),
                .title = tr(row.title),
                .summary = tr(row.about),
                .keywords = keywords(row.search_words),
                .picture = SharedString("guides/" + id + ".svg"),
                .blocks = {{Kind::Paragraph, {tr(row.text)}},
                           {Kind::Steps, lines_of(tr(row.steps))},
                           {Kind::Tip, {tr(row.tip)}}}};
    if (row.topic) guide.topic = tr(*row.topic);
    if (row.sample) {
      auto sample = std::ranges::find(all_samples, std::string_view(row.sample),
                                      [](const Sample& it) { return it.id.view(); });
      const tool::ToolType* tool = row.tool ? find_tool(row.tool) : nullptr;
      guide.show_me = [workspace = workspace_, sample = *sample, tool](framework::Window& window) {
        framework::app()
            .spawn(practise(workspace, sample, tool, framework::WindowHandle(window.id())))
            .detach();
      };
    }
    guides.push_back(std::move(guide));
  }
  return guides;
}

}  // namespace pdf_editor::workspace
