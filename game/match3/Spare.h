#pragma once

// Systems for boards with other rules. They work, and the blast board runs none of them (LevelSimulation.cpp).

#include "game/match3/Clicks.h"
#include "game/match3/Collectables.h"
#include "game/match3/Goals.h"
#include "game/match3/Gravity.h"
#include "game/match3/Health.h"

namespace match3 {

// For boards on which pieces bring their own direction: it holds for the cell that they lie in.
class GravitationSystem : public SystemOf<Gravitation, CellElement, BoardPosition> {
protected:
    void EntityAdded(Entity& entity) override;
    void EntityRemoved(Entity& entity) override;
};

// Which pieces have come since the board last settled.
class SpawnedEntityTrackerSystem : public SystemOf<BoardPosition> {
public:
    bool WasEntityCreatedThisFrame(const Entity& entity) const {
        return std::ranges::find(created, &entity) != created.end();
    }

protected:
    void EntityAdded(Entity& entity) override { created.push_back(&entity); }
    void EntityRemoved(Entity& entity) override { std::erase(created, &entity); }
    void Update(float) override;

private:
    std::vector<const Entity*> created;
    bool wasFalling = false;
};

class BoardInputBlocker {
public:
    // The clock gives seconds.
    explicit BoardInputBlocker(std::function<float()> clock) : clock(std::move(clock)), blockedTime(this->clock()) {}

    bool IsInputBlocked() const { return blockedTime > clock(); }
    // A short block never cuts a longer one.
    void BlockInputForDuration(float duration) { blockedTime = std::max(blockedTime, clock() + duration); }

private:
    std::function<float()> clock;
    float blockedTime;
};

class InputBlockerSystem : public SystemOf<InputBlocker> {
public:
    explicit InputBlockerSystem(BoardInputBlocker& board) : board(board) {}

protected:
    void EntityAdded(Entity& entity) override;
    void EntityRemoved(Entity& entity) override;

private:
    BoardInputBlocker& board;
};

// Marks pieces whose kind is a goal.
class MarkTypeAsGoalSystem : public SystemOf<Identifiable> {
protected:
    void EntityAdded(Entity& entity) override { waiting.push_back(&entity); }
    void EntityRemoved(Entity& entity) override { std::erase(waiting, &entity); }
    void Update(float) override;

private:
    std::vector<Entity*> waiting;
};

class CollectableRewardsSystem : public SystemOf<Health, CollectableReward> {
public:
    std::map<std::string, int> RewardsCollected;

protected:
    void EntityAdded(Entity& entity) override;
    void Update(float) override;
    void WorldCleared() override;

private:
    std::map<std::string, Entity*> goals;  // by reward, once there are goals
};

// Takes the pieces of a region off the board when it is closed.
class AutoDespawnerSystem : public SystemOf<BoardPosition, AutoDespawner, Health, Hittable> {
protected:
    void Initialize() override;

private:
    On regionDeactivated;
};

// Whether the pieces left over after a win are being turned into coins.
class AftermathSystem : public System {
public:
    void StartAftermath() {
        isActive = true;
        OnAftermathStart.Raise();
    }
    void EndAftermath() {
        OnAftermathEnd.Raise();
        isActive = false;
    }
    bool IsAftermathActive() const { return isActive; }

    Event<> OnAftermathStart, OnAftermathEnd;

private:
    bool isActive = false;
};

}  // namespace match3
