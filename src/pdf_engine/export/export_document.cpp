#include "pdf_engine/export/export_document.h"

#include <deque>

#include "pdf_engine/engine/engine_state.h"
#include "pdf_engine/engine/saving/write_checked.h"
#include "pdf_engine/engine/text_page.h"
#include "pdf_engine/export/plain_text.h"
#include "pdf_engine/export/slides.h"
#include "pdf_engine/export/word.h"

namespace pdf_editor::exports {

using namespace engine;

namespace {

using Kind = EngineError::Kind;
using Bytes = Result<std::string, EngineError>;

/// Calls `add` with each page. The engine reads the next ones meanwhile.
template <class Request, class Add>
Result<void, EngineError> each_page(const std::vector<uint32_t>& pages, size_t ahead,
                                    const JobControl& job, Request request, Add add) {
  std::deque<decltype(request(0u))> tickets;
  size_t asked = 0;
  for (size_t i = 0; i < pages.size(); ++i) {
    for (; asked < pages.size() && asked < i + ahead; ++asked)
      tickets.push_back(request(pages[asked]));
    const auto ticket = std::move(tickets.front());
    tickets.pop_front();
    auto page = ticket.wait_for(std::chrono::milliseconds(200));
    while (!page && !job.is_cancelled()) page = ticket.wait_for(std::chrono::milliseconds(200));
    if (job.is_cancelled()) return Err(EngineError(Kind::Cancelled));
    if (!*page) {
      EngineError error = page->error();
      if (error == Kind::EngineFailed || error == Kind::TooComplex) error.number = pages[i] + 1;
      return Err(std::move(error));
    }
    TRY(add(i, std::move(**page)));
    job.report(static_cast<float>(i + 1) / static_cast<float>(pages.size()));
  }
  return {};
}

/// What `PDF properties` call the document's title.
Result<std::string, EngineError> title_of(const Engine& engine, DocumentId document) {
  return engine
      .submit<std::string>(
          Priority::Later,
          [=](EngineState& state, const EngineRequest&) -> Result<std::string, EngineError> {
            FPDF_DOCUMENT pdf = TRY(state.document(document))->pdf.document.get();
            const unsigned long size = pdfium.FPDF_GetMetaText(pdf, "Title", nullptr, 0);
            std::u16string title(size / 2, u'\0');
            pdfium.FPDF_GetMetaText(pdf, "Title", title.data(), size);
            while (title.ends_with(u'\0')) title.pop_back();
            return to_utf8(title);
          })
      .wait();
}

class Export {
 public:
  Export(const Engine& engine, DocumentId document, const ExportOptions& options,
         const JobControl& job)
      : engine_(engine),
        document_(document),
        reader_(engine, document),
        options_(options),
        job_(job) {}

  Bytes run() {
    switch (options_.format) {
      case Format::Text: {
        PlainTextWriter writer;
        TRY(read([&](size_t, PageContent page) { writer.add(std::move(page)); }));
        return writer.finish();
      }
      case Format::Word: {
        WordWriter writer;
        TRY(read([&](size_t, PageContent page) { writer.add(std::move(page)); }));
        return written(writer.finish(TRY(title_of(engine_, document_))));
      }
      case Format::Csv: {
        CsvWriter writer;
        TRY(read([&](size_t, const PageContent& page) { writer.add(page); }, WithRulings::Yes));
        return writer.finish();
      }
      case Format::Excel:
        return workbook();
      case Format::PowerPoint:
        return slides();
      case Format::Png:
      case Format::Jpeg:
        break;
    }
    return Err(EngineError(Kind::NotApplicable));
  }

 private:
  static Bytes written(Result<std::string, std::string> bytes) {
    if (!bytes) return Err(EngineError::write_failed(bytes.error()));
    return std::move(*bytes);
  }

  template <class Add>
  Result<void, EngineError> read(Add add, WithRulings rulings = WithRulings::No) {
    constexpr size_t ahead = 16;
    bool has_text = false;
    TRY(each_page(
        options_.pages, ahead, job_,
        [&](uint32_t position) { return reader_.read(position, rulings); },
        [&](size_t i, PageContent page) -> Result<void, EngineError> {
          has_text = has_text || page.has_text();
          add(i, std::move(page));
          return {};
        }));
    if (!has_text) return Err(EngineError(Kind::NoText));
    return {};
  }

  Bytes workbook() {
    std::vector<NumberedTables> pages;
    TRY(read(
        [&](size_t i, const PageContent& page) {
          pages.push_back({options_.pages[i] + 1, find_tables(page)});
        },
        WithRulings::Yes));
    std::string bytes = TRY(written(write_workbook(pages, options_.sheets)));
    if (bytes.empty()) return Err(EngineError(Kind::NoTables));
    return bytes;
  }

  Bytes slides() {
    if (options_.pages.empty()) return Err(EngineError(Kind::NotApplicable));
    constexpr size_t ahead = 4;  // pictures are large
    const DrawText text = options_.slides_with_text ? DrawText::OnlyTurned : DrawText::Yes;
    SlideWriter writer(text);
    TRY(each_page(
        options_.pages, ahead, job_,
        [&](uint32_t position) { return reader_.draw(position, text); },
        [&](size_t, DrawnPage page) -> Result<void, EngineError> {
          if (auto added = writer.add(std::move(page)); !added)
            return Err(EngineError::write_failed(added.error()));
          return {};
        }));
    return written(writer.finish(TRY(title_of(engine_, document_))));
  }

  const Engine& engine_;
  const DocumentId document_;
  const PageReader reader_;
  const ExportOptions& options_;
  const JobControl& job_;
};

}  // namespace

Result<void, EngineError> export_document(const Engine& engine, DocumentId document,
                                          const ExportOptions& options, const JobControl& job) {
  TRY(engine.check_targets({options.target}, ExistingFiles::Replace).wait());
  const std::string bytes = TRY(Export(engine, document, options, job).run());
  if (job.is_cancelled()) return Err(EngineError(Kind::Cancelled));
  return save::write_file_atomically(options.target, bytes);
}

}  // namespace pdf_editor::exports
