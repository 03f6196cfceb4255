/*
 * Speaks with the Amazon store through a platform plugin and turns its answers into events. A
 * request goes out through Ask; the answer comes later, as text, to a listener object, is parsed
 * there, and reaches Hear, which reads it and raises the event that fits. Initialize has to come
 * before the requests, since without a bridge Ask just logs an error. Requests that are refused
 * for empty input don't reach the bridge.
 */
#include "game/features/shop/amazon/AmazonIAP.h"

#include "engine/base/Collections.h"
#include "engine/scene/Object.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Texts.h"

namespace features::amazon {

constexpr const char* logCategory = "AmazonIAP";

void BridgeListener::OnBridgeInitialized(std::string message) {
    Log::Info(logCategory, "BridgeListener.OnBridgeInitialized: {}", message);
    // A message that isn't JSON is passed on as a plain text value, so that the receiver still
    // learns of it.
    Initialized.Raise(JsonSerializer::ParseText(message).value_or(message));
}
void BridgeListener::EngineFireEvent(std::string message) {
    Answered.Raise(JsonSerializer::ParseText(message).value_or(message));
}

// The object carries the name that Initialize gives to the bridge as the place for its answers.
AmazonIAP::AmazonIAP() : listener(&engine::Object::Create(BridgeListener::objectName).Add<BridgeListener>()) {
    answered = On(listener->Answered, [this](const Json& message) { Hear(message); });
}
AmazonIAP::~AmazonIAP() {
    // The object can be gone before this one, so the handle is checked first.
    if (listener) listener->GetObject().Destroy();
}

void AmazonIAP::Initialize() {
    Log::Info(logCategory, "Initializing Amazon IAP Bridge...");
    // Whichever comes first, an answer or an exception, clears this flag and reports the outcome.
    // A later one finds it cleared and is ignored, so one start isn't reported twice.
    isInitializing = true;
    // Subscribed before the bridge is invoked, so that an answer given during the call isn't lost.
    initialized = On(listener->Initialized, [this](const Json& message) {
        if (!std::exchange(isInitializing, false)) return;
        if (message["success"].Bool()) return Initialized.Raise();
        const std::string error = message["error"].Text();
        InitializationFailed.Raise(error.empty() ? "Unknown initialization error" : error);
    });
    bridge = engine::Plugin::Find("com.corvane.amazoniap.AmazonIAPBridge");
    try {
        // A missing bridge takes the same way out as one that throws: the handler below logs it
        // and raises InitializationFailed.
        if (!bridge) throw std::runtime_error("Failed to get bridge instance");
        bridge->Invoke("initialize", {BridgeListener::objectName});
        Log::Info(logCategory, "Bridge initialization started");
    } catch (const std::exception& error) {
        Log::Error(logCategory, "Failed to initialize: {}", error.what());
        if (std::exchange(isInitializing, false)) InitializationFailed.Raise(error.what());
    }
}

// A failure here goes to the log and raises no event, so a caller that waits for an answer doesn't
// hear of it. The method is a copy because its first letter is changed for the log, getUserData to
// GetUserData; it must not be empty.
void AmazonIAP::Ask(std::string method, const engine::Plugin::Arguments& arguments) {
    if (!bridge) return Log::Error(logCategory, "Bridge not initialized");
    try {
        bridge->Invoke(method, arguments);
    } catch (const std::exception& error) {
        method.front() = static_cast<char>(std::toupper(method.front()));
        Log::Error(logCategory, "{} error: {}", method, error.what());
    }
}

void AmazonIAP::GetUserData() {
    Log::Info(logCategory, "GetUserData called");
    Ask("getUserData");
}

void AmazonIAP::GetPurchaseUpdates(bool reset) {
    Log::Info(logCategory, "GetPurchaseUpdates called (reset={})", TrueOrFalse(reset));
    Ask("getPurchaseUpdates", {reset});
}

void AmazonIAP::FetchProducts(const std::vector<std::string>& skus) {
    // The event is raised within this call, so its listeners must be in place before.
    if (skus.empty()) return ProductsReceived.Raise({.Result = Status::Failed});
    Log::Info(logCategory, "GetProductData called for {} SKUs", skus.size());
    Ask("getProductData", {JsonSerializer::WriteText(Json::Object{{"skus", Json::Array(skus.begin(), skus.end())}})});
}

void AmazonIAP::Purchase(const std::string& sku) {
    if (sku.empty()) return PurchaseFailed.Raise(Status::InvalidSku, "SKU cannot be empty");
    Log::Info(logCategory, "Purchase called for SKU: {}", sku);
    Ask("purchase", {sku});
}

void AmazonIAP::NotifyFulfillment(const std::string& receiptId, FulfillmentResult result) {
    if (receiptId.empty()) return;
    Log::Info(logCategory, "NotifyFulfillment called for receipt (length): {}", receiptId.size());
    // Whatever isn't FULFILLED is sent as UNAVAILABLE.
    Ask("notifyFulfillment", {receiptId, result == FulfillmentResult::FULFILLED ? "FULFILLED" : "UNAVAILABLE"});
}

static Status StatusOf(const std::string& text) {
    // The position of a name is the value of its Status, so the order must match the enum:
    // "FAILED" is at 2 and becomes the Status with value 2. An empty text gives value 0. A new
    // status has to be put at the same place in both.
    static constexpr std::array names{"", "SUCCESSFUL", "FAILED", "INVALID_SKU", "NOT_SUPPORTED", "ALREADY_PURCHASED"};
    const auto found = std::ranges::find(names, text);
    return found == names.end() ? Status::Unknown : static_cast<Status>(found - names.begin());
}

// Numbers may come as texts. What can't be read counts as missing: nobody loses a purchase for its date.
static Json WithNumbers(const Json& told) {
    static constexpr std::array<std::string_view, 3> numbers{"purchaseDate", "cancelDate", "localizedPriceValue"};
    if (told.IsArray()) {
        Json::Array items;
        // Goes down through lists and objects, so these keys are found at whatever depth they lie.
        for (auto& item : told.Items()) items.push_back(WithNumbers(item));
        return items;
    }
    if (!told.IsObject()) return told;
    Json::Object entries;
    for (auto& [key, value] : told.Entries()) {
        const bool isNumber = Contains(numbers, key);
        // The text "4.99" becomes the number 4.99. A text that can't be parsed becomes null.
        const Json read = !isNumber        ? WithNumbers(value)
                          : value.IsText() ? JsonSerializer::ParseText(value.Text()).value_or(Json())
                                           : value;
        // What was parsed may still be no number, such as the text "true"; that becomes null as
        // well. The key itself stays.
        entries.emplace_back(key, isNumber && !read.IsNumber() ? Json() : read);
    }
    return entries;
}

static std::optional<AmazonAnswer> Read(const std::string& event, const Json& response) {
    std::string status = response["status"].Text();
    // "successful" thus counts as "SUCCESSFUL" here, while in other events it would give Unknown.
    // The letters are taken as unsigned because toupper isn't defined for negative values.
    if (event == "PurchaseResponse")  // of these alone it comes in either case
        std::ranges::transform(status, status.begin(), [](unsigned char letter) { return std::toupper(letter); });
    try {
        auto answer = JsonSerializer::FromJson<AmazonAnswer>(WithNumbers(response));
        answer.HasMore = response["hasMore"].Bool();
        // Set after the conversion, so the status found in the table replaces whatever that left
        // in Result.
        answer.Result = StatusOf(status);
        return answer;
    } catch (const JsonException&) {
        return std::nullopt;
    }
}

void AmazonIAP::Hear(const Json& message) {
    const std::string event = message["eventId"].Text();
    auto read = message["response"].IsObject() ? Read(event, message["response"]) : std::nullopt;
    // An event needs a name and a response that is an object and can be converted. Otherwise the
    // message is logged and nothing is raised.
    if (event.empty() || !read)
        return Log::Error(logCategory, "Invalid bridge event: {}", JsonSerializer::WriteText(message));
    Log::Info(logCategory, "BridgeListener.EngineFireEvent: {}", event);  // the rest says who has bought what
    AmazonAnswer& answer = *read;
    // Fills gaps before the listeners see the products: a missing SKU comes from the key, a
    // missing localized price from the plain one.
    for (auto& [sku, product] : answer.Products) {
        if (product.Sku.empty()) product.Sku = sku;
        if (product.LocalizedPrice.empty()) product.LocalizedPrice = product.Price;
    }

    // These three pass the answer on whatever its result is, so their listeners have to look at
    // Result themselves. Just a purchase is split into two events.
    if (event == "GetUserDataResponse") return UserDataReceived.Raise(answer);
    if (event == "GetProductDataResponse") return ProductsReceived.Raise(answer);
    if (event == "GetPurchaseUpdatesResponse") return PurchaseUpdatesReceived.Raise(answer);
    if (event != "PurchaseResponse") return Log::Warning(logCategory, "Unknown event: {}", event);
    // All other results go to PurchaseFailed, also that of an item the player already owns; the
    // listener tells them apart by the status it gets.
    if (answer.Result == Status::Successful) return PurchaseConfirmed.Raise(answer);
    PurchaseFailed.Raise(answer.Result, fmt::format("Purchase failed: {}",
                                                    engine::TypeOf<Status>.NameOf(static_cast<int>(answer.Result))));
}

}  // namespace features::amazon
