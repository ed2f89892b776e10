#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/json.h"
#include "foundation/shared_string.h"
#include "foundation/task.h"

// Tools are what assistants do in the application: read a page, turn it, save a copy. Whoever calls
// them, another program or the application itself, looks them up and runs them here.

namespace shell::ai {

/// How far a tool reaches, and with it how the user is asked.
enum class ToolClass : uint8_t {
  Read,    ///< only reads: nobody is asked
  Edit,    ///< changes an open document, which Undo takes back
  Remove,  ///< takes content away: the user is asked each time
  File,    ///< writes or opens a file, or makes a document: the user is asked each time
};

/// A tool as it is published. The texts are written for the language model that calls it.
struct ToolSpec {
  std::string_view name;
  std::string_view title;
  std::string_view description;
  ToolClass tool_class = ToolClass::Read;
  Json (*input_schema)() = nullptr;  ///< a JSON Schema of its arguments
};

/// Why a call was not carried out.
enum class ToolFailure : uint8_t {
  Denied,   ///< the user did not allow it
  Expired,  ///< nobody answered in time
  Busy,     ///< the application waits for the user
  Off,
  NoDocument,
  Restricted,  ///< the document's owner does not allow it
  InvalidArguments,
  UnknownTool,
  NotFound,
  RateLimited,
  TooLarge,
  Cancelled,
  Failed,
};
/// "invalid_arguments"
std::string_view name_of(ToolFailure failure);
std::optional<ToolFailure> failure_of_name(std::string_view name);

/// Whole sentences in English, which often say what to ask the user for.
struct ToolError {
  ToolFailure kind = ToolFailure::Failed;
  std::string message;
};

struct ToolPicture {
  std::string mime;
  std::string data;  ///< in base64
};

struct ToolOutput {
  std::string text;
  std::optional<Json> data = {};  ///< the same facts for programs
  std::optional<ToolPicture> picture = {};
};
using ToolReply = Result<ToolOutput, ToolError>;

/// What a tool is about to do, in the user's language.
struct ChangeRequest {
  SharedString summary;                  ///< "Delete pages 2, 3."
  std::vector<SharedString> notes = {};  ///< "You choose where the new file is saved."
  std::vector<SharedString> items = {};  ///< what it is about: texts, places on pages
  size_t unlisted = 0;                   ///< so many more than `items` has
  SharedString document = {};            ///< name; empty if it is about none
  SharedString place = {};               ///< a folder, shown whole however long it is
  bool can_be_undone = true;
  bool takes_focus = false;  ///< something opens that waits for the user: not while he writes
};
/// Asks whether it may go on.
using Approval = Result<void, ToolError>;
using Approve = std::function<Task<Approval>(ChangeRequest)>;

struct ToolCall {
  std::string tool;
  Json arguments;
  SharedString client = {};  ///< the assistant's name, for what the user is asked
  /// Called once by each tool that does more than read, when all is checked and before anything
  /// changes. Without it such tools are refused.
  Approve approve = {};
  bool edits_allowed = false;  ///< the user need not be asked for edits, for `app_status`
  JobControl job = {};
};

/// The application's tools.
class ToolHost {
 public:
  virtual ~ToolHost() = default;
  virtual std::vector<ToolSpec> tools() const = 0;
  /// The main window waits for an answer of its user: nothing can be changed now.
  virtual bool is_busy() const = 0;
  /// Always answers. Dropping the task stops the work, unless it has begun to write.
  virtual Task<ToolReply> run(ToolCall call) = 0;
};

}  // namespace shell::ai
