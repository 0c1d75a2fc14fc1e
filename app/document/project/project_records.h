#pragma once

namespace quillo {

class ProjectSections;

/// Registers the sections of all records that a document is made of, in the order in which they are read. Domains
/// that keep more than records add their own sections after these.
void addRecordSections(ProjectSections& sections);

}  // namespace quillo
