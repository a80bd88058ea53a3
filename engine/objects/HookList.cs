namespace Engine;

/// <summary>
/// The behaviours that one hook is called on, in the order in which they started. While a pass runs, members may come
/// and go: one that is switched off isn't called any more, one that is switched off and on again keeps its place and
/// gets its one call, and one that is new waits for the next pass.
/// </summary>
internal sealed class HookList(HookKind kind, Action<Behaviour> call)
{
    private readonly List<Behaviour> mMembers = [];
    private int mPasses;
    private bool mHasLeavers;

    public bool IsEmpty => mMembers.Count == 0;

    public void Join(Behaviour behaviour)
    {
        if ((behaviour.Hooks & kind) == 0 || (behaviour.Listed & kind) != 0)
            return;
        behaviour.Listed |= kind;
        mMembers.Add(behaviour);
    }

    /// <summary>Its place goes after the pass, unless it is back by then.</summary>
    public void Leave(Behaviour behaviour) => mHasLeavers |= (behaviour.Listed & kind) != 0;

    public void Run()
    {
        if (mHasLeavers && mPasses == 0)
            RemoveLeavers();
        mPasses++;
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
        mPasses--;
    }

    public void Clear()
    {
        mMembers.Clear();
        mHasLeavers = false;
    }

    private void RemoveLeavers()
    {
        mHasLeavers = false;
        int kept = 0;
        for (int i = 0; i < mMembers.Count; i++)
        {
            Behaviour behaviour = mMembers[i];
            if (behaviour.IsAwake)
                mMembers[kept++] = behaviour;
            else
                behaviour.Listed &= ~kind;
        }
        mMembers.RemoveRange(kept, mMembers.Count - kept);
    }
}
