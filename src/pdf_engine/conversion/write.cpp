#include <fmt/format.h>

#include <cmath>
#include <numbers>

#include "foundation/trim.h"
#include "pdf_engine/conversion/convert.h"
#include "pdf_engine/conversion/page_items.h"
#include "pdf_engine/pdf/stream_filter.h"
#include "pdf_engine/pdf/write.h"
#include "pdf_engine/save/rewrite.h"

namespace pdf_editor::convert {
namespace {

using pdf::ObjectText;
using pdf::Reference;
using pdf::SourceBytes;
using pdf::write::fmt_number;
using pdf::write::write_reference;

std::string color_of(const Color& color, std::string_view operation) {
  return fmt::format("{} {} {} {} ", fmt_number(color[0]), fmt_number(color[1]),
                     fmt_number(color[2]), operation);
}

class Writer {
 public:
  Writer(pdf::update::IncrementalUpdate& update, Fonts& fonts) : update_(update), fonts_(fonts) {}

  std::string content(const std::vector<Item>& items) {
    std::string text;
    for (const Item& item : items) {
      if (const auto* fill = std::get_if<FillItem>(&item))
        text += color_of(fill->color, "rg") +
                fmt::format("{} {} {} {} re f\n", fmt_number(fill->x),
                            fmt_number(page_height - fill->y - fill->height),
                            fmt_number(fill->width), fmt_number(fill->height));
      if (const auto* line = std::get_if<LineItem>(&item))
        text += color_of(line->color, "RG") +
                fmt::format("{} w {} {} m {} {} l S\n", fmt_number(line->width),
                            fmt_number(line->x1), fmt_number(page_height - line->y1),
                            fmt_number(line->x2), fmt_number(page_height - line->y2));
      if (const auto* image = std::get_if<ImageItem>(&item)) text += image_operators(*image);
      if (const auto* words = std::get_if<TextItem>(&item)) text += text_operators(*words);
    }
    return text;
  }

  static std::string image_operators(const ImageItem& image) {
    const float x = image.x, y = page_height - image.y - image.height;
    const auto [left, top, right, bottom] = image.crop;
    const float width = image.width / (1 - left - right),
                height = image.height / (1 - top - bottom);
    std::string text = "q ";
    if (image.degrees != 0 || image.mirrored) {
      const float angle = image.degrees * std::numbers::pi_v<float> / 180;
      const float cos = std::cos(angle), sin = std::sin(angle), side = image.mirrored ? -1.f : 1.f;
      const float middle_x = x + image.width / 2, middle_y = y + image.height / 2;
      text += fmt::format("{} {} {} {} {} {} cm 1 0 0 1 {} {} cm ", fmt_number(side * cos),
                          fmt_number(-side * sin), fmt_number(sin), fmt_number(cos),
                          fmt_number(middle_x), fmt_number(middle_y), fmt_number(-middle_x),
                          fmt_number(-middle_y));
    }
    if (image.crop != Crop())
      text += fmt::format("{} {} {} {} re W n ", fmt_number(x), fmt_number(y),
                          fmt_number(image.width), fmt_number(image.height));
    return text + fmt::format("{} 0 0 {} {} {} cm /I{} Do Q\n", fmt_number(width),
                              fmt_number(height), fmt_number(x - left * width),
                              fmt_number(y - bottom * height), image.image);
  }

  std::string links(const std::vector<Item>& items) {
    std::string list;
    for (const Item& item : items)
      if (const auto* link = std::get_if<LinkItem>(&item)) {
        ObjectText text(
            fmt::format("<< /Type /Annot /Subtype /Link /Border [0 0 0] /Rect [{} {} {} {}] /A << "
                        "/S /URI /URI ",
                        fmt_number(link->x), fmt_number(page_height - link->y - link->height),
                        fmt_number(link->x + link->width), fmt_number(page_height - link->y)));
        text.string(link->address).literal(" >> >>");
        list += write_reference(update_.add_object(text)) + " ";
      }
    return list;
  }

 private:
  std::string text_operators(const TextItem& item) {
    return color_of(item.color, "rg") +
           fmt::format(
               "BT /F{} {} Tf {} {} Td {}ET\n", item.font, fmt_number(item.size),
               fmt_number(item.x), fmt_number(page_height - item.y),
               fonts_.show(item.text, item.leftwards, item.font, item.size, item.word_spacing));
  }

  pdf::update::IncrementalUpdate& update_;
  Fonts& fonts_;
};

}  // namespace

Result<SourceBytes, Failure> write_converted(const Document& document) {
  // An empty document that everything is added to.
  const std::string_view empty =
      "%PDF-1.7\n1 0 obj\n<< /Type /Catalog /Pages 2 0 R >>\nendobj\n"
      "2 0 obj\n<< /Type /Pages /Kids [] /Count 0 >>\nendobj\n"
      "xref\n0 3\n0000000000 65535 f\r\n0000000009 00000 n\r\n0000000058 00000 n\r\n"
      "trailer\n<< /Size 3 /Root 1 0 R >>\nstartxref\n110\n%%EOF\n";
  auto reader = pdf::Reader::open(SourceBytes::own(std::string(empty)), {});
  auto update = reader
                    ? pdf::update::IncrementalUpdate::open(*reader)
                    : Result<pdf::update::IncrementalUpdate, pdf::ReadError>(Err(reader.error()));
  if (!update) return Err(Failure::Damaged);

  Fonts fonts(language_of(document.blocks));
  const auto pages = lay_out(document, fonts, *update);
  if (!pages) return Err(Failure::TooLarge);

  Writer writer(*update, fonts);
  std::vector<std::string> contents, links, kids;
  for (const auto& page : pages->pages) {
    contents.push_back(writer.content(page));
    links.push_back(writer.links(page));
  }
  std::string resources = "<< /Font << ";
  for (size_t i = 0; i < fonts.count(); ++i)
    if (std::ranges::any_of(contents, [&](const std::string& text) {
          return text.find(fmt::format("/F{} ", i)) != text.npos;
        })) {
      auto font = fonts.write(i, *update);
      if (!font) return Err(Failure::Damaged);
      resources += fmt::format("/F{} {} ", i, *font);
    }
  resources += ">> /XObject << ";
  for (size_t i = 0; i < pages->images.size(); ++i)
    resources += fmt::format("/I{} {} ", i, write_reference(pages->images[i]));
  const Reference shared = update->add_object(resources + ">> >>");
  for (size_t i = 0; i < contents.size(); ++i) {
    const Reference content =
        update->add_stream("/Filter /FlateDecode", SourceBytes::own(pdf::deflate(contents[i])));
    kids.push_back(write_reference(update->add_object(fmt::format(
        "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 {} {}] /Resources {} /Contents {}{} >>",
        page_width, page_height, write_reference(shared), write_reference(content),
        links[i].empty() ? "" : fmt::format(" /Annots [{}]", links[i])))));
  }
  update->set_array({2, 0}, {"Kids"}, kids);
  update->set_value({2, 0}, {"Count"}, std::to_string(kids.size()));
  if (const auto title = foundation::trimmed(document.title); !title.empty())
    update->set_info(update->add_object(ObjectText("<< /Title ").text(title).literal(" >>")));

  auto written = std::move(*update).finish();
  if (!written) return Err(Failure::Damaged);
  auto complete = pdf::Reader::open(SourceBytes::own(written->bytes.to_string()), {});
  auto file = complete ? pdf::save::rewrite(*complete)
                       : Result<pdf::ByteChain, pdf::save::RewriteError>(
                             Err(pdf::save::unreadable_because(complete.error())));
  if (!file) return Err(Failure::Damaged);
  return SourceBytes::own(file->to_string());
}

}  // namespace pdf_editor::convert
