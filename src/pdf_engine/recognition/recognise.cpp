/*
 * Reads the text of page pictures with tesseract and gives the words back in the units of the
 * page. Each page waits for a free core, is drawn by the engine, made grey, straightened and freed
 * of leaders, then read by a child process, whose report is turned back onto the page as it is
 * shown. Several pages run side by side and share the result list and the first failure under a
 * mutex. Words that the page already has as text are taken out at the end.
 */
#include "pdf_engine/recognition/recognise.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <mutex>
#include <semaphore>
#include <thread>

#include "foundation/log.h"
#include "foundation/parallel.h"
#include "pdf_engine/engine/engine_state.h"
#include "pdf_engine/engine/page_lookup.h"
#include "pdf_engine/engine/picture_size.h"
#include "pdf_engine/engine/text_page.h"
#include "pdf_engine/recognition/leaders.h"
#include "pdf_engine/recognition/straighten.h"
#include "platform/child_process.h"

namespace pdf_editor::recognise {

using namespace engine;

namespace {

// Indexed by the value of Language, so the order has to be that of the enum.
constexpr std::string_view codes[languages] = {"eng", "deu", "fra", "spa", "hun", "slk", "ron"};

/// Reading takes a core and much memory: however many documents are read, there is one page for
/// each core.
class Turn {
 public:
  static std::optional<Turn> wait(const JobControl& job) {
    // Wakes every 50 ms while all cores are taken, so that a cancelled job does not stay in the
    // queue.
    while (!free_cores.try_acquire_for(50ms))
      if (job.is_cancelled()) return std::nullopt;
    return Turn();
  }
  // The old object loses its claim, so that the core is given back once and not twice.
  Turn(Turn&& other) noexcept : has_(std::exchange(other.has_, false)) {}
  ~Turn() {
    if (has_) free_cores.release();
  }

 private:
  Turn() = default;
  // Shared by the whole program. hardware_concurrency may answer 0 when it does not know; without
  // the 1, no page would ever get its turn.
  static inline std::counting_semaphore<> free_cores{
      std::max<std::ptrdiff_t>(1, std::thread::hardware_concurrency())};
  bool has_ = true;
};

/// A grey picture in the simplest format that there is.
std::string grey_picture(const PageBitmap& page) {
  std::string picture = fmt::format("P5\n{} {}\n255\n", page.width, page.height);
  picture.reserve(picture.size() + size_t{page.width} * page.height);
  // Four bytes a pixel, in the order blue, green, red, and one that is not used. The weights add
  // up to 256, so the shift by 8 keeps white at 255.
  for (size_t i = 0; i + 3 < page.pixels.size(); i += 4)
    picture += static_cast<char>(
        (page.pixels[i] * 29 + page.pixels[i + 1] * 150 + page.pixels[i + 2] * 77) >> 8);
  return picture;
}

Result<std::string, Failure> read_picture(const StraightPicture& picture, Language language,
                                          const JobControl& job) {
  // Cancelling is no trouble worth a line in the log. A child that does not start counts as not
  // installed, and everything else as a failure of this page.
  auto failure = [&](const platform::ChildError& error) {
    if (error.kind == platform::ChildError::Kind::Cancelled) return Err(Failure::Cancelled);
    log_warn("pdf_editor::recognise", "reading a page failed: {}", error.message);
    return Err(error.kind == platform::ChildError::Kind::NotStarted ? Failure::NotInstalled
                                                                    : Failure::Failed);
  };
  const char* layout = picture.is_upright ? "3" : "1";  // 1 finds out which way is up
  // One thread each: pages are read side by side. The window goes first.
  auto reader = platform::ChildProcess::start(
      {"env", "OMP_THREAD_LIMIT=1", "nice", "-n", "3", "tesseract", "stdin", "stdout", "-l",
       std::string(code_of(language)), "--psm", layout, "--dpi", "300", "hocr"},
      {.most_bytes = 64 << 20, .time = std::chrono::minutes(5), .job = job});
  if (!reader) return failure(reader.error());
  if (auto written = reader->write(picture.pgm); !written) return failure(written.error());
  // The end of the input tells tesseract that the picture is complete; without it, both sides
  // would wait for each other.
  reader->close_input();
  auto report = reader->read_to_end();
  if (!report) return failure(report.error());
  auto code = reader->wait();
  if (!code) return failure(code.error());
  // The child that starts is env, which exists even where tesseract does not. In that case the
  // exit code is 127, so a missing program shows here and not at the start.
  if (*code != 0) return Err(*code == 127 ? Failure::NotInstalled : Failure::Failed);
  return std::move(*report);
}

}  // namespace

std::string_view code_of(Language language) {
  return codes[static_cast<size_t>(language)];
}

// An empty list means that the program could not be started or named none of the known languages.
std::vector<Language> available_languages() {
  std::vector<Language> list;
  auto program = platform::ChildProcess::start({"tesseract", "--list-langs"},
                                               {.time = std::chrono::seconds(10)});
  if (!program) return list;
  program->close_input();
  // A line break at both ends lets a code match only as a whole line, even the first or the last:
  // "eng" is not found in "eng_old".
  const std::string names = "\n" + program->read_to_end().value_or("") + "\n";
  for (size_t i = 0; i < languages; ++i)
    if (names.find(fmt::format("\n{}\n", codes[i])) != names.npos)
      list.push_back(static_cast<Language>(i));
  return list;
}

// An empty list is taken to mean that the program is missing too. For German that gives
// "tesseract-ocr tesseract-ocr-deu", and with any language present only "tesseract-ocr-deu".
std::string missing_packages(Language language, const std::vector<Language>& available) {
  return fmt::format("{}tesseract-ocr-{}", available.empty() ? "tesseract-ocr " : "",
                     code_of(language));
}

namespace {

/// The letters that this program's headers, page numbers and watermarks have on a page as shown.
std::vector<Rect> stamped_letters(const Engine& engine, DocumentId id, const PageKey& key) {
  // Runs as a task of the engine, where the state of the document can be reached, and waits for
  // the answer. The id and key are captured by value.
  auto letters =
      engine
          .submit<std::vector<Rect>>(
              Priority::Later,
              [=](EngineState& state,
                  const EngineRequest&) -> Result<std::vector<Rect>, EngineError> {
                EngineDocument& document = *TRY(state.document(id));
                FPDF_PAGE page =
                    TRY(document.page(TRY(resolve_page(document.pages, key)).entry.engine_page));
                const PageTransform transform = TRY(page_transform(page));
                const PdfiumTextPage text = TRY(load_text(page));
                std::vector<Rect> boxes;
                FS_RECTF box;
                for (int i = 0; i < pdfium.FPDFText_CountChars(text.get()); ++i)
                  if (const auto object = pdfium.FPDFText_GetTextObject(text.get(), i);
                      object && is_stamp(object) &&
                      pdfium.FPDFText_GetLooseCharBox(text.get(), i, &box))
                    boxes.push_back(
                        to_display(transform, box.left, box.bottom, box.right, box.top));
                return boxes;
              })
          .wait();
  // If the letters cannot be had, the list is empty and recognise_page drops no word because of
  // them.
  return letters ? std::move(*letters) : std::vector<Rect>();
}

/// Letters of watermarks are large: what they lie over is not theirs.
bool is_among(const std::vector<Rect>& letters, const RecognisedWord& word) {
  // Tests a single point: half the width along the word and a quarter of its size above the
  // baseline. For a level word at 100, 200 with width 60 and size 12 that is 130, 197.
  const float along = word.width / 2, up = word.size / 4;
  const float x = word.x + word.dx * along + word.dy * up,
              y = word.y + word.dy * along - word.dx * up;
  return std::ranges::any_of(letters, [&](const Rect& box) {
    // The shorter side has to be under twice the size of the word, here 24, which leaves out large
    // letters. Sideways the box is widened by 3 at each end.
    return std::min(box.width, box.height) < 2 * word.size && x >= box.x - up &&
           x <= box.x + box.width + up && y >= box.y && y <= box.y + box.height;
  });
}

}  // namespace

// Reads one page. Until the scaling near the end, the words are in pixels of the drawn picture;
// afterwards they are in units of the page.
Result<RecognisedPage, Failure> recognise_page(const Engine& engine, DocumentId document,
                                               const PageEntry& page, Language language,
                                               const JobControl& job) {
  // Held until the function returns, so the drawing counts against the limit as well as the
  // reading.
  const auto turn = Turn::wait(job);
  if (!turn) return Err(Failure::Cancelled);
  // The same 300 is told to tesseract with --dpi, and the largest dot in leaders.cpp is measured
  // by it. They have to change together.
  const PixelSize size = picture_size(page, 300);
  const auto drawing = engine.render_page(document, {.page = page.key,
                                                     .target_width = size.width,
                                                     .target_height = size.height,
                                                     .priority = Priority::Later});
  // Others may be drawn before it.
  std::optional<Result<PageBitmap, EngineError>> drawn;
  // Looks every 50 ms whether the job was cancelled, instead of waiting for the drawing without
  // end.
  while (!drawn) {
    if (job.is_cancelled()) return Err(Failure::Cancelled);
    drawn = drawing.wait_for(50ms);
  }
  auto& picture = *drawn;
  if (!picture) {
    log_warn("pdf_editor::recognise", "a page could not be drawn to read its text: {}",
             picture.error().message());
    // A page without words, not an error: recognise_pages counts it as read, goes on with the
    // others and drops it at the end.
    return RecognisedPage{page.key, {}};
  }
  const float x_scale = page.width / static_cast<float>(picture->width);
  const float y_scale = page.height / static_cast<float>(picture->height);
  std::string grey = grey_picture(*picture);
  // Frees the large picture before the reading, which needs much memory itself. Its width and
  // height are still used below.
  picture->pixels = {};
  if (job.is_cancelled()) return Err(Failure::Cancelled);
  // Straightened first, because the search for leaders expects the dots of a row at nearly the
  // same height.
  StraightPicture straight = straighten(std::move(grey));
  straight.pgm = without_leaders(std::move(straight.pgm));
  RecognisedPage result{page.key, read_report(TRY(read_picture(straight, language, job)))};
  const float middle_x = static_cast<float>(picture->width) / 2;
  const float middle_y = static_cast<float>(picture->height) / 2;
  // The negative angle undoes what straighten did, about the middle of the picture.
  const float sine = static_cast<float>(std::sin(-straight.angle));
  const float cosine = static_cast<float>(std::cos(-straight.angle));
  for (RecognisedWord& word : result.words) {
    // Back to where it leans.
    const float x = word.x - middle_x, y = word.y - middle_y;
    // Both results need the old x and y, which is why these were copied first. The same goes for
    // dx and dy below.
    word.x = middle_x + x * cosine - y * sine, word.y = middle_y + x * sine + y * cosine;
    const float dx = word.dx, dy = word.dy;
    word.dx = dx * cosine - dy * sine, word.dy = dx * sine + dy * cosine;
    // A word that leans a little is written level about its middle: programs that read a file take
    // leaning letters for lines of their own.
    const float level_x = std::round(word.dx), level_y = std::round(word.dy);
    // Moves the start so that the middle of the word stays where it is. With dy at 0.03 and a
    // width of 200, y changes by 3 pixels.
    word.x += (word.dx - level_x) * word.width / 2, word.y += (word.dy - level_y) * word.width / 2;
    word.dx = level_x, word.dy = level_y;
    // Scaling comes after turning: the two scales may differ a little, and a turn is only right
    // while both axes have the same unit.
    word.x *= x_scale, word.y *= y_scale;
    // The width runs along the word, so a word that goes up or down the page takes the scale of y.
    word.width *= std::abs(word.dx) > 0.5f ? x_scale : y_scale;
    word.size *= y_scale;
    // This program writes other letters than Romanians do.
    if (language == Language::Romanian)
      for (auto [from, to] : {std::pair("ţ", "ț"), {"Ţ", "Ț"}, {"ş", "ș"}, {"Ş", "Ș"}})
        for (size_t at = 0; (at = word.text.find(from, at)) != std::string::npos; at += 2)
          word.text.replace(at, 2, to);
  }
  // Has to follow the scaling, as the boxes of these letters are in the units of the page as
  // shown.
  const std::vector<Rect> stamped = stamped_letters(engine, document, page.key);
  std::erase_if(result.words, [&](const auto& word) { return is_among(stamped, word); });
  return result;
}

Result<std::vector<RecognisedPage>, Failure> recognise_pages(const Engine& engine,
                                                             DocumentId document,
                                                             const std::vector<PageEntry>& pages,
                                                             Language language,
                                                             const JobControl& job) {
  constexpr size_t most_failed = 8;  // when nothing else could be read before
  // Has its full size from the start, so each page writes to its own place and the results keep
  // the order of the pages.
  std::vector<RecognisedPage> results(pages.size());
  std::atomic<size_t> done = 0;
  // These two, the results and the failure are touched only under the mutex while pages are read;
  // done is atomic and needs no lock.
  size_t read = 0, failed = 0;
  std::mutex mutex;
  std::optional<Failure> failure;
  for_each_parallel(pages.size(), [&](size_t i) {
    {
      std::lock_guard lock(mutex);
      // After a failure no further page is begun; those already running come to their end.
      if (failure) return;
    }
    auto page = recognise_page(engine, document, pages[i], language, job);
    {
      std::lock_guard lock(mutex);
      // Cancelled and NotInstalled concern every page, so they end the work at once. A page that
      // merely failed is counted, and only the eighth such page stops everything, provided that
      // none has been read by then.
      if (page) {
        results[i] = std::move(*page);
        ++read;
      } else if (page.error() != Failure::Failed || (++failed >= most_failed && read == 0)) {
        // The first failure is the one reported.
        if (!failure) failure = page.error();
      }
    }
    job.report(static_cast<float>(++done) / static_cast<float>(pages.size()));
  });
  // Covers lists too short for the limit: three pages that all fail are still a failure, not an
  // empty result.
  if (!failure && read == 0 && failed > 0) failure = Failure::Failed;
  if (failure) return Err(*failure);
  // Also removes the empty entries that failed pages left behind, so with at least one page read,
  // the others are simply absent.
  std::erase_if(results, [](const RecognisedPage& page) { return page.words.empty(); });
  return results;
}

namespace {

/// The reader may miss the blank between two words, and places a digit that stands alone half
/// beside itself.
bool has_word(const PageText& page, const RecognisedWord& word) {
  // The tolerance to both sides, a third of the size: 4 for a word of size 12.
  const float aside = word.size / 3;
  std::string there;
  for (size_t i = 0; i < page.chars.size(); ++i) {
    const auto& [box, letter] = page.chars[i];
    if (box.width <= 0 || box.height <= 0 || letter == ' ') continue;
    // The middle of the letter, measured from the start of the word.
    const float x = box.x + box.width / 2 - word.x, y = box.y + box.height / 2 - word.y;
    // Turned into the direction of the word, with up positive above the baseline. For a level word
    // at 100, 200, a letter with its middle at 130, 196 has along 30 and up 4. With width 60 and
    // size 12, along may run from -4 to 64 and up from -6 to 12.
    const float along = x * word.dx + y * word.dy, up = x * word.dy - y * word.dx;
    if (along >= -aside && along <= word.width + aside && up >= -word.size / 2 && up <= word.size)
      there += page.text_between(i, i + 1);
  }
  return there.find(word.text) != there.npos;  // perhaps among letters of its neighbours
}

}  // namespace

// Reads the pages and keeps only words that their text does not have yet, so that nothing is
// written twice.
Result<std::vector<RecognisedPage>, Failure> recognise_missing_text(
    const Engine& engine, DocumentId document, const std::vector<PageEntry>& pages,
    Language language, const JobControl& job) {
  auto read = TRY(recognise_pages(engine, document, pages, language, job));
  // A page whose text cannot be fetched keeps all its words.
  for (RecognisedPage& page : read)
    if (const auto text = engine.page_text(document, page.page).wait())
      std::erase_if(page.words, [&](const auto& word) { return has_word(*text, word); });
  // Pages that lost all their words go too, so an empty list tells the caller that there is
  // nothing to add.
  std::erase_if(read, [](const RecognisedPage& page) { return page.words.empty(); });
  return read;
}

}  // namespace pdf_editor::recognise
