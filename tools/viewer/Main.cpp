// Shows a place of the map as the game will, for those who draw it:
//
//     viewer MAP[_AREA] PICTURE.png [at X Y] [zoom Z] [size WxH] [look N] [locked AREA]…
//            [dark D] [feet] [time] [figure NAME X Y TURN CLIP TIME]…
//
//     build/dev/viewer Main_Orchard /tmp/orchard.png zoom 1.5 figure Odrin 470 826 -26 Wave 0.3
//
// "look 2" gives each prop its second variation, "dark 1" makes it night, "feet" shows where nobody can walk, "time"
// pans for a while and tells how long frames take. Without an area it shows all that belong to the map. Places are pixels
// at the middle zoom, to the right and down, as the areas were drawn.

#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/figure/FigureRenderer.h"
#include "engine/graphics/Device.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/render/Camera.h"
#include "engine/scene/AddedScene.h"
#include "engine/scene/Application.h"
#include "engine/scene/Fields.h"
#include "engine/scene/Scene.h"
#include "engine/window/Window.h"
#include "game/map/Definitions.h"
#include "game/map/Lighting.h"
#include "game/map/Navigation.h"
#include "game/map/Pictures.h"
#include "game/map/PostProcess.h"
#include "game/map/Props.h"
#include "game/map/Tiles.h"

using namespace engine;

namespace {

constexpr float farAway = 3000;

// The point of the ground that is seen so far to the right and down.
Vec3 Ground(Vec2 pixels) { return map::ClientGameSetup::Get().OnGround({pixels.x, -pixels.y}); }

void AddFigure(std::istringstream& words) {
    std::string name, clip;
    Vec2 place;
    float turn = 0, time = 0;
    words >> name >> place.x >> place.y >> turn >> clip >> time;
    auto figure = Resources::Load<Template>("Figures/" + name);
    if (!figure) throw std::runtime_error("there is no figure '" + name + "'");
    Object& made = figure->Create();
    made.transform.SetPosition(Ground(place));
    made.transform.SetLocalAngles({0, 135 - turn, 0});
    auto& player = *made.Get<ClipPlayer>();
    if (!player.Play(clip)) throw std::runtime_error(name + " has no clip '" + clip + "'");
    player.Find(clip)->time = time;
    made.Get<FigureRenderer>()->sortingLayer = 3;
}

// Gives props one of their looks, and shows the area as tended or as overgrown.
void Dress(Object& area, int look, bool isLocked) {
    for (auto* prop : area.FindAllBelow<map::MapProp>(Inactive::Include))
        prop->SetCurrentVariation(isLocked ? 0 : look);
    area.Get<map::MapArea>()->SetOpen(!isLocked);
}

// Outlines where nobody can walk: what things take up of the ground, and water, walls and edges.
void ShowFeet() {
    static Material material;
    std::vector<std::vector<Vec2>> outlines;
    for (auto* image : Scene::FindAll<map::MapProjectedImage>()) outlines.push_back(image->Foot());
    for (auto* obstacle : Scene::FindAll<map::MapObstacle>()) outlines.push_back(obstacle->Outline());
    for (auto& outline : outlines) {
        if (outline.empty()) continue;
        auto& line = Object::Create("Foot").Add<LineRenderer>();
        line.material = material;
        line.sortingLayer = 9;
        line.startWidth = line.endWidth = 3;
        line.color = {1, 0, 0.4f, 1};
        for (auto& corner : outline) line.points.emplace_back(corner.x, 0, corner.y);
        line.points.push_back(line.points[0]);
    }
}

// Pans to and fro, and says how much time of the main thread's processor a frame takes, and of all threads together.
void MeasureFrames(Camera& camera) {
    constexpr int frames = 600;
    const Vec3 start = camera.GetTransform().Position();
    std::vector<double> own, whole;
    auto used = [](clockid_t clock) {
        timespec time;
        clock_gettime(clock, &time);
        return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
    };
    for (int i = 0; i < frames; ++i) {
        const float way = 500 * std::sin(i * 0.03f);
        camera.GetTransform().SetPosition(start + map::ClientGameSetup::Get().ToWorld({way, way / 2, 0}));
        const double ownBefore = used(CLOCK_THREAD_CPUTIME_ID), allBefore = used(CLOCK_PROCESS_CPUTIME_ID);
        Application::Step(1 / 60.f);
        own.push_back(used(CLOCK_THREAD_CPUTIME_ID) - ownBefore);
        Device::Current()->Finish();
        whole.push_back(used(CLOCK_PROCESS_CPUTIME_ID) - allBefore);
    }
    for (auto* times : {&own, &whole}) std::ranges::sort(*times);
    fmt::print("main thread {:.1f} ms, at most {:.1f}; all threads {:.1f} ms, at most {:.1f}\n", own[frames / 2],
               own.back(), whole[frames / 2], whole.back());
}

// The ground of the whole map lies in a bundle of its own.
void AddGround(const std::string& map) {
    static std::vector<std::unique_ptr<Material>> materials;
    const auto bundle = Bundle::Open(Bundle::Packaged(map + "_Ground.assetbundle"));
    const auto grid = bundle ? bundle->Load<map::MapTileDatabase>("Ground") : nullptr;
    for (int i = 0; grid && i < grid->across * grid->down; ++i) {
        const int x = i % grid->across, y = i / grid->across;
        auto& tile = Object::Create("Tile").Add<MeshRenderer>();
        tile.GetTransform().SetLocalRotation(map::ClientGameSetup::Get().Rotation());
        tile.mesh.AddQuad(grid->PlaceOf(x, y), {0, 0, 1, 1}, Pixel());
        tile.sortingLayer = -1;
        materials.push_back(std::make_unique<Material>());
        materials.back()->texture = bundle->Load<Texture>(fmt::format("Ground/{}_{}", x, y));
        materials.back()->texture->KeepOnlyOpacity();
        tile.material = materials.back().get();
    }
}

void Show(const std::string& place, const std::string& picture, std::istringstream words) {
    WindowOptions window{.title = "Viewer", .width = 720, .height = 1280, .visible = false};
    Vec2 at{360, 640};
    float zoom = 1;
    int look = 1;
    float darkness = 0;
    bool showsFeet = false, isTimed = false;
    std::set<std::string> locked;
    std::vector<std::string> figures;
    for (std::string word; words >> word;) {
        if (word == "at")
            words >> at.x >> at.y;
        else if (word == "zoom")
            words >> zoom;
        else if (word == "size")
            words >> window.width, words.ignore(), words >> window.height;
        else if (word == "time")
            isTimed = true;
        else if (word == "dark")
            words >> darkness;
        else if (word == "feet")
            showsFeet = true;
        else if (word == "look")
            words >> look;
        else if (word == "locked")
            words >> word, locked.insert(word);
        else if (word == "figure") {
            std::string all;
            for (int i = 0; i < 6 && words >> word; ++i) all += word + " ";
            figures.push_back(all);
        } else
            throw std::runtime_error("unknown: " + word);
    }
    Clock::MakeVirtual();
    Window::Open(window);
    std::vector<std::shared_ptr<Bundle>> bundles;
    for (auto& file : Files::List(Bundle::Packaged(""), place + "*.assetbundle")) {
        bundles.push_back(Bundle::Open(Bundle::Packaged(file)));
        for (auto& name : bundles.back()->Scenes()) {
            auto scene = AddedScene::Load(bundles.back(), name.substr(name.rfind('/') + 1));
            while (!scene->IsDone()) Application::Step(0.01f);
            if (auto* area = scene->IsLoaded() ? scene->Root()->FindBelow<map::MapArea>(Inactive::Include) : nullptr)
                area->bundle = bundles.back();
            if (scene->IsLoaded()) Dress(*scene->Roots()[0]->Parent(), look, locked.contains(scene->Name()));
        }
    }
    AddGround(place.substr(0, place.find('_')));
    for (auto& figure : figures) {
        std::istringstream one(figure);
        AddFigure(one);
    }
    if (showsFeet) ShowFeet();
    auto& camera = Object::Create("Camera").Add<Camera>();
    auto& view = map::ClientGameSetup::Get();
    camera.GetTransform().SetLocalRotation(view.Rotation());
    camera.GetTransform().SetPosition(Ground(at) - view.Forward() * farAway);
    camera.farPlane = 2 * farAway;
    camera.cullingMask =
        ~(1 << map::MapLightingSetup::LightingLayer | 1 << map::MapLightingSetup::LightingAdditiveLayer);
    camera.orthographicSize = static_cast<float>(window.height) / 2 / zoom;
    camera.background = {0.56f, 0.72f, 0.36f, 1};
    const map::MapCameraPostProcess light(camera);
    map::MapLighting::SetDarkness(darkness);
    for (auto* fireflies : Scene::FindAll<ParticleSystem>()) fireflies->Simulate(4);
    for (int i = 0; i < 4 || !Texture::Arriving().empty(); ++i) Application::Step(0.001f);
    if (isTimed) MeasureFrames(camera);
    Files::Write(picture, Device::Current()->ReadScreen()->EncodePng());
    Scene::Clear();
    Window::Close();
}

}  // namespace

int main(int count, char** arguments) {
    if (count < 3) return fmt::print(stderr, "viewer BUNDLE/SCENE PICTURE.png …\n"), 2;
    std::string rest;
    for (int i = 3; i < count; ++i) rest += std::string(arguments[i]) + " ";
    try {
        Show(arguments[1], arguments[2], std::istringstream(rest));
        return 0;
    } catch (const std::exception& error) {
        fmt::print(stderr, "viewer: {}\n", error.what());
        return 1;
    }
}
