namespace Kestrun.Data;

/// <summary>A fighter's transformation into a monster.</summary>
public sealed class CosPlayData() : KxData(DataDefine.CosPlay, true, false)
{
    private int mBeforeModelID;

    /// <summary>A transformation has just ended: the next damage shown doesn't lower life here.</summary>
    public bool aysnHp;

    /// <summary>The transformed one has properties of its own.</summary>
    public bool isChangeProp;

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
