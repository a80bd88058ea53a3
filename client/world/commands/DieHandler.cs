namespace Kestrun.Data;

/// <summary>A node that stores who killed the entity. Only the first killer is kept.</summary>
public sealed class DieHandler() : KxData(DataDefine.DieHandler, isAtOnce: true, isUpNotify: false)
{
    private long mKillerID;

    public long killerID
    {
        get => mKillerID;
        set
        {
            if (value == 0 || mKillerID > 0)
                return;
            mKillerID = value;
            DirtyData();
        }
    }

    /// <summary>Resets the killer when the entity is revived.</summary>
    public void ClearKiller() => mKillerID = 0;
}

/// <summary>A node that reports when a dead entity has faded away.</summary>
public sealed class FadeHandler() : KxData(DataDefine.FadeHandler, isAtOnce: true, isUpNotify: false)
{
    private bool mFaded;

    public bool faded
    {
        get => mFaded;
        set
        {
            mFaded = value;
            DirtyData();
        }
    }
}

public enum LootState
{
    Alive = 0,
    Overdue = 1,
    Picking = 2,
}

public sealed class LootStateHandler() : KxData(DataDefine.LootStateHandler, isAtOnce: true, isUpNotify: false)
{
    private LootState mState;

    public LootState State
    {
        get => mState;
        set
        {
            mState = value;
            DirtyData();
        }
    }
}
