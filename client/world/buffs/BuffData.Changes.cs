using Kestrun.Config;

namespace Kestrun.Data;

/// <content>How buffs come and go: by the server's word, or by the rules of the tables.</content>
public sealed partial class BuffData
{
    private const float MILLISECOND = 0.001f;

    public void AddBuff(Buff buff) => AddBuff(buff.buffId, buff.layer, buff.passTime, buff.duration, buff.creator);

    /// <summary>The server gives a buff. Times are in milliseconds.</summary>
    public void AddBuff(int buffId, int layer, int elapsed, int duration, long creator)
    {
        if (mMode != EntityMode.MULT)
            return;
        if (GetConfig(buffId) is not { } config)
            LogHelper.Error($"buffId:{buffId} not found");
        else if (mBuffDic.ContainsKey(buffId))
            UpdateBuff(buffId, layer, duration, elapsed, creator);
        else
            CreateBuff(config, layer, creator)?.SetTime(duration * MILLISECOND, elapsed * MILLISECOND);
    }

    /// <summary>The server changes a buff. Mind the order: the duration comes first here.</summary>
    public void UpdateBuff(int buffId, int layer, int duration, int elapsed, long creator)
    {
        if (!mBuffDic.TryGetValue(buffId, out BuffInfo? buff))
        {
            AddBuff(buffId, layer, elapsed, duration, creator);
            return;
        }
        buff.isCosPlay = mIsCosPlay;
        buff.creator = creator;
        buff.Update(layer, duration * MILLISECOND, elapsed * MILLISECOND);
        SetAsyn();
    }

    /// <summary>The client gives a buff, unless another one keeps it away.</summary>
    public void AddBuff(int buffId)
    {
        if (!isSingle)
            return;
        if (GetConfig(buffId) is not { } config)
        {
            LogHelper.Error($"buff: buffId:{buffId} not found");
            return;
        }
        if (mBuffDic.TryGetValue(buffId, out BuffInfo? present))
        {
            present.isCosPlay = mIsCosPlay;
            present.Upgrade();
            SetAsyn();
            return;
        }
        bool isRefused = mBuffList.Exists(buff => buff.CheckDefense(config.type) || buff.CheckDefenseID(config.id));
        if (!isRefused && CheckMutex(config))
            CreateBuff(config, 1, 0);
    }

    public void RemoveBuff(int buffId)
    {
        if (!mBuffDic.Remove(buffId, out BuffInfo? buff))
            return;
        mBuffList.Remove(buff);
        buff.DestoryEffect();
        SetAsyn();
    }

    /// <summary>They go in the next loop.</summary>
    /// <param name="cause">The buff that wants it so, and stays.</param>
    public void RemoveBuffByType(int type, int cause = 0) => Mark(buff => buff.config.type == type && buff.buffId != cause);

    /// <summary>The same, only where the client decides.</summary>
    [Given]
    public void RemoveByType(int type)
    {
        if (isSingle)
            RemoveBuffByType(type);
    }

    private BuffConfig? GetConfig(int buffId) => scene.GetRow<BuffConfig>(ResourceDefine.BuffCfg, buffId);

    /// <summary>It is among the buffs before its effects begin: these may ask for it, or give it once more.</summary>
    private BuffInfo? CreateBuff(BuffConfig config, int layer, long creator)
    {
        var buff = new BuffInfo(mSelfData, config, layer, creator, mMode) { isCosPlay = mIsCosPlay };
        mBuffList.Add(buff);
        mBuffDic.Add(buff.buffId, buff);
        if (buff.CreateEffect())
        {
            SetAsyn();
            return buff;
        }
        mBuffList.Remove(buff);
        mBuffDic.Remove(buff.buffId);
        LogHelper.Error($"buff: can't create buff = {buff.buffId} 's effect");
        return null;
    }

    /// <summary>Of a group of buffs a fighter has one: the weightier, or else the newer. The other one goes.</summary>
    private bool CheckMutex(BuffConfig config)
    {
        if (config.mutexId == 0 || mBuffList.Find(buff => buff.config.mutexId == config.mutexId) is not { } rival)
            return true;
        if (config.weight < rival.config.weight)
            return false;
        RemoveBuff(rival.buffId);
        return true;
    }
}
