namespace Kestrun.Data;

/// <summary>A fighter's transformation into a monster.</summary>
public sealed class CosPlayData() : KxData(DataDefine.CosPlay, true, false)
{
    private int mBeforeModelID;

    /// <summary>A transformation has just ended: the next damage shown doesn't lower life here.</summary>
    public bool aysnHp;

    /// <summary>What gives him his shape. Of several the newest one does.</summary>
    public BuffEffect? shape;

    /// <summary>What gives him the properties of a shape, among them its life; none for most shapes.</summary>
    public BuffEffect? life;

    /// <summary>The transformed one has properties of its own.</summary>
    public bool isChangeProp => life is not null;

    /// <summary>The shape ends when its own life is gone, and the fighter has his own back.</summary>
    public bool isOverWithLife => life is { isOverWithLife: true };

    /// <summary>The fighter's own maximum of life, while the client has put the monster's in its place; or 0.</summary>
    public long beforeHpMax;

    /// <summary>The model before; 0 when not transformed.</summary>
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

    /// <summary>Whom it imitates.</summary>
    public int monsterID { get; set; }
}
