#include "pdf_engine/export/office_package.h"

#include <zip.h>

#include <deque>
#include <memory>

#include "foundation/utf8.h"
#include "pdf_engine/export/deflated_text.h"

namespace pdf_editor::exports {

void OfficePackage::add_xml(std::string name, std::string_view xml) {
  std::string bytes = "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\n";
  bytes += xml;
  parts_.push_back({std::move(name), std::move(bytes), false});
}

void OfficePackage::add_picture(std::string name, std::string bytes) {
  parts_.push_back({std::move(name), std::move(bytes), true});
}

Result<std::string, std::string> OfficePackage::pack() const {
  zip_error_t error;
  zip_error_init(&error);
  const auto failed = [&] { return Err(std::string(zip_error_strerror(&error))); };
  // The archive is written into `target`, which has to live on when it is closed.
  const std::unique_ptr<zip_source_t, decltype(&zip_source_free)> target(
      zip_source_buffer_create(nullptr, 0, 0, &error), zip_source_free);
  if (!target) return failed();
  std::deque<DeflatedText> texts;  // read when the archive is closed
  std::unique_ptr<zip_t, decltype(&zip_discard)> archive(
      zip_open_from_source(target.get(), ZIP_TRUNCATE, &error), zip_discard);
  if (!archive) return failed();
  zip_source_keep(target.get());
  for (const Part& part : parts_) {
    zip_source_t* source =
        part.is_packed ? zip_source_buffer(archive.get(), part.bytes.data(), part.bytes.size(), 0)
                       : texts.emplace_back(part.bytes).source(&error);
    const zip_int64_t index =
        source ? zip_file_add(archive.get(), part.name.c_str(), source, ZIP_FL_ENC_UTF_8) : -1;
    if (index < 0) {
      if (source) zip_source_free(source);
      return Err(std::string(zip_strerror(archive.get())));
    }
    constexpr zip_uint16_t first_of_1980 = 1 << 5 | 1;
    const auto entry = static_cast<zip_uint64_t>(index);
    zip_file_set_dostime(archive.get(), entry, 0, first_of_1980, 0);
    zip_set_file_compression(archive.get(), entry, part.is_packed ? ZIP_CM_STORE : ZIP_CM_DEFLATE,
                             0);
  }
  if (zip_close(archive.get()) != 0) return Err(std::string(zip_strerror(archive.get())));
  (void)archive.release();  // closing has freed it

  zip_stat_t facts;
  if (zip_source_stat(target.get(), &facts) != 0 || zip_source_open(target.get()) != 0)
    return Err(std::string("the archive could not be read"));
  std::string bytes(facts.size, '\0');
  const zip_int64_t size = zip_source_read(target.get(), bytes.data(), bytes.size());
  zip_source_close(target.get());
  if (size != static_cast<zip_int64_t>(bytes.size()))
    return Err(std::string("the archive could not be read"));
  return bytes;
}

bool fits_xml(char32_t code) {
  return (code >= 0x20 || code == '\t') && code != 0xfffe && code != 0xffff;
}

std::string escaped(std::string_view text) {
  std::string result;
  result.reserve(text.size());
  while (!text.empty()) {
    const uint32_t code = take_character(text);
    if (code == '"')
      result += "&quot;";
    else if (code == '&')
      result += "&amp;";
    else if (code == '<')
      result += "&lt;";
    else if (code == '>')
      result += "&gt;";
    else if (fits_xml(code))
      add_character(result, code);
  }
  return result;
}

std::string core_properties(std::string_view title) {
  return "<cp:coreProperties "
         "xmlns:cp=\"http://schemas.openxmlformats.org/package/2006/metadata/core-properties\" "
         "xmlns:dc=\"http://purl.org/dc/elements/1.1/\"><dc:title>" +
         escaped(title) + "</dc:title></cp:coreProperties>";
}

}  // namespace pdf_editor::exports
