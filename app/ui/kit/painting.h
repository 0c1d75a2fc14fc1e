/*
 * Holds any record that can paint itself and be compared, behind one copyable type. The
 * constructor moves the record into a Holder, whose virtual calls hide its type; paint() and == go
 * through these. Copies share one const Holder, so copying costs a reference count and not a copy
 * of the record.
 */
#pragma once

#include <memory>

#include <QPainter>

#include "app/settings/theme/theme_tokens.h"

namespace quillo {

/// What an area shows, as a value. Any record will do that compares and has
///   void paint(QPainter& painter, const QSizeF& size, const ThemeTokens& theme) const;
class Painting {
public:
    Painting() = default;
    template <class Painter>
    requires requires(const Painter& painter, QPainter& on, const ThemeTokens& theme) {
        painter.paint(on, QSizeF(), theme);
        { painter == painter } -> std::convertible_to<bool>;
    }
    Painting(Painter painter) : painter_(std::make_shared<Holder<Painter>>(std::move(painter))) {}

    // An empty Painting draws nothing, so callers needn't test for it.
    void paint(QPainter& on, const QSizeF& size, const ThemeTokens& theme) const {
        if (painter_) painter_->paint(on, size, theme);
    }
    friend bool operator==(const Painting& a, const Painting& b) {
        // The same holder is equal without a look inside. Otherwise both must hold something,
        // since equals() needs a reference.
        return a.painter_ == b.painter_ || (a.painter_ && b.painter_ && a.painter_->equals(*b.painter_));
    }

private:
    struct Any {
        virtual ~Any() = default;
        virtual void paint(QPainter& on, const QSizeF& size, const ThemeTokens& theme) const = 0;
        virtual bool equals(const Any& other) const = 0;
    };
    template <class Painter>
    struct Holder final : Any {
        explicit Holder(Painter p) : painter(std::move(p)) {}
        void paint(QPainter& on, const QSizeF& size, const ThemeTokens& theme) const override {
            painter.paint(on, size, theme);
        }
        bool equals(const Any& other) const override {
            // Records of different types are unequal, whatever they contain.
            const auto* same = dynamic_cast<const Holder*>(&other);
            return same && painter == same->painter;
        }
        Painter painter;
    };
    std::shared_ptr<const Any> painter_;
};

}  // namespace quillo
