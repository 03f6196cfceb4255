#pragma once

// Where an object stands, relative to its parent. Left-handed: y up, z away from the viewer. Angles are degrees: x
// pitch, y yaw, z roll, applied z first, then x, then y; read back within 0 to 360.

#include "engine/base/Math.h"

namespace engine {

class Object;

class Transform {
public:
    explicit Transform(Object& object) : object(object) {}
    Transform(const Transform&) = delete;

    const Vec3& LocalPosition() const { return position; }
    const Quaternion& LocalRotation() const { return rotation; }
    const Vec3& LocalScale() const { return scale; }
    Vec3 LocalAngles() const;
    void SetLocalPosition(const Vec3& to);
    void SetLocalRotation(const Quaternion& to);
    void SetLocalScale(const Vec3& to);
    void SetLocalScale(float to) { SetLocalScale({to, to, to}); }
    void SetLocalAngles(const Vec3& degrees);

    Vec3 Position() const;
    Quaternion Rotation() const;
    Vec3 Scale() const;  // of the whole way down from the root
    Vec3 Angles() const;
    void SetPosition(const Vec3& to);
    void SetRotation(const Quaternion& to);

    const Matrix& ToWorld() const;
    Matrix FromWorld() const;
    Vec3 PointToWorld(const Vec3& point) const { return Vec3(ToWorld() * Vec4(point, 1)); }
    Vec3 PointFromWorld(const Vec3& point) const { return Vec3(FromWorld() * Vec4(point, 1)); }
    Vec3 DirectionToWorld(const Vec3& direction) const { return Rotation() * direction; }
    Vec3 DirectionFromWorld(const Vec3& direction) const { return glm::inverse(Rotation()) * direction; }
    Vec3 VectorToWorld(const Vec3& vector) const { return Vec3(ToWorld() * Vec4(vector, 0)); }
    Vec3 VectorFromWorld(const Vec3& vector) const { return Vec3(FromWorld() * Vec4(vector, 0)); }
    Vec3 Right() const { return DirectionToWorld({1, 0, 0}); }
    Vec3 Up() const { return DirectionToWorld({0, 1, 0}); }
    Vec3 Forward() const { return DirectionToWorld({0, 0, 1}); }

    // True after this or an object above it was moved, turned, scaled or given another parent, until it is cleared.
    bool HasChanged() const { return changed; }
    void ClearChanged() { changed = false; }
    // Counts every such change; cheap to compare.
    unsigned Version() const { return version; }

private:
    friend class Object;
    void Changed();

    Object& object;
    Vec3 position{0, 0, 0}, scale{1, 1, 1};
    Quaternion rotation{1, 0, 0, 0};
    mutable Matrix world{1};
    mutable bool isCurrent = false;
    bool changed = true;
    unsigned version = 0;
};

Quaternion FromAngles(const Vec3& degrees);
Vec3 ToAngles(const Quaternion& rotation);
Quaternion LookRotation(const Vec3& forward, const Vec3& up = {0, 1, 0});  // turns +z onto forward
Quaternion RotateTowards(const Quaternion& from, const Quaternion& to, float mostDegrees);

}  // namespace engine
