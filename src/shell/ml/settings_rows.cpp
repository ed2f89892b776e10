/*
 * Builds the settings rows about models: state and button for each model, a switch for the
 * graphics card, and credits. Each call makes the rows anew from the manifest, the downloads and
 * the files on disk, so they keep no state of their own. Buttons act through downloads().update(),
 * while the switch sets a value in memory and saves it for the next run.
 */
#include "shell/ml/settings_rows.h"

#include <atomic>

#include "foundation/json.h"
#include "foundation/texts.h"
#include "framework/app.h"
#include "shell/ml/downloads.h"
#include "shell/ml/model_texts.h"
#include "shell/state_files.h"
#include "ui/icon_button.h"
#include "ui_component/button.h"

namespace shell::ml {

using settings::Row;
using ui_component::button::Button;

namespace {

const char* settings_file = "models.json";  // of the data folder

bool read_graphics_card() {
  const auto settings = foundation::parse_json(read_state_file(settings_file));
  // Only an explicit false turns the card off; a text that does not parse, is no object or lacks
  // "gpu" leaves it on.
  return !settings || !settings->is_object() || settings->value("gpu", Json(true)) != false;
}

std::atomic<bool>& graphics_card() {
  // The file is read once, at the first call. Being atomic, the value can be read on one thread
  // while the switch sets it on another.
  static std::atomic<bool> is_used = read_graphics_card();
  return is_used;
}

Row model_row(const Model& model) {
  auto row = [&](SharedString state, framework::Element control) {
    return Row{.label = model_name(model.id),
               .help = fmt::format("{} {}", model_about(model.id), state),
               .control = std::move(control)};
  };
  // The action is part of the id, as in "model-delete-assistant". The click keeps its own copy of
  // the model's id, since it comes long after this call has returned.
  auto button = [&](const char* action, SharedString label, auto run) {
    return Button{.id = fmt::format("model-{}-{}", action, model.id),
                  .label = label,
                  .size = ui_component::button::Size::Small,
                  .name = fmt::format("{}: {}", label, model_name(model.id)),
                  .on_click = [id = model.id, run] {
                    downloads().update([&](Downloads& it) { run(it, id); });
                  }};
  };
  // The order of the cases matters: a download under way comes before files on disk, and a failure
  // is looked at last, so a model that is there does not show an old one.
  if (!manifest().is_for_this_computer(model)) return row(tr("models.unavailable"), {});
  const auto size = foundation::size_text(manifest().download_size(model));
  if (const auto progress = downloads()->progress(model.id))
    return row(tr("models.downloading", {{"n", static_cast<int>(*progress * 100)}}),
               button("cancel", tr("common.cancel"),
                      [](Downloads& it, const std::string& id) { it.cancel(id); }));
  if (is_downloaded(model.id))
    return row(tr("models.downloaded", {{"size", size}}),
               button("delete", tr("models.delete"),
                      [](Downloads& it, const std::string& id) { it.remove(id); }));
  // As progress() gave nothing above, a status found here stands for a failure. The same button
  // then tries again.
  const Downloads::Status* failed = downloads()->status(model.id);
  return row(failed ? failed->failure_text() : tr("models.not_downloaded", {{"size", size}}),
             button("download", tr("models.download"), [](Downloads& it, const std::string& id) {
               it.start(id, framework::app().active_window());
             }));
}

/// "https://example.org/maker/model" is told as "maker/model".
std::string project_name(const std::string& address) {
  // In the example "//" is at 6, the search from 8 finds the slash at 19, and the rest starts at
  // 20. Without "//" the sum wraps round, which does no harm because the first test below returns
  // the address whole.
  const size_t host = address.find("//"), path = address.find('/', host + 2);
  return host == address.npos || path == address.npos ? address : address.substr(path + 1);
}

}  // namespace

std::vector<Row> settings_rows() {
  std::vector<Row> rows;
  for (const Model& model : manifest().models) rows.push_back(model_row(model));
  if (manifest().find("assistant")) {
    rows.push_back(settings::switch_row(
        "models-gpu", tr("models.graphics_card"), tr("models.graphics_card_help"),
        uses_graphics_card(), [](bool on, framework::Window& window) {
          // Set before the refresh, so that rows built after it read the new value.
          graphics_card() = on;
          save_state_file(settings_file, foundation::write_json({{"gpu", on}}));
          window.refresh();
        }));
    rows.back().card = SharedString();
  }
  return rows;
}

std::vector<Row> credit_rows() {
  std::vector<Row> rows;
  // The label of the project is shortened, but the tip and the click use the full address.
  for (const Model& model : manifest().models)
    rows.push_back(
        {.label = model_name(model.id),
         .help = tr("models.credit",
                    {{"project", project_name(model.project)}, {"licence", model.weights_licence}}),
         .control = ui::widgets::IconButton{.id = "credit-" + model.id,
                                            .icon = "icons/external-link.svg",
                                            .tip = ui::Tip{SharedString(model.project)},
                                            .on_click = [address = model.project] {
                                              framework::app().platform().open_address(address);
                                            }}});
  // The heading goes on the first row only; front() of an empty list would be undefined.
  if (!rows.empty()) rows.front().card = tr("models.credits");
  return rows;
}

bool uses_graphics_card() {
  return graphics_card();
}

}  // namespace shell::ml
