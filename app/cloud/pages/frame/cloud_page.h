#pragma once

#include "app/cloud/pages/frame/cloud_navigation.h"
#include "app/cloud/state/qil_cloud_service.h"
#include "app/ui/kit/row_parts.h"
#include "app/ui/view/panel.h"

namespace quillo {

/// A page of the cloud workspace. Derive and describe in page() what it shows; the frame adds the title, the scrolling,
/// an error line that stays in view, and a sign-in while nobody is signed in. It rebuilds with the cloud's state.
class CloudPage : public Panel {
public:
    /// `tellAway` tells what went wrong when nobody looks at the page any more.
    explicit CloudPage(QilCloudService& cloud, std::function<void(const QString& error)> tellAway = {});

protected:
    struct Page {
        QString title{};
        Views actions{};  // at the title's right: search and what can be done with the whole page
        Views rows{};     // one below the other
        View middle{};    // in place of rows: the one thing that the page has to say
        View details{};   // a pane at the right; left out when empty
        View detailsFoot{};  // stays below the pane while that scrolls
        double gap = -1;  // between the rows; the theme's when left out
    };
    virtual Page page() = 0;
    /// What is shown while nobody is signed in: the sign-in, unless the page has something for everybody.
    virtual Page signedOutPage();
    /// The name of the page, shown while nobody is signed in.
    virtual QString title() const = 0;
    /// Fetches anew what the page shows: each time that it appears, after each sign-in and, then as a shown call, to try
    /// again after an error. Pages whose lists nobody else fetches always show it.
    virtual Task<> refresh(CloudCall how) = 0;
    /// Drops what the page itself holds of the user who has just gone.
    virtual void forgetUser() {}

    /// Runs what a control of the page asks for. While it runs, isWorking() is true; what it says went wrong, or what
    /// the cloud does, is shown below the page until the next one.
    void run(Task<bool> action);
    void run(Task<QString> action);
    void run(Task<> action);
    bool isWorking() const { return working_ > 0 || cloud_.isBusy(); }
    /// The page's lists are on their way for the first time: that they are empty means nothing yet.
    bool isLoading() const { return !hasLoaded_ && cloud_.isBusy(); }
    /// What a searched list says in place of rows: nothing after an error, when they may only be out of reach.
    QString emptyText(const QString& search, const QString& whenNone) const;
    void showError(QString text);

    /// Opens the sign-in dialog.
    void signIn();
    View signInButton();

    QilCloudService& cloud_;
    LifetimeGuard guard_;

    View build() final;
    void showEvent(QShowEvent* event) override;

private:
    View frame(Page page);
    View errorLine();
    void followUser();
    void tryAgain();
    Task<> load(CloudCall how = CloudCall::silent);
    Task<> signInAndStay();
    Task<> follow(Task<QString> action);

    const std::function<void(const QString& error)> tellAway_;
    QString error_;  // of the page's own actions
    int working_ = 0;
    bool hasLoaded_ = false;
    int signIn_;  // whose page this is
    bool isUserKnown_;
    ListenerScope scope_;
};

/// What went wrong, at the foot of a page, with a way to try again; nothing when nothing did.
View pageErrorLine(const QWidget* page, const QString& text, std::function<void()> tryAgain);
/// A heading over a part of a page.
View pageSection(QString title);
/// A line between two groups of rows.
View pageRule(const QWidget* page);
/// A row of a form: what it is, and a value or a control.
View pageField(QString label, Views value);
View pageField(QString label, QString value);
/// The same with something to do in place of a value.
View pageAction(QString label, KRowAction::Props action);
/// The same in the pane of details.
View pageDetail(QString label, QString value);
/// One muted sentence in place of a list.
View pageNote(QString text);
/// In place of what is on its way.
View pageLoading();
/// How many things wait for the artist; nothing when there are none.
View pageCount(const QWidget* page, int count);

}  // namespace quillo
