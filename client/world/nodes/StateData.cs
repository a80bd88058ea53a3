namespace Kestrun.Data;

/// <summary>What an entity is doing: one of the constants of <see cref="State"/>.</summary>
public sealed class StateData() : KxData(DataDefine.State, true, false)
{
    /// <summary>As objects, once: a crowd changes its states all the time.</summary>
    private static readonly object[] mNumbers = [.. Enumerable.Range(0, State.DANCEID + 1).Cast<object>()];

    private int mState;
    private KxListValue? stateKeyValue;

    public int state
    {
        get => mState;
        set
        {
            if (mState == value)
                return;
            mState = value;
            DirtyData();
        }
    }

    /// <summary>The id and the state, as the scripts get them. The list is the node's own.</summary>
    public List<KxKeyValue> GetAysnData()
    {
        if (stateKeyValue is null)
        {
            stateKeyValue = KxKeyValuePool.GetListValue();
            stateKeyValue.UpdateID(id);
            stateKeyValue.AddValue(DataDefine.State, mNumbers[mState]);
        }
        else
            stateKeyValue.UpdateValue(1, mNumbers[mState]);
        return stateKeyValue.GetList();
    }

    /// <summary>Only the scripts' list goes back: the entity's state is still asked for while it is taken down.</summary>
    public override void Destroy()
    {
        stateKeyValue?.Destory();
        stateKeyValue = null;
    }
}

/// <summary>The model that an entity shows at the moment.</summary>
public sealed class ModelData() : KxData(DataDefine.Model, true, false)
{
    public int modelId;
}
