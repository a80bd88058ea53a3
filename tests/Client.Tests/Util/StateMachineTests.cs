using Xunit;

namespace Kestrun.Tests.Util;

public class StateMachineTests : WorldTest
{
    private const int IDLE = 1;
    private const int WALK = 2;
    private const int FIGHT = 3;
    private const int SPEED = 1;
    private const int ENEMY = 2;

    private sealed class State(int name, List<string>? calls) : BaseState(name)
    {
        public Action<StateMachine>? OnExcute;
        public override void Init(StateMachine fsm) => calls?.Add($"init {Name}");
        public override void EnterState(StateMachine fsm) => calls?.Add($"enter {Name}");
        public override void LeaveState(StateMachine fsm) => calls?.Add($"leave {Name}");
        public override void Excute(StateMachine fsm) => OnExcute?.Invoke(fsm);
    }

    private readonly List<string> mCalls = [];
    private readonly StateMachine mMachine;

    public StateMachineTests() => mMachine = Build(mCalls);

    private static StateMachine Build(List<string>? calls)
    {
        var machine = new StateMachine();
        foreach (int name in new[] { IDLE, WALK, FIGHT })
            machine.AddState(new State(name, calls));
        machine.AddParam(SPEED, ParamType.Int);
        machine.AddParam(new ParamBoolean(ENEMY));
        return machine;
    }

    [Fact]
    public void A_parameter_moves_the_machine_on()
    {
        SMHelper.TransitionTo(mMachine, IDLE, WALK, new Condition(SPEED, 0, ConditionType.Greater));
        mMachine.CurStateChangedEvent += fsm => mCalls.Add($"changed {fsm.CurState!.Name}");
        mMachine.SetCurState(IDLE);
        mMachine.SetCurState(IDLE);
        mMachine.Update();
        mMachine.SetParamValue(SPEED, 3);
        mMachine.Update();

        Assert.Equal(["enter 1", "changed 1", "init 1", "leave 1", "enter 2", "changed 2"], mCalls);
        Assert.Same(mMachine.GetState(WALK), mMachine.LastState);
    }

    [Fact]
    public void Transitions_are_tested_only_after_a_parameter_was_set()
    {
        int tests = 0;
        mMachine.AddParam(new ParamFunc(9));
        mMachine.SetParamValue(9, () => ++tests < 0);
        SMHelper.TransitionTo(mMachine, IDLE, WALK, new Condition(9, null, ConditionType.Func));
        mMachine.SetCurState(IDLE);
        mMachine.Update();
        mMachine.Update();
        Assert.Equal(1, tests);

        mMachine.SetParamValue(SPEED, 0);
        mMachine.Update();
        Assert.Equal(2, tests);
    }

    [Fact]
    public void The_state_that_the_work_switched_to_tests_its_transitions_in_the_same_step()
    {
        ((State)mMachine.GetState(IDLE)!).OnExcute = fsm => fsm.SetCurState(WALK);
        SMHelper.TransitionTo(mMachine, WALK, FIGHT, new Condition(ENEMY, true, ConditionType.Equals));
        mMachine.SetParamValue(ENEMY, true);
        mMachine.SetCurState(IDLE);
        mMachine.Update();

        Assert.Equal(["enter 1", "leave 1", "enter 2", "init 2", "leave 2", "enter 3"], mCalls);
    }

    [Theory]
    [InlineData(true, IDLE)]
    [InlineData(false, WALK)]
    public void Conditions_added_twice_for_a_pair_must_all_hold_or_open_a_second_way(bool together, int expected)
    {
        SMHelper.TransitionTo(mMachine, IDLE, WALK, [new Condition(SPEED, 0, ConditionType.Greater)], together);
        SMHelper.TransitionTo(mMachine, IDLE, WALK, [new Condition(ENEMY, true, ConditionType.Equals)], together);
        mMachine.SetCurState(IDLE);
        mMachine.SetParamValue(ENEMY, true);
        mMachine.Update();
        Assert.Equal(expected, mMachine.CurState!.Name);
    }

    [Theory]
    [InlineData(5, ConditionType.LessEquals | ConditionType.Greater, 4, false)]
    [InlineData(5, ConditionType.LessEquals | ConditionType.Greater, 5, true)]
    [InlineData(5, ConditionType.NotEquals, 4, true)]
    [InlineData(5, ConditionType.None, 5, false)]
    public void The_lowest_comparison_counts(int value, ConditionType type, int target, bool expected) =>
        Assert.Equal(expected, Condition.CheckInt(value, target, type));

    [Fact]
    public void Conditions_that_can_never_pass_or_be_tested()
    {
        mMachine.SetParamValue(ENEMY, true);
        Assert.False(new Condition(0, 0, ConditionType.Equals).Check(mMachine));
        Assert.False(new Condition(77, 0, ConditionType.Equals).Check(mMachine));
        Assert.False(new Condition(ENEMY, true, ConditionType.Equals | ConditionType.NotEquals).Check(mMachine));

        mMachine.AddParam(8, ParamType.Float);
        var condition = new Condition(8, 0, ConditionType.Less);
        Assert.Throws<StateMachineParamInvalidatedException>(() => condition.Check(mMachine));
        Assert.Throws<StateMachineParamInvalidatedException>(() => mMachine.AddParam(8, ParamType.Int));
    }

    [Fact]
    public void An_unknown_state_stops_the_machine_and_a_known_one_starts_it_again()
    {
        mMachine.SetCurState(IDLE);
        mMachine.SetCurState(404);
        mMachine.SetCurState(404);
        mMachine.Update();
        Assert.Equal(1, CountErrors("StateMachine:SetCurState() can't Find State404"));

        mMachine.SetCurState(WALK);
        Assert.Equal(["enter 1", "leave 1", "enter 2"], mCalls);
    }

    [Fact]
    public void Clearing_forgets_the_state_without_leaving_it()
    {
        mMachine.SetCurState(IDLE);
        mMachine.SetParamValue(SPEED, 5);
        mMachine.Blackboard.AddData("target", "wolf");
        mMachine.Clear();
        mMachine.SetCurState(WALK);

        Assert.Equal(["enter 1", "enter 2"], mCalls);
        Assert.Equal(0, mMachine.GetIntParamValue(SPEED));
        Assert.False(mMachine.Blackboard.HaveDatas);
        Assert.Equal(-1, mMachine.GetIntParamValue(77));
    }

    [Fact]
    public void Running_allocates_nothing()
    {
        StateMachine machine = Build(null);
        SMHelper.TransitionTo(machine, IDLE, WALK, new Condition(SPEED, 0, ConditionType.Greater));
        SMHelper.TransitionTo(machine, WALK, IDLE, new Condition(SPEED, 0, ConditionType.Equals));
        machine.SetCurState(IDLE);
        int speed = 0;
        Allocations.AssertNone(() =>
        {
            machine.SetParamValue(SPEED, speed = 1 - speed);
            machine.Update();
        });
    }
}
