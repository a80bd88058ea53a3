namespace Kestrun;

/// <summary>
/// A state of a <see cref="StateMachine"/>. Its transitions aren't checked in every frame, but only when the state runs
/// for the first time, and after a parameter was set while the state was the current one.
/// </summary>
public abstract class BaseState(int name)
{
    private readonly List<Transition> mTransitions = [];
    private bool mNeedUpdate = true;

    /// <summary>The number that identifies the state.</summary>
    public int Name { get; } = name;
    /// <summary>True if <see cref="Init"/> has been called.</summary>
    public bool IsInited { get; private set; }
    [Given] public IReadOnlyList<Transition> Transitions => mTransitions;

    public override string ToString() => $"state name : {Name}";

    /// <summary>Called once, after the first call of <see cref="Excute"/>.</summary>
    public virtual void Init(StateMachine fsm) { }

    public abstract void EnterState(StateMachine fsm);

    /// <summary>Called when the state ends. The next state is already the current one then.</summary>
    public abstract void LeaveState(StateMachine fsm);

    /// <summary>Called in each frame while this is the current state.</summary>
    public abstract void Excute(StateMachine fsm);

    public List<Transition> GetTransition(int srcStateName, int targetStateName) =>
        mTransitions.FindAll(t => t.SrcStateName == srcStateName && t.TargetStateName == targetStateName);

    /// <summary>Adds a transition, unless the state already has it.</summary>
    public void AddTransition(Transition transition)
    {
        if (!mTransitions.Contains(transition))
            mTransitions.Add(transition);
    }

    [Given] public void RemoveTransition(Transition transition) => mTransitions.Remove(transition);

    /// <summary>Makes the next update check the transitions.</summary>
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

        // Reset this flag before the transitions are checked. If a condition sets a parameter, they are then checked
        // again.
        mNeedUpdate = false;
        foreach (Transition transition in mTransitions)
        {
            if (transition.Update(fsm))
                return;
        }
    }
}
