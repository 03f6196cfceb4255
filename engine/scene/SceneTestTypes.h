/*
 * Components, an interface and a data asset that leave a trace of how the engine treats them.
 * Lifecycle methods and handlers append short words to the shared string calls, so a whole
 * sequence can be compared as one text, such as "created:A enabled:A ". Other types throw, add a
 * neighbour or destroy their own object in the middle of a call. The string keeps growing until
 * someone clears it.
 */
#pragma once

#include "engine/base/Asset.h"
#include "engine/scene/Object.h"

namespace testtypes {

using namespace engine;

inline std::string calls;  // what was called, in order

struct IShining {
    virtual ~IShining() = default;
    virtual float Brightness() = 0;
};

struct LampPart {
    FIELD() std::string name;
    FIELD() Handle<Component> part;
};

class COMPONENT() Lamp : public Component, public IShining {
public:
    FIELD() float strength = 1;
    FIELD("extent") Vec2 size{1, 2};
    FIELD() Color color;
    FIELD() Late phase = Late::Movers;
    FIELD() Handle<Object> switchObject;
    // May point to the IShining part of a Lamp, which does not lie at the start of the component,
    // so a copied reference has to keep that distance.
    FIELD() Handle<IShining> other;
    FIELD() std::vector<LampPart> parts;
    FIELD() std::vector<std::string> places;
    BUTTON(Pressed) Event<> OnPressed;
    // Has no FIELD, so copying a template leaves it out: the copy has 5 again even if the source
    // was set to 9.
    int notAuthored = 5;

    float Brightness() override { return strength; }
    HANDLER void Dim(float by) { strength -= by; }

protected:
    void Created() override { calls += "created:" + GetObject().name + " "; }
    void Enabled() override { calls += "enabled:" + GetObject().name + " "; }
    void Started() override { calls += "started:" + GetObject().name + " "; }
    void Update() override { calls += "update:" + GetObject().name + " "; }
    void Disabled() override { calls += "disabled:" + GetObject().name + " "; }
    void Destroyed() override { calls += "destroyed:" + GetObject().name + " "; }
};

class COMPONENT() ORDER(-5) Early : public Component {
protected:
    void Update() override { calls += "early "; }
};

class COMPONENT() REQUIRES(testtypes::Early) Breaks : public Component {
protected:
    void Update() override { throw std::runtime_error("no light"); }
};

class COMPONENT() BreaksToo : public Breaks {};

class COMPONENT() LampMaker : public Component {  // adds a neighbour as it comes to life
protected:
    void Created() override {
        GetObject().Add<Lamp>();
        calls += "maker ready ";
    }
    void Enabled() override { calls += "maker enabled "; }
};

class COMPONENT() Sign : public Component {
public:
    FIELD() std::string text;
    FIELD("size") Vec2 mSize{0, 0};
    FIELD() Color color;
    FIELD() Handle<Object> receiver;
    FIELD() std::string methodName;
    FIELD() int ID = -1;
};

class COMPONENT() Listener : public Component {
public:
    HANDLER void Say(std::string text) { calls += "event:" + text + " "; }
    HANDLER void Count(int number) { calls += "event:" + std::to_string(number) + " "; }
    HANDLER void OnDespawned() { calls += "despawned "; }
    // Destroys the object while its own handler is still running, so nothing of this may be used
    // after the call.
    HANDLER void Leave() { GetObject().DestroyNow(); }
};

class ASSET() LampSetup : public DataAsset {
public:
    FIELD() int count = 1;
    FIELD() std::map<std::string, float> prices;
    FIELD() Handle<LampSetup> next;
    // Runs once the fields are read: an authored 0 or -3 becomes 1.
    void AfterLoad() override { count = std::max(count, 1); }
};

}  // namespace testtypes
