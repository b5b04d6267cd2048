#include "platform/window.h"

#include <SDL.h>
#include <SDL_image.h>

#include <limits>

#include "base/log.h"
#include "platform/fingers.h"
#include "platform/full_screen.h"
#include "platform/sdl_painter.h"
#include "platform/surround.h"
#include "platform/workers.h"
#include "stage/library.h"
#include "stage/tap.h"

namespace platform {
namespace {

struct Closer {
    void operator()(SDL_Window* window) const { SDL_DestroyWindow(window); }
    void operator()(SDL_Renderer* renderer) const { SDL_DestroyRenderer(renderer); }
    void operator()(SDL_Surface* surface) const { SDL_FreeSurface(surface); }
    void operator()(SDL_Cursor* cursor) const { SDL_FreeCursor(cursor); }
};
template <class T>
using Held = std::unique_ptr<T, Closer>;

constexpr int smallestWidth = 320, smallestHeight = 200;
constexpr int titleBar = 48;  // the room that the system takes above a window, at most
constexpr int idleTurns = 6;  // from one picture to the next while another window has the focus

// Smaller than wanted, in the same shape, where the screen is.
SDL_Point sizeOn(const SDL_Rect& screen, int width, int height) {
    const double fits = std::min({1.0, double(screen.w) / width, double(screen.h - titleBar) / height});
    return {static_cast<int>(width * fits), static_cast<int>(height * fits)};
}

[[noreturn]] void refuse(const std::string& sentence) { throw std::runtime_error(sentence); }

// Begins and ends SDL's part in it.
struct Video {
    explicit Video(bool visible) {
        if (!visible) SDL_setenv("SDL_VIDEODRIVER", "offscreen", 1);
        // Where no display answers, SDL would draw where nobody looks.
        const bool linux = std::string_view(SDL_GetPlatform()) == "Linux";
        if (linux) SDL_SetHint(SDL_HINT_VIDEODRIVER, "x11,wayland");
        SDL_SetHint(SDL_HINT_RENDER_BATCHING, "1");
        SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
        SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");  // its mouse follows only one finger
        if (SDL_InitSubSystem(SDL_INIT_VIDEO) == 0) {
            SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 0);  // it would take as much memory as the picture
            return;
        }
        if (linux) refuse("There is no display to open a window on. Try --headless with a --script or a --shot.");
        refuse(std::string("The window can't be opened: ") + SDL_GetError() + ".");
    }
    ~Video() { SDL_QuitSubSystem(SDL_INIT_VIDEO); }
};

// Keys are numbered as in browsers: by what is printed on them, letters and digits as their capital characters.
int keyCodeOf(SDL_Keycode key) {
    if (key >= 'a' && key <= 'z') return key - 'a' + 'A';
    if (key >= SDLK_F1 && key <= SDLK_F12) return key - SDLK_F1 + 112;
    static constexpr std::pair<SDL_Keycode, int> codes[] = {{SDLK_LEFT, stage::keys::left},
                                                            {SDLK_UP, stage::keys::up},
                                                            {SDLK_RIGHT, stage::keys::right},
                                                            {SDLK_DOWN, stage::keys::down},
                                                            {SDLK_HOME, stage::keys::home},
                                                            {SDLK_END, stage::keys::end},
                                                            {SDLK_DELETE, stage::keys::del},
                                                            {SDLK_KP_ENTER, stage::keys::enter},
                                                            {SDLK_AC_BACK, stage::keys::back},
                                                            {SDLK_PAGEUP, 33},
                                                            {SDLK_PAGEDOWN, 34},
                                                            {SDLK_LSHIFT, 16},
                                                            {SDLK_RSHIFT, 16},
                                                            {SDLK_LCTRL, 17},
                                                            {SDLK_RCTRL, 17},
                                                            {SDLK_LALT, 18},
                                                            {SDLK_RALT, 18},
                                                            {SDLK_BACKQUOTE, 192},
                                                            {SDLK_MINUS, 189},
                                                            {SDLK_EQUALS, 187},
                                                            {SDLK_COMMA, 188},
                                                            {SDLK_PERIOD, 190},
                                                            {SDLK_SLASH, 191},
                                                            {SDLK_SEMICOLON, 186}};
    for (const auto& [sdl, code] : codes)
        if (sdl == key) return code;
    return key < 128 ? key : 0;
}

char32_t characterOf(const SDL_Keysym& key) {
    if (key.sym <= 0 || key.sym >= 0x10000) return 0;
    const bool capital = ((key.mod & KMOD_SHIFT) != 0) != ((key.mod & KMOD_CAPS) != 0);
    return static_cast<char32_t>(capital && key.sym >= 'a' && key.sym <= 'z' ? key.sym - 'a' + 'A' : key.sym);
}

// How the stage lies in so many pixels: as large as it fits, in the middle.
struct Fit {
    double scale;
    stage::Rect area;
    stage::Point size;  // of the stage

    Fit(const stage::Stage& stage, int width, int height)
        : scale(std::min(width / stage.stageWidth(), height / stage.stageHeight())), size{stage.stageWidth(), stage.stageHeight()} {
        const double wide = std::round(stage.stageWidth() * scale), high = std::round(stage.stageHeight() * scale);
        area = {std::floor((width - wide) / 2), std::floor((height - high) / 2), wide, high};
    }
    stage::Matrix matrix() const { return stage::Matrix::translation(area.x, area.y) * stage::Matrix::scaling(scale, scale); }
    stage::Point toStage(double x, double y) const { return {(x - area.x) / scale, (y - area.y) / scale}; }
    // The room on each side of the stage, and above and below, in its units. The last pixel may be half a one.
    stage::Point around() const { return {std::ceil(area.x) / scale, std::ceil(area.y) / scale}; }
};

// All that shows, from the lowest to the highest.
template <class Add>
void eachTree(const Platform& platform, Surround& surround, const Fit& fit, Add&& add) {
    if (const auto boards = surround.around(fit.size, fit.around())) add(*boards);
    add(*platform.stage);
    for (const auto& above : platform.above.stages()) add(*above);
}

}  // namespace

struct Window::Work {
    Work(Platform& platform, int width, int height, bool visible);

    SDL_Rect screenFor(int width, int height) const;
    void placeIn(const SDL_Rect& screen);
    void event(const SDL_Event& event);
    void key(const SDL_KeyboardEvent& event);
    stage::Point onStage(double x, double y) const;
    stage::Point placeOf(const SDL_TouchFingerEvent& finger) const;
    void press(std::int64_t finger, stage::Point place);
    void lookHowItStands();
    Fit fit() const;
    bool paint(bool again, SdlPainter::Wanted* wanted = nullptr);  // false when what stands there is the same already
    bool paintInTime();
    void bring(const std::vector<SdlPainter::Missing>& pictures, const base::Hold& ready);
    void handOver(const std::shared_ptr<const SdlPainter::Missing>& picture, const base::Hold& ready);
    Held<SDL_Surface> pictureOf(const char* file) const;  // from the package; null when it can't be read, or isn't here

    Platform& platform;
    const bool visible;
    Video video;
    Held<SDL_Window> window;
    Held<SDL_Renderer> renderer;
    std::unique_ptr<SdlPainter> painter;
    Surround surround{*platform.files};
    Held<SDL_Cursor> arrow{SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_ARROW)}, hand{SDL_CreateSystemCursor(SDL_SYSTEM_CURSOR_HAND)};
    Fingers fingers{*platform.time, [this](Fingers::Act act, stage::Point place) { ((*platform.listener(place)).*act)(place); },
                    [this](stage::Point place) { return platform.stage->isDeafAt(place); }};
    bool showsHand = false, typing = false, full = false, upright = false;
    unsigned turn = 0;
    bool lost = true;  // what the window showed; it must be drawn in any case
    Workers workers{*platform.time};
    base::Holds late;  // while the next picture waits for what it shows
    int delays = 0;    // since the last picture
    bool whole = false;
};

Window::Work::Work(Platform& platform, int wantedWidth, int wantedHeight, bool visible)
    : platform(platform), visible(visible), video(visible) {
    const SDL_Rect screen = screenFor(wantedWidth, wantedHeight);
    const SDL_Point size = sizeOn(screen, wantedWidth, wantedHeight);
    window.reset(SDL_CreateWindow("Zestoria", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, size.x, size.y,
                                  SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI));
    if (!window) refuse(std::string("The window can't be opened: ") + SDL_GetError() + ".");
    if (const Held<SDL_Surface> icon = pictureOf("deploy_ipad1/images/img_window_icon.png")) SDL_SetWindowIcon(window.get(), icon.get());
    renderer.reset(SDL_CreateRenderer(window.get(), -1, SDL_RENDERER_ACCELERATED | SDL_RENDERER_TARGETTEXTURE));
    SDL_RendererInfo info{};
    if (!renderer || SDL_GetRendererInfo(renderer.get(), &info) != 0 || std::string_view(info.name) == "software")
        refuse("The game needs a graphics driver: install libegl1, libgles2 and libgl1-mesa-dri.");
    painter = std::make_unique<SdlPainter>(renderer.get());
    if (visible) {  // the renderer may have made the window anew
        SDL_SetWindowMinimumSize(window.get(), smallestWidth, smallestHeight);
        placeIn(screen);
    }

    int width = 0, height = 0;
    SDL_GetRendererOutputSize(renderer.get(), &width, &height);
    upright = platform.device.touchType == "finger" && width < height;
    if (upright) std::swap(width, height);  // a phone that stands will be turned
    platform.stage = stage::Stage::make(stage::Stage::standardWidth, stageHeightFor(width, height));
    stage::Stage& stage = *platform.stage;
    float dots = 0;
    if (SDL_GetDisplayDPI(0, &dots, nullptr, nullptr) == 0 && dots > 0) stage.dotsPerInch = dots / Fit(stage, width, height).scale;
    platform.device.screenWidth = stage.stageWidth();
    platform.device.screenHeight = stage.stageHeight();
    platform.device.dotsPerInch = stage.dotsPerInch;
    SDL_StopTextInput();
}

// An invisible window has as much room as it wants.
SDL_Rect Window::Work::screenFor(int width, int height) const {
    SDL_Rect screen{0, 0, width, height + titleBar};
    if (visible) SDL_GetDisplayUsableBounds(window ? SDL_GetWindowDisplayIndex(window.get()) : 0, &screen);
    return screen;
}

// In the middle, with its frame: how high the title bar is, the system tells only now.
void Window::Work::placeIn(const SDL_Rect& screen) {
    SDL_PumpEvents();
    int width = 0, height = 0, above = 0, below = 0;
    SDL_GetWindowSize(window.get(), &width, &height);
    SDL_GetWindowBordersSize(window.get(), &above, nullptr, &below, nullptr);
    SDL_SetWindowPosition(window.get(), screen.x + (screen.w - width) / 2, screen.y + (screen.h - height + above - below) / 2);
}

Held<SDL_Surface> Window::Work::pictureOf(const char* file) const {
    const std::string bytes = platform.files->here(file, false) ? platform.files->read(Folder::package, file).value_or("") : "";
    const bool sound = !bytes.empty() && base::guard("window", [&] { stage::readImage(bytes, file); });  // a damaged one would never end
    return Held<SDL_Surface>(sound ? IMG_Load_RW(SDL_RWFromConstMem(bytes.data(), static_cast<int>(bytes.size())), 1) : nullptr);
}

stage::Point Window::Work::onStage(double x, double y) const {
    int width = 1, height = 1, pixels = 1, lines = 1;
    SDL_GetWindowSize(window.get(), &width, &height);
    SDL_GetRendererOutputSize(renderer.get(), &pixels, &lines);
    return Fit(*platform.stage, pixels, lines).toStage(x * pixels / width, y * lines / height);
}

stage::Point Window::Work::placeOf(const SDL_TouchFingerEvent& finger) const {
    int width = 0, height = 0;
    SDL_GetWindowSize(window.get(), &width, &height);
    return onStage(static_cast<double>(finger.x) * width, static_cast<double>(finger.y) * height);
}

// Nobody taps the boards around the stage, but fingers slip onto them.
void Window::Work::press(std::int64_t finger, stage::Point place) {
    const double slip = platform.device.touchType == "finger" ? stage::fingerReach : 0;
    const stage::Rect tapped{-slip, -slip, platform.stage->stageWidth() + 2 * slip, platform.stage->stageHeight() + 2 * slip};
    if (tapped.contains(place)) fingers.down(finger, place);
}

void Window::Work::key(const SDL_KeyboardEvent& event) {
    const SDL_Keysym& key = event.keysym;
    const int code = keyCodeOf(key.sym);
    const char32_t character = characterOf(key);
    const bool ctrl = key.mod & KMOD_CTRL, shift = key.mod & KMOD_SHIFT, alt = key.mod & KMOD_ALT;
    constexpr int menu = 112 + 11;  // F12, wherever the player is
    if (const auto shown = platform.happenings.find("menu"); code == menu && shown != platform.happenings.end()) {
        if (event.state == SDL_PRESSED && !event.repeat) shown->second({});
        return;
    }
    const std::shared_ptr<stage::Stage> stage = platform.keyListener();
    if (event.state == SDL_RELEASED) {
        stage->keyReleased(code, character, ctrl, shift, alt);
        return;
    }
    // A key that is held presses one button, and closes one box, not all of them.
    if (event.repeat && (code == stage::keys::enter || stage != platform.stage)) return;
    if (key.sym == SDLK_v && (key.mod & (KMOD_CTRL | KMOD_GUI))) return stage->textTyped(platform.application->clipboard());
    // Escape is the back key too, unless somebody has taken it as Escape.
    if (stage->keyPressed(code, character, ctrl, shift, alt) && code == stage::keys::escape && !event.repeat)
        stage->keyPressed(stage::keys::back, 0, ctrl, shift, alt);
}

void Window::Work::event(const SDL_Event& event) {
    switch (event.type) {
        case SDL_QUIT:
            platform.application->quit();
            break;
        case SDL_MOUSEMOTION:
            fingers.moved(Fingers::mouse, onStage(event.motion.x, event.motion.y));
            break;
        case SDL_MOUSEBUTTONDOWN:
            if (event.button.button == SDL_BUTTON_LEFT) press(Fingers::mouse, onStage(event.button.x, event.button.y));
            break;
        case SDL_MOUSEBUTTONUP:
            if (event.button.button == SDL_BUTTON_LEFT) fingers.up(Fingers::mouse, onStage(event.button.x, event.button.y));
            break;
        case SDL_FINGERDOWN:
            press(event.tfinger.fingerId, placeOf(event.tfinger));
            break;
        case SDL_FINGERMOTION:
            fingers.moved(event.tfinger.fingerId, placeOf(event.tfinger));
            break;
        case SDL_FINGERUP:
            fingers.up(event.tfinger.fingerId, placeOf(event.tfinger));
            break;
        case SDL_MOUSEWHEEL: {
            const stage::Point here = onStage(event.wheel.mouseX, event.wheel.mouseY);
            platform.listener(here)->wheelTurned(here, event.wheel.y * linesPerNotch);
            break;
        }
        case SDL_KEYDOWN:
        case SDL_KEYUP:
            key(event.key);
            break;
        case SDL_TEXTINPUT:
            platform.keyListener()->textTyped(event.text.text);
            break;
        case SDL_APP_WILLENTERBACKGROUND:
            platform.application->focusChanged(false);
            break;
        case SDL_APP_DIDENTERFOREGROUND:
            platform.application->focusChanged(true);
            break;
        case SDL_RENDER_DEVICE_RESET:
            painter->deviceLost();
            [[fallthrough]];
        case SDL_RENDER_TARGETS_RESET:
            lost = true;
            break;
        case SDL_WINDOWEVENT:
            lost = true;  // it may have been covered, or has another size
            switch (event.window.event) {
                case SDL_WINDOWEVENT_SIZE_CHANGED:
                    lookHowItStands();
                    break;
                case SDL_WINDOWEVENT_LEAVE:
                    platform.listener({-1, -1})->pointerMoved({-1, -1});
                    break;
                case SDL_WINDOWEVENT_FOCUS_GAINED:
                    platform.application->focusChanged(true);
                    break;
                case SDL_WINDOWEVENT_FOCUS_LOST:
                case SDL_WINDOWEVENT_MINIMIZED:
                    fingers.letGo();
                    platform.application->focusChanged(false);
                    break;
            }
            break;
    }
}

void Window::Work::lookHowItStands() {
    int width = 0, height = 0;
    SDL_GetWindowSize(window.get(), &width, &height);
    const bool stands = platform.device.touchType == "finger" && width < height;
    if (std::exchange(upright, stands) != stands && stands) platform.application->stoodUp.call();
}

Fit Window::Work::fit() const {
    int width = 0, height = 0;
    SDL_GetRendererOutputSize(renderer.get(), &width, &height);
    return {*platform.stage, width, height};
}

bool Window::Work::paint(bool again, SdlPainter::Wanted* wanted) {
    const Fit fit = this->fit();
    eachTree(platform, surround, fit, [&](const stage::DisplayObject& tree) { painter->add(tree, fit.matrix(), wanted); });
    if (!wanted || wanted->missing.empty()) return painter->draw(again);
    painter->drop();
    return false;
}

// Another screen shows more new pictures than can be made within a frame. They are made beside the game, and the last one stays so long.
bool Window::Work::paintInTime() {
    constexpr int mostDelays = 3;  // then somebody shows more and more, and has to wait
    if (late.held()) return false;
    const bool hurries = delays < mostDelays && !workers.exact();
    SdlPainter::Wanted wanted{.atOnce = hurries ? 3e6 : std::numeric_limits<double>::infinity()};
    const bool painted = paint(lost, &wanted);
    if (wanted.missing.empty()) {
        lost = false;
        delays = 0;
        whole = wanted.coming.empty();
        return painted;
    }
    ++delays;
    bring(wanted.missing, late.hold());
    return false;
}

void Window::Work::bring(const std::vector<SdlPainter::Missing>& pictures, const base::Hold& ready) {
    for (const auto& missing : pictures) {
        const auto picture = std::make_shared<SdlPainter::Missing>(missing);
        workers.add([picture] { picture->make(); }, [this, picture, ready](const std::string&) { handOver(picture, ready); },
                    [picture] { return picture->pixels->here(); });
    }
}

void Window::Work::handOver(const std::shared_ptr<const SdlPainter::Missing>& picture, const base::Hold& ready) {
    if (!painter->bring(*picture)) workers.add([] {}, [=, this](const std::string&) { handOver(picture, ready); });
}

Window::Window(Platform& platform, int width, int height, bool visible) : work_(std::make_unique<Work>(platform, width, height, visible)) {}

Window::~Window() = default;

void Window::resize(int width, int height) {
    const SDL_Rect screen = work_->screenFor(width, height);
    const SDL_Point size = sizeOn(screen, width, height);
    SDL_SetWindowSize(work_->window.get(), size.x, size.y);
    if (work_->visible) work_->placeIn(screen);
}

void Window::takeInput() {
    SDL_Event event;
    while (SDL_PollEvent(&event)) base::guard("input", [&] { work_->event(event); });
    base::guard("input", [&] { work_->fingers.timePasses(); });

    SDL_Window* const window = work_->window.get();
    stage::Stage& game = *work_->platform.stage;
    const bool full = fillsScreen(window);
    if (game.fullScreen() != work_->full)
        fillScreen(window, game.fullScreen());
    else if (game.fullScreen() != full)
        game.setFullScreen(full);  // the system has ended it, or refused
    work_->full = game.fullScreen();

    const stage::Stage& stage = *work_->platform.keyListener();
    if (stage.handCursor() != work_->showsHand) {
        work_->showsHand = !work_->showsHand;
        SDL_SetCursor((work_->showsHand ? work_->hand : work_->arrow).get());
    }
    const auto* field = dynamic_cast<const stage::TextField*>(stage.focus().get());
    const bool typing = field && field->input;
    if (typing != work_->typing) {
        work_->typing = typing;
        typing ? SDL_StartTextInput() : SDL_StopTextInput();
    }
}

void Window::letGo() {
    takeInput();  // they had come down by then
    work_->fingers.letGo();
}

bool Window::drewAll() const { return work_->whole && !work_->late.held(); }

bool Window::draw() {
    work_->workers.run(1);  // large pictures go to the graphics card one by one
    if (SDL_GetWindowFlags(work_->window.get()) & (SDL_WINDOW_MINIMIZED | SDL_WINDOW_HIDDEN)) return false;
    if (++work_->turn % idleTurns != 0 && !work_->platform.application->inForeground()) return false;
    if (!work_->paintInTime()) return false;
    SDL_RenderPresent(work_->renderer.get());
    return true;
}

double Window::pixelsPerUnit() const { return work_->fit().scale; }

stage::Point Window::placeOf(stage::Point point) const {
    int width = 1, pixels = 1;
    SDL_GetWindowSize(work_->window.get(), &width, nullptr);
    SDL_GetRendererOutputSize(work_->renderer.get(), &pixels, nullptr);
    const stage::Point place = work_->fit().matrix() * point;
    return {place.x * width / pixels, place.y * width / pixels};
}

void Window::prepare(const stage::DisplayObject& part, const base::Hold& ready) {
    if (work_->workers.exact()) return;
    SdlPainter::Wanted wanted;
    work_->painter->add(part, work_->fit().matrix() * part.globalMatrix(), &wanted);
    work_->painter->drop();
    work_->bring(wanted.missing, ready);
    work_->bring(wanted.coming, ready);
}

std::shared_ptr<stage::Pixels> Window::picture() {
    work_->paint(true);
    work_->lost = true;  // nobody has seen it
    int width = 0, height = 0;
    SDL_GetRendererOutputSize(work_->renderer.get(), &width, &height);
    auto pixels = std::make_shared<stage::Pixels>(width, height);
    if (SDL_RenderReadPixels(work_->renderer.get(), nullptr, SDL_PIXELFORMAT_RGBA32, pixels->data(), width * 4) != 0) return nullptr;
    return pixels;
}

bool savePicture(Platform& platform, const std::filesystem::path& file, double shape) {
    std::shared_ptr<stage::Pixels> pixels;
    if (platform.window) {
        pixels = platform.window->picture();
    } else {
        const stage::Stage& stage = *platform.stage;
        constexpr double width = 1280;
        const double height = std::round(width * stage.stageHeight() / stage.stageWidth());
        const bool wider = shape > width / height, higher = shape > 0 && !wider;
        pixels = std::make_shared<stage::Pixels>(static_cast<int>(wider ? std::round(height * shape) : width),
                                                 static_cast<int>(higher ? std::round(width / shape) : height), 0xff000000);
        const Fit fit(stage, pixels->width(), pixels->height());
        Surround surround(*platform.files);
        eachTree(platform, surround, fit, [&](const stage::DisplayObject& tree) { stage::drawInto(*pixels, tree, fit.matrix()); });
    }
    const Held<SDL_Surface> surface(!pixels ? nullptr
                                            : SDL_CreateRGBSurfaceWithFormatFrom(pixels->data(), pixels->width(), pixels->height(), 32,
                                                                                 pixels->width() * 4, SDL_PIXELFORMAT_RGBA32));
    if (surface && IMG_SavePNG(surface.get(), file.c_str()) == 0) return true;
    base::Trace::write(base::LogLevel::error, "The picture " + file.string() + " can't be written: " + SDL_GetError());
    return false;
}

double stageHeightFor(int width, int height) {
    return std::round(std::clamp(stage::Stage::standardWidth * height / std::max(width, 1), 1152.0, 1536.0));
}

}  // namespace platform
