using System.Numerics;

namespace Kestrun.Data;

/// <summary>The position of an entity, and the entities around it.</summary>
public sealed class PosData() : VectorData(DataDefine.Pos)
{
    /// <summary>The list of entities nearby is computed again after this many seconds.</summary>
    public const float CALC_INTERVAL = 0.2f;

    private readonly List<long> mAroundList = [];
    /// <summary>The time at which the list of entities nearby was last computed.</summary>
    private double mAsynTime;

    /// <summary>
    /// The distance that was computed last, for sorting. Despite the name, it isn't always the distance to the hero.
    /// </summary>
    public float toHeroDis;

    /// <summary>
    /// Returns the IDs of the entities nearby, including this one. If the last call was only a moment ago, returns its
    /// result, even if that call had another radius.
    /// </summary>
    /// <param name="radius">The radius in metres, or 0 for the default of 15 metres.</param>
    public List<long> GetAroundList(float radius)
    {
        // Until the interval is over, all calls share one list, even if they have another radius.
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
