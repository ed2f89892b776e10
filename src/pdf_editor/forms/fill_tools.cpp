#include "pdf_editor/actions/actions.h"
#include "pdf_editor/forms/form_layer.h"
#include "pdf_editor/preferences/preferences.h"
#include "pdf_editor/tool/tool_host.h"
#include "ui/notice.h"

// The commands that fill in a form, as menus and panels list them.

namespace pdf_editor::forms {

extern const tool::ToolType fill_and_sign, fill_from_history;

const tool::ToolType fill_and_sign{
    .title = "tool.fill_and_sign"_text,
    .description = "tool.fill_and_sign_about"_text,
    .icon = "icons/signature.svg",
    .needs = {},
    .action = ::pdf::FillAndSign{},
    .run = [](const tool::ToolContext& context) {
      if (auto layer = context.host->layer<FormLayer>())
        layer.update([&](FormLayer& it) { it.offer_filling(context.window); });
    }};

const tool::ToolType fill_from_history{
    .title = "forms.from_history"_text,
    .icon = "icons/list-restart.svg",
    .needs = {},
    .is_wanted = [] { return preferences::current().form_history; },
    .action = ::pdf::FillFromHistory{},
    .run =
        [](const tool::ToolContext& context) {
          auto layer = context.host->layer<FormLayer>();
          if (!layer) return;
          if (layer->values_from_history().empty())
            ui::Notice::show({.text = tr("forms.nothing_earlier"),
                              .window = framework::WindowHandle(context.window.id())});
          else
            layer.update([](FormLayer& it) { it.fill_from_history(); });
        }};

}  // namespace pdf_editor::forms
