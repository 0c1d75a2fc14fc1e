#pragma once

namespace quillo {

class AppDatabase;

/// The schema's version, kept in the file; 0 in a new one.
int readUserVersion(AppDatabase& database);

/// Brings the tables up to the present schema, step by step; a step that fails leaves no trace. A file
/// of a later release stays as it is.
void migrateAppDatabase(AppDatabase& database);

}  // namespace quillo
