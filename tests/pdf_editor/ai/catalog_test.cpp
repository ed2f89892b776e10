#include "pdf_editor/ai/catalog.h"

#include <gmock/gmock.h>

#include <set>

#include "pdf_editor/ai/arguments.h"
#include "pdf_editor/ai/checks.h"

namespace pdf_editor::ai {
namespace {

using foundation::parse_json;
using foundation::write_json;
using shell::ai::ToolClass;

std::string schema(std::string_view tool) {
  return write_json(find_tool(tool)->spec.input_schema());
}

TEST(ToolCatalog, PublishesWhatOtherProgramsKnow) {
  EXPECT_EQ(tools().size(), 27u);
  std::set<std::string_view> names;
  size_t reading = 0;
  for (const Tool& tool : tools()) {
    names.insert(tool.spec.name);
    reading += tool.spec.tool_class == ToolClass::Read;
    const Json made = tool.spec.input_schema();
    EXPECT_EQ(made["type"], "object") << tool.spec.name;
    EXPECT_EQ(made["additionalProperties"], false) << tool.spec.name;
  }
  EXPECT_EQ(names.size(), tools().size());
  EXPECT_EQ(reading, 8u);
  EXPECT_FALSE(find_tool("App_status") || find_tool("app_status ") || find_tool(""));

  EXPECT_EQ(schema("app_status"), R"({"type":"object","additionalProperties":false})");
  EXPECT_EQ(
      schema("add_watermark"),
      R"({"type":"object","additionalProperties":false,"properties":{)"
      R"("document":{"type":["integer","null"],"format":"uint64","minimum":0,"default":null},)"
      R"("text":{"type":"string","description":"The watermark text, such as \"DRAFT\" or )"
      R"(\"CONFIDENTIAL\"."},)"
      R"("opacity":{"type":["number","null"],"format":"float","description":"From 0.02 to 1. )"
      R"(Default 0.3.","default":null},)"
      R"("diagonal":{"type":["boolean","null"],"description":"Across the page from corner to )"
      R"(corner (default), or level.","default":null},)"
      R"("color":{"type":["string","null"],"description":"A colour as #rrggbb. Default grey.",)"
      R"("default":null}},"required":["text"]})");
  EXPECT_EQ(
      schema("compress"),
      R"({"type":"object","additionalProperties":false,"properties":{"document":{)"
      R"("type":["integer","null"],"format":"uint64","minimum":0,"default":null},"level":{)"
      R"("anyOf":[{"oneOf":[{"type":"string","enum":["medium"]},{"type":"string","const":"light",)"
      R"("description":"Best picture quality."},{"type":"string","const":"strong",)"
      R"("description":"Smallest file."}]},{"type":"null"}],"description":"Default medium."}}})");
  const Json numbers = find_tool("add_page_numbers")->spec.input_schema();
  EXPECT_FALSE(numbers.contains("required"));
  EXPECT_EQ(write_json(numbers["properties"]["position"]),
            R"({"type":["string","null"],"enum":["top_left","top_center","top_right",)"
            R"("bottom_left","bottom_center","bottom_right",null],)"
            R"("description":"Where the number goes. Default bottom_center."})");
  EXPECT_EQ(write_json(find_tool("fill_form_field")->spec.input_schema()["properties"]["value"]),
            R"({"anyOf":[{"type":"boolean","description":"Turns a check box on or off."},)"
            R"({"type":"string","description":"Text, or the option to choose in a list or a radio )"
            R"(group."},{"type":"array","items":{"type":"string"},"description":"The options to )"
            R"(choose in a list that allows several."}]})");
}

template <class Arguments>
std::string problem(std::string_view json) {
  auto read = read_arguments<Arguments>(parse_json(json).value());
  if (read) return "";
  EXPECT_TRUE(read.error().message.starts_with("Invalid arguments: ")) << read.error().message;
  return read.error().message.substr(19);
}

TEST(ToolFailures, NameFilesWithoutTheirFolder) {
  using engine::EngineError;
  const EngineError full(EngineError::Kind::WriteFailed, "the disk is full.");
  EXPECT_EQ(reason_of(EngineError::partly_written(1, "/home/eva/a-2.png", full)),
            "1 files were written, then a-2.png failed: the file could not be written: the disk is "
            "full");
  EXPECT_EQ(reason_of(full), "the file could not be written: the disk is full");
}

TEST(ToolArguments, AreReadByNameOrInOrder) {
  const auto move =
      read_arguments<MoveArgs>(parse_json(R"({"pages":[2,3],"after_page":0})").value()).value();
  EXPECT_THAT(move.pages, testing::ElementsAre(2, 3));
  EXPECT_FALSE(move.document);
  EXPECT_EQ(read_arguments<MoveArgs>(parse_json("[null,[1],4]").value())->after_page, 4u);
  EXPECT_EQ(problem<DocArgs>("null"), "");
  EXPECT_EQ(problem<RotateArgs>(R"({"pages":[1],"direction":{"clockwise":null}})"), "");
  EXPECT_EQ(problem<TextBoxArgs>(R"({"page":1,"x":10,"y":-5,"text":""})"), "");
  EXPECT_EQ(read_arguments<FillArgs>(parse_json(R"({"name":"a","value":"true"})").value())->value,
            FieldInput(std::string("true")));

  EXPECT_EQ(problem<MoveArgs>("null"), "missing field `pages`");
  EXPECT_EQ(problem<MoveArgs>(R"({"page":1})"),
            "unknown field `page`, expected one of `document`, `pages`, `after_page`");
  EXPECT_EQ(problem<PagesArgs>(R"({"foo":1})"),
            "unknown field `foo`, expected `document` or `pages`");
  EXPECT_EQ(problem<MoveArgs>("[null]"),
            "invalid length 1, expected struct MoveArgs with 3 elements");
  EXPECT_EQ(problem<MoveArgs>("[null,[1],0,5]"),
            "invalid length 4, expected fewer elements in array");
  EXPECT_EQ(problem<OpenArgs>("[]"), "invalid length 0, expected struct OpenArgs with 1 element");
  EXPECT_EQ(problem<MoveArgs>(R"({"pages":[1],"after_page":1.0})"),
            "invalid type: floating point `1.0`, expected u32");
  EXPECT_EQ(problem<MoveArgs>(R"({"pages":[1],"after_page":-1})"),
            "invalid value: integer `-1`, expected u32");
  EXPECT_EQ(problem<MoveArgs>(R"({"pages":[4294967296]})"),
            "invalid value: integer `4294967296`, expected u32");
  EXPECT_EQ(problem<DocArgs>(R"({"document":"3"})"), "invalid type: string \"3\", expected u64");
  EXPECT_EQ(problem<SearchArgs>(R"({"query":"a","match_case":null})"),
            "invalid type: unit value, expected a boolean");
  EXPECT_EQ(problem<RotateArgs>(R"({"pages":[1],"direction":"left"})"),
            "unknown variant `left`, expected `clockwise` or `counterclockwise`");
  EXPECT_EQ(problem<RotateArgs>(R"({"direction":3})"),
            "invalid type: integer `3`, expected string or map");
  EXPECT_EQ(problem<FillArgs>(R"({"name":"a","value":1})"),
            "data did not match any variant of untagged enum FieldInput");
  EXPECT_EQ(problem<DocArgs>("true"), "invalid type: boolean `true`, expected struct DocArgs");

  // {"query":""} is 12 bytes.
  Json largest;
  largest["query"] = std::string(65536 - 12, 'a');
  EXPECT_TRUE(read_arguments<SearchArgs>(largest));
  largest["query"] = std::string(65537 - 12, 'a');
  EXPECT_EQ(read_arguments<SearchArgs>(largest).error().kind, ToolFailure::TooLarge);
}

}  // namespace
}  // namespace pdf_editor::ai
