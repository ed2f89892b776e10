#include "pdf_engine/pdf/incremental_update.h"

#include <gmock/gmock.h>

#include "pdf_engine/small_pdf.h"

namespace pdf_editor::pdf::update {
namespace {

using ::testing::HasSubstr;
using ::testing::StartsWith;

const std::vector<std::string> document = {
    "<< /Type /Catalog /Pages 2 0 R >>",
    "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
    "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 9.0 9] >>",
    "<< /Title (Old) >>",
};
constexpr std::string_view trailer = "/Info 4 0 R /ID [<01> <02>]";

TEST(IncrementalUpdate, FollowsTheOldBytesInTheirOwnForm) {
  for (const std::string& file : {small_pdf(document, std::string(trailer)),
                                  small_compressed_pdf(document, std::string(trailer))}) {
    const Reader old = open_pdf(file);
    auto update = IncrementalUpdate::open(old);
    ASSERT_TRUE(update) << update.error().message();
    const Reference picture =
        update->add_stream("/Type /XObject", SourceBytes::borrow("picture data"));
    update->set_value({3, 0}, {"Resources", "XObject", "I"}, fmt::format("{} 0 R", picture.number));
    update->set_value({4, 0}, {"Title"}, ObjectText().text("Né"));
    auto result = std::move(*update).finish();
    ASSERT_TRUE(result) << result.error().message();

    const std::string bytes = result->bytes.to_string();
    EXPECT_THAT(bytes, StartsWith(file));
    EXPECT_THAT(bytes.substr(result->offsets.at({4, 0})), StartsWith("4 0 obj\n"));
    const Reader changed = open_pdf(bytes);
    EXPECT_FALSE(changed.was_repaired());
    EXPECT_EQ(changed.newest_is_stream(), old.newest_is_stream());
    EXPECT_EQ(changed.trailer().get("Prev")->integer(), old.startxref());
    EXPECT_EQ(changed.trailer().entry_text(changed.trailer_source(), "ID"), "/ID [<01> <02>]");
    EXPECT_EQ(text_of(changed, {1, 0}), document[0]);
    EXPECT_EQ(text_of(changed, {3, 0}),
              fmt::format("<< /Type /Page /Parent 2 0 R /MediaBox [0 0 9.0 9] /Resources << "
                          "/XObject << /I {} 0 R >> >> >>",
                          picture.number));
    EXPECT_EQ(text_of(changed, {4, 0}), "<< /Title <4EE9> >>");
    EXPECT_EQ(changed.stream_data(*changed.get_object(picture))->view(), "picture data");
  }
}

TEST(IncrementalUpdate, ChangesWhatItWroteItself) {
  const Reader reader = open_pdf(small_pdf(document));
  auto update = IncrementalUpdate::open(reader);
  const Reference note = update->add_object("<< /F 4 >>");
  const Reference form = update->add_stream("/A 1", SourceBytes::borrow("data"));
  update->set_value(note, {"F"}, "28");
  update->set_array(form, {"Kids"}, {"1 0 R", "2 0 R"});
  const std::string bytes = std::move(*update).finish()->bytes.to_string();
  EXPECT_THAT(bytes, HasSubstr("5 0 obj\n<< /F 28 >>\nendobj"));
  EXPECT_THAT(bytes,
              HasSubstr("<< /A 1 /Length 4 /Kids [1 0 R 2 0 R] >>\nstream\ndata\nendstream"));
}

TEST(IncrementalUpdate, RepairsWhatLeadsToTheObjects) {
  for (std::string file : {small_pdf(document), small_compressed_pdf(document)}) {
    file.replace(file.find("startxref\n") + 10, 2, "99");
    const Reader broken = open_pdf(file);
    EXPECT_TRUE(broken.was_repaired());
    auto update = IncrementalUpdate::open(broken);
    update->set_value({4, 0}, {"Title"}, "(New)");
    const SourceBytes repaired = *std::move(*update).append();
    EXPECT_THAT(std::string(repaired), StartsWith(file));
    const Reader reader = open_pdf(std::string(repaired));
    EXPECT_FALSE(reader.was_repaired());
    EXPECT_EQ(text_of(reader, {4, 0}), "<< /Title (New) >>");
    EXPECT_EQ(text_of(reader, {2, 0}), document[1]);
  }
}

TEST(IncrementalUpdate, MendsTheCatalog) {
  const Reader broken = open_pdf(small_pdf({"<< /Type /Catalog /Pages 2 0 R", document[1]}));
  auto update = IncrementalUpdate::open(broken);
  update->add_object("<< >>");
  const Reader reader = open_pdf(std::string(*std::move(*update).append()));
  EXPECT_FALSE(reader.catalog()->malformed);
}

TEST(IncrementalUpdate, AddsBehindWhatWasGivenUp) {
  SourceBytes file = SourceBytes::own(small_pdf(document));
  const auto with_title = [](const SourceBytes& bytes, std::string title) {
    const Reader reader = *Reader::open(bytes);
    auto update = IncrementalUpdate::open(reader);
    update->set_value({4, 0}, {"Title"}, title);
    return *std::move(*update).append();
  };
  const SourceBytes first = with_title(file, "(1)");
  const SourceBytes given_up = with_title(first, "(2)"), second = with_title(first, "(3)");
  EXPECT_EQ(first.view().data(), second.view().data()) << "the file was copied";
  EXPECT_GT(second.size(), given_up.size());
  EXPECT_EQ(text_of(*Reader::open(first), {4, 0}), "<< /Title (1) >>");
  EXPECT_EQ(text_of(*Reader::open(given_up), {4, 0}), "<< /Title (2) >>");
  EXPECT_EQ(text_of(*Reader::open(second), {4, 0}), "<< /Title (3) >>");
}

TEST(IncrementalUpdate, RefusesWhatWouldDamageTheFile) {
  std::string broken = small_pdf(document);
  broken.replace(broken.find("startxref\n") + 10, 2, "99");
  EXPECT_FALSE(IncrementalUpdate::open(open_pdf("\n" + broken)));

  const Reader reader = open_pdf(
      small_pdf({document[0], document[1], document[2], "<< /Length 2 >>\nstream\nab\nendstream"}));
  const std::function<void(IncrementalUpdate&)> impossible[] = {
      [](IncrementalUpdate& update) {
        update.set_value({4, 0}, {"A"}, "1");
      },
      [](IncrementalUpdate& update) {
        update.set_value({99, 0}, {"A"}, "1");
      },
      [](IncrementalUpdate& update) {
        update.remove_value({3, 0}, {});
      },
  };
  for (const auto& change : impossible) {
    auto update = IncrementalUpdate::open(reader);
    change(*update);
    EXPECT_FALSE(std::move(*update).finish());
  }
}

}  // namespace
}  // namespace pdf_editor::pdf::update
