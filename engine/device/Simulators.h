#pragma once

// The plug-ins of the phone, each played by a simulator. What an unattended run meets: consent is not required,
// notifications are allowed, no link waits, the test user signs in, alerts are accepted. With a window, alerts wait for
// a click.

#include "engine/types/Marks.h"

namespace engine {

void AddSimulators();
void AddServices();
void AddConsentForm();

// Something of the phone lies over the game for a while: a store, a sign-in, a settings page. However it ends, and
// whatever the player's real windows do meanwhile, the game hears of exactly one return.
void CoverGame(double seconds, std::function<void()> closed = {});

// A small window asks, and says which button was pressed, from the left; -1: the player has closed it, or there is no way to
// ask.
void AskInWindow(const std::string& title, const std::string& text, std::vector<std::string> buttons,
                 std::function<void(int)> answered);

// Whoever draws what the simulated network shows, for so many seconds: it tells "earnedReward" at the end, and "dismissed"
// when the game has the screen again. Without it a film only takes its time.
using TellOfFilm = std::function<void(const char* what)>;
inline std::function<void(int seconds, TellOfFilm tell)> DrawFilm;

// What the player would choose in his gallery: a file. Whoever plays on a computer has no keys that take a picture of the screen.
inline std::string NewestPicture;

// Shows a page (http, https) in the browser or a store's page, as the phone would.
void OpenAddress(const std::string& url);

// The address with which the game was opened, until the game has taken it.
void OpenLink(const std::string& url);

COMMAND("link", "Opens the game from a link: link ADDRESS") void OpenLinkCommand(const std::string& url);
COMMAND("message", "Opens the game from a message that the service has sent: message ADDRESS [TITLE]") void OpenMessage(
    const std::string& url, const std::string& title = {});
COMMAND("phone", "What the game is told about the phone, or changes it: phone [FACT [VALUE]]") std::string PhoneCommand(
    const std::string& fact = {}, const std::string& value = {});
COMMAND("phone.lock",
        "Lets the phone lie for so many seconds with its screen off; on a virtual clock: phone.lock SECONDS") void
LockPhone(float seconds);
COMMAND("phone.call", "Somebody calls: the game is seen, but has no focus for so many seconds: phone.call SECONDS") void
TakeCall(float seconds);
COMMAND("phone.memory", "The phone runs low on memory") void RunLowOnMemory();

COMMAND("plugin.calls", "The latest calls of plug-ins: plugin.calls [WORD]") std::string PluginCalls(
    const std::string& word = {});
COMMAND("plugin.answer", "Sets what a method answers, as JSON: plugin.answer CLASS METHOD VALUE") void PluginAnswer(
    const std::string& className, const std::string& method, const std::string& json);
COMMAND("plugin.fail", "Makes a method throw: plugin.fail CLASS METHOD TEXT") void PluginFail(
    const std::string& className, const std::string& method, const std::string& error);
COMMAND("plugin.delay", "Sets when the messages of a method come: plugin.delay CLASS METHOD SECONDS") void PluginDelay(
    const std::string& className, const std::string& method, float seconds);
COMMAND("plugin.reset", "All plug-ins answer as usual again") void PluginReset();

}  // namespace engine
