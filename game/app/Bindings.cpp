#include "engine/device/Console.h"
#include "game/app/PhoneLanguage.h"
#include "game/app/Systems.h"
#include "game/composition/FoundationSystems.h"
#include "game/content/AssetIdentifier.h"
#include "game/content/BundleSystems.h"
#include "game/foundation/Localization.h"
#include "game/platform/SystemInfo.h"
#include "game/views/ViewManager.h"

namespace app {

const std::vector<Binding> bindings = {
    {"*", "foundation::IFullScreenTransition", "app::ClientFullScreenTransition"},
    {"*", "economy::IRewardFlowFactory", "rewards::BasicRewardFlowFactory"},
    {"features::RewardGiver", "economy::IInventoryTransactionFactory", "economy::VisualInventoryTransactionFactory"},
    {"features::RewardGiver", "economy::IRewardFlowFactory", "rewards::MixedRewardFlowFactory"},
    {"features::BoughtItems", "economy::IRewardFlowFactory", "rewards::MixedRewardFlowFactory"},
    {"rewards::MixedRewardFlowFactory", "economy::IRewardFlowFactory", "rewards::QuickRewardFlowFactory",
     "quickRewardFlowFactory"},
    {"rewards::MixedRewardFlowFactory", "economy::IRewardFlowFactory", "rewards::BasicRewardFlowFactory",
     "basicRewardFlowFactory"},
    {"*", "views::IViewPresentation", "views::ViewPresentation"},
};

static void Apply(const Binding& binding, DIContainer& container) {
    const bool isForAll = binding.consumer == std::string_view("*");
    auto* consumer = isForAll ? nullptr : Type::FindByName(binding.consumer);
    auto *wanted = Type::FindByName(binding.wanted), *source = Type::FindByName(binding.source);
    if ((consumer || isForAll) && wanted && source)
        DIContainer::Target{container, consumer, wanted, binding.parameter}.Use(*source);
}

// What this application is.
static void GiveValues(DIContainer& container) {
    constexpr float dialogsDarkenWhatIsBelow = 0.6f;
    container.ForAll().WhenInjecting<StringFormattingOptions>().UseObject(StringFormattingOptions{' '});
    container.For<views::UIViewManager>().WhenInjecting<float>().UseObject(dialogsDarkenWhatIsBelow);
    container.For<composition::ConfigurationSystem>()
        .WhenInjecting<int>("versionCode")
        .UseObject(platform::SystemInfo::GetVersionCode());
    // Without a service all content is the game's own.
    if (!container.CanResolve(TypeOf<content::AutomaticAssetBundlesParameters>))
        container.For<content::AutomaticAssetBundlesSystem>()
            .WhenInjecting<content::AutomaticAssetBundlesParameters>()
            .UseObject(content::AutomaticAssetBundlesParameters());
    container.For<composition::LocalizationSystem>().WhenInjecting<DeviceLanguage>().UseObject(LanguageOfPhone());
}

void ApplyAll(DIContainer& container) {
    engine::Console::FindService = [&container](const Type& type) { return container.Find(type); };
    GiveValues(container);
    for (auto& binding : bindings) Apply(binding, container);
    for (auto* type : Type::All())
        if (type->Is(TypeOf<composition::IDIConfigurator>) && !type->IsAbstract()) {
            auto made = type->Create();
            static_cast<composition::IDIConfigurator*>(type->Cast(made.get(), TypeOf<composition::IDIConfigurator>))
                ->Configure(container);
        }
}

std::string ListServices() {
    DIContainer container;
    std::string text = "Who gets what from whom:\n";
    for (auto& [consumer, wanted, source, parameter] : bindings)
        text += fmt::format("  {} gets {}{}{} from {}\n", consumer, wanted, *parameter ? " " : "", parameter, source);
    text += "\nSystems:\n";
    for (auto* system : container.RemainingSystems()) text += fmt::format("  {}\n", system->FullName());
    text += "\nStand-ins:\n";
    for (auto& [standIn, offers] : container.StandIns()) {
        text += fmt::format("  {} ", standIn->Name());
        if (offers.empty()) text += "is not needed any more";
        for (auto* offer : offers) text += fmt::format("for {} ", offer->Name());
        text += "\n";
    }
    return text;
}

}  // namespace app
