#pragma once

#include <functional>
#include <memory>
#include <stdexcept>

#include <QList>
#include <QVariant>

struct sqlite3;

namespace quillo {

/// A statement or a database file that SQLite refused; the text is SQLite's.
class DatabaseError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

/// A file whose content is no database, or no longer a whole one.
class DamagedDatabaseError : public DatabaseError {
public:
    using DatabaseError::DatabaseError;
};

/// One row of a result: its values by column name. NULL is an invalid QVariant, an integer a qlonglong.
using DatabaseRow = QVariantMap;

/// The app's one database. All statements run at once, on the UI thread; each throws DatabaseError when
/// it fails.
class AppDatabase {
public:
    /// Opens a file, made when missing, and brings its tables up to the present schema.
    explicit AppDatabase(const QString& path);
    ~AppDatabase();

    /// Nothing in it outlasts the app.
    bool isTemporary() const;

    /// Runs one statement, its "?" filled in order. Without parameters the text may hold several.
    void execute(const QByteArray& statement, const QVariantList& parameters = {});
    QList<DatabaseRow> select(const QByteArray& statement, const QVariantList& parameters = {});

    /// Reads through the whole file; throws DamagedDatabaseError when a part of it is damaged.
    void check();

    /// Runs statements that take effect together or, when `work` throws, not at all.
    void transaction(const std::function<void()>& work);

private:
    struct Close {
        void operator()(sqlite3* connection) const;
    };
    std::unique_ptr<sqlite3, Close> connection_;
};

/// Opens app.db in the app's data folder, which is made when missing. A damaged file is put aside as
/// "app.db.damaged-<time>", which is logged, and a new one takes its place. Where there can't be one, on a full disk for
/// instance, a temporary one serves.
std::unique_ptr<AppDatabase> openAppDatabase();

}  // namespace quillo
