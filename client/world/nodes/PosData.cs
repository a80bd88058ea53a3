using System.Numerics;

namespace Kestrun.Data;

/// <summary>Where an entity is, and who is around it.</summary>
public sealed class PosData() : VectorData(DataDefine.Pos)
{
    /// <summary>Seconds for which a list of those around is good enough.</summary>
    public const float CALC_INTERVAL = 0.2f;

    private readonly List<long> mAroundList = [];
    private double mAsynTime;

    /// <summary>As last measured, from whoever asked.</summary>
    public float toHeroDis;

    /// <summary>
    /// The entities within the radius, this one included; 0 stands for 15. Whoever asks again soon gets the same list,
    /// whatever radius he names.
    /// </summary>
    public List<long> GetAroundList(float radius)
    {
        if (scene.now - mAsynTime > CALC_INTERVAL)
        {
            mAsynTime = scene.now;
            mAroundList.Clear();
            scene.CalcAroundList(this, radius);
        }
        return mAroundList;
    }

    public float GetDistance(PosData other) => Vector3.Distance(GetPos(), other.GetPos());

    public void AddAround(long id) => mAroundList.Add(id);

    public override void Destroy()
    {
        mAroundList.Clear();
        base.Destroy();
    }
}
