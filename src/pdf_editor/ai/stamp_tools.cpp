#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "foundation/texts.h"
#include "foundation/time.h"
#include "foundation/trim.h"
#include "pdf_editor/ai/actions.h"
#include "pdf_editor/ai/change.h"
#include "pdf_engine/content/stamps/edits.h"
#include "shell/home/file_facts.h"

// Texts that stand on every page: the same stamps as those of the window's tools, with the same
// defaults.

namespace pdf_editor::ai {

using content::stamps::HeaderFooter;

namespace {

/// In the order of the corners.
using Places = std::array<std::string, 6>;

Checked<HeaderFooter> margin_texts(const DocumentPtr& document, const Places& texts,
                                   std::optional<float> size, uint32_t first_number,
                                   bool skip_first) {
  return HeaderFooter{
      .header_left = texts[0],
      .header_center = texts[1],
      .header_right = texts[2],
      .footer_left = texts[3],
      .footer_center = texts[4],
      .footer_right = texts[5],
      .date = shell::home::day_text(foundation::wall_now()).str(),
      .file_name = document->name().str(),
      .size = std::clamp(TRY(require_finite(size.value_or(9), "size")), 6.0f, 36.0f),
      .first_number = std::min(first_number, 1'000'000u),
      .skip_first = skip_first};
}

/// In the user's language where it has words.
std::string numbering(NumberStyle style, const std::string& number, const std::string& total) {
  switch (style) {
    case NumberStyle::Number:
      return number;
    case NumberStyle::Page:
      return tr("stamps.page", {{"n", number}}).str();
    case NumberStyle::PageOfTotal:
      return tr("stamps.page_of", {{"n", number}, {"total", total}}).str();
    case NumberStyle::Fraction:
      return number + " / " + total;
  }
  return number;
}

}  // namespace

Task<ToolReply> add_watermark(RunPtr run, WatermarkArgs args) {
  const DocumentPtr document = CO_TRY(find_document(*run, args.document));
  const std::string text = CO_TRY(require_text(args.text, "watermark text"));
  const auto colour = CO_TRY(read_colour(args.color, {0x8e, 0x8e, 0x93}));
  const float opacity = CO_TRY(require_finite(args.opacity.value_or(0.18f), "opacity"));
  content::stamps::Watermark watermark{.text = text,
                                       .opacity = std::clamp(opacity, 0.02f, 1.0f),
                                       .scale = 0.8f,
                                       .diagonal = args.diagonal.value_or(true),
                                       .colour = colour};
  co_return co_await change(run, document, {.summary = tr("ai.watermark", {{"text", text}})},
                            content::AddStamps{all_pages(document).ids, std::move(watermark)},
                            fmt::format("Added the watermark \"{}\" to every page.", text),
                            nobody_edits_pages(run, document));
}

Task<ToolReply> add_page_numbers(RunPtr run, PageNumberArgs args) {
  const DocumentPtr document = CO_TRY(find_document(*run, args.document));
  const NumberStyle style = args.style.value_or(NumberStyle::Number);
  const uint32_t first = args.first_number.value_or(1);
  Places texts;
  texts[static_cast<size_t>(args.position.value_or(Corner::BottomCenter))] =
      numbering(style, "{n}", "{N}");
  HeaderFooter numbers = CO_TRY(margin_texts(document, texts, args.size, first, args.skip_first));
  const size_t last = document->page_count() + numbers.first_number;  // one more
  const std::string example = numbering(style, std::to_string(numbers.first_number),
                                        std::to_string(last > 0 ? last - 1 : 0));
  co_return co_await change(
      run, document, {.summary = tr("ai.page_numbers", {{"example", example}})},
      content::AddStamps{all_pages(document).ids, std::move(numbers)},
      fmt::format("Added page numbers like \"{}\".", example), nobody_edits_pages(run, document));
}

Task<ToolReply> add_header_footer(RunPtr run, HeaderFooterArgs args) {
  const DocumentPtr document = CO_TRY(find_document(*run, args.document));
  Places texts;
  ChangeRequest request{.summary = tr("ai.header_footer")};
  const std::optional<std::string>* given[] = {&args.header_left,   &args.header_center,
                                               &args.header_right,  &args.footer_left,
                                               &args.footer_center, &args.footer_right};
  for (size_t i = 0; i < texts.size(); ++i) {
    if (foundation::trimmed(given[i]->value_or("")).empty()) continue;
    texts[i] = CO_TRY(require_text(**given[i], "header or footer text"));
    request.items.push_back(SharedString(texts[i]));
  }
  HeaderFooter margins = CO_TRY(margin_texts(document, texts, args.size, 1, args.skip_first));
  if (request.items.empty())
    co_return Err(invalid("Give the text of at least one header or footer place."));
  co_return co_await change(run, document, std::move(request),
                            content::AddStamps{all_pages(document).ids, std::move(margins)},
                            "Added the header and footer to every page.",
                            nobody_edits_pages(run, document));
}

}  // namespace pdf_editor::ai
