#pragma once

#include <algorithm>
#include <array>
#include <concepts>
#include <optional>
#include <string>

#include <QAnyStringView>
#include <QLatin1StringView>
#include <QString>

#include "app/base/json_fwd.h"

namespace quillo {

/// Declares an enumeration whose members know their names:
///   QUILLO_ENUM(BrushMode, push, pull, grab, expand, shrink)
/// Use it in a namespace. Files and settings hold a member's name; in JSON it is written by itself.
#define QUILLO_ENUM(Type, ...) QUILLO_ENUM_AS(Type, #Type, __VA_ARGS__)

/// The same with another name in log lines, as "_DragKind" for an enumeration private to its component.
#define QUILLO_ENUM_AS(Type, text, ...)                                       \
    enum class Type { __VA_ARGS__ };                                          \
    constexpr ::quillo::detail::EnumDeclaration enumDeclaration(const Type*) { \
        return {text, #__VA_ARGS__};                                          \
    }

namespace detail {

struct EnumDeclaration {
    const char* type;
    const char* members;  // as written, separated by commas
};

constexpr std::size_t countMembers(const char* members) {
    std::size_t count = 1;
    for (; *members; ++members) count += *members == ',';
    return count;
}

template <std::size_t Count>
constexpr std::array<QLatin1StringView, Count> splitMembers(const char* members) {
    std::array<QLatin1StringView, Count> names{};
    for (auto& name : names) {
        while (*members == ' ' || *members == ',') ++members;
        const char* end = members;
        while (*end && *end != ',' && *end != ' ') ++end;
        name = QLatin1StringView(members, end - members);
        members = end;
    }
    return names;
}

template <class E>
inline constexpr std::size_t kMemberCount = countMembers(enumDeclaration(static_cast<const E*>(nullptr)).members);
template <class E>
inline constexpr std::array<QLatin1StringView, kMemberCount<E>> kMemberNames =
    splitMembers<kMemberCount<E>>(enumDeclaration(static_cast<const E*>(nullptr)).members);

}  // namespace detail

template <class E>
concept NamedEnum = std::is_enum_v<E> && requires(const E* e) {
    { enumDeclaration(e) } -> std::same_as<detail::EnumDeclaration>;
};

/// The number of members; their values run from 0.
template <NamedEnum E>
inline constexpr int kEnumCount = int(detail::kMemberCount<E>);

/// Every member, in declaration order.
template <NamedEnum E>
constexpr std::array<E, detail::kMemberCount<E>> enumMembers() {
    std::array<E, detail::kMemberCount<E>> members{};
    for (std::size_t i = 0; i < members.size(); ++i) members[i] = E(i);
    return members;
}

/// The member of a position, when there is one.
template <NamedEnum E>
constexpr std::optional<E> enumAt(long long index) {
    if (index < 0 || index >= kEnumCount<E>) return std::nullopt;
    return E(index);
}

/// "inverseBrush" for AppTool::inverseBrush.
template <NamedEnum E>
constexpr QLatin1StringView enumName(E value) {
    const auto index = std::size_t(value);
    return index < detail::kMemberCount<E> ? detail::kMemberNames<E>[index] : QLatin1StringView();
}

/// "AppTool.inverseBrush", for log lines.
template <NamedEnum E>
QString enumText(E value) {
    return QLatin1StringView(enumDeclaration(static_cast<const E*>(nullptr)).type) + QLatin1Char('.') + enumName(value);
}

/// "AppTool.inverseBrush(detail)" without the type: "inverseBrush(detail)".
template <NamedEnum E>
QString namedValueText(E value, QAnyStringView detail) {
    return enumName(value) + QLatin1Char('(') + detail.toString() + QLatin1Char(')');
}

/// The member whose name is exactly `name`.
template <NamedEnum E>
std::optional<E> enumFromName(QAnyStringView name) {
    for (const E member : enumMembers<E>())
        if (name == QAnyStringView(enumName(member))) return member;
    return std::nullopt;
}

}  // namespace quillo

/// In JSON a member is its name. (Without this it would silently become its number.)
template <quillo::NamedEnum E>
struct nlohmann::adl_serializer<E, void> {
    template <class AnyJson>
    static void to_json(AnyJson& json, E value) {
        const QLatin1StringView name = quillo::enumName(value);
        json = std::string(name.data(), std::size_t(name.size()));
    }
};
