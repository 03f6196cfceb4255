#pragma once

// A world and the phones that ask it, as a test plays them:
//
//     TEST_F(ServiceTest, …) {
//         TestPhone phone(*service, "one");
//         EXPECT_EQ(phone.Call(backend::GetProfile).code, backend::ReturnCode::ProfileMissing);
//     }

#include <unistd.h>

#include <filesystem>
#include <regex>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/device/WebTrouble.h"
#include "engine/scene/Application.h"
#include "game/backend/Accounts.h"
#include "game/backend/CloudRequestRunner.h"
#include "game/backend/DeviceRegistration.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "service/InGame.h"

namespace service {

using namespace backend;
using engine::Application;
using engine::Clock;
using engine::Files;
using engine::WebAnswer;
using engine::WebQuestion;
using engine::WebRequest;

inline constexpr const char* address = "https://test.garden";

// For a world of this process alone. One that was killed may have had the same number, and left its world behind.
inline std::string FreshFolder() {
    const std::string folder = fmt::format("{}/world-{}", std::filesystem::temp_directory_path().string(), getpid());
    Files::Delete(folder);
    return folder;
}

// A phone with the game, as far as the service sees it.
struct TestPhone {
    std::shared_ptr<ILocalStorage> kept;
    ILocalStorage& storage = *kept;
    platform::InstallId installId{storage};
    CloudRequestRunner backend;
    DeviceRegistrator device{backend, storage, installId, nullptr};
    CloudUserDTO user;

    TestPhone(const Service& service, const std::string& uid,
              std::shared_ptr<ILocalStorage> kept = std::make_shared<MemoryStorage>())
        : kept(std::move(kept)), backend({address, service.GameSecret()}, storage, installId) {
        backend.deviceUid = uid;
        backend.SetDeviceRegistrator([this] { return device.CreateOrUpdateDevice(); });
        backend.AddAuthentication(Auth::User, [this] { return std::optional(user.AuthSecret); });
        backend.AddContext("userId", [this] { return user.Id; });
    }

    template <class P, class R> Reply<R> Call(Endpoint<P, R> endpoint, std::type_identity_t<P> parameters = {}) {
        std::optional<Reply<R>> reply;
        Fiber fiber([](this auto, Backend& backend, Endpoint<P, R> endpoint, P parameters, auto& reply) -> Routine<> {
            reply.emplace(co_await backend.Call(endpoint, std::move(parameters)));
        }(backend, endpoint, std::move(parameters), reply));
        for (int i = 0; i < 100 && !reply; ++i) Application::Step(1);
        return reply.value_or(Reply<R>{});
    }
    void LogIn(const std::string& account) {
        user = Call(CreateOrUpdateUser, {{.AccessToken = "his", .ExternalId = account, .AccountType = "google"}})
                   .result.User;
    }
};

class ServiceTest : public testing::Test {
protected:
    ServiceTest() {
        Clock::MakeVirtual();
        engine::EngineLog::SetTerminal(false);
        Open();
    }
    ~ServiceTest() override {
        engine::WebOk();
        site.reset();
        service.reset();
        engine::EngineLog::SetTerminal(true);
        Files::Delete(folder);
        Clock::MakeReal();
    }
    void Open() {  // also again, as after a kill
        site.reset();
        service.reset();
        service = OpenWorld(folder);
        site = WebRequest::Serve(address, [this](const WebQuestion& question) { return Answer(last = question); });
    }
    ReturnCode Ask(const WebQuestion& question) {
        const WebAnswer answer = service->Answer(question);
        return answer.status == 200 ? ReadStatus(Json::Parse(answer.body)).code : ReturnCode::ClientConnectionError;
    }

    // In a world of many players all wait for a question that reads a table from end to end. And each text is kept for ever, so none
    // has data in it, such as the time.
    WebAnswer Answer(const WebQuestion& question) {
        const auto before = Statements();
        const WebAnswer answer = service->Answer(question);
        for (auto& statement : Statements())
            if (!before.contains(statement)) ExpectIndex(statement);
        return answer;
    }
    std::set<std::string> Statements() {
        const auto lock = service->Lock();
        std::set<std::string> all;
        service->file.Each("SELECT sql FROM sqlite_stmt", [&](const engine::Row& row) { all.insert(row.Text(0)); });
        return all;
    }
    void ExpectIndex(const std::string& statement) {
        static const std::regex isRead("^(SELECT|UPDATE|DELETE)"),
            isLong("^SCAN (?!team\\b|CONSTANT|\\()"),  // few teams
            hasTime("[0-9]{9}");
        EXPECT_FALSE(std::regex_search(statement, hasTime)) << statement;
        if (!std::regex_search(statement, isRead)) return;
        const auto lock = service->Lock();
        service->file.Each("EXPLAIN QUERY PLAN " + statement, [&](const engine::Row& row) {
            EXPECT_FALSE(std::regex_search(row.Text(3), isLong)) << row.Text(3) << " by " << statement;
        });
    }

    const std::string folder = FreshFolder();
    std::unique_ptr<Service> service;
    std::shared_ptr<void> site;
    WebQuestion last;
};

}  // namespace service
