#pragma once

// One namespace for each folder of game/. All of them speak the words of the engine and of the foundation without a
// prefix: Event, On, Handle, Vec2, Routine, Fiber …

namespace engine {}

namespace foundation {
using namespace engine;
}

namespace composition {
using namespace foundation;
}
namespace platform {
using namespace foundation;
}
namespace ui {
using namespace foundation;
}
namespace views {
using namespace foundation;
}
namespace persistence {
using namespace foundation;
}
namespace backend {
using namespace foundation;
}
namespace analytics {
using namespace foundation;
}
namespace cloud {
using namespace foundation;
}
namespace accounts {
using namespace foundation;
}
namespace cloudsave {
using namespace foundation;
}
namespace content {
using namespace foundation;
}
namespace economy {
using namespace foundation;
}
namespace audio {
using namespace foundation;
}
namespace liveops {
using namespace foundation;
}
namespace match3 {
using namespace foundation;
}
namespace levelplay {
using namespace foundation;
}
namespace map {
using namespace foundation;
}
namespace story {
using namespace foundation;
}
namespace mergeboard {
using namespace foundation;
}
namespace devtools {
using namespace foundation;
}
// Each feature has a namespace of its own in this one, such as features::daily_gift, and adds no line here.
namespace features {
using namespace foundation;
}
// What the game's server does, in the game or apart from it.
namespace service {
using namespace foundation;
}
namespace home {
using namespace foundation;
}
namespace settings {
using namespace foundation;
}
namespace rewards {
using namespace foundation;
}
namespace tutorials {
using namespace foundation;
}
namespace video {
using namespace foundation;
}
namespace haptics {
using namespace foundation;
}
namespace reports {
using namespace foundation;
}
namespace performance {
using namespace foundation;
}
namespace attribution {
using namespace foundation;
}
namespace app {
using namespace foundation;
}
