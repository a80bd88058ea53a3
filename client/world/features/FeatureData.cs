using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>What a fighter does by itself on certain occasions, where the client simulates it.</summary>
public sealed class FeatureData() : KxData(DataDefine.Feature, true, false)
{
    public bool isSingle => throw new NotImplementedException();

    public void SetMode(EntityMode mode) => throw new NotImplementedException();
    public void SetCosPlay(bool state) => throw new NotImplementedException();
    public void AddFeature(int featureId, bool isCosPlay) => throw new NotImplementedException();
    public void RemoveFeature(int featureId) => throw new NotImplementedException();
    public void InitList(int[]? featureIds) => throw new NotImplementedException();
    public int[] GetFeatureList() => throw new NotImplementedException();
    public void Trigger(FeaTriggerType type, FightData? target, List<FightData>? targets) =>
        throw new NotImplementedException();
    public void Charge(ChargeType type) => throw new NotImplementedException();
}
