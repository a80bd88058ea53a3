using Kestrun.Config;

namespace Kestrun.Data;

/// <content>Adds and removes buffs, either as the server says or by the rules in the tables.</content>
public sealed partial class BuffData
{
    private const float MILLISECOND = 0.001f;

    public void AddBuff(Buff buff) => AddBuff(buff.buffId, buff.layer, buff.passTime, buff.duration, buff.creator);

    /// <summary>
    /// Adds a buff that the server has sent. Does nothing if the client controls the buffs. Times are in milliseconds.
    /// </summary>
    public void AddBuff(int buffId, int layer, int elapsed, int duration, long creator)
    {
        bool isControlledByServer = mMode == EntityMode.MULT;
        if (!isControlledByServer)
            return;
        if (GetConfig(buffId) is not { } config)
            LogHelper.Error($"buffId:{buffId} not found");
        else if (mBuffDic.ContainsKey(buffId))
            UpdateBuff(buffId, layer, duration, elapsed, creator);
        else
            CreateBuff(config, layer, creator)?.SetTime(duration * MILLISECOND, elapsed * MILLISECOND);
    }

    /// <summary>Updates a buff from the server. Unlike in AddBuff, the duration comes before the elapsed time.</summary>
    public void UpdateBuff(int buffId, int layer, int duration, int elapsed, long creator)
    {
        if (!mBuffDic.TryGetValue(buffId, out BuffInfo? buff))
        {
            // This method takes milliseconds, too, but the elapsed time comes first.
            AddBuff(buffId, layer, elapsed, duration, creator);
            return;
        }
        buff.isCosPlay = mIsCosPlay;
        buff.creator = creator;
        buff.Update(layer, duration * MILLISECOND, elapsed * MILLISECOND);
        SetAsyn();
    }

    /// <summary>
    /// Adds a buff by the rules in the tables, unless another buff prevents it. Does nothing if the server controls the
    /// buffs.
    /// </summary>
    public void AddBuff(int buffId)
    {
        // The server sends the buffs of all fighters that the client doesn't simulate itself.
        bool isControlledByClient = isSingle;
        if (!isControlledByClient)
            return;
        if (GetConfig(buffId) is not { } config)
        {
            LogHelper.Error($"buff: buffId:{buffId} not found");
            return;
        }
        if (mBuffDic.TryGetValue(buffId, out BuffInfo? existing))
        {
            existing.isCosPlay = mIsCosPlay;
            existing.Upgrade();
            SetAsyn();
            return;
        }
        bool isRefused = mBuffList.Exists(buff => buff.CheckDefense(config.type) || buff.CheckDefenseID(config.id));
        if (isRefused)
            return;
        bool canAdd = CheckMutex(config);
        if (canAdd)
            CreateBuff(config, layer: 1, creator: 0);
    }

    public void RemoveBuff(int buffId)
    {
        if (!mBuffDic.Remove(buffId, out BuffInfo? buff))
            return;
        mBuffList.Remove(buff);
        buff.DestoryEffect();
        SetAsyn();
    }

    /// <summary>Removes all buffs of a type in the next loop.</summary>
    /// <param name="cause">The buff that causes the removal. It isn't removed itself.</param>
    public void RemoveBuffByType(int type, int cause = 0) =>
        MarkForRemoval(buff => buff.config.type == type && buff.buffId != cause);

    /// <summary>Removes all buffs of a type, but only if the client simulates the fighter.</summary>
    [Given]
    public void RemoveByType(int type)
    {
        if (isSingle)
            RemoveBuffByType(type);
    }

    private BuffConfig? GetConfig(int buffId) => scene.GetRow<BuffConfig>(ResourceDefine.BuffCfg, buffId);

    /// <summary>
    /// Creates a buff and starts its effects. The buff is added to the lists first, because an effect may look for it
    /// or add it again.
    /// </summary>
    /// <returns>Null if the tables have no effects for this buff.</returns>
    private BuffInfo? CreateBuff(BuffConfig config, int layer, long creator)
    {
        var buff = new BuffInfo(mSelfData, config, layer, creator, mMode) { isCosPlay = mIsCosPlay };
        mBuffList.Add(buff);
        mBuffDic.Add(buff.buffId, buff);
        bool hasEffects = buff.CreateEffect();
        if (hasEffects)
        {
            SetAsyn();
            return buff;
        }
        mBuffList.Remove(buff);
        mBuffDic.Remove(buff.buffId);
        LogHelper.Error($"buff: can't create buff = {buff.buffId} 's effect");
        return null;
    }

    /// <summary>
    /// Returns whether a buff can be added. If another buff excludes it, this method removes the one that has less
    /// weight.
    /// </summary>
    private bool CheckMutex(BuffConfig config)
    {
        if (config.mutexId == 0)
            return true;
        // Buffs with the same mutexId exclude each other.
        BuffInfo? oldBuff = mBuffList.Find(buff => buff.config.mutexId == config.mutexId);
        if (oldBuff is null)
            return true;
        if (config.weight < oldBuff.config.weight)
            return false;
        // The new buff replaces the old one.
        RemoveBuff(oldBuff.buffId);
        return true;
    }
}
