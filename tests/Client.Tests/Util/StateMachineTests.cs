/*
 * Tests the state machine with three states and two parameters, which CreateMachine sets up anew
 * for each test. SMHelper.TransitionTo links states through conditions, SetParamValue changes what
 * the conditions read, and Update runs the current state and then its transitions. The nested
 * State writes its init, enter and leave calls to a shared list, so most tests compare that list
 * with the expected order. Other tests cover conditions on their own, unknown IDs, Clear and
 * memory allocation.
 */
using Xunit;

namespace Kestrun.Tests.Util;

public class StateMachineTests : WorldTest
{
    // The IDs of states.
    private const int IDLE = 1;
    private const int WALK = 2;
    private const int FIGHT = 3;
    /// <summary>
    /// No state with this ID is added, so that SetCurState fails to find it.
    /// </summary>
    private const int UNKNOWN_STATE = 404;

    // The IDs of parameters.
    private const int SPEED = 1;
    /// <summary>
    /// IDs of parameters and of states are looked up separately, so HAS_ENEMY and WALK can both be
    /// 2.
    /// </summary>
    private const int HAS_ENEMY = 2;
    private const int FUNCTION = 3;
    private const int FLOAT = 4;
    private const int UNKNOWN_PARAMETER = 77;

    /// <summary>A state that writes a list of the calls of its methods.</summary>
    private sealed class State(int name, List<string>? calls) : BaseState(name)
    {
        /// <summary>
        /// Runs inside an update, which lets a test change the state from within Excute. If it is
        /// null, Excute does nothing.
        /// </summary>
        public Action<StateMachine>? OnExcute;

        /// <summary>
        /// If the list is null, the ?. operator also skips building the text, so these methods
        /// allocate nothing in the allocation test.
        /// </summary>
        public override void Init(StateMachine fsm) => calls?.Add($"init {Name}");
        public override void EnterState(StateMachine fsm) => calls?.Add($"enter {Name}");
        public override void LeaveState(StateMachine fsm) => calls?.Add($"leave {Name}");
        public override void Excute(StateMachine fsm) => OnExcute?.Invoke(fsm);
    }

    /// <summary>
    /// xUnit creates a new instance of the class for each test, so neither the list nor the machine
    /// carries anything over.
    /// </summary>
    private readonly List<string> mCalls = [];
    private readonly StateMachine mMachine;

    public StateMachineTests() => mMachine = CreateMachine(mCalls);

    private static StateMachine CreateMachine(List<string>? calls)
    {
        var machine = new StateMachine();
        foreach (int name in new[] { IDLE, WALK, FIGHT })
            machine.AddState(new State(name, calls));
        machine.AddParam(SPEED, ParamType.Int);
        machine.AddParam(new ParamBoolean(HAS_ENEMY));
        return machine;
    }

    [Fact]
    public void The_state_changes_when_a_parameter_meets_the_condition()
    {
        SMHelper.TransitionTo(mMachine, IDLE, WALK, new Condition(SPEED, 0, ConditionType.Greater));
        mMachine.CurStateChangedEvent += fsm => mCalls.Add($"changed to {fsm.CurState!.Name}");

        // Setting the same state again has no effect.
        mMachine.SetCurState(IDLE);
        mMachine.SetCurState(IDLE);
        // A state is initialised in its own first update.
        mMachine.Update();
        // SPEED hasn't been raised above 0, so the update initialises IDLE but doesn't leave it.
        Assert.Equal([$"enter {IDLE}", $"changed to {IDLE}", $"init {IDLE}"], mCalls);

        mCalls.Clear();
        mMachine.SetParamValue(SPEED, 3);
        mMachine.Update();
        // WALK is entered by a transition at the end of the update, so its "init" is still missing
        // here. It would follow in the next update.
        Assert.Equal([$"leave {IDLE}", $"enter {WALK}", $"changed to {WALK}"], mCalls);
        Assert.Same(mMachine.GetState(WALK), mMachine.LastState);
    }

    [Fact]
    public void Conditions_are_checked_only_after_a_parameter_was_set()
    {
        int checkCount = 0;
        mMachine.AddParam(new ParamFunc(FUNCTION));
        // The function returns false, so the machine stays in IDLE and each check of the
        // transition raises the counter by one.
        mMachine.SetParamValue(FUNCTION, () =>
        {
            checkCount++;
            return false;
        });
        SMHelper.TransitionTo(mMachine, IDLE, WALK, new Condition(FUNCTION, null, ConditionType.Func));

        mMachine.SetCurState(IDLE);
        mMachine.Update();
        mMachine.Update();
        // The first update checks the condition. The second one doesn't, because no parameter was
        // set in between.
        Assert.Equal(1, checkCount);

        // SPEED isn't used by this transition, but setting it still causes one more check.
        mMachine.SetParamValue(SPEED, 0);
        mMachine.Update();
        Assert.Equal(2, checkCount);
    }

    [Fact]
    public void If_a_state_changes_to_another_one_the_new_state_checks_its_transitions_in_the_same_update()
    {
        ((State)mMachine.GetState(IDLE)!).OnExcute = fsm => fsm.SetCurState(WALK);
        SMHelper.TransitionTo(mMachine, WALK, FIGHT, new Condition(HAS_ENEMY, true, ConditionType.Equals));
        mMachine.SetParamValue(HAS_ENEMY, true);
        mMachine.SetCurState(IDLE);

        // One update covers the whole chain: Excute of IDLE switches to WALK, which is initialised
        // and then moves on to FIGHT, because HAS_ENEMY is already true. FIGHT is entered but not
        // initialised yet.
        mMachine.Update();

        // A state is initialised before it checks its transitions for the first time. IDLE ends before that.
        Assert.Equal(
            [$"enter {IDLE}", $"leave {IDLE}", $"enter {WALK}", $"init {WALK}", $"leave {WALK}", $"enter {FIGHT}"],
            mCalls);
    }

    /// <summary>
    /// With true, both conditions belong to one transition, and IDLE stays because SPEED isn't
    /// above 0. With false, the second call adds a transition of its own, and HAS_ENEMY alone leads
    /// to WALK.
    /// </summary>
    [Theory]
    [InlineData(true, IDLE)]
    [InlineData(false, WALK)]
    public void Added_conditions_must_be_met_too_or_are_an_alternative(bool mustMeetAll, int expected)
    {
        Condition isFast = new(SPEED, 0, ConditionType.Greater);
        Condition hasEnemy = new(HAS_ENEMY, true, ConditionType.Equals);
        SMHelper.TransitionTo(mMachine, IDLE, WALK, [isFast], addInSameStateNameTransition: mustMeetAll);
        SMHelper.TransitionTo(mMachine, IDLE, WALK, [hasEnemy], addInSameStateNameTransition: mustMeetAll);
        mMachine.SetCurState(IDLE);

        mMachine.SetParamValue(HAS_ENEMY, true);
        mMachine.Update();

        Assert.Equal(expected, mMachine.CurState!.Name);
    }

    /// <summary>
    /// In the first case, 5 is greater than 4, but only LessEquals is evaluated, and 5 &lt;= 4 is
    /// false. None compares nothing and so is never met.
    /// </summary>
    [Theory]
    // LessEquals has a lower value than Greater.
    [InlineData(5, ConditionType.LessEquals | ConditionType.Greater, 4, false)]
    [InlineData(5, ConditionType.LessEquals | ConditionType.Greater, 5, true)]
    [InlineData(5, ConditionType.NotEquals, 4, true)]
    [InlineData(5, ConditionType.None, 5, false)]
    public void Of_several_combined_types_of_condition_only_the_one_with_the_lowest_value_counts(
        int value, ConditionType type, int target, bool expected) =>
        Assert.Equal(expected, Condition.CheckInt(value, target, type));

    [Fact]
    public void A_condition_isnt_met_if_its_parameter_is_unknown_or_its_comparison_isnt_supported()
    {
        mMachine.SetParamValue(HAS_ENEMY, true);

        Assert.False(new Condition(0, 0, ConditionType.Equals).Check(mMachine));
        Assert.False(new Condition(UNKNOWN_PARAMETER, 0, ConditionType.Equals).Check(mMachine));
        // HAS_ENEMY is true, so Equals alone would be met. Unlike CheckInt, the check of a boolean
        // doesn't pick one type out of a combination.
        Assert.False(new Condition(HAS_ENEMY, true, ConditionType.Equals | ConditionType.NotEquals).Check(mMachine));
    }

    [Fact]
    public void A_parameter_can_neither_be_checked_as_a_float_nor_change_its_type()
    {
        mMachine.AddParam(FLOAT, ParamType.Float);
        var condition = new Condition(FLOAT, 0, ConditionType.Less);

        // Creating the condition is accepted. The exception comes only when it is checked.
        Assert.Throws<StateMachineParamInvalidatedException>(() => condition.Check(mMachine));
        Assert.Throws<StateMachineParamInvalidatedException>(() => mMachine.AddParam(FLOAT, ParamType.Int));
    }

    [Fact]
    public void An_unknown_state_stops_the_machine_and_a_known_one_starts_it_again()
    {
        mMachine.SetCurState(IDLE);

        // Setting the same state again has no effect, so only the first call logs an error.
        mMachine.SetCurState(UNKNOWN_STATE);
        mMachine.SetCurState(UNKNOWN_STATE);
        // The machine has no state to run now, and the update must get by without one.
        mMachine.Update();
        Assert.Equal(1, CountErrors($"StateMachine:SetCurState() can't Find State{UNKNOWN_STATE}"));

        mMachine.SetCurState(WALK);
        // IDLE is left once, when the unknown state is set. WALK then starts without another
        // "leave".
        Assert.Equal([$"enter {IDLE}", $"leave {IDLE}", $"enter {WALK}"], mCalls);
    }

    [Fact]
    public void Clear_resets_all_values_and_removes_the_current_state_without_calling_LeaveState()
    {
        mMachine.SetCurState(IDLE);
        mMachine.SetParamValue(SPEED, 5);
        mMachine.Blackboard.AddData("target", "wolf");

        mMachine.Clear();
        mMachine.SetCurState(WALK);

        // A "leave" of IDLE is missing between the two entries, because Clear drops the state
        // silently.
        Assert.Equal([$"enter {IDLE}", $"enter {WALK}"], mCalls);
        // The parameter still exists. An unknown one would have the value -1.
        Assert.Equal(0, mMachine.GetIntParamValue(SPEED));
        Assert.Equal(-1, mMachine.GetIntParamValue(UNKNOWN_PARAMETER));
        Assert.False(mMachine.Blackboard.HaveDatas);
    }

    [Fact]
    public void Changing_the_state_allocates_nothing()
    {
        StateMachine machine = CreateMachine(calls: null);
        SMHelper.TransitionTo(machine, IDLE, WALK, new Condition(SPEED, 0, ConditionType.Greater));
        SMHelper.TransitionTo(machine, WALK, IDLE, new Condition(SPEED, 0, ConditionType.Equals));
        machine.SetCurState(IDLE);

        int speed = 0;
        Allocations.AssertNone(() =>
        {
            // The value alternates between 1 and 0. 1 leads from IDLE to WALK and 0 leads back, so
            // each run of this action really changes the state.
            speed = speed == 0 ? 1 : 0;
            machine.SetParamValue(SPEED, speed);
            machine.Update();
        });
    }
}
