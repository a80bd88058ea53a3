namespace Kestrun.Data;

/// <summary>A fighter's transformation into a monster.</summary>
public sealed class CosPlayData() : KxData(DataDefine.CosPlay, isAtOnce: true, isUpNotify: false)
{
    private int mBeforeModelID;

    /// <summary>
    /// True if the next hit must not be subtracted from the health. The health that the server sends after a
    /// transformation already includes that hit.
    /// </summary>
    public bool aysnHp;

    /// <summary>The buff effect that decides the fighter's model: the newest one that transforms it.</summary>
    public BuffEffect? modelEffect;

    /// <summary>
    /// The buff effect that decides the fighter's properties, including the health. Null if the fighter uses its own
    /// properties.
    /// </summary>
    public BuffEffect? propsEffect;

    /// <summary>True if the transformation has its own properties.</summary>
    public bool isChangeProp => propsEffect is not null;

    /// <summary>
    /// True if the transformation ends when its own health reaches 0. The fighter then has its normal health again.
    /// </summary>
    public bool endsAtZeroHp => propsEffect is { endsAtZeroHp: true };

    /// <summary>The fighter's own maximum health while that of a transformation replaces it, otherwise 0.</summary>
    public long beforeHpMax;

    /// <summary>The model before the transformation, or 0 if the fighter isn't transformed.</summary>
    public int beforeID
    {
        get => mBeforeModelID;
        set
        {
            if (mBeforeModelID == value)
                return;
            mBeforeModelID = value;
            DirtyData();
        }
    }

    public int afterID { get; set; }

    /// <summary>The monster that the fighter looks like.</summary>
    public int monsterID { get; set; }
}
