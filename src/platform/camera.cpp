/*
 * Works with cameras by running gphoto2 and reading the text it prints. Commands are built in
 * layers: command() puts the program, camera and port in front of the arguments, and run_in() puts
 * env in front of that to choose the working folder. Lists come from ask_device() and are picked
 * apart line by line, while copies go through run_device() and land in files. Nothing is kept
 * between calls, so the caller carries the camera and the picture paths from one step to the next.
 */
#include "platform/camera.h"

#include <fmt/format.h>

#include <algorithm>

#include "foundation/lower_case.h"
#include "foundation/split.h"

namespace platform {

using foundation::JobControl;
using foundation::split;
namespace fs = std::filesystem;

namespace {

std::vector<std::string> command(const Camera& camera, std::vector<std::string> arguments) {
  arguments.insert(arguments.begin(), {"gphoto2", "--camera", camera.name, "--port", camera.port});
  return arguments;
}

/// It begins each file where it runs, and leaves it there when something goes wrong.
std::vector<std::string> run_in(const fs::path& folder, std::vector<std::string> command) {
  command.insert(command.begin(), {"env", "-C", folder.string()});
  return command;
}

bool can_be_read(std::string_view file) {
  // Without a dot rfind() gives npos, which min() turns into the length, so the ending is empty
  // and matches nothing.
  std::string ending(file.substr(std::min(file.rfind('.'), file.size())));
  ending = foundation::lower_case(ending);
  for (std::string_view known : {".jpg", ".jpeg", ".png", ".tif", ".tiff", ".webp", ".gif", ".bmp"})
    if (ending == known) return true;
  return false;
}

}  // namespace

std::vector<Camera> read_cameras(std::string_view table) {
  std::vector<Camera> cameras;
  bool in_table = false;
  for (std::string_view line : split(table, '\n')) {
    if (line.starts_with("-----")) {
      in_table = true;
      continue;
    }
    // "Canon EOS 80D                  usb:001,005     "
    const size_t end = line.find_last_not_of(' ');
    // Split from the right, as names have spaces of their own: `gap` is the space before
    // "usb:001,005", and `name_end` becomes the D of "Canon EOS 80D". A line of a single word has
    // no gap and is left out.
    const size_t gap = end == line.npos ? line.npos : line.rfind(' ', end);
    if (!in_table || gap == line.npos) continue;
    const size_t name_end = line.find_last_not_of(' ', gap);
    if (name_end == line.npos) continue;
    cameras.push_back(
        {std::string(line.substr(0, name_end + 1)), std::string(line.substr(gap + 1, end - gap))});
  }
  return cameras;
}

Result<std::vector<Camera>, DeviceError> find_cameras(const JobControl& job) {
  return read_cameras(TRY(ask_device({"gphoto2", "--auto-detect"}, job)));
}

Result<std::vector<std::string>, DeviceError> pictures_on(const Camera& camera,
                                                          const JobControl& job) {
  const auto list = command(camera, {"--quiet", "--list-files"});
  auto answer = ask_device(list, job);
  if (!answer && answer.error().kind == DeviceError::Kind::Failed) {
    // Desktops open a camera as soon as it is plugged in, and only one program can have it.
    (void)ask_device({"gio", "mount", "--unmount-scheme", "gphoto2"}, job);
    // Asked once more, whatever came of the unmounting; a second failure goes to the caller.
    answer = ask_device(list, job);
  }
  if (!answer) return Err(answer.error());
  std::vector<std::string> pictures;
  for (std::string_view file : split(*answer, '\n'))
    if (file.starts_with('/') && can_be_read(file)) pictures.emplace_back(file);
  return pictures;
}

Result<void, DeviceError> copy_picture(const Camera& camera, const std::string& picture,
                                       const fs::path& target, const JobControl& job) {
  TRY(run_device(
      run_in(target.parent_path(), command(camera, {"--quiet", "--force-overwrite", "--filename",
                                                    as_pattern(target), "--get-file", picture})),
      [](const std::string&) {}, job));
  std::error_code error;
  // On failure file_size() gives the largest number there is, which also passes as more than 0, so
  // `error` must be looked at too.
  if (fs::file_size(target, error) > 0 && !error) return {};
  return Err(DeviceError{DeviceError::Kind::Failed, "no picture came"});
}

void copy_small_pictures(const Camera& camera, const std::vector<std::string>& pictures,
                         const fs::path& folder,
                         const std::function<void(size_t, const fs::path&)>& copied,
                         const JobControl& job) {
  // One run for many, as the camera takes its time to answer. It ends at the first that has none.
  constexpr size_t most_in_a_run = 50;
  constexpr int most_without = 10;
  constexpr std::string_view before_file = "Saving file as ";
  int without = 0;
  for (size_t next = 0; next < pictures.size() && without < most_without;) {
    // The run's first place is part of the name, which keeps later runs from writing over the
    // files of earlier ones.
    const std::string name = fmt::format("small-{}-", next);
    std::vector<std::string> arguments{"--force-overwrite", "--filename",
                                       as_pattern(folder / name) + "%n.jpg"};
    const size_t end = std::min(next + most_in_a_run, pictures.size());
    for (size_t i = next; i < end; ++i) {
      arguments.emplace_back("--get-thumbnail");
      arguments.push_back(pictures[i]);
    }
    // What it names is whole once it goes on to the next.
    std::string last;
    const auto finish_last = [&] {
      if (!last.empty()) copied(next++, last);
      last.clear();
    };
    const auto done = run_device(
        run_in(folder, command(camera, std::move(arguments))),
        [&](const std::string& line) {
          if (!line.starts_with(before_file)) return;
          finish_last();
          last = line.substr(before_file.size());
        },
        job);
    // Comes before finish_last(), as the file named last may be incomplete after a cancelled run.
    if (job.is_cancelled()) return;
    finish_last();
    // If a run from 0 fails after naming three files, `next` is 3 by now. That picture counts as
    // the one that has none, and the following run starts at 4.
    if (!done) ++next, ++without;
    // With fewer or more files than were asked for, their places in the list are no longer
    // certain.
    if (done && next != end) return;
  }
}

}  // namespace platform
