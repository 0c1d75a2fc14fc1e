#pragma once

#include <stdexcept>

#include <QString>

template <class T>
class QFuture;

namespace quillo {

struct AppLocale;

/// Every text of the app in one language. Each topic's texts have a header: `pose_messages.h` makes
/// `PoseMessages` of this. Small and never changing: copy it freely.
class AppLocalizations {
public:
    /// "en", "zh_Hant_HK"
    QString localeName() const;
    bool operator==(const AppLocalizations&) const = default;

private:
    friend class TopicMessages;
    friend AppLocalizations lookupAppLocalizations(const AppLocale& locale);
    explicit AppLocalizations(int language) : language_(language) {}

    int language_;  // its place in languages()
};

class UnsupportedLocaleError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

/// The messages for a locale. Traditional Chinese is chosen by "zh_Hant_HK" only, the others by their
/// language. Throws UnsupportedLocaleError for a language that the app doesn't speak.
AppLocalizations lookupAppLocalizations(const AppLocale& locale);

/// The same for code that waits for its texts: the future is ready at once.
QFuture<AppLocalizations> loadAppLocalizations(const AppLocale& locale);

AppLocalizations fallbackEnglishMessages();

/// The messages in force; English until a language was chosen. `commonMessages()`, `poseMessages()` and the
/// others read them: call those whenever a text is shown. Belongs to the UI thread.
AppLocalizations currentMessages();

/// The locale service does this.
void setCurrentMessages(AppLocalizations messages);

}  // namespace quillo
