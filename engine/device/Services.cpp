// Outside services that come with a game on a phone. The player of this simulated phone pays, watches and agrees.
//
// A scripted answer is the outcome of a call:   plugin.answer Billing purchase "\"cancelled\""
//
//   Billing          start connect fetchProducts([{id, type, title, price}]) fetchPurchases purchase(id) confirm(order)
//                    products. The price is that of its list, in euros; players see and pay it in their own currency.
//                    tells connected productsFetched purchasesFetched purchasePending purchaseFailed purchaseDeferred
//                    purchaseConfirmed. Outcomes of purchase: paid, twice (it is told so), later (paid after a minute),
//                    refused (after a minute), lost (only the reply), or a reason to fail, such as cancelled. Nothing
//                    comes without a connection.
//   AdMediation      start(key, settings) isInitialized load(format, id) isReady(format, id) show(format, id, space)
//                    setConsent(mayPersonalize) createBanner(id), which nobody sees before showBanner(id)
//                    hideBanner(id) destroyBanner(id) track(kind, space) openDebugger
//                    tells started loaded loadFailed showed impression earnedReward dismissed failedToShow
//                    What each unit pays, and how often it has something, stands in the file advertising.json.
//                    Outcomes of load: filled, empty; of show: finished, closed, clicked, failed, lost (nothing is told)
//   AdQuality, AdVerification   initialize; tells success
//   Attribution      calls are kept in the record; its component hears onConversionDataSuccess after start
//   ConsentForm      see ConsentForm.cpp
//   LocalNotifications   registerChannel(channel, name, description, importance) post({fireTime, …}) update(id, …)
//                    cancel(id) cancelAll lastOpened permission; tells delivered when one is due while the game runs
//   CrashTelemetry   start(app) didLastRunCrash, the rest is kept in the record
//   GoogleSignIn     logIn(client, scopes) silentLogIn(client, scopes) tell their own name, with the user and a status.
//                    Outcomes: Success Canceled InvalidAccount NetworkError …   logOut disconnect
//   AppleSignIn      logIn tells the same with the user, or an error; outcomes: authorized, or the error.
//                    credentialState(user) too, with the state: authorized revoked notFound transferred.
//                    Tells revoked when the player has taken the permission back
//   Gallery          pick(title); tells picked with the path of a copy. Outcome: the picture's path; usually none

#include <execinfo.h>
#include <fcntl.h>
#include <unistd.h>

#include <csignal>

#include "engine/base/Clock.h"
#include "engine/base/Digest.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/device/Kept.h"
#include "engine/device/Phone.h"
#include "engine/device/Plugin.h"
#include "engine/device/Simulators.h"
#include "engine/scene/Application.h"

namespace engine {

namespace {

using Arguments = Plugin::Arguments;

using Items = Kept<Json::Array>;

Json* Find(Items& among, std::string_view key, const Json& value) {
    const auto found = std::ranges::find_if(among.Get(), [&](const Json& item) { return item[key] == value; });
    return found == among.Get().end() ? nullptr : &*found;
}

Json Nothing(const Arguments&) { return {}; }

// ---- Billing ----

// What a price of the list costs where the phone is at home.
Json PriceOf(double euros) {
    struct Market {
        std::string_view country, currency, format;  // {0}: the number
        double rate;
        int decimals;
        std::string_view group = ",", point = ".";
    };
    static constexpr Market markets[] = {{"US", "USD", "${0}", 1, 2},
                                         {"GB", "GBP", "£{0}", 0.9, 2},
                                         {"JP", "JPY", "¥{0}", 160, 0},
                                         {"CH", "CHF", "CHF {0}", 1, 2},
                                         {"BR", "BRL", "R$ {0}", 6, 2, ".", ","},
                                         {"IN", "INR", "₹{0}", 90, 0},
                                         {"CA", "CAD", "${0}", 1.4, 2},
                                         {"IE", "EUR", "€{0}", 1, 2},
                                         {"TR", "TRY", "₺{0}", 45, 2, ".", ","},
                                         {"IL", "ILS", "{0} ₪", 4, 2},
                                         {"EG", "EGP", "{0} ج.م.", 50, 2},
                                         {"KR", "KRW", "₩{0}", 1500, 0},
                                         {"CN", "CNY", "¥{0}", 8, 2},
                                         {"PL", "PLN", "{0} zł", 4.3, 2, "\u00A0", ","},
                                         {"RU", "RUB", "{0} ₽", 90, 0, "\u00A0"},
                                         {"", "EUR", "{0} €", 1, 2, ".", ","}};
    const std::string& locale = Phone::Get().locale;
    const Market& market = *std::ranges::find_if(
        markets, [&](auto& one) { return one.country.empty() || locale.ends_with("_" + std::string(one.country)); });
    const double price = market.decimals == 0 ? std::round(euros * market.rate / 10) * 10 : euros * market.rate;
    std::string number = fmt::format("{:.{}f}", price, market.decimals);
    Json told = Json::Object{{"price", number}, {"currency", market.currency}};
    size_t end = number.size();
    if (market.decimals > 0) number.replace(end -= market.decimals + 1, 1, market.point);
    while (end > 3) number.insert(end -= 3, market.group);
    told["formattedPrice"] = fmt::format(fmt::runtime(market.format), number);
    return told;
}

Json NewOrder(const Json& product) {
    const std::string id = NewUuid();
    const Json purchase = Json::Object{{"orderId", id}, {"purchaseToken", NewUuid()}, {"productId", product}};
    const Json payload = Json::Object{{"json", purchase.Write()}, {"signature", ToBase64(Sha256(purchase.Write()))}};
    const Json receipt = Json::Object{{"Store", "GooglePlay"}, {"TransactionID", id}, {"Payload", payload.Write()}};
    return Json::Object{{"transactionId", id}, {"productId", product}, {"receipt", receipt.Write()}, {"paidAt", 0}};
}

Json::Array products;  // that the game has asked for

// What the player does at the till.
void Buy(const std::shared_ptr<Items>& orders, const std::string& outcome, const Json& product) {
    static Plugin& billing = *Plugin::Find("Billing");
    const bool isRefused = outcome == "refused", isLater = outcome == "later" || isRefused, isLost = outcome == "lost",
               isTwice = outcome == "twice";
    if (outcome != "paid" && !isLater && !isLost && !isTwice)
        return billing.Tell(0, "purchaseFailed", Json::Object{{"productId", product}, {"reason", outcome}});
    Json order = NewOrder(product);
    LogInfo("[Editor Purchase Request] with id: {}", order["transactionId"].Text());
    for (auto& one : products)
        if (one["id"] == product) order["price"] = Json(one["formattedPrice"]);  // what he pays
    if (isLater) {
        constexpr int secondsToPay = 60;  // also while the game is closed
        order["paidAt"] = Clock::UtcMilliseconds() + secondsToPay * 1000;
        if (isRefused) order["isRefused"] = true;
        billing.Tell(0, "purchaseDeferred", order);
        billing.Later(secondsToPay, [orders, id = order["transactionId"]] {
            const Json* decided = Find(*orders, "transactionId", id);
            if (decided)
                billing.Tell(0, (*decided)["isRefused"].Bool() ? "purchaseFailed" : "purchasePending", *decided);
        });
    }
    orders->Get().push_back(order);
    orders->Save();  // before the game hears of it
    if (!isLater && !isLost) billing.Tell(0, "purchasePending", order);
    if (isTwice) billing.Tell(0.1, "purchasePending", order);
}

void AddBilling() {
    static Plugin& billing = Plugin::Add("Billing");
    auto orders = std::make_shared<Items>("orders.json");
    auto tellPending = [orders] {  // every order comes again until it is confirmed
        for (auto& order : orders->Get())
            if (order["paidAt"].Int() <= Clock::UtcMilliseconds()) billing.Tell(0.1, "purchasePending", order);
    };
    billing.With("start", Nothing)
        .With("connect",
              [](auto&) {
                  if (Phone::Get().Reachability() != 0) billing.Tell(0.1, "connected");
                  return Json();
              })
        .With("fetchProducts",
              [](const Arguments& a) {
                  products.clear();
                  if (Phone::Get().Reachability() == 0) return Json();
                  for (auto& wanted : a.at(0).Items()) {
                      Json product = PriceOf(wanted["price"].Number());
                      product["id"] = wanted["id"];
                      product["type"] = wanted["type"];
                      product["title"] = wanted["title"];
                      products.push_back(std::move(product));
                  }
                  billing.Tell(0.2, "productsFetched", products);
                  return Json();
              })
        .With("products", [](auto&) { return Json(products); })
        .With("fetchPurchases",
              [orders, tellPending](auto&) {
                  if (Phone::Get().Reachability() == 0) return Json();
                  const auto refused = std::erase_if(orders->Get(), [](const Json& order) {
                      return order["isRefused"].Bool() && order["paidAt"].Int() <= Clock::UtcMilliseconds();
                  });
                  if (refused > 0) orders->Save();
                  billing.Tell(0.1, "purchasesFetched", orders->Get());
                  tellPending();
                  return Json();
              })
        .With("purchase",
              [orders](const Arguments& a) {
                  CoverGame(1, [orders, outcome = billing.Outcome("paid"), product = a.at(0)] {
                      Buy(orders, outcome, product);
                  });
                  return Json();
              })
        .With("confirm", [orders](const Arguments& a) {
            const Json* order = Find(*orders, "transactionId", a.at(0));
            if (!order) return Json();  // it was confirmed before, and is over
            const Json confirmed = *order;
            std::erase(orders->Get(), confirmed);
            orders->Save();
            billing.Tell(0.1, "purchaseConfirmed", confirmed);
            return Json();
        });
}

// ---- Advertising ----

// Of the unit with this id, at this place.
static void TellOfBanner(const char* what, const Arguments& a, double delay) {
    Json ad = Json::Object{{"format", "banner"}, {"id", a.at(0)}, {"network", "Garden Films"}};
    if (a.size() > 1) ad["space"] = a.at(1);
    Plugin& ads = *Plugin::Find("AdMediation");
    const bool isThere = std::string_view(what) != "loaded" || ads.Outcome("filled") == "filled";
    ads.Tell(delay, isThere ? what : "loadFailed", ad);
}

// What a unit has to offer, by its id. Price: in dollars for a thousand showings; fill: how often it has something.
double FactOf(const Json& unit, const char* name, double usual) {
    static Kept<Json> units{"advertising.json"};  // {"garden": {"price": 2, "fill": 1, "delay": 1}}
    const Json& known = units.Get()[unit.Text()][name];
    return known.IsNull() ? usual : known.Number();
}

std::set<std::string> loadedFilms;  // format and id

std::string KeyOf(const Arguments& a) { return a.at(0).Text() + " " + a.at(1).Text(); }
Json About(const Arguments& a) { return Json::Object{{"format", a.at(0)}, {"id", a.at(1)}}; }

Json LoadFilm(const Arguments& a) {
    Plugin& ads = *Plugin::Find("AdMediation");
    const double price = FactOf(a.at(1), "price", 10), delay = FactOf(a.at(1), "delay", 1);
    const bool hasSome = GlobalRandom::Float(0, 1) < FactOf(a.at(1), "fill", 1);
    const bool isFilled = ads.Outcome(hasSome ? "filled" : "empty") == "filled";
    if (isFilled) ads.Later(delay, [one = KeyOf(a)] { loadedFilms.insert(one); });
    Json ad = About(a);
    ad["revenue"] = price / 1000;
    ad["network"] = "Garden Films";
    ad["subNetwork"] = "Orchard";
    static int creatives = 0;
    ad["creative"] = fmt::format("film-{}", ++creatives);
    ad["lifecycle"] = fmt::format("load-{}", creatives);
    ad["ecpm"] = price;
    for (const char* name : {"instance", "instanceName", "instances"}) ad[name] = "garden-films";
    ad["loadTime"] = delay * 1000;
    if (!isFilled) ad["message"] = "No fill";
    ads.Tell(delay, isFilled ? "loaded" : "loadFailed", ad);
    return {};
}

Json ShowFilm(const Arguments& a) {
    static Plugin& ads = *Plugin::Find("AdMediation");
    const std::string outcome = loadedFilms.erase(KeyOf(a)) ? ads.Outcome("drawn") : "failed";
    Json ad = About(a);
    ad["space"] = a.at(2);
    if (outcome == "failed") return ads.Tell(0, "failedToShow", ad), Json();
    if (outcome == "lost") return {};
    ads.Tell(0, "showed", ad);
    Json impression = ad;
    impression["revenue"] = FactOf(a.at(1), "price", 10) / 1000;
    ads.Tell(0.5, "impression", impression);
    const bool givesReward = ad["format"].Text() == "rewarded";
    if (outcome == "drawn" && DrawFilm) {
        DrawFilm(givesReward ? 10 : 4, [ad](const char* what) { ads.Tell(0, what, ad); });
        return {};
    }
    const bool isWatched = outcome != "closed";
    if (isWatched && givesReward) ads.Tell(4, "earnedReward", ad);  // at its end
    CoverGame(isWatched ? 5 : 1, [ad, outcome] {
        if (outcome == "clicked") ads.Tell(0, "clicked", ad);
        ads.Tell(0, "dismissed", ad);
    });
    return {};
}

void AddAdvertising() {
    static Plugin& ads = Plugin::Add("AdMediation");
    static bool isStarted = false;
    ads.WithSecret("start",
                   [](auto&) {
                       loadedFilms.clear();  // of a game that was closed
                       if (ads.Outcome("started") == "failed") {
                           ads.Tell(0.5, "started", Json::Object{{"code", 7}, {"message", "No such key"}});
                           return Json();
                       }
                       ads.Later(0.5, [] { isStarted = true; });
                       ads.Tell(0.5, "started", true);
                       return Json();
                   })
        .With("isInitialized", [](auto&) { return Json(isStarted); })
        .With("load", LoadFilm)
        .With("isReady", [](const Arguments& a) { return Json(loadedFilms.contains(KeyOf(a))); })
        .With("show", ShowFilm)
        .With("setConsent", Nothing)
        .With("track", Nothing)
        .With("createBanner", [](const Arguments& a) { return TellOfBanner("loaded", a, 1), Json(); })
        .With("showBanner", [](const Arguments& a) { return TellOfBanner("showed", a, 0), Json(); })
        .With("hideBanner", [](const Arguments& a) { return TellOfBanner("dismissed", a, 0), Json(); })
        .With("destroyBanner", Nothing)
        .With("openDebugger", Nothing);

    for (const char* name : {"AdQuality", "AdVerification"}) {
        Plugin& service = Plugin::Add(name);
        service.WithSecret("initialize", [&service](auto&) {
            service.Tell(0.1, "success");
            return Json();
        });
        service.With("validate", Nothing);
    }
}

void AddAttribution() {
    static Plugin& attribution = Plugin::Add("Attribution");
    static std::string component;
    attribution
        .WithSecret("init",
                    [](const Arguments& a) {  // key, application, component
                        component = a.at(2).Text();
                        return Json();
                    })
        .With("start",
              [](auto&) {
                  attribution.Send(1, component, "onConversionDataSuccess", R"({"af_status":"Organic"})");
                  return Json();
              })
        .With("ownId", [](auto&) { return Json("attribution-test"); });
    for (const char* method :
         {"setDebug", "setSandbox", "setCustomerId", "waitForTrackingAnswer", "setConsent", "collectId",
          "setInviteTemplate", "setDomains", "logEvent", "logAdRevenue", "makeInviteLink",
          "logCrossPromotionImpression", "openCrossPromotion", "observePurchases"})
        attribution.With(method, Nothing);
}

// ---- Notifications ----

void AddLocalNotifications() {
    static Plugin& service = Plugin::Add("LocalNotifications");
    auto posted = std::make_shared<Items>("notifications.json");
    auto put = [posted](int64_t id, Json notification) {
        notification["id"] = id;
        if (Json* old = Find(*posted, "id", id))
            *old = std::move(notification);
        else
            posted->Get().push_back(std::move(notification));
        posted->Save();
        return Json(id);
    };
    service.With("registerChannel", Nothing)
        .With("permission", [](auto&) { return Json(service.Outcome("allowed")); })
        .With("post",  // fireTime is in milliseconds since 1970, UTC
              [posted, put](const Arguments& a) {
                  int64_t last = 0;
                  for (auto& one : posted->Get()) last = std::max(last, one["id"].Int());
                  return put(last + 1, a.at(0));
              })
        .With("update", [put](const Arguments& a) { return put(a.at(0).Int(), a.at(1)); })
        .With("cancel",
              [posted](const Arguments& a) {
                  std::erase_if(posted->Get(), [&](const Json& one) { return one["id"] == a.at(0); });
                  posted->Save();
                  return Json();
              })
        .With("cancelAll",
              [posted](auto&) {
                  posted->Get().clear();
                  posted->Save();
                  return Json();
              })
        .With("lastOpened", [](auto&) { return Json(); });
    static bool wasAway;
    wasAway = true;  // the phone has shown him what came then
    static const On returned{Application::PauseChanged, [](bool) { wasAway = true; }};
    static const On due{Application::FrameBegan, [posted] {
                            const bool wasShown = std::exchange(wasAway, false);
                            const int64_t now = Clock::UtcMilliseconds();
                            const auto isDue = [&](const Json& one) { return one["fireTime"].Int() <= now; };
                            if (std::ranges::none_of(posted->Get(), isDue)) return;
                            for (auto& one : posted->Get())
                                if (isDue(one) && !wasShown) service.Tell(0, "delivered", one);
                            std::erase_if(posted->Get(), isDue);
                            posted->Save();
                        }};
}

// ---- Crashes, accounts, pictures ----

char crashReport[4096];  // the file

// On its way down the game writes where it was; no more than a dying process may do.
void ReportCrash(int signal) {
    const int file = open(crashReport, O_CREAT | O_TRUNC | O_WRONLY, 0600);
    if (file >= 0) {
        std::array<void*, 64> calls;
        backtrace_symbols_fd(calls.data(), backtrace(calls.data(), calls.size()), file);
        close(file);
    }
    std::raise(signal);  // this handler serves once
}

void CatchCrashes() {
    static std::array<char, 1 << 16> ownStack;  // the usual one may be what has run out
    const stack_t stack{.ss_sp = ownStack.data(), .ss_flags = 0, .ss_size = ownStack.size()};
    sigaltstack(&stack, nullptr);
    void* first = nullptr;
    backtrace(&first, 1);  // loads what it needs
    struct sigaction action{};
    action.sa_handler = ReportCrash;
    action.sa_flags = SA_ONSTACK | static_cast<int>(SA_RESETHAND) | SA_NODEFER;
    for (const int signal : {SIGSEGV, SIGABRT, SIGBUS, SIGFPE, SIGILL}) sigaction(signal, &action, nullptr);
}

void AddOthers() {
    static std::optional<std::string> lastReport;
    Plugin& telemetry = Plugin::Add("CrashTelemetry");
    telemetry
        .With("start",
              [](auto&) {
                  const std::string report = Files::DataFolder() + "/crashed";
                  if (report.size() >= sizeof crashReport) return Json();
                  report.copy(crashReport, report.size());
                  crashReport[report.size()] = 0;
                  lastReport = Files::Read(report);
                  Files::Delete(report);
                  CatchCrashes();
                  return Json();
              })
        .With("exception",  // that nobody has caught
              [](const Arguments& a) {
                  if (*crashReport) TryToWrite(crashReport, a.at(0).Text());
                  return Json();
              })
        .With("didLastRunCrash", [](auto&) { return Json(lastReport.has_value()); })
        .With("lastReport", [](auto&) { return Json(lastReport.value_or("")); });
    for (const char* method :
         {"sessionProperty", "userId", "breadcrumb", "message", "startView", "endView", "unhookFromLog"})
        telemetry.With(method, Nothing);

    static Plugin& gallery = Plugin::Add("Gallery");
    gallery
        .With("pick",
              [](auto&) {
                  if (!Phone::Get().grantsPermissions) {
                      gallery.Tell(0, "refused");
                      return Json();
                  }
                  CoverGame(1, [chosen = gallery.Outcome(NewestPicture)] {
                      std::string copy;
                      if (auto picture = Files::Read(chosen)) {
                          copy = Files::CacheFolder() + "/picked" +
                                 chosen.substr(std::min(chosen.rfind('.'), chosen.size()));
                          if (!TryToWrite(copy, *picture)) copy.clear();
                      }
                      gallery.Tell(0, "picked", copy);
                  });
                  return Json();
              })
        .With("openSettings", [](auto&) {
            CoverGame(1);
            return Json();
        });
}

// ---- Sign-in: the phone's owner says yes ----

void AddSignIns() {
    static Plugin& google = Plugin::Add("GoogleSignIn");
    for (const char* method : {"logIn", "silentLogIn"})
        google.With(method, [method](auto&) {
            const std::string status = google.Outcome("Success"), &id = Phone::Get().account;
            Json answer = Json::Object{{"status", status}, {"message", "The phone says " + status}};
            if (status == "Success")
                answer["user"] = Json::Object{
                    {"userId", id},        {"email", id + "@example.com"}, {"displayName", "Test User"},
                    {"givenName", "Test"}, {"familyName", "User"},         {"idToken", Phone::Get().TokenOf(id)}};
            google.Tell(0.3, method, answer);
            return Json();
        });
    google.With("logOut", Nothing).With("disconnect", Nothing);

    static Plugin& apple = Plugin::Add("AppleSignIn");
    apple
        .With("logIn",
              [](auto&) {
                  const std::string outcome = apple.Outcome("authorized"), id = "apple-" + Phone::Get().account;
                  CoverGame(0.5, [=] {
                      apple.Tell(0, "logIn",
                                 outcome == "authorized" ? Json::Object{{"user", id},
                                                                        {"email", id + "@example.com"},
                                                                        {"fullName", "Test User"},
                                                                        {"idToken", Phone::Get().TokenOf(id)}}
                                                         : Json::Object{{"error", outcome}});
                  });
                  return Json();
              })
        .With("credentialState", [](auto&) {
            apple.Tell(0.1, "credentialState", Json::Object{{"state", apple.Outcome("authorized")}});
            return Json();
        });
}

}  // namespace

void AddServices() {
    AddBilling();
    AddSignIns();
    AddAdvertising();
    AddAttribution();
    AddConsentForm();
    AddLocalNotifications();
    AddOthers();
}

}  // namespace engine
