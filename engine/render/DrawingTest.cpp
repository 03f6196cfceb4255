/*
 * Checks drawing on two levels. The tests of the fixture step the application with a
 * RecordingDevice and look at the calls and vertices that reach it. Those of pictures mostly fork
 * a process, which draws into a hidden window and sends the pixels back through a pipe; checks
 * inside it report by logged errors, whose number becomes its exit status. One test between them
 * times the frames of a real window.
 */
#include <sys/wait.h>
#include <unistd.h>

#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/PictureFile.h"
#include "engine/render/Camera.h"
#include "engine/render/CameraPicture.h"
#include "engine/render/Overlay.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Application.h"
#include "engine/scene/Crop.h"
#include "engine/scene/Scene.h"
#include "engine/window/Window.h"

namespace engine {
namespace {

constexpr int width = 200, height = 320;

MeshRenderer& AddQuad(const std::string& name, const Rect& place, Material& material, Color color = {}) {
    auto& renderer = Object::Create(name).Add<MeshRenderer>();
    renderer.material = material;
    renderer.mesh.AddQuad(place, {0, 0, 1, 1}, Premultiplied(color));
    return renderer;
}

Camera& AddCamera() {
    auto& camera = Object::Create("camera").Add<Camera>();
    // Half the height as the orthographic size makes one unit one pixel, with the origin in the
    // middle: the pixel (x, y) from the upper left shows the place (x - 100, 160 - y). The pixel
    // tests below count on this.
    camera.orthographicSize = height / 2;
    return camera;
}

std::unique_ptr<Texture> Stripes() {
    auto texture = std::make_unique<Texture>(64, 64);
    texture->Change(0, 64, [](auto& pixels) {
        for (int i = 0; i < 64 * 64; ++i) {
            // Eight opaque rows alternate with eight of opacity 100, and the other channels are
            // scaled by it, as premultiplied colours need.
            const auto a = static_cast<uint8_t>(i / 64 % 16 < 8 ? 255 : 100);
            pixels[i] = {static_cast<uint8_t>(a * (i % 64) / 64), static_cast<uint8_t>(a / 2), a, a};
        }
    });
    return texture;
}

// ---- What the device is told ----

class Drawing : public testing::Test {
protected:
    Drawing() {
        Clock::MakeVirtual();
        Device::SetScreenSize({width, height});
        auto made = std::make_unique<RecordingDevice>();
        device = made.get();
        Device::SetCurrent(std::move(made));
        AddCamera();
    }
    ~Drawing() override {
        Scene::Clear();
        Device::SetCurrent(nullptr);
    }
    // Steps once and gives the last record of that step. The next call clears the records, so a
    // reference from an earlier one must not be used after it.
    const RecordingDevice::Record& Frame() {
        device->records.clear();
        Application::Step(0.02f);
        return device->records.back();
    }
    RecordingDevice* device;
    std::unique_ptr<Texture> stripes = Stripes();
};

TEST_F(Drawing, FollowsQueueLayerOrderDistanceAndHierarchy) {
    std::vector<std::unique_ptr<Material>> materials;
    auto add = [&](int queue, int layer, int order, float z) {
        materials.push_back(std::make_unique<Material>());
        materials.back()->queue = queue;
        // The places in the list give 1, 2, 3, 0, 1, 2, which in the expected order become 1, 0,
        // 2, 3, 2, 1, so no two neighbours are equal.
        materials.back()->blend = static_cast<Blend>(materials.size() % 4);  // so that none joins the next
        auto& renderer = AddQuad("quad", {0, 0, 10, 10}, *materials.back());
        renderer.sortingLayer = layer;
        renderer.sortingOrder = order;
        renderer.GetTransform().SetLocalPosition({0, 0, z});
    };
    add(3001, 0, 0, 9);
    add(3000, 1, -5, 0);
    add(3000, 0, 2, 0);
    add(3000, 0, 1, -3);
    add(3000, 0, 1, 4);
    add(3000, 0, 1, -3);
    std::vector<int> order;
    for (auto& call : Frame().calls)
        for (int i = 0; i < 6; ++i)
            if (materials[i].get() == call.material) order.push_back(i);
    // Queue 3001 comes last, and before it layer 1, in spite of its order of -5. Order 2 follows
    // order 1, within which z = 4 is farthest and the two at -3 keep their order of creation.
    EXPECT_EQ(order, (std::vector{4, 3, 5, 2, 1, 0}));
}

TEST_F(Drawing, WhatLiesEquallyDeepKeepsItsOrderWhileItsWindowShrinks) {
    Material text, shade;
    shade.blend = Blend::Screen;  // so that they don't join
    Object& window = Object::Create("window");
    window.transform.SetLocalPosition({0, -44, -100.3f});
    Object& button = Object::Create("button", &window);
    button.transform.SetLocalPosition({0, 0, -2});
    Object& label = AddQuad("label", {0, 0, 10, 10}, text).GetObject();
    label.SetParent(&button, Keep::Local);
    label.transform.SetLocalPosition({0, 0, -1});
    Object& overlay = AddQuad("overlay", {0, 0, 10, 10}, shade).GetObject();
    overlay.SetParent(&window, Keep::Local);
    overlay.transform.SetLocalPosition({0, 0, -3});
    // At scale s the label lies at -100.3 - 2s - s and the overlay at -100.3 - 3s. These are
    // equal, but rounding may part them by a trifle that differs from scale to scale; the later
    // place in the hierarchy has to decide all the same.
    for (float scale = 1; scale > 0.7f; scale -= 0.003f) {
        window.transform.SetLocalScale(scale);
        const auto& calls = Frame().calls;
        ASSERT_EQ(calls.size(), 2u);
        EXPECT_EQ(calls[1].material, &shade) << scale;
    }
}

TEST_F(Drawing, NeighboursOfEqualLookShareADrawCall) {
    Material first, second, other;
    first.texture = second.texture = *stripes;
    second.vectors["_Color"] = {1, 0, 0, 1};  // tints vertices, so it does not part them
    second.floats["_Alpha"] = 0.5f;
    AddQuad("a", {0, 0, 10, 10}, first);
    AddQuad("b", {20, 0, 10, 10}, second);
    AddQuad("c", {40, 0, 10, 10}, other);
    auto& moved = AddQuad("d", {60, 0, 10, 10}, other);
    moved.block.emplace().textures["_MainTex"] = *stripes;

    const auto& record = Frame();
    ASSERT_EQ(record.calls.size(), 3u);
    EXPECT_EQ(record.calls[0].indexCount, 12);
    EXPECT_TRUE(record.calls[0].isUpright);
    // The first vertex of b, which shares the call of a: red at half opacity, multiplied by it, is
    // 0.5 * 255, rounded to 128, and blue stands first in a Pixel.
    EXPECT_EQ(record.vertices[4].color, (Pixel{0, 0, 128, 128}));
    EXPECT_EQ(record.calls[1].texture, nullptr);
    EXPECT_EQ(record.calls[2].texture, stripes.get());
}

TEST_F(Drawing, UprightQuadsAreCutAtTheEdgeOfTheView) {
    Material material;
    material.texture = *stripes;
    AddQuad("half outside", {-150, -20, 100, 40}, material);
    AddQuad("outside", {-300, 0, 100, 40}, material);
    auto& turned = AddQuad("turned", {60, -20, 100, 40}, material);
    const auto& record = Frame();
    ASSERT_EQ(record.calls.size(), 1u);
    EXPECT_EQ(record.calls[0].indexCount, 12);
    EXPECT_TRUE(record.calls[0].isUpright);
    // The quad reaches from -150 to -50 and the view begins at -100, so half of it is gone: its
    // left edge moves to -1 in device coordinates and u starts at 0.5.
    EXPECT_EQ(record.vertices[0].position.x, -1);
    EXPECT_NEAR(record.vertices[0].uv.x, 0.5f, 1e-5f);
    EXPECT_NEAR(record.vertices[1].uv.x, 1, 1e-5f);
    // The quads share a call, so a single turned one makes the whole call count as not upright.
    turned.GetTransform().SetLocalAngles({0, 0, 10});
    EXPECT_FALSE(Frame().calls[0].isUpright);
}

TEST_F(Drawing, VisibleIsWhatSomeCameraHasInView) {
    Material material;
    auto& quad = AddQuad("quad", {0, 0, 10, 10}, material);
    Frame();
    EXPECT_TRUE(quad.IsVisible());
    quad.GetTransform().SetLocalPosition({1000, 0, 0});
    Frame();
    EXPECT_FALSE(quad.IsVisible());
    quad.GetTransform().SetLocalPosition({0, 0, 0});
    quad.GetObject().layer = 3;
    Camera::All()[0]->cullingMask = ~(1 << 3);
    Frame();
    EXPECT_FALSE(quad.IsVisible());
    EXPECT_EQ(quad.WorldBounds().Center(), Vec3(5, 5, 0));
}

TEST_F(Drawing, CamerasFindPlacesOnTheScreenAndBack) {
    Camera& camera = *Camera::All()[0];
    camera.GetTransform().SetLocalPosition({30, 10, -5});
    camera.viewport = {0, 0.5f, 1, 0.5f};
    for (bool flat : {true, false}) {
        camera.orthographic = flat;
        const Vec3 place{12, 34, 56};
        const Vec3 pixel = camera.WorldToScreen(place);
        // The camera stands at z = -5, so the place at 56 is 61 away. ScreenToWorld needs this
        // distance to find the way back.
        EXPECT_NEAR(pixel.z, 61, 1e-3f);
        EXPECT_LT(glm::length(camera.ScreenToWorld(pixel) - place), 1e-2f);
        const auto ray = camera.ScreenRay(Vec2(pixel));
        // The cross product is zero when the place lies on the ray's line, whatever the distance.
        EXPECT_LT(glm::length(glm::cross(place - ray.origin, ray.direction)), 1e-2f);
    }
    camera.orthographic = true;
    camera.orthographicSize = 0;  // nothing is seen, and nothing breaks
    Frame();
}

TEST_F(Drawing, ACameraIsAsBeforeWhicheverOfItsPicturesEndsFirst) {
    Camera& camera = *Camera::All().front();
    camera.clear = Clear::DepthOnly;
    for (const bool earlierEndsFirst : {true, false}) {
        // The faded one is the later in both rounds. The second round ends it first, so the
        // earlier picture has to take the camera over again; it also starts from what the first
        // round restored.
        std::optional<CameraPicture> bent(std::in_place, camera), faded(std::in_place, camera);
        auto& first = earlierEndsFirst ? bent : faded;
        auto& last = earlierEndsFirst ? faded : bent;
        first.reset();
        EXPECT_EQ(camera.target, last->material.texture);
        last.reset();
        EXPECT_FALSE(camera.target);
        EXPECT_EQ(camera.clear, Clear::DepthOnly);
    }
}

TEST_F(Drawing, DevelopersDrawOverAllCameras) {
    auto letters = Font::MakeEven();
    Overlay::font = *letters;
    Vec2 size{0, 0};
    On drawing{Overlay::Drawing, [&] {
                   size = Overlay::Measure("ab\nabc", 20);
                   Overlay::Box({10, 0, 100, 160}, {1, 0, 0, 0.5f});
                   Overlay::Text({0, 0}, "ab", 20);
               }};
    Frame();
    EXPECT_EQ(size, Vec2(30, 40));
    ASSERT_EQ(device->records.size(), 3u);
    const auto& box = device->records[1];
    // Overlay places are pixels from the upper left: x = 10 of 200 becomes 10 / 200 * 2 - 1 =
    // -0.9, and the lower edge at 160 of 320 becomes 0. The corner opposite is the upper right, at
    // 110 and 0, thus (0.1, 1).
    EXPECT_EQ(box.vertices[0].position, Vec2(-0.9f, 0));
    EXPECT_LT(glm::length(box.vertices[2].position - Vec2(0.1f, 1)), 1e-5f);
    EXPECT_EQ(device->records[2].vertices.size(), 8u);
}

// ---- The window ----

TEST(Window, FramesWaitForTheirTimeUnlessTheyHurry) {
    Clock::MakeReal();
    Window::Open({.title = "test", .visible = false, .draws = false});
    auto secondsFor = [](int frames) {
        const double start = Clock::Stopwatch();
        while (frames-- > 0) Window::Show();
        return Clock::Stopwatch() - start;
    };
    Window::Hurry(60);
    EXPECT_LT(secondsFor(120), 1.8) << "60 a second would take 2";
    Window::Hurry(0);
    // Thirteen frames have twelve waits between them, which at 60 a second make 0.2 seconds.
    EXPECT_GT(secondsFor(13), 0.19);
    Window::Close();
    Clock::MakeVirtual();
}

// ---- Pictures ----

// Mesa reads its settings once, so each picture is drawn by a process of its own.
std::vector<Pixel> DrawApart(const char* settings, const std::function<void()>& addThings) {
    int pipes[2];
    if (pipe(pipes) != 0) return {};
    const pid_t child = fork();
    if (child == 0) {
        int errors = 0;
        // Whatever addThings finds wrong has to be logged as an error: expectations that fail in
        // the child change only its own copy of the test's state.
        On logged{EngineLog::Written, [&](const LogEntry& entry) { errors += entry.type == LogType::Error; }};
        setenv("LP_PERF", settings, 1);
        setenv("LP_NUM_THREADS", "1", 1);
        Clock::MakeVirtual();
        Window::Open({.title = "test", .width = width, .height = height, .visible = false});
        AddCamera();
        addThings();
        Application::Step(0.02f);
        const auto picture = Device::Current()->ReadScreen();
        const char* bytes = reinterpret_cast<const char*>(picture->Pixels().data());
        // A write may take just part of the bytes, as the picture's 256,000 are more than a pipe
        // usually holds, so this goes on from where it stopped.
        for (size_t left = picture->Pixels().size() * sizeof(Pixel); left > 0;) {
            const ssize_t count = write(pipes[1], bytes, left);
            if (count <= 0) break;
            bytes += count;
            left -= count;
        }
        // Leaves without destructors and exit handlers, so that the rest of the test program runs
        // in the parent alone.
        _exit(errors);
    }
    // While the parent held this end open, read would never report the end of the data.
    close(pipes[1]);
    std::string bytes;
    char part[65536];
    for (ssize_t count; (count = read(pipes[0], part, sizeof(part))) > 0;) bytes.append(part, count);
    close(pipes[0]);
    int status = 0;
    // Waits after reading: the child can't exit before its picture has gone through the pipe.
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
    std::vector<Pixel> pixels(bytes.size() / sizeof(Pixel));
    memcpy(pixels.data(), bytes.data(), pixels.size() * sizeof(Pixel));
    return pixels;
}

// The largest difference of one channel, opacity left out. The bytes are widened to int before
// subtracting, so it can't wrap.
int Difference(Pixel x, Pixel y) { return std::max({std::abs(x.r - y.r), std::abs(x.g - y.g), std::abs(x.b - y.b)}); }

TEST(Pictures, AreTheSameOnAndOffTheFastPath) {
    static std::unique_ptr<Texture> stripes = Stripes();
    auto addThings = [] {
        static Material picture, glow, multiply, flat;
        picture.texture = glow.texture = multiply.texture = *stripes;
        multiply.blend = Blend::Multiply;
        AddQuad("background", {-100, -160, 200, 320}, picture);
        AddQuad("tinted", {-90, -150, 64, 64}, picture, {1, 0.5f, 0.3f, 0.6f});
        AddQuad("tinted, enlarged", {-10, -150, 100, 90}, picture, {0.2f, 0.9f, 0.6f, 0.8f});
        AddQuad("over the edge", {50, 0, 100, 60}, picture, {1, 0.5f, 1, 0.7f});
        // With an opacity of 0 the premultiplied colour is added to what lies beneath; just the
        // first corner gets this, so the effect fades across the quad.
        AddQuad("glowing", {-90, 0, 64, 64}, glow).mesh.vertices[0].color = {90, 90, 90, 0};
        AddQuad("shade", {-20, 0, 60, 60}, multiply, {0.5f, 0.5f, 0.8f, 1});
        AddQuad("veil", {-100, 80, 200, 30}, flat, {0, 0, 0, 0.5f});
        AddQuad("turned", {-30, -30, 60, 60}, picture, {1, 1, 0.4f, 0.9f}).GetTransform().SetLocalAngles({0, 0, 30});
    };
    const auto fast = DrawApart("", addThings), slow = DrawApart("no_rast_linear", addThings);
    ASSERT_EQ(fast.size(), size_t(width * height));
    ASSERT_EQ(slow.size(), fast.size());
    int most = 0;
    for (size_t i = 0; i < fast.size(); ++i) most = std::max(most, Difference(fast[i], slow[i]));
    EXPECT_LE(most, 5);
    // Two blank pictures would be equal as well. So the first 9000 pixels, which are 45 rows, must
    // hold more than 100 different values.
    EXPECT_GT(std::set<int>(reinterpret_cast<const int*>(fast.data()), reinterpret_cast<const int*>(fast.data() + 9000))
                  .size(),
              100u);
}

TEST(Pictures, MixColoursAsExpected) {
    const auto pixels = DrawApart("", [] {
        static Texture target(20, 20, true);
        static Material flat, glow, multiply, copy;
        glow.texture = multiply.texture = Texture::White();
        multiply.blend = Blend::Multiply;
        Camera& camera = *Camera::All()[0];
        // In bytes this is blue 153, green 102, red 51, the base of the cases below. Half red over
        // it gives red 0.5 * 255 + 0.5 * 51 = 153 and blue 0.5 * 153, about 77.
        camera.background = {0.2f, 0.4f, 0.6f, 1};
        AddQuad("half", {-100, 140, 20, 20}, flat, {1, 0, 0, 0.5f});
        AddQuad("sum", {-80, 140, 20, 20}, glow);
        // Opacity 0 keeps the background whole and adds red: 51 + 51 = 102.
        for (auto& vertex : Scene::Find("sum")->Get<MeshRenderer>()->mesh.vertices) vertex.color = {0, 0, 51, 0};
        AddQuad("product", {-60, 140, 20, 20}, multiply, {0.5f, 0.5f, 0.5f, 1});

        // A second camera draws into a target first, which then shows upright.
        auto& inner = AddCamera();
        inner.depth = -1;
        inner.orthographicSize = 10;
        inner.target = target;
        inner.background = {0, 0, 1, 1};
        // The two masks complement each other: this camera sees layer 5 alone and the main one the
        // rest, so the target is not drawn into itself.
        inner.cullingMask = 1 << 5;
        camera.cullingMask = ~inner.cullingMask;
        AddQuad("upper half", {-10, 0, 20, 10}, flat, {0, 1, 0, 1}).GetObject().layer = 5;
        copy.texture = target;
        AddQuad("copy", {-40, 140, 20, 20}, copy);
    });
    ASSERT_EQ(pixels.size(), size_t(width * height));
    auto at = [&](int x, int y) { return pixels[y * width + x]; };  // from the upper left
    const std::tuple<const char*, Pixel, Pixel> cases[] = {
        {"background", at(150, 50), {153, 102, 51, 255}},          {"half red over it", at(10, 10), {77, 51, 153, 255}},
        {"red added", at(30, 10), {153, 102, 102, 255}},           {"halved", at(50, 10), {77, 51, 26, 255}},
        {"upper half of the target", at(70, 5), {0, 255, 0, 255}}, {"lower half", at(70, 15), {255, 0, 0, 255}},
    };
    for (auto& [name, found, wanted] : cases)
        EXPECT_LE(Difference(found, wanted), 2)
            << name << ": " << int(found.r) << " " << int(found.g) << " " << int(found.b);
}

TEST(Pictures, LargeOnesComeInPiecesAndKeepOnlyTheirOutline) {
    const auto pixels = DrawApart("", [] {
        static Texture large(1024, 1600);
        static Material material;
        large.Change(0, 1600, [](auto& all) {
            std::ranges::fill(all, Pixel{0, 0, 0, 60});  // a shadow, but for the lower half
            // Row 800 begins the lower half, since rows run downwards from the top; the opacity of
            // 60 above it must not count as opaque in the outline.
            std::fill(all.begin() + 1024 * 800, all.end(), Pixel{0, 255, 0, 255});
        });
        large.KeepOnlyOpacity();
        material.texture = large;
        AddQuad("all", {-100, -160, 200, 320}, material);
        int frames = 0;
        // The pixels reach the device over several steps. The count catches both a copy made at
        // once and one that takes too long.
        for (; !Texture::Arriving().empty(); ++frames) Application::Step(0.02f);
        if (frames < 3 || frames > 4) LogError("It took {} frames", frames);
        if (!large.Pixels().empty()) LogError("All of it was kept");
        if (large.IsOpaque({0.5f, 0.2f}) || !large.IsOpaque({0.5f, 0.8f})) LogError("Its outline is lost");
    });
    ASSERT_EQ(pixels.size(), size_t(width * height));
    EXPECT_EQ(pixels[300 * width + 100].g, 255);
    EXPECT_EQ(pixels[20 * width + 100].g, 0);
}

// One lies in the resources, the other in a bundle, which is closed meanwhile.
TEST(Pictures, LeaveMemoryWhileUnseenAndComeBackFromTheirFiles) {
    // The process id keeps runs at the same time apart. It is taken here, before the fork, so the
    // child finds the same folder.
    const std::string folder = fmt::format("{}/unseen-{}", testing::TempDir(), getpid());
    Texture green(64, 64);
    green.Change(0, 64, [](auto& all) { std::ranges::fill(all, Pixel{0, 255, 0, 255}); });
    Files::Write(folder + "/resources/Stone.texture", green.EncodePacked());
    PackBundle(folder + "/bundles/Art.assetbundle", {{"Leaf.texture", green.EncodePacked()},
                                                     {"Bud.texture", green.EncodePacked()},
                                                     {"Torn.texture", green.EncodePacked().substr(0, 5000)}});
    const auto pixels = DrawApart("", [&] {
        Files::SetAssetFolder(folder);
        Resources::Reset();
        const auto bundle = Bundle::Open(Bundle::Packaged("Art.assetbundle"));
        static Material leaf, stone, bud;
        leaf.texture = bundle->Load<Texture>("Leaf");
        if (leaf.texture->width != 64 || !IsPictureAway(*leaf.texture)) LogError("It was read before anybody saw it");
        if (bundle->Load<Texture>("Torn")->Pixels().size() != 64 * 64) LogError("A torn picture lacks pixels");
        bud.texture = bundle->Load<Texture>("Bud");
        bud.texture->comesAtOnce = true;
        stone.texture = Resources::Load<Texture>("Stone");
        Object* all[] = {&AddQuad("leaf", {-100, 0, 200, 100}, leaf).GetObject(),
                         &AddQuad("stone", {-100, -100, 200, 100}, stone).GetObject(),
                         &AddQuad("bud", {-100, 110, 200, 40}, bud).GetObject()};
        auto pass = [](float seconds) {
            for (float time = 0; time < seconds; time += 0.1f) Application::Step(0.1f);
        };
        auto areThere = [] { return leaf.texture->deviceId && stone.texture->deviceId; };
        pass(15);
        if (!areThere()) LogError("They left although they are seen");
        // Time that passes while nobody sees the screen must not count as time unseen for the
        // pictures.
        Device::IsScreenSeen = false;
        pass(15);
        Device::IsScreenSeen = true;
        if (!areThere()) LogError("They left although whoever looks again would see them");
        for (auto* one : all) one->SetActive(false);
        pass(15);
        if (areThere() || !IsPictureAway(*leaf.texture) || !IsPictureAway(*bud.texture)) LogError("They stayed");
        // Closes the bundle but keeps what was loaded from it, so leaf and bud must find their
        // pixels again without it.
        bundle->Unload(false);
        for (auto* one : all) one->SetActive(true);
        // One step is enough for the bud, while the leaf leaves a hole on the screen until a later
        // one.
        Application::Step(0.1f);
        if (IsPictureAway(*bud.texture)) LogError("A frame did not wait for the small one");
        if (!HasScreenHoles()) LogError("Nobody knows that the leaf is still to come");
        pass(0.5f);
        if (HasScreenHoles()) LogError("All is there by now");
    });
    Files::Delete(folder);
    ASSERT_EQ(pixels.size(), size_t(width * height));
    EXPECT_EQ(pixels[110 * width + 100], (Pixel{0, 255, 0, 255}));
    EXPECT_EQ(pixels[210 * width + 100], (Pixel{0, 255, 0, 255}));
}

TEST(Pictures, ThatSomebodySeesComeBeforeThoseThatAreOnlyExpected) {
    Texture expected(64, 64), seen(64, 64);
    for (auto* one : {&expected, &seen})
        PictureFile::All()[one] = {.read = [] { return std::string(); }, .isAway = true};
    ExpectPicture(expected);
    // The other was asked for first, yet the question whether this one is there puts it at the
    // front.
    EXPECT_FALSE(IsPictureThere(seen));
    EXPECT_EQ(Texture::Arriving().front().Get(), &seen);
    for (auto* one : {&expected, &seen}) one->Uploaded();
}

// One line in four is dark; each pixel of the screen stands for all four.
TEST(Pictures, KeepTheirThinLinesOnASmallScreen) {
    const std::string folder = fmt::format("{}/lines-{}", testing::TempDir(), getpid());
    Texture lines(256, 256);
    lines.Change(0, 256, [](auto& all) {
        for (size_t i = 0; i < all.size(); i += 4) all[i] = {0, 0, 0, 255};
    });
    Files::Write(folder + "/resources/Lines.texture", lines.EncodePacked());
    const auto pixels = DrawApart("", [&] {
        Files::SetAssetFolder(folder);
        Resources::Reset();
        static Material material;
        material.texture = Resources::Load<Texture>("Lines");
        AddQuad("lines", {-100, 96, 64, 64}, material);
        const Vec2 small = Device::ScreenSize();
        // At 1280 pixels for 320 units the quad covers 256 pixels, one for each of the texture's,
        // and needs no halving; at 320 it covers 64. The small size comes last, because the
        // picture read back is drawn with it.
        for (const Vec2 size : {Vec2(720, 1280), small}) {
            Device::SetScreenSize(size);
            Application::Step(0.02f);
            if (material.texture->halvedOnDevice != (size == small)) LogError("It stays as it was for another window");
        }
    });
    Files::Delete(folder);
    ASSERT_EQ(pixels.size(), size_t(width * height));
    // One dark and three white of four average 0.75 * 255 = 191. The columns stay clear of the
    // quad's edges at 0 and 64.
    for (int x = 5; x < 60; ++x) EXPECT_NEAR(pixels[20 * width + x].g, 191, 3) << x;
}

TEST(Pictures, AreCutByTheCropsAboveThem) {
    const auto pixels = DrawApart("", [] {
        static Texture target(200, 320, true);
        static Material flat, copy;
        Object& outer = Object::Create("outer");
        outer.Add<Crop>().size = {100, 1000};
        Object& inner = Object::Create("inner", &outer);
        inner.transform.SetLocalPosition({0, 60, 0});
        inner.Add<Crop>().size = {1000, 100};
        // Keep::World leaves the quad where it is, although its parent is moved up by 60. The
        // crops leave x from -50 to 50 and y from 10 to 110, which are the columns 50 to 150 and
        // the rows 50 to 150.
        AddQuad("cut by both", {-100, -160, 200, 320}, flat, {0, 1, 0, 1}).GetObject().SetParent(&inner, Keep::World);
        // The same into a texture, whose rows begin at the top.
        auto& camera = AddCamera();
        camera.depth = -1;
        camera.target = target;
        copy.texture = target;
        AddQuad("small copy", {60, -160, 40, 64}, copy);
    });
    ASSERT_EQ(pixels.size(), size_t(width * height));
    // The last three lie in the copy, which is a fifth of the size and starts at column 160 and
    // row 256. The green rows 50 to 150 become 266 to 286 there, so 276 is green, and 260 and 292
    // are not.
    const std::tuple<int, int, int> cases[] = {{100, 100, 255}, {100, 45, 0},    {100, 155, 0}, {45, 100, 0},
                                               {155, 100, 0},   {180, 276, 255}, {180, 260, 0}, {180, 292, 0}};
    for (auto [x, y, green] : cases) EXPECT_EQ(pixels[y * width + x].g, green) << x << " " << y;
}

TEST(Pictures, EveryShaderDraws) {
    Files::SetAssetFolder("assets");
    Resources::Reset();
    const auto names = Resources::List("Shaders");
    EXPECT_FALSE(names.empty());
    // The pixels don't matter here: a shader that fails shows by the errors logged, which make the
    // child's status differ from 0.
    DrawApart("", [&] {
        // A deque doesn't move its elements when it grows at the end, so the materials already
        // given to quads stay valid.
        static std::deque<Material> materials;
        for (auto& name : names) AddQuad(name, {0, 0, 10, 10}, materials.emplace_back(name.substr(strlen("Shaders/"))));
    });
    // What the clip picture covers is shown, the rest is not.
    const auto pixels = DrawApart("", [] {
        static Texture clip(2, 1);
        clip.Change(0, 1, [](auto& row) { row = {{0, 0, 0, 0}, {255, 255, 255, 255}}; });
        static Material material{"Unlit/Clipped"};
        material.textures["_ClipTexture"] = clip;
        // The clip picture is stretched over this rectangle: its transparent left half covers
        // columns 50 to 100, its opaque right half 100 to 150, both in rows 110 to 210. The four
        // places tried are the left half, the right half, beside it and above it.
        material.vectors["_CameraRect"] = {-50, -50, 100, 100};
        AddQuad("clipped", {-100, -160, 200, 320}, material, {0, 1, 0, 1});
    });
    ASSERT_EQ(pixels.size(), size_t(width * height));
    for (auto [x, y, green] : {std::tuple{60, 160, 0}, {140, 160, 255}, {160, 160, 0}, {140, 100, 0}})
        EXPECT_EQ(pixels[y * width + x].g, green) << x << " " << y;
    // The folder is shared by the whole process, so it is put back for the tests that follow.
    Files::SetAssetFolder("");
    Resources::Reset();
}

}  // namespace
}  // namespace engine
