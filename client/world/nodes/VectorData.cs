using System.Numerics;

namespace Kestrun.Data;

/// <summary>
/// A place or a direction. Its changes are only told while <see cref="aysnState"/> is on; the last one waits until then.
/// </summary>
public class VectorData(string name) : KxData(name, true, false)
{
    /// <summary>Smaller changes of all three components aren't any.</summary>
    public const float POS_EPILON = 0.01f;

    private Vector3 mVector;
    private bool mAysn;
    private bool isNeedAysn;
    private KxListValue? mAysnData;

    public bool aysnState
    {
        set
        {
            if (mAysn == value)
                return;
            mAysn = value;
            if (mAysn && isNeedAysn)
                Tell();
        }
    }

    public Vector3 GetPos() => mVector;

    public void SetPos(Vector3 vector)
    {
        if (MathHelper.Vector3Equal(vector, mVector, POS_EPILON))
            return;
        mVector = vector;
        isNeedAysn = true;
        if (mAysn)
            Tell();
    }

    /// <summary>The id and the three components, as the scripts get them. The list is the node's own.</summary>
    public List<KxKeyValue> GetAysnPosData()
    {
        if (mAysnData is null)
        {
            mAysnData = KxKeyValuePool.GetListValue();
            mAysnData.UpdateID(id);
            for (int i = 0; i < 3; i++)
                mAysnData.AddValue(null);
        }
        mAysnData.UpdateNumber(1, mVector.X);
        mAysnData.UpdateNumber(2, mVector.Y);
        mAysnData.UpdateNumber(3, mVector.Z);
        return mAysnData.GetList();
    }

    public override void Destroy()
    {
        mAysnData?.Destory();
        mAysnData = null;
        base.Destroy();
    }

    private void Tell()
    {
        DirtyData();
        isNeedAysn = false;
    }
}

/// <summary>Where an entity looks.</summary>
public sealed class ForwardData() : VectorData(DataDefine.Forward);
