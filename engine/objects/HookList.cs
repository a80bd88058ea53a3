namespace Engine;

/// <summary>
/// The behaviours that override one kind of hook, in the order in which they started. Hooks can change the list while
/// the engine loops over it. A behaviour that was disabled isn't called any more. One that was disabled and enabled
/// again keeps its place and is called only once. A new one is called from the next pass on.
/// </summary>
internal sealed class HookList(HookKind kind, Action<Behaviour> call)
{
    private readonly List<Behaviour> mMembers = [];
    /// <summary>More than 0 while hooks run. It can be 2 or more, because a hook can make the engine run hooks.</summary>
    private int mRunningPasses;
    /// <summary>True if the list may contain disabled behaviours.</summary>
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
    public void RemoveLater(Behaviour behaviour)
    {
        bool isInList = (behaviour.JoinedHookLists & kind) != 0;
        if (isInList)
            mHasDisabled = true;
    }

    public void Run()
    {
        // A hook can make the engine run the same hooks again. The outer pass is still looping over the list then, so
        // nothing may be removed from it.
        if (mHasDisabled && mRunningPasses == 0)
            RemoveDisabled();
        mRunningPasses++;
        // Behaviours that join the list during this pass aren't called yet.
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
        int keptCount = 0;
        for (int i = 0; i < mMembers.Count; i++)
        {
            Behaviour behaviour = mMembers[i];
            if (!behaviour.IsAwake)
            {
                behaviour.JoinedHookLists &= ~kind;
                continue;
            }
            mMembers[keptCount] = behaviour;
            keptCount++;
        }
        mMembers.RemoveRange(keptCount, mMembers.Count - keptCount);
    }
}
