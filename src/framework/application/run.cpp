#include "foundation/early.h"
#include "framework/application/app_impl.h"

namespace framework {

Result<int, std::string> run(AppOptions options, std::function<void()> launch) {
  // Reading the list of fonts takes as long as all else that comes before the first window.
  Early<std::unique_ptr<TextSystem>> text_system([] { return make_text_system(); });
  auto platform = TRY(make_desktop_platform(options));
  AppImpl application(
      std::move(platform), [&] { return std::move(text_system.get()); }, make_raster_renderer());
  application.set_patience(300ms);
  application.run(std::move(launch));
  return 0;
}

}  // namespace framework
