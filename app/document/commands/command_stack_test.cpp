/*
 * Checks the undo history and the list controllers that feed it. Commands that log their calls go
 * through a stack, and the log is compared as a whole, so a missing, extra or misplaced call fails
 * a test. The later tests drive a controller of plain numbers, whose edits and gestures become
 * steps of a stack, and check both the list and the count of steps.
 */
#include "app/document/commands/command_stack.h"

#include <gmock/gmock.h>

#include "app/document/commands/closure_command.h"
#include "app/document/commands/compound_command.h"
#include "app/document/commands/list_edit_controller.h"

namespace quillo {
namespace {

using testing::ElementsAre;
using Log = std::vector<std::string>;

/// Writes down what happens to it.
class LoggedCommand final : public DocumentCommand {
public:
    LoggedCommand(Log& log, std::string name, bool canCoalesce = false)
        : log_(log), name_(std::move(name)), canCoalesce_(canCoalesce) {}

    void apply() override { log_.push_back("apply " + name_); }
    void undo() override { log_.push_back("undo " + name_); }
    bool canCoalesce() const override { return canCoalesce_; }
    // The cast is unchecked: a test that lets commands coalesce may push nothing but
    // LoggedCommands.
    void absorb(const DocumentCommand& next) override {
        log_.push_back(name_ + " absorbs " + static_cast<const LoggedCommand&>(next).name_);
    }

private:
    Log& log_;
    const std::string name_;
    const bool canCoalesce_;
};

struct CommandStackTest : testing::Test {
    void push(const std::string& name, bool canCoalesce = false) {
        stack.push(std::make_unique<LoggedCommand>(log, name, canCoalesce));
    }

    // Declared before the stack and so destroyed after it, because the commands in the stack refer
    // to it.
    Log log;
    CommandStack stack;
};

TEST_F(CommandStackTest, KeepsTheLastFiftyEdits) {
    int value = 0;
    // Step i sets i and its undo sets i - 1, so the value tells which step ran last. Each closure
    // copies i, which has moved on by the time of the undo.
    for (int i = 1; i <= 51; ++i)
        stack.push(std::make_unique<ClosureCommand>([&value, i] { value = i; }, [&value, i] { value = i - 1; }));
    for (int i = 0; i < 50; ++i) stack.undo();
    EXPECT_TRUE(stack.undoList().empty());
    // The first of the 51 steps was dropped, so the 50th undo was that of step 2 and left 1. This
    // further undo has to do nothing; had step 1 been kept, the value would now be 0.
    stack.undo();
    EXPECT_EQ(value, 1);

    for (int i = 0; i < 50; ++i) stack.redo();
    EXPECT_EQ(value, 51);
    EXPECT_TRUE(stack.redoList().empty());
}

TEST_F(CommandStackTest, TellsHookAndListenersAfterEveryStep) {
    stack.setCommandHook([&](const DocumentCommand&) { log.push_back("hook"); });
    const Subscription listener = stack.listen([&] { log.push_back("changed"); });
    // With nothing to undo or redo, neither the hook nor the listener may be called.
    stack.undo();
    stack.redo();
    EXPECT_THAT(log, ElementsAre());

    push("a");
    stack.undo();
    stack.redo();
    // Runs no command, so it adds a "changed" without a "hook" before it.
    stack.clear();
    EXPECT_THAT(log, ElementsAre("apply a", "hook", "changed", "undo a", "hook", "changed", "apply a", "hook",
                                 "changed", "changed"));
}

TEST_F(CommandStackTest, PushForgetsWhatWasUndone) {
    push("a");
    push("b");
    stack.undo();
    push("c");
    // "b" was dropped at the push of "c", so this must not add "apply b" to the log.
    stack.redo();
    EXPECT_EQ(stack.undoList().size(), 2u);
    EXPECT_THAT(log, ElementsAre("apply a", "apply b", "undo b", "apply c"));
}

TEST_F(CommandStackTest, TheNewestAbsorbsOnlyWhenBothCanCoalesce) {
    push("a", true);
    push("b", false);
    push("c", true);
    push("d", true);
    // "a" and "c" could coalesce, but "b" between them can't, so only the last pair does. "d" is
    // applied before "c" absorbs it, and still counts as the fourth step.
    EXPECT_THAT(log, ElementsAre("apply a", "apply b", "apply c", "apply d", "c absorbs d"));
    EXPECT_EQ(stack.undoList().size(), 4u);
}

TEST_F(CommandStackTest, AFailedCommandIsInNoList) {
    const auto fail = [] { throw std::runtime_error("no"); };
    EXPECT_THROW(stack.push(std::make_unique<ClosureCommand>(fail, [] {})), std::runtime_error);
    EXPECT_TRUE(stack.undoList().empty());

    push("a");
    stack.push(std::make_unique<ClosureCommand>([] {}, fail));
    // The step whose undo throws leaves the undo list without entering the redo list, so "a" is
    // the one step left.
    EXPECT_THROW(stack.undo(), std::runtime_error);
    EXPECT_EQ(stack.undoList().size(), 1u);
    EXPECT_TRUE(stack.redoList().empty());
}

TEST_F(CommandStackTest, ACompoundIsUndoneFromItsEnd) {
    std::vector<std::unique_ptr<DocumentCommand>> commands;
    commands.push_back(std::make_unique<LoggedCommand>(log, "a"));
    commands.push_back(std::make_unique<LoggedCommand>(log, "b"));
    stack.push(std::make_unique<CompoundCommand>(std::move(commands)));
    stack.undo();
    EXPECT_THAT(log, ElementsAre("apply a", "apply b", "undo b", "undo a"));
}

// The list is public so that the tests can change it between beginEdit() and commitEdit(), as a
// drag would.
class NumbersController final : public ListEditController<std::vector<int>> {
public:
    explicit NumbersController(CommandStack& commands) : ListEditController(commands) {}
    std::vector<int> numbers;

private:
    std::vector<int> snapshot() const override { return numbers; }
    void restore(const std::vector<int>& snapshot) override { numbers = snapshot; }
};

struct ListEditControllerTest : testing::Test {
    bool add(int number) {
        return numbers.runUndoableListEdit([&] {
            numbers.numbers.push_back(number);
            return true;
        });
    }

    // Has to come before the controller, whose constructor subscribes to the stack.
    CommandStack stack;
    NumbersController numbers{stack};
};

TEST_F(ListEditControllerTest, MakesOneStepOfEachEdit) {
    EXPECT_FALSE(numbers.runUndoableListEdit([] { return false; }));
    EXPECT_TRUE(stack.undoList().empty());

    EXPECT_TRUE(add(1));
    EXPECT_TRUE(add(2));
    stack.undo();
    EXPECT_THAT(numbers.numbers, ElementsAre(1));
    stack.redo();
    EXPECT_THAT(numbers.numbers, ElementsAre(1, 2));
}

TEST_F(ListEditControllerTest, AGestureIsOneStep) {
    int notices = 0;
    const Subscription listener = numbers.listen([&] { ++notices; });
    // With no edit open, both calls return before they notify.
    numbers.commitEdit();
    numbers.revertEdit();
    EXPECT_EQ(notices, 0);

    numbers.beginEdit();
    numbers.commitEdit();
    EXPECT_TRUE(stack.undoList().empty()) << "nothing changed";

    numbers.beginEdit();
    numbers.numbers = {1};
    // The edit is open already, so this keeps the first snapshot, the empty list. That is why the
    // one undo below goes from {1, 2} to empty and not to {1}.
    numbers.beginEdit();
    numbers.numbers = {1, 2};
    numbers.commitEdit();
    EXPECT_EQ(stack.undoList().size(), 1u);
    stack.undo();
    EXPECT_THAT(numbers.numbers, ElementsAre());

    numbers.beginEdit();
    numbers.numbers = {3};
    numbers.revertEdit();
    EXPECT_THAT(numbers.numbers, ElementsAre());
    EXPECT_TRUE(stack.undoList().empty());
}

TEST_F(ListEditControllerTest, AnOpenGestureEndsBeforeAnythingElseHappens) {
    numbers.beginEdit();
    numbers.numbers = {1};
    // Commits the open gesture before it takes its own snapshot, which gives two steps: {} to {1},
    // then {1} to {1, 2}.
    add(2);
    EXPECT_EQ(stack.undoList().size(), 2u);

    numbers.beginEdit();
    numbers.numbers = {1, 2, 3};
    // The stack asks for open edits to end first, so the gesture becomes a step and is the one
    // undone.
    stack.undo();
    EXPECT_THAT(numbers.numbers, ElementsAre(1, 2)) << "undo takes back the gesture, nothing before it";
    stack.undo();
    EXPECT_THAT(numbers.numbers, ElementsAre(1));

    numbers.beginEdit();
    numbers.numbers = {4};
    stack.commitOpenEdits();
    EXPECT_FALSE(numbers.isEditOpen());
    EXPECT_EQ(stack.undoList().size(), 2u);
}

}  // namespace
}  // namespace quillo
