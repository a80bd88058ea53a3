using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// What a fighter does by himself on certain occasions, where the client simulates him. Those of his own shape rest
/// while he is transformed, and the other way round.
/// </summary>
public sealed partial class FeatureData() : KxData(DataDefine.Feature, true, false)
{
    /// <summary>By id, in the order in which they came.</summary>
    private readonly OrderedDictionary<int, FeatureList> mFeatureDic = [];
    private FightData? mSelfData;
    private EntityMode mMode = EntityMode.NONE;
    private bool mIsCosPlay;

    /// <summary>The client simulates the fighter.</summary>
    public bool isSingle => mMode == EntityMode.SINGLE;

    public override void OnCreate()
    {
        base.OnCreate();
        mSelfData = (FightData)parent!;
        mMode = mSelfData.GetMode();
    }

    public override void Destroy()
    {
        mFeatureDic.Clear();
        base.Destroy();
    }

    public void SetMode(EntityMode mode) => mMode = mode;
    public void SetCosPlay(bool state) => mIsCosPlay = state;

    /// <param name="isCosPlay">It belongs to the transformed fighter.</param>
    public void AddFeature(int featureId, bool isCosPlay)
    {
        if (mSelfData is null || mFeatureDic.ContainsKey(featureId))
            return;
        var row = scene.GetRow<FeatureListConfig>(ResourceDefine.FeatureCfg, featureId);
        if (row is not { effects.Count: > 0 })
        {
            LogHelper.Error($"FeatureData can't find featureId = {featureId}");
            return;
        }
        var feature = new FeatureList(mSelfData, row.effects, isCosPlay);
        mFeatureDic.Add(featureId, feature);
        feature.Trigger(FeaTriggerType.CREATE, null, null);
    }

    public void RemoveFeature(int featureId) => mFeatureDic.Remove(featureId);

    public void InitList(int[]? featureIds)
    {
        mFeatureDic.Clear();
        foreach (int featureId in featureIds ?? [])
            AddFeature(featureId, false);
    }

    public int[] GetFeatureList() => [.. mFeatureDic.Keys];

    /// <summary>Something has happened, perhaps with a target or several.</summary>
    public void Trigger(FeaTriggerType type, FightData? target, List<FightData>? targets)
    {
        for (int i = 0; i < ActiveCount; i++)
            GetAwake(i)?.Trigger(type, target, targets);
    }

    public void Charge(ChargeType type)
    {
        for (int i = 0; i < ActiveCount; i++)
            GetAwake(i)?.Charge(type);
    }

    public override void Loop()
    {
        base.Loop();
        for (int i = 0; i < ActiveCount; i++)
            GetAwake(i)?.Loop();
    }

    /// <summary>Asked again for each one: what a feature does may end some, or all.</summary>
    private int ActiveCount => isSingle ? mFeatureDic.Count : 0;

    private FeatureList? GetAwake(int index)
    {
        FeatureList feature = mFeatureDic.GetAt(index).Value;
        return feature.isCosPlay == mIsCosPlay ? feature : null;
    }
}
