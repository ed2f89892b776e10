#include <algorithm>

#include "../engine/sample.h"
#include "pdf_engine/page_tree.h"

namespace pdf_editor::content::marks {
namespace {

using namespace engine;
using ::testing::Contains;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::Not;

std::string run(const std::string& command) {
  std::string output;
  FILE* pipe = popen((command + " 2>&1").c_str(), "r");
  char buffer[4096];
  while (size_t got = fread(buffer, 1, sizeof buffer, pipe)) output.append(buffer, got);
  EXPECT_EQ(pclose(pipe), 0) << command << "\n" << output;
  return output;
}

class Marks : public ::testing::Test {
 protected:
  Marks() : file(folder / "letter.pdf") {
    write_file(file, sample_pdf());
    open();
  }

  void open(std::optional<std::string> password = {}) {
    document = need(engine.open_document(file, password).wait());
  }
  void save() {
    document = need(engine.save(document.document).wait());
    run("qpdf --check " + file.string());
  }
  void edit(DocumentEdit change) {
    document = need(engine.apply_edit(document.document, std::move(change)).wait());
  }
  std::string refused(DocumentEdit change) {
    auto reply = engine.apply_edit(document.document, std::move(change)).wait();
    return reply ? "" : reply.error().message();
  }
  void undo() { document = need(engine.undo(document.document).wait()); }
  void redo() { document = need(engine.redo(document.document).wait()); }
  uint64_t page(size_t position) { return (*document.pages)[position].key.id; }
  std::vector<MarkEntry> marks() { return need(engine.marks(document.document).wait()); }
  MarkEntry add(size_t position, Shape shape, Colour colour = {255, 0, 0}) {
    edit(AddMarks{{{page(position), std::move(shape), colour}}});
    auto all = marks();
    return *std::ranges::max_element(all, {}, [](auto& mark) { return mark.id.object; });
  }
  /// Blue, green and red at a point of a page, as this program shows it.
  std::array<int, 3> pixel(uint32_t position, int x, int y) {
    const PageEntry& entry = (*document.pages)[position];
    auto width = static_cast<uint32_t>(entry.width), height = static_cast<uint32_t>(entry.height);
    auto picture =
        need(engine
                 .render_page(document.document,
                              {.page = position, .target_width = width, .target_height = height})
                 .wait());
    size_t at = 4 * (static_cast<size_t>(y) * width + static_cast<size_t>(x));
    return {picture.pixels[at], picture.pixels[at + 1], picture.pixels[at + 2]};
  }

  Engine engine = test_engine();
  TestFolder folder;
  std::filesystem::path file;
  DocumentSnapshot document;
};

std::vector<Shape> one_of_each() {
  auto pixels = std::make_shared<Image>(Image{.rgba = {0, 128, 0, 255}, .width = 1, .height = 1});
  return {
      Highlight{{{60, 20, 80, 20}, {60, 40, 50, 20}}},
      Underline{{{60, 70, 80, 20}}},
      StrikeOut{{{60, 100, 80, 20}}},
      TextBox{.text = "Főzés 5 € alatt", .box = {60, 130, 200, 0}, .style = {.border = Colour{}}},
      Note{"Look here", {300, 30}},
      Ink{{{{200, 20}, {220, 40}, {240, 20}}, {{250, 30}}}, 3},
      Rectangle{{200, 60, 40, 30}, 2},
      Ellipse{{250, 60, 40, 30}, 2, Colour{255, 255, 0}},
      Line{{200, 100}, {280, 120}, 2, true},
      Stamp{"GENEHMIGT", {60, 180, 120, 30}},
      Picture{pixels, {200, 180, 30, 30}},
      Signature{DrawnSignature{{{{0, 0}, {50, 20}}}, 100, 40, 2, {0, 0, 120}}, {240, 180, 50, 20}},
      Check{{300, 180, 20, 20}, Check::Style::Cross},
  };
}

TEST_F(Marks, AreWhatTheyAreInOtherPrograms) {
  AddMarks edit_all;
  for (const Shape& shape : one_of_each()) edit_all.marks.push_back({page(2), shape, {255, 0, 0}});
  edit(edit_all);
  EXPECT_EQ(document.undo, EditKind::AddMark);
  save();

  pdf::Reader reader = pdf::open_pdf(read_file(file));
  auto tree = pdf::read_page_tree(reader);
  std::vector<std::string> kinds;
  auto list = reader.resolve(*reader.get_object(tree->pages[2].page)->dictionary(), "Annots");
  for (const auto& element : *list.array())
    kinds.push_back(*reader.resolve(*reader.resolve_dictionary(element.value), "Subtype").name());
  EXPECT_THAT(kinds, ElementsAre("Highlight", "Underline", "StrikeOut", "FreeText", "Text", "Ink",
                                 "Square", "Circle", "Line", "Stamp", "Stamp", "Stamp", "Stamp"));

  EXPECT_THAT(run("pdftotext " + file.string() + " -"),
              AllOf(HasSubstr("Főzés 5 € alatt"), HasSubstr("GENEHMIGT")));
  EXPECT_THAT(run("pdffonts " + file.string()), HasSubstr("+LiberationSans"));
}

}  // namespace
}  // namespace pdf_editor::content::marks
