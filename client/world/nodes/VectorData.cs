using System.Numerics;

namespace Kestrun.Data;

/// <summary>
/// A position or a direction. Its handlers are called only while <see cref="aysnState"/> is true. If the value changes
/// before that, they are called as soon as <see cref="aysnState"/> becomes true.
/// </summary>
public class VectorData(string name) : KxData(name, isAtOnce: true, isUpNotify: false)
{
    /// <summary>A change is ignored if all three components differ by less than this.</summary>
    public const float POS_EPILON = 0.01f;

    private Vector3 mVector;
    private bool mAysn;
    /// <summary>True if the value has changed since the handlers were last called.</summary>
    private bool isNeedAysn;
    private KxListValue? mAysnData;

    /// <summary>True if changes call the handlers.</summary>
    public bool aysnState
    {
        set
        {
            if (mAysn == value)
                return;
            mAysn = value;
            if (mAysn && isNeedAysn)
                NotifyChange();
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
            NotifyChange();
    }

    /// <summary>
    /// Returns the ID and the three components in the form that scripts receive. The list belongs to this node and is
    /// reused.
    /// </summary>
    public List<KxKeyValue> GetAysnPosData()
    {
        if (mAysnData is null)
        {
            mAysnData = KxKeyValuePool.GetListValue();
            mAysnData.UpdateID(id);
            for (int i = 0; i < 3; i++)
                mAysnData.AddValue(null);
        }
        // The ID is the first value in the list, and the components follow.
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

    private void NotifyChange()
    {
        DirtyData();
        isNeedAysn = false;
    }
}

/// <summary>The direction that an entity faces.</summary>
public sealed class ForwardData() : VectorData(DataDefine.Forward);
