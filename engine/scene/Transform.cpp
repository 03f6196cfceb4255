/*
 * Converts between angles, quaternions and matrices, and keeps an object's local position,
 * rotation and scale. A setter that changes a value marks the object and all below it as out of
 * date. ToWorld computes the matrix when next asked, bringing the parents up to date on the way,
 * and keeps it until another change. World rotation and scale are composed separately by walking
 * up the parents, while the world setters convert into the parent's space and go through the local
 * ones.
 */
#include "engine/scene/Transform.h"

#include <glm/gtc/matrix_transform.hpp>

#include "engine/scene/Object.h"

namespace engine {

Quaternion FromAngles(const Vec3& degrees) {
    const Vec3 half = glm::radians(degrees) * 0.5f;
    const Quaternion x(std::cos(half.x), std::sin(half.x), 0, 0), y(std::cos(half.y), 0, std::sin(half.y), 0),
        z(std::cos(half.z), 0, 0, std::sin(half.z));
    // The rightmost factor acts first. ToAngles takes apart the matrix of exactly this order, so
    // the two must change together.
    return y * x * z;
}

Vec3 ToAngles(const Quaternion& q) {
    const Matrix m = glm::mat4_cast(q);
    // +z ends up at (cos x sin y, -sin x, cos x cos y). Rounding can push the sine past 1, where
    // asin gives NaN.
    const float sine = std::clamp(-m[2][1], -1.f, 1.f);
    Vec3 angles;
    angles.x = std::asin(sine);
    if (std::abs(sine) < 0.99999f) {
        angles.y = std::atan2(m[2][0], m[2][2]);
        angles.z = std::atan2(m[0][1], m[1][1]);
    } else {  // looking straight up or down: all of the turn is yaw
        angles.y = std::atan2(-m[0][2], m[0][0]);
        angles.z = 0;
    }
    angles = glm::degrees(angles);
    for (int i = 0; i < 3; ++i) {
        // So -90 reads back as 270, and a tiny negative angle as 0 instead of almost 360.
        if (angles[i] < 0) angles[i] += 360;
        if (angles[i] >= 359.9999f) angles[i] = 0;
    }
    return angles;
}

Quaternion LookRotation(const Vec3& forward, const Vec3& up) {
    if (glm::dot(forward, forward) < 1e-12f) return {1, 0, 0, 0};
    const Vec3 z = glm::normalize(forward);
    Vec3 x = glm::cross(up, z);
    // Forward (0, 1, 0) is crossed with (0, 0, -1) instead, which gives x = (1, 0, 0).
    if (glm::dot(x, x) < 1e-12f) x = glm::cross(Vec3(0, 0, -z.y), z);  // straight up or down
    x = glm::normalize(x);
    return glm::quat_cast(glm::mat3(x, glm::cross(z, x), z));
}

Quaternion RotateTowards(const Quaternion& from, const Quaternion& to, float mostDegrees) {
    // q and -q are the same turn, hence the absolute value.
    const float cosine = std::min(std::abs(glm::dot(from, to)), 1.f), angle = glm::degrees(2 * std::acos(cosine));
    return angle <= mostDegrees || angle < 1e-4f ? to : glm::slerp(from, to, mostDegrees / angle);
}

void Transform::Changed() {
    isCurrent = false;
    changed = true;
    ++version;
    // Goes down even where the matrix is already stale, because each change must also show in the
    // children's flag and version.
    for (auto& child : object.Children()) child->transform.Changed();
}

void Transform::SetLocalPosition(const Vec3& to) {
    if (position == to) return;
    position = to;
    Changed();
}
void Transform::SetLocalRotation(const Quaternion& to) {
    if (rotation == to) return;
    rotation = to;
    Changed();
}
void Transform::SetLocalScale(const Vec3& to) {
    if (scale == to) return;
    scale = to;
    Changed();
}
void Transform::SetLocalAngles(const Vec3& degrees) { SetLocalRotation(FromAngles(degrees)); }
Vec3 Transform::LocalAngles() const { return ToAngles(rotation); }
Vec3 Transform::Angles() const { return ToAngles(Rotation()); }

const Matrix& Transform::ToWorld() const {
    if (isCurrent) return world;
    world = glm::mat4_cast(rotation);
    // Scaling the columns makes the scale act before the rotation.
    world[0] *= scale.x;
    world[1] *= scale.y;
    world[2] *= scale.z;
    world[3] = Vec4(position, 1);
    if (auto* parent = object.Parent()) world = parent->transform.ToWorld() * world;
    isCurrent = true;
    return world;
}

Matrix Transform::FromWorld() const { return glm::inverse(ToWorld()); }
Vec3 Transform::Position() const { return Vec3(ToWorld()[3]); }

Quaternion Transform::Rotation() const {
    auto* parent = object.Parent();
    return parent ? parent->transform.Rotation() * rotation : rotation;
}

Vec3 Transform::Scale() const {
    auto* parent = object.Parent();
    return parent ? parent->transform.Scale() * scale : scale;
}

void Transform::SetPosition(const Vec3& to) {
    auto* parent = object.Parent();
    // Under a parent at x = 10 with scale 2, world x = 14 becomes local x = 2.
    SetLocalPosition(parent ? parent->transform.PointFromWorld(to) : to);
}

void Transform::SetRotation(const Quaternion& to) {
    auto* parent = object.Parent();
    SetLocalRotation(parent ? glm::inverse(parent->transform.Rotation()) * to : to);
}

}  // namespace engine
