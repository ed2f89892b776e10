#pragma once

// Everything a view needs.

#include "framework/app.h"
#include "framework/container.h"
#include "framework/elements.h"
#include "framework/global.h"
#include "framework/list.h"
#include "framework/window.h"
