namespace Engine;

/// <summary>
/// The behaviours that override one kind of hook, in the order in which they started. Hooks can change the list while
/// the engine loops over it. A behaviour that was disabled isn't called any more. One that was disabled and enabled
/// again keeps its place and is called only once. A new one is called from the next pass on.
/// </summary>
internal sealed class HookList(HookKind kind, Action<Behaviour> call)
{
    private readonly List<Behaviour> mMembers = [];
    private int mRunningPasses;
    private bool mHasDisabled;

    public bool IsEmpty => mMembers.Count == 0;

    public void Add(Behaviour behaviour)
    {
        if ((behaviour.OverriddenHooks & kind) == 0 || (behaviour.JoinedHookLists & kind) != 0)
            return;
        behaviour.JoinedHookLists |= kind;
        mMembers.Add(behaviour);
    }

    /// <summary>
    /// Makes the next pass remove a disabled behaviour from the list first, unless it has been enabled again by then.
    /// </summary>
    public void Remove(Behaviour behaviour) => mHasDisabled |= (behaviour.JoinedHookLists & kind) != 0;

    public void Run()
    {
        if (mHasDisabled && mRunningPasses == 0)
            RemoveDisabled();
        mRunningPasses++;
        int count = mMembers.Count;
        for (int i = 0; i < count; i++)
        {
            Behaviour behaviour = mMembers[i];
            if (!behaviour.IsAwake)
                continue;
            try
            {
                call(behaviour);
            }
            catch (Exception e)
            {
                Log.Exception(e);
            }
        }
        mRunningPasses--;
    }

    public void Clear()
    {
        mMembers.Clear();
        mHasDisabled = false;
    }

    private void RemoveDisabled()
    {
        mHasDisabled = false;
        int kept = 0;
        for (int i = 0; i < mMembers.Count; i++)
        {
            Behaviour behaviour = mMembers[i];
            if (behaviour.IsAwake)
                mMembers[kept++] = behaviour;
            else
                behaviour.JoinedHookLists &= ~kind;
        }
        mMembers.RemoveRange(kept, mMembers.Count - kept);
    }
}
