using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>
/// The features of a fighter: effects that start automatically on certain events. They work only while the client
/// simulates the fighter. Features of a transformation work only while the fighter is transformed, all others only
/// while it isn't.
/// </summary>
public sealed partial class FeatureData() : KxData(DataDefine.Feature, isAtOnce: true, isUpNotify: false)
{
    /// <summary>The features by ID, in the order in which they were added.</summary>
    private readonly OrderedDictionary<int, FeatureList> mFeatureDic = [];
    private FightData? mSelfData;
    private EntityMode mMode = EntityMode.NONE;
    private bool mIsCosPlay;

    /// <summary>True if the client simulates the fighter.</summary>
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

    /// <summary>Adds a feature, unless the fighter already has it.</summary>
    /// <param name="isCosPlay">True if the feature belongs to a transformation.</param>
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
        feature.Trigger(FeaTriggerType.CREATE, target: null, targets: null);
    }

    public void RemoveFeature(int featureId) => mFeatureDic.Remove(featureId);

    public void InitList(int[]? featureIds)
    {
        mFeatureDic.Clear();
        foreach (int featureId in featureIds ?? [])
            AddFeature(featureId, isCosPlay: false);
    }

    public int[] GetFeatureList() => [.. mFeatureDic.Keys];

    /// <summary>Starts the features that react to an event, which may concern one or more targets.</summary>
    public void Trigger(FeaTriggerType type, FightData? target, List<FightData>? targets)
    {
        for (int i = 0; i < ActiveCount; i++)
            GetFeatureIfActive(i)?.Trigger(type, target, targets);
    }

    public void Charge(ChargeType type)
    {
        for (int i = 0; i < ActiveCount; i++)
            GetFeatureIfActive(i)?.Charge(type);
    }

    public override void Loop()
    {
        base.Loop();
        for (int i = 0; i < ActiveCount; i++)
            GetFeatureIfActive(i)?.Loop();
    }

    /// <summary>
    /// The number of features that can work now. Loops read it again in each step, because a feature may remove others.
    /// </summary>
    private int ActiveCount => isSingle ? mFeatureDic.Count : 0;

    private FeatureList? GetFeatureIfActive(int index)
    {
        FeatureList feature = mFeatureDic.GetAt(index).Value;
        return feature.isCosPlay == mIsCosPlay ? feature : null;
    }
}
