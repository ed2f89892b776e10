#include "pdf_engine/content/drawn_above.h"

#include <fmt/format.h>

#include "pdf_engine/content/analysis.h"
#include "pdf_engine/pdf/page_tree.h"
#include "pdf_engine/pdf/write.h"

namespace pdf_editor::content {

using pdf::Object;
using pdf::Reference;
using pdf::SourceBytes;

std::vector<Reference> content_streams(const pdf::Reader& reader, Reference page) {
  auto object = reader.get_object(page);
  const Object* contents =
      object && object->dictionary() ? object->dictionary()->get("Contents") : nullptr;
  if (!contents) return {};
  if (auto list = pdf::references_of(reader, *contents)) return *list;
  return contents->reference() ? std::vector{*contents->reference()} : std::vector<Reference>();
}

std::string contents_with(pdf::update::IncrementalUpdate& update, Reference page,
                          std::string_view operators) {
  // The content may leave its coordinates and colours changed, and even states open.
  const pdf::Reader& reader = update.reader();
  auto present = content_streams(reader, page);
  std::string content;
  for (Reference stream : present) {
    auto object = reader.get_object(stream);
    if (auto data = object ? reader.stream_data(*object)
                           : Result<SourceBytes, pdf::ReadError>(SourceBytes()))
      content.append(data->view()).append("\n");
  }
  auto tokens = lexer::tokenize(content);
  auto state = tokens ? analysis::analyse_objects(*tokens) : std::nullopt;
  int missing = state ? -state->min_depth : 0, open = state ? state->final_depth + missing : 0;
  auto repeated = [](std::string_view word, int times) {
    std::string text;
    for (int i = 0; i < times; ++i) text += word;
    return text;
  };
  auto add_content = [&](std::string text) {
    return update.add_stream("", SourceBytes::own(std::move(text)));
  };
  present.insert(present.begin(), add_content(repeated("q ", missing + 1)));
  present.push_back(
      add_content(fmt::format("\n{}{}q {} Q\n", state && state->open_text ? "ET " : "",
                              repeated("Q ", open + 1), operators)));
  std::string list;
  for (Reference stream : present)
    list += (list.empty() ? "" : " ") + pdf::write::write_reference(stream);
  return "[" + list + "]";
}

}  // namespace pdf_editor::content
