namespace Kestrun.Data;

public enum BuffEvent
{
    NONE = 0,
    ADD = 1,
    Active = 2,
    DEL = 3,
}

/// <summary>A buff that an entity has when the server first tells of it.</summary>
public sealed class Buff
{
    public int buffId;
    public int layer;
    /// <summary>Milliseconds, as is the duration.</summary>
    public int passTime;
    public int duration;
    public long creator;
}

/// <summary>Tells the entity what to show when a buff comes, works or goes.</summary>
public sealed class BuffNotifyData() : KxData(DataDefine.BuffNotify, true, false)
{
    public BuffEvent buffEvent;
    public int buffID;
    public int effectID;

    public void Notify(BuffEvent what, int buff, int effect)
    {
        buffEvent = what;
        buffID = buff;
        effectID = effect;
        DirtyData();
    }
}

/// <summary>The buffs of a fighter.</summary>
public sealed class BuffData() : KxData(DataDefine.Buff, true, false)
{
    public BuffNotifyData notify { get; private set; } = null!;
    public bool isSingle => throw new NotImplementedException();

    public void SetMode(EntityMode mode) => throw new NotImplementedException();
    public void SetEnemy(long id) => throw new NotImplementedException();
    public long GetLastEnemy() => throw new NotImplementedException();
    public void SetCosPlay(bool state) => throw new NotImplementedException();
    public void SetHurtState() => throw new NotImplementedException();

    public void AddBuff(Buff buff) => throw new NotImplementedException();
    public void AddBuff(int buffId, int layer, int elapsed, int duration, long creator) =>
        throw new NotImplementedException();
    public void AddBuff(int buffId) => throw new NotImplementedException();
    /// <summary>Mind the order: the duration comes first here.</summary>
    public void UpdateBuff(int buffId, int layer, int duration, int elapsed, long creator) =>
        throw new NotImplementedException();
    public void RemoveBuff(int buffId) => throw new NotImplementedException();
    public void RemoveBuffByType(int type) => throw new NotImplementedException();
    public void RemoveByType(int type) => throw new NotImplementedException();

    public bool IsHaveBuff(int buffId, int layer) => throw new NotImplementedException();
    public bool IsHaveBuffType(int type) => throw new NotImplementedException();
    public bool IsHaveEffect(int effectType) => throw new NotImplementedException();
    public void AddState(int effectType) => throw new NotImplementedException();
    public void RemoveState(int effectType) => throw new NotImplementedException();

    public void DelayExcute() => throw new NotImplementedException();
    public void UpdateAllBuffEffect() => throw new NotImplementedException();
    public void DelAllBuffEffect() => throw new NotImplementedException();

    public void SetAsyn() => throw new NotImplementedException();
    public bool IsNeedAsyn() => throw new NotImplementedException();
    public List<KxKeyValue> GetAysnList() => throw new NotImplementedException();
}
