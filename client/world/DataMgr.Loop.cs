namespace Kestrun.Data;

/// <content>Who is in view, and the steps of each frame.</content>
public sealed partial class DataMgr
{
    public void CalcAroundList(PosData center, float radius) => throw new NotImplementedException();
    public bool IsObjectVisible(EntityData? data) => throw new NotImplementedException();
    public bool IsObjectVisible(long id, bool checkHide) => throw new NotImplementedException();
    public int GetInViewCount() => throw new NotImplementedException();
    public int GetInViewPlayerCount() => throw new NotImplementedException();
}
