#pragma once

// What a win is worth. While the board is still there, the spare moves become power pieces, all of them go off, and
// each sends its coins into a counter. How much it will be is settled in the frame of the win, so that neither a skip nor
// the end of the game changes it. Super hard levels pay as hard ones do: nobody should get less for more.

#include "engine/scene/Curve.h"
#include "game/audio/Sounds.h"
#include "game/foundation/Configuration.h"
#include "game/foundation/FiberRunner.h"
#include "game/views/View.h"

namespace engine {
class ParticleSystem;
}
namespace match3 {
class Entity;
}
namespace views {
class IViewPresentation;
}

namespace levelplay {

class GameBoard;
class LevelResults;
class PlayLevelFactory;
class PlayLevelImplementation;

struct CoinAftermathConfigBoosterSettings {
    KEY("CoinsValue") int CoinsValue = 0;                    // that one such piece gives after a win
    KEY("LotteryWeightChance") int LotteryWeightChance = 0;  // of a spare move to become this piece
};
struct CoinAftermathConfigBoostersSettings {
    KEY("Rocket") CoinAftermathConfigBoosterSettings Rocket;
    KEY("Bomb") CoinAftermathConfigBoosterSettings Bomb;
    KEY("Magic") CoinAftermathConfigBoosterSettings Magic;
    KEY("HelperMissile") CoinAftermathConfigBoosterSettings HelperMissile;
    KEY("Cross") CoinAftermathConfigBoosterSettings Cross;
};
struct CoinAftermathConfigSettings {
    KEY("BaseCoinsAmount") int BaseCoinsAmount = 0;                                // of every win, before any piece
    KEY("BoostersSettings") CoinAftermathConfigBoostersSettings BoostersSettings;  // by power piece

    int GetCoinsForPowerPieceId(std::string_view id) const;  // 0 for other pieces
};
struct CONFIG("CoinAftermathConfig") CoinAftermathConfig {
    KEY("RegularLevelSettings") CoinAftermathConfigSettings RegularLevelSettings;  // of levels that are not hard
    KEY("HardLevelSettings") CoinAftermathConfigSettings HardLevelSettings;        // of super hard levels, too
};

class COMPONENT() AftermathView : public views::UIView {
public:
    FIELD() Handle<Object> banner;
    FIELD() Handle<Object> counter;
    FIELD() Handle<ui::UILabel> coinLabel;
    FIELD() Handle<Object> coinTarget;  // coins fly here
    FIELD() Handle<ui::UISprite> coin;  // is copied for each flight
    FIELD() Handle<Object> skipHint;
    FIELD() Curve bannerCurve;                                           // 0 hidden, 1 shown
    FIELD() Curve slideOutCurve = Curve({{0, 0}, {0.3f, 1, 2 / 0.3f}});  // faster and faster
    FIELD() Handle<Object> words;                                        // dissolve
    FIELD() Handle<engine::ParticleSystem> dust;                         // where they dissolve
    FIELD() Curve dissolveCurve;
    FIELD() Curve flyCurve;
    FIELD() Curve scaleCurve;  // of a coin on its way; none: it keeps its size
    FIELD() float delayBetweenPairs = 0.08f;
    FIELD() float flyDuration = 0.6f;
    FIELD() float flyHeight = 60;        // of its bow
    FIELD() float flyRandomOffset = 90;  // by which it strays from that at most
    FIELD() Curve popCurve;              // of the counter's coin and number, as one lands
    FIELD() Handle<engine::ParticleSystem> shine;
    BUTTON(OnSkipClicked) Event<> SkipClicked;

    void Initialize();
    Routine<> AnimateBannerIn();
    void ShowCounter(Object& goals);     // in their place, once the last one has been ticked off
    Routine<> DissolveWords(int coins);  // which they become
    Routine<> AnimateBannerOut();

    void FlyCoins(int number, Vec3 from, float delay = 0);
    // The player won't wait: of `total`, all that have not left yet leave now. Nothing else flies after them.
    void FlyRemainingCoins(int total, const std::vector<Vec3>& from);
    bool AreCoinsFlying() const { return !flights.IsDone(); }
    void SetAmount(int coins);
    int Amount() const { return amount; }

private:
    Routine<> FlyCoin(Vec3 from, float delay);
    Routine<> Pop();
    float BannerWay() const;
    Vec3 bannerPlace{0, 0, 0};
    int amount = 0, sent = 0;
    bool isHurried = false;
    audio::SoundPlayer landing{"CoinsLanding"};
    FiberRunner flights;
    Fiber popping;
};

class CoinAftermath {
public:
    CoinAftermath(PlayLevelFactory& playLevels, LevelResults& results, views::IViewPresentation& views,
                  ConfigGetter<CoinAftermathConfig> config);

    Event<> AftermathStarted;

    // What the board's power pieces and the spare moves come to.
    struct Plan {
        std::vector<std::pair<match3::Entity*, std::string>> replacements;  // which piece becomes which
        std::vector<std::string> powerPieces;                               // all that go off
        int coins = 0;
    };
    Event<const Plan&> Planned;  // in the frame of the win, before others hear of it
    static Plan MakePlan(const GameBoard& board, const CoinAftermathConfigSettings& settings);
    // Plays it on a copy of the board, and tells of each piece that goes there. So what a win brings is known at once, and
    // also who does not wait for the show gets it.
    static void Rehearse(const GameBoard& board, const Plan& plan,
                         const std::function<void(match3::Entity&)>& collected);

private:
    void Settle(PlayLevelImplementation& game);
    Routine<> Run(PlayLevelImplementation& game);
    Routine<> Show(AftermathView& view, GameBoard& board);
    std::vector<Vec3> CoinPlaces(GameBoard& board, AftermathView& view) const;
    Routine<> SpawnPowerPieces(GameBoard& board);
    static Routine<> SpawnPowerPiece(GameBoard& board, match3::Entity& replaced, std::string kind);
    static void BlowPowerPieces(GameBoard& board, AftermathView& view, const CoinAftermathConfigSettings& settings);

    LevelResults& results;
    views::IViewPresentation& views;
    const ConfigGetter<CoinAftermathConfig> config;
    CoinAftermathConfigSettings settings;  // of the level that has been won
    Plan plan;
    int coinsToReceive = 0;
    On newGame;
    std::vector<On> hooks;
};

}  // namespace levelplay
