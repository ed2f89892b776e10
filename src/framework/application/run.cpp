#include "framework/application/app_impl.h"

namespace framework {

Result<int, std::string> run(AppOptions options, std::function<void()> launch) {
  auto platform = TRY(make_desktop_platform(options));
  AppImpl application(std::move(platform), make_text_system(), make_raster_renderer());
  application.set_patience(300ms);
  application.run(std::move(launch));
  return 0;
}

}  // namespace framework
