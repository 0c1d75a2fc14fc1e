/*
 * Gathers what the app has to say into one box of text in the parent's lower left corner. Changes
 * of documents, tasks or the status line wait out a short delay, while a new notice is shown at
 * once and cleared by a timer of its own. Both ways end in show(), which builds the text afresh
 * from the sources, so no caller has to say what changed. The box is then measured and placed from
 * that text, and placed again when the parent is resized.
 */
#include "app/shell/screen/status_message.h"

#include <QEvent>
#include <QPainter>

#include "app/notices/background_task_tracker.h"
#include "app/notices/status_line.h"
#include "app/shell/documents/tab_manager.h"
#include "app/ui/kit/text_block.h"

namespace quillo {

namespace {

constexpr double kBorder = 1;
constexpr std::chrono::milliseconds kPatience{100};  // what is over sooner isn't worth a word
constexpr std::chrono::seconds kNoticeTime{10};  // enough to read why a file was refused

/// Empty while there is only one.
QString documentText(const TabManager& documents) {
    const std::size_t count = documents.tabs().size();
    // The front tab is read only past this check. The second of three tabs gives "Ginkgo (2/3)".
    if (count < 2) return {};
    return QStringLiteral("%1 (%2/%3)")
        .arg(documents.front()->title, QString::number(documents.currentIndex() + 1), QString::number(count));
}

// Relies on the newest notice standing first in the list.
int newestIdOf(const NoticeCentre& notices) { return notices.notices().empty() ? -1 : notices.notices().front().id; }

}  // namespace

StatusMessage::StatusMessage(const Sources& sources, QWidget& parent)
    : KControl(&parent),
      sources_(sources),
      newestNotice_(newestIdOf(sources.notices)),
      changes_("StatusMessage", kPatience, [this] { show(); }),
      noticeEnd_("StatusMessage", kNoticeTime, [this] {
          notice_.clear();
          show();
      }) {
    setAttribute(Qt::WA_TransparentForMouseEvents);
    parent.installEventFilter(this);
    const auto change = [this] {
        // One request covers all changes that come while it is pending, so they are told together.
        if (!changes_.pending()) changes_.request();
    };
    listeners_.listen(sources_.documents, change);
    listeners_.listen(sources_.tasks, change);
    listeners_.listen(sources_.line, change);
    listeners_.listen(sources_.notices, [this] { showNewNotice(); });
    show();
}

/// The status line's own messages become notices, too, and have been shown by then.
void StatusMessage::showNewNotice() {
    const int newest = newestIdOf(sources_.notices);
    // A removed notice can leave an older id in front, or -1 for none; neither may count as news.
    if (newest <= newestNotice_) return;
    // Noted before the texts are compared, so a notice skipped as a repeat isn't taken for new
    // later.
    newestNotice_ = newest;
    const QString& text = sources_.notices.notices().front().message;
    if (text == sources_.line.text()) return;
    notice_ = text;
    noticeEnd_.request();
    show();
}

void StatusMessage::show() {
    QStringList lines{documentText(sources_.documents)};
    for (const BackgroundTaskTracker::Entry& task : sources_.tasks.tasks()) lines += task.label;
    lines += notice_;
    lines += sources_.line.text();
    // Qt counts an empty string as equal to a null one, so sources with nothing to say leave no
    // blank lines.
    lines.removeAll(QString());
    message_ = lines.join(u'\n');

    setVisible(!message_.isEmpty());
    place();
    raise();
    refresh();
}

void StatusMessage::place() {
    const ThemeSpacing& spacing = theme().spacing;
    const int margin = int(spacing.sm);
    const QSize border = QSize(int(2 * (spacing.md + kBorder)), int(2 * (spacing.xs + kBorder)));
    const TextBlock block(message_, text().bodyPrimary(), 0);
    // Long text wraps instead of leaving the parent: with a margin of 8 and a border of 26, a
    // parent 300 wide leaves 300 - 16 - 26 = 258 for it.
    const int width = std::min(block.size().width(), parentWidget()->width() - 2 * margin - border.width());
    const QSize size = QSize(width, block.heightFor(width)) + border;
    setGeometry(QRect(QPoint(margin, parentWidget()->height() - margin - size.height()), size));
}

bool StatusMessage::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Resize) place();
    return KControl::eventFilter(watched, event);
}

void StatusMessage::paint(QPainter& painter) {
    const ThemeTokens& tokens = theme();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(tokens.colors.borderSubtle, kBorder));
    painter.setBrush(tokens.colors.bgSurface);
    // Half a pixel inwards, so that the 1 wide pen falls on whole pixels and isn't cut off at the
    // edge.
    const QRectF box = QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5);
    painter.drawRoundedRect(box, tokens.sizes.controlRadius, tokens.sizes.controlRadius);
    const double inset = tokens.spacing.md + kBorder;
    const TextStyle style = text().bodyPrimary();
    TextBlock(message_, style, 0).paint(painter, QRectF(rect()).adjusted(inset, 0, -inset, 0), style.color);
}

}  // namespace quillo
