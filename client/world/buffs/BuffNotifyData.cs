namespace Kestrun.Data;

public enum BuffEvent
{
    NONE = 0,
    ADD = 1,
    Active = 2,
    DEL = 3,
}

/// <summary>
/// A node that notifies the entity when a buff is added, becomes active or is removed, so that the entity can show
/// visual effects.
/// </summary>
public sealed class BuffNotifyData() : KxData(DataDefine.BuffNotify, isAtOnce: true, isUpNotify: false)
{
    public BuffEvent buffEvent;
    public int buffID;
    public int effectID;

    public void Notify(BuffEvent type, int buffId, int effectId)
    {
        buffEvent = type;
        buffID = buffId;
        effectID = effectId;
        DirtyData();
    }
}
