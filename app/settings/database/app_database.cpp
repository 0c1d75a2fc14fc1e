/*
 * Wraps one SQLite connection and decides which database the app gets. The constructor opens the
 * file, sets the connection up and migrates it; after that, statements go through execute or
 * select. Errors that SQLite reports there pass through fail, which tells damage from other
 * trouble. That difference steers openAppDatabase: a damaged file is renamed and replaced, while
 * other failures lead to a database in memory.
 */
#include "app/settings/database/app_database.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <sqlite3.h>

#include "app/base/app_data.h"
#include "app/base/log.h"
#include "app/settings/database/migrations.h"

namespace quillo {

namespace {

// A second running studio may be writing.
constexpr int kBusyMilliseconds = 1000;

// The mask reduces an extended code to its primary one: SQLITE_CORRUPT_INDEX, 779, becomes 11,
// SQLITE_CORRUPT. The message is copied into the exception before unwinding finalizes statements
// or closes the connection.
[[noreturn]] void fail(sqlite3* connection) {
    if (!connection) throw DatabaseError("out of memory");
    const int code = sqlite3_errcode(connection) & 0xff;
    if (code == SQLITE_CORRUPT || code == SQLITE_NOTADB) throw DamagedDatabaseError(sqlite3_errmsg(connection));
    throw DatabaseError(sqlite3_errmsg(connection));
}

// Runs on each way out of select, also when it throws. sqlite3_close refuses to close a connection
// that still has open statements.
struct Finalize {
    void operator()(sqlite3_stmt* statement) const { sqlite3_finalize(statement); }
};
using Statement = std::unique_ptr<sqlite3_stmt, Finalize>;

// Parameters are counted from 1. The order of the cases matters: a double would also convert to an
// integer and lose its fraction, and a string such as "12" would turn into a number.
void bind(sqlite3* connection, sqlite3_stmt* statement, int index, const QVariant& value) {
    int result = SQLITE_OK;
    if (!value.isValid() || value.isNull()) {
        result = sqlite3_bind_null(statement, index);
    } else if (value.typeId() == QMetaType::Double) {
        result = sqlite3_bind_double(statement, index, value.toDouble());
    } else if (value.canConvert<qlonglong>() && value.typeId() != QMetaType::QString) {
        result = sqlite3_bind_int64(statement, index, value.toLongLong());
    } else {
        const QByteArray text = value.toString().toUtf8();
        // SQLITE_TRANSIENT makes SQLite copy the bytes, since the text is gone before the
        // statement runs.
        result = sqlite3_bind_text(statement, index, text.data(), int(text.size()), SQLITE_TRANSIENT);
    }
    if (result != SQLITE_OK) fail(connection);
}

// Copies the value out, because SQLite's pointers hold only until the next step. Sizes are passed
// along, so zero bytes inside a value don't cut it short.
QVariant column(sqlite3_stmt* statement, int index) {
    switch (sqlite3_column_type(statement, index)) {
        case SQLITE_NULL: return {};
        case SQLITE_INTEGER: return qlonglong(sqlite3_column_int64(statement, index));
        case SQLITE_FLOAT: return sqlite3_column_double(statement, index);
        case SQLITE_BLOB:
            return QByteArray(static_cast<const char*>(sqlite3_column_blob(statement, index)),
                              sqlite3_column_bytes(statement, index));
        default:
            return QString::fromUtf8(reinterpret_cast<const char*>(sqlite3_column_text(statement, index)),
                                     sqlite3_column_bytes(statement, index));
    }
}

}  // namespace

void AppDatabase::Close::operator()(sqlite3* connection) const { sqlite3_close(connection); }

AppDatabase::AppDatabase(const QString& path) {
    sqlite3* connection = nullptr;
    const int result =
        sqlite3_open_v2(path.toUtf8().constData(), &connection, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE, nullptr);
    // Owned before the result is looked at: a failed open mostly leaves a connection too, which
    // fail reads the message from and which must then be closed.
    connection_.reset(connection);
    if (result != SQLITE_OK) fail(connection);
    sqlite3_busy_timeout(connection, kBusyMilliseconds);
    execute("pragma journal_mode = wal");
    // SQLite keeps this setting per connection, not in the file, so it is set at each opening.
    execute("pragma foreign_keys = on");
    migrateAppDatabase(*this);
}

AppDatabase::~AppDatabase() = default;

// SQLite gives no file name for a database in memory.
bool AppDatabase::isTemporary() const { return QByteArray(sqlite3_db_filename(connection_.get(), "main")).isEmpty(); }

// sqlite3_exec can't bind values, so parameters lead through select, which runs a single
// statement. Without a transaction around them, the statements before a failing one stay in
// effect.
void AppDatabase::execute(const QByteArray& statement, const QVariantList& parameters) {
    if (!parameters.isEmpty()) {
        select(statement, parameters);
    } else if (sqlite3_exec(connection_.get(), statement.constData(), nullptr, nullptr, nullptr) != SQLITE_OK) {
        fail(connection_.get());
    }
}

// Runs the statement to its end and collects the rows. Of columns with the same name the last one
// is kept, so joins need aliases.
QList<DatabaseRow> AppDatabase::select(const QByteArray& text, const QVariantList& parameters) {
    sqlite3* connection = connection_.get();
    sqlite3_stmt* prepared = nullptr;
    if (sqlite3_prepare_v2(connection, text.constData(), int(text.size()), &prepared, nullptr) != SQLITE_OK)
        fail(connection);
    const Statement statement(prepared);
    for (int i = 0; i < parameters.size(); ++i) bind(connection, prepared, i + 1, parameters[i]);

    QList<DatabaseRow> rows;
    int result = SQLITE_OK;
    while ((result = sqlite3_step(prepared)) == SQLITE_ROW) {
        DatabaseRow& row = rows.emplace_back();
        for (int i = 0; i < sqlite3_column_count(prepared); ++i)
            row.insert(QString::fromUtf8(sqlite3_column_name(prepared, i)), column(prepared, i));
    }
    // Anything but SQLITE_DONE is a failure midway; the rows so far are dropped.
    if (result != SQLITE_DONE) fail(connection);
    return rows;
}

// The 1 ends the search at the first problem. A file without one gives a single row, "ok".
void AppDatabase::check() {
    const QString found = select("pragma quick_check(1)").first().first().toString();
    if (found != QLatin1String("ok")) throw DamagedDatabaseError(found.toStdString());
}

void AppDatabase::transaction(const std::function<void()>& work) {
    // Takes the write lock at once, so what work reads can't be changed by another program before
    // it writes. It stands outside the try, as there is nothing to roll back when it fails.
    // Transactions can't be nested.
    execute("begin immediate");
    try {
        work();
        execute("commit");
    } catch (...) {
        // Some failures have ended the transaction already.
        if (!sqlite3_get_autocommit(connection_.get()))
            sqlite3_exec(connection_.get(), "rollback", nullptr, nullptr, nullptr);
        throw;
    }
}

namespace {

// When the check throws, the connection is closed on the way out, so the file is no longer held
// open here when putAside renames it.
std::unique_ptr<AppDatabase> openChecked(const QString& path) {
    auto database = std::make_unique<AppDatabase>(path);
    database->check();
    return database;
}

/// Renames the file and the journal that belongs to it, from which some of it may yet be saved.
bool putAside(const QString& path, const QString& aside) {
    // This is only an index of the journal, which SQLite can build again.
    QFile::remove(path + QLatin1String("-shm"));
    QFile::rename(path + QLatin1String("-wal"), aside + QLatin1String("-wal"));
    return QFile::rename(path, aside);
}

// Only damage is handled here; a lock or a missing right goes on to openAppDatabase. If the file
// can't be renamed, the damage error goes there as well.
std::unique_ptr<AppDatabase> openKeptDatabase() {
    const QString path = appDataFilePath(QStringLiteral("app.db"));
    const QString folder = QFileInfo(path).path();
    if (!QDir().mkpath(folder)) throw DatabaseError("could not create the folder " + folder.toStdString());
    try {
        return openChecked(path);
    } catch (const DamagedDatabaseError& error) {
        const QString time = QDateTime::currentDateTimeUtc().toString(QStringLiteral("yyyyMMdd-HHmmss-zzz"));
        const QString aside = path + QLatin1String(".damaged-") + time;
        if (!putAside(path, aside)) throw;
        logLine("AppDatabase", QStringLiteral("%1 is damaged (%2); it is now %3, and a new one begins")
                                   .arg(path, QString::fromUtf8(error.what()), aside));
    }
    return std::make_unique<AppDatabase>(path);
}

}  // namespace

// The database in memory is migrated like a file, so callers find all tables, but empty ones.
std::unique_ptr<AppDatabase> openAppDatabase() {
    try {
        return openKeptDatabase();
    } catch (const DatabaseError& error) {
        logLine("AppDatabase", QStringLiteral("not opened (%1); the settings are the default ones").arg(QString::fromUtf8(error.what())));
        return std::make_unique<AppDatabase>(QStringLiteral(":memory:"));
    }
}

}  // namespace quillo
