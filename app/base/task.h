#pragma once

#include <QByteArray>
#include <QCoroTask>

namespace quillo {

/// A coroutine that starts at once and is awaited with co_await.
///
/// Take parameters by value: references and a lambda's captures are gone after the first wait. After
/// each wait, ask a WeakGuard whether the object that you came back to still lives.
///
/// WARNING: GCC 12 destroys some temporaries of a co_await expression twice, which corrupts the heap:
///   co_await save([path] { … });             // a lambda that captures objects
///   co_await showDialog({.title = title});   // a struct made with braces
///   co_await load(given ? path : other);     // a choice between objects
/// Name them in the line before, or make the call in a lambda of its own, which is safe:
///   const DialogProps props{.title = title};
///   co_await showDialog(props);
///   co_await [&] { return showDialog({.title = title}); }();
/// And QCoro empties what isn't const: co_return name_ moves the member away; write co_return QString(name_).
template <class T = void>
using Task = QCoro::Task<T>;

/// Lets a task run that nobody awaits, and logs its failure as "<what>: <text>".
void spawn(Task<> task, QByteArray what);

}  // namespace quillo
