#pragma once

#include "messages/requests/Request.h"

namespace Qz::Offboard {
using namespace Requests;
}
