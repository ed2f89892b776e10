/*
 * Shows the signatures of the viewer's document and how each was judged. The reports are read from
 * the document at every draw and not copied, so a change there needs no more than a notify().
 * verdict_of() turns a report's status into title, text, icon, colour and severity. render()
 * builds the entries from that, and worst_icon() picks by severity the one shield that the sign
 * tool shows beside its folded list.
 */
#include "pdf_editor/sign/signature_list.h"

#include <algorithm>

#include "foundation/texts.h"
#include "pdf_editor/sign/panel.h"
#include "ui/palette.h"
#include "ui/panel_texts.h"
#include "ui_component/button.h"
#include "ui_component/icon.h"

namespace pdf_editor::sign {

using namespace framework;
using viewer::PdfViewer;

namespace {

/// How a verdict is told. Each has its own shield: colours alone are not enough.
struct Verdict {
  foundation::TextKey title, about;
  const char* icon;
  // A pointer to a member and not a colour: the table below is static and would otherwise hold on
  // to the colours of its first use, whatever palette is current when an entry is drawn.
  Hsla ui::Palette::*color;
  // Only the order counts, for worst_icon().
  int severity;
};

// The status is the index, so the rows must stand in the order of SignatureStatus, with one for
// each value; a status without a row would read past the end. The two rows of severity 3 share
// their shield and colour, so worst_icon() looks the same whichever of them it finds first.
const Verdict& verdict_of(SignatureStatus status) {
  static const Verdict verdicts[] = {
      {"signatures.valid"_text, "signatures.valid_about"_text, "shield-check",
       &ui::Palette::success, 0},
      {"signatures.changed"_text, "signatures.added_about"_text, "shield-alert",
       &ui::Palette::warning, 1},
      {"signatures.changed"_text, "signatures.altered_about"_text, "shield-x", &ui::Palette::danger,
       3},
      {"signatures.broken"_text, "signatures.broken_about"_text, "shield-x", &ui::Palette::danger,
       3},
      {"signatures.unsupported"_text, "signatures.unsupported_about"_text, "shield-question-mark",
       &ui::Palette::text_muted, 2},
  };
  return verdicts[static_cast<size_t>(status)];
}

Element icon_of(const Verdict& verdict) {
  return ui_component::make_icon(verdict.icon).text_color(ui::palette().*verdict.color);
}

// A report may come without a signer's name; the entry then shows a general text and not a gap.
SharedString signer_of(const SignatureReport& report) {
  const std::string signer = report.signer();
  return signer.empty() ? tr("notice.unknown_signer") : SharedString(signer);
}

SharedString chain_text(const ChainResult& chain) {
  switch (chain.kind) {
    case ChainResult::Kind::SelfSigned:
      return tr("signatures.chain_self");
    case ChainResult::Kind::Root:
      return tr("signatures.chain_root", {{"root", chain.name}});
    case ChainResult::Kind::MissingIssuer:
      return tr("signatures.chain_missing");
    case ChainResult::Kind::BrokenChain:
      return tr("signatures.chain_broken");
  }
  // Reached only by a kind that has no case above; its line is then empty.
  return {};
}

using Lines = std::vector<SharedString>;

/// When it was signed, and what the signer said about it.
Lines signing_lines(const SignatureReport& report) {
  // Only what the report holds becomes a line. The result may therefore be empty, and entry() then
  // draws no paragraph for it.
  Lines lines;
  if (report.document_timestamp) lines.push_back(tr("signatures.document_timestamp"));
  if (report.signing_time)
    lines.push_back(tr("signatures.time", {{"time", time_text(*report.signing_time)}}));
  // A stamp that could not be verified is told without its time and authority, as nothing vouches
  // for them then.
  if (const auto& stamp = report.timestamp)
    lines.push_back(stamp->verified ? tr("signatures.timestamp", {{"time", time_text(stamp->time)},
                                                                  {"authority", stamp->authority}})
                                    : tr("signatures.timestamp_failed"));
  // The same texts that SignTool::request() puts into the look on the page, so both read alike.
  if (report.reason) lines.push_back(tr("sign.look_reason", {{"reason", *report.reason}}));
  if (report.location) lines.push_back(tr("sign.look_location", {{"location", *report.location}}));
  return lines;
}

Lines certificate_lines(const SignatureReport& report) {
  Lines lines;
  if (const auto& certificate = report.certificate) {
    lines.push_back(tr("sign.issued_by", {{"issuer", certificate->issuer_name}}));
    lines.push_back(tr("sign.valid_between", {{"from", date_text(certificate->not_before)},
                                              {"to", date_text(certificate->not_after)}}));
  }
  // Only a definite no adds this line.
  if (report.valid_at_signing_time == false) lines.push_back(tr("signatures.not_valid_then"));
  if (report.chain) lines.push_back(chain_text(*report.chain));
  return lines;
}

// Brings its own line on top to set it off from what stands before it in the entry. Without any
// text that line would stand alone, so the caller skips empty lists.
Element paragraph(const Lines& lines) {
  auto text = column()
                  .align_items(Align::Stretch)
                  .padding_top(8)
                  .gap(4)
                  .border_top(1)
                  .border_color(ui::palette().line)
                  .text(12, 16)
                  .text_color(ui::palette().text_secondary);
  for (const SharedString& line : lines) text.child(div().child(line));
  return text;
}

}  // namespace

SignatureList::SignatureList(Entity<PdfViewer> viewer) : viewer_(std::move(viewer)) {
  // Goes through viewer_, as the parameter has been moved from. SignTool observes this list in
  // turn, so its row with the count and the icon is drawn again as well.
  observe(viewer_->document(), [this] { notify(); });
}

const document::Document::Signatures& SignatureList::reports() const {
  return viewer_->document()->signatures();
}

Element SignatureList::worst_icon() const {
  const auto severity = [](const SignatureReport& report) {
    return verdict_of(report.status).severity;
  };
  // The result of max_element is dereferenced below, which needs at least one report. With
  // severities 0, 2 and 1 the second report gives the icon; among equals it is the first.
  if (!reports() || reports()->empty()) return {};
  return icon_of(verdict_of(std::ranges::max_element(*reports(), {}, severity)->status));
}

Element SignatureList::entry(const SignatureReport& report, size_t index) const {
  const ui::Palette& colors = ui::palette();
  const Verdict& verdict = verdict_of(report.status);
  auto text =
      column()
          .flex()
          .min_width(0)
          .align_items(Align::Stretch)
          .gap(8)
          .child(column()
                     .align_items(Align::Stretch)
                     .gap(2)
                     .child(div()
                                .font_weight(600)
                                .text_color(colors.*verdict.color)
                                .child(tr(verdict.title)))
                     .child(div().child(tr("signatures.signed_by", {{"name", signer_of(report)}}))))
          .child(div().text(12, 16).text_color(colors.text_secondary).child(tr(verdict.about)));
  // First what the signer and the time stamp say, then what the certificate says, each as a
  // paragraph of its own.
  for (const Lines& lines : {signing_lines(report), certificate_lines(report)})
    if (!lines.empty()) text.child(paragraph(lines));
  // The handler outlives this draw, so it takes the viewer and the page by value: the report may
  // be gone before the click. The index keeps the buttons' ids apart.
  if (report.page)
    text.child(row().child(ui_component::button::Button{
        .id = {"signature-go", index},
        .label = tr("signatures.show"),
        .size = ui_component::button::Size::Small,
        .on_click = [viewer = viewer_, page = *report.page] {
          viewer.update([&](PdfViewer& it) { it.scroll_to_page(page); });
        }}));
  auto box = row()
                 .id({"signature", index})
                 .padding(10, 8)
                 .gap(8)
                 .align_items(Align::Start)
                 .role(Role::ListItem)
                 .child(icon_of(verdict))
                 .child(text);
  // The lines stand between the entries, so the first one, with index 0, has none above it.
  return index ? box.border_top(1).border_color(colors.line) : box;
}

Element SignatureList::render(Window&) {
  auto list = column().align_items(Align::Stretch).gap(8);
  // Three cases in this order, since the later ones look into the reports: none yet while the
  // check runs, an empty list, and one with entries.
  if (!reports()) {
    list.child(busy(tr("signatures.checking")));
  } else if (reports()->empty()) {
    list.child(ui::panel::note(tr("signatures.none")));
  } else {
    auto cards = card().role(Role::List);
    for (size_t i = 0; i < reports()->size(); ++i) cards.child(entry((*reports())[i], i));
    // Beside another verdict, what was checked would read as one of its own.
    const bool all_hold = std::ranges::all_of(
        *reports(), [](const auto& it) { return it.status == SignatureStatus::Valid; });
    list.child(cards).child(ui::panel::note(
        tr(all_hold ? "signatures.scope"_text : "signatures.scope_unchecked"_text)));
  }
  // Independent of the cases above: with unsaved changes the note also stands below an empty list
  // or a running check.
  if (viewer_->document()->is_unsaved()) list.child(ui::panel::note(tr("signatures.as_saved")));
  return list;
}

}  // namespace pdf_editor::sign
