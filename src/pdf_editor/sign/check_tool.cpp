/*
 * Offers the signature check as a tool: opening it wraps the current viewer in a signature list,
 * drawn under a title, with a button at the end that leads on to signing. The list is built once
 * with the tool and kept, so later redraws show the same entity instead of starting a new one.
 */
#include "foundation/texts.h"
#include "pdf_editor/actions/actions.h"
#include "pdf_editor/sign/panel.h"
#include "pdf_editor/sign/sign_tool.h"
#include "ui_component/button.h"

namespace pdf_editor::sign {

using namespace framework;

namespace {

/// Shows who signed the document, and whether that is true.
class CheckTool : public tool::Tool {
 public:
  explicit CheckTool(Entity<viewer::PdfViewer> viewer)
      : signatures_(make_entity<SignatureList>(std::move(viewer))) {}

  Element render(Window&) override { return section(tr("signatures.title")).child(signatures_); }

  Element at_the_end(Window&) const override {
    return ui_component::button::Button{.id = "sign-start",
                                        .label = tr("sign.start"),
                                        .full_width = true,
                                        .on_click = [](const ClickEvent&, Window& window) {
                                          // The action carries the address of the tool type, so
                                          // `sign` must still exist when the action is handled; a
                                          // local copy would not do.
                                          window.dispatch(::pdf::StartTool{&sign});
                                        }};
  }

 private:
  Entity<SignatureList> signatures_;
};

}  // namespace

const tool::ToolType check_signatures{
    .title = "tool.check_signatures"_text,
    .description = "tool.check_signatures_about"_text,
    .search_words = "words.sign"_text,
    .icon = "icons/shield-check.svg",
    .needs = {},
    .group = tool::ToolGroup::Protect,
    .action = ::pdf::CheckSignatures{},
    .open = [](const tool::ToolContext& context) -> Entity<tool::Tool> {
      return make_entity<CheckTool>(context.viewer);
    }};

}  // namespace pdf_editor::sign
