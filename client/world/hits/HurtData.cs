namespace Kestrun.Data;

/// <summary>The damage of an attack to one target, which takes it in parts as the hits land.</summary>
public sealed class HurtData(int damage, bool isCrit, bool isRout, bool isBlock, int pvpAttr)
{
    private const int NOTHING_LEFT = -1;

    public readonly bool isCrit = isCrit;
    public readonly bool isRout = isRout;
    public readonly bool isBlock = isBlock;
    public readonly bool isDodge = damage == 0;
    public readonly int pvpAttr = pvpAttr;
    public readonly int totalHurt = damage;
    private int restHurt = damage;

    /// <summary>Takes a share of the total damage, or what is left if that is less. Returns -1 if nothing is left.</summary>
    public int GetDamage(float rate)
    {
        int share = (int)MathF.Floor(totalHurt * rate);
        if (restHurt == 0 && share > 0)
            return NOTHING_LEFT;
        share = Math.Min(share, restHurt);
        restHurt -= share;
        return share;
    }

    public bool IsHaveDamage() => restHurt > 0;
    public int GetRestHurt() => restHurt;
    [Given] public int GetShowHurt() => totalHurt - restHurt;
}
