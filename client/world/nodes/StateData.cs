namespace Kestrun.Data;

/// <summary>The state of an entity: one of the constants of <see cref="State"/>.</summary>
public sealed class StateData() : KxData(DataDefine.State, isAtOnce: true, isUpNotify: false)
{
    /// <summary>
    /// All states as boxed numbers. Entities often change their state, and this avoids a new object each time.
    /// </summary>
    private static readonly object[] mStateObjects = [.. Enumerable.Range(0, State.DANCEID + 1).Cast<object>()];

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

    /// <summary>
    /// Returns the ID and the state in the form that scripts receive. The list belongs to this node and is reused.
    /// </summary>
    public List<KxKeyValue> GetAysnData()
    {
        if (stateKeyValue is null)
        {
            stateKeyValue = KxKeyValuePool.GetListValue();
            stateKeyValue.UpdateID(id);
            stateKeyValue.AddValue(DataDefine.State, mStateObjects[mState]);
        }
        else
        {
            // The ID is the first value in the list, and the state is the second.
            stateKeyValue.UpdateValue(1, mStateObjects[mState]);
        }
        return stateKeyValue.GetList();
    }

    /// <summary>
    /// Releases only the list for the scripts. The base method isn't called, because the state is still needed while
    /// the entity is removed.
    /// </summary>
    public override void Destroy()
    {
        stateKeyValue?.Destory();
        stateKeyValue = null;
    }
}

/// <summary>The model that an entity shows at the moment.</summary>
public sealed class ModelData() : KxData(DataDefine.Model, isAtOnce: true, isUpNotify: false)
{
    public int modelId;
}
