namespace Kestrun;

/// <summary>
/// A state of a <see cref="StateMachine"/>. Its transitions are tested only after a parameter was set while it was
/// current, and once on its first run.
/// </summary>
public abstract class BaseState(int name)
{
    private readonly List<Transition> mTransitions = [];
    private bool mNeedUpdate = true;

    public int Name { get; } = name;
    public bool IsInited { get; private set; }
    [Given] public IReadOnlyList<Transition> Transitions => mTransitions;

    public override string ToString() => $"state name : {Name}";

    /// <summary>Runs once, after the state's first <see cref="Excute"/>.</summary>
    public virtual void Init(StateMachine fsm) { }

    public abstract void EnterState(StateMachine fsm);

    /// <summary>Runs when the next state is already current.</summary>
    public abstract void LeaveState(StateMachine fsm);

    /// <summary>The state's work in each frame.</summary>
    public abstract void Excute(StateMachine fsm);

    public List<Transition> GetTransition(int srcStateName, int targetStateName) =>
        mTransitions.FindAll(t => t.SrcStateName == srcStateName && t.TargetStateName == targetStateName);

    /// <summary>Adds a transition that isn't in the list yet.</summary>
    public void AddTransition(Transition transition)
    {
        if (!mTransitions.Contains(transition))
            mTransitions.Add(transition);
    }

    [Given] public void RemoveTransition(Transition transition) => mTransitions.Remove(transition);

    /// <summary>Asks for a test of the transitions in the next update.</summary>
    public void DirtyState() => mNeedUpdate = true;

    public void Update(StateMachine fsm)
    {
        if (!IsInited)
        {
            IsInited = true;
            Init(fsm);
        }
        if (!mNeedUpdate)
            return;

        // Cleared before the tests, so that a parameter set during them counts again.
        mNeedUpdate = false;
        foreach (Transition transition in mTransitions)
        {
            if (transition.Update(fsm))
                return;
        }
    }
}
