using Kestrun.Config;

namespace Kestrun.Server;

/// <summary>
/// What a hero makes of the things that he finds: clothes and weapons he puts on at once, all else refreshes him. What can
/// be worn has the same number in "goods_type" and "magical_list".
/// </summary>
internal static class Goods
{
    /// <summary>The part of his life that a hero gets back.</summary>
    private static readonly float mRefreshes = Tables.Parameters.GetFloat("goodsRefresh");

    /// <summary>He can wear it, never has, and needn't only fetch it.</summary>
    public static bool IsNewFor(Hero hero, int item) =>
        Fits(hero, item) && !hero.Role.Had.Union(hero.Role.Worn).Union(hero.Role.Won).Contains(item);

    /// <summary>What is new for him belongs to him from now on, wherever it lies.</summary>
    /// <returns>False for what is nobody's for good.</returns>
    public static bool Keep(Hero hero, int item)
    {
        if (IsNewFor(hero, item))
            hero.Role.Won = [.. hero.Role.Won, item];
        return hero.Role.Won.Contains(item);
    }

    /// <summary>He sets out for a place, and will come there with what he has left lying elsewhere.</summary>
    public static void PutOnWon(Hero hero)
    {
        // With other content some of it may be gone.
        hero.Role.Won = [.. hero.Role.Won.Where(item => Find(item) is not null)];
        foreach (int item in hero.Role.Won)
            hero.Wear(item);
    }

    /// <summary>He is there, and hears of that. His client asks how he looks only when he comes into the game.</summary>
    public static void TellOfWon(Hero hero)
    {
        foreach (int item in hero.Role.Won)
        {
            hero.Wear(item);
            hero.Hear(hero.World.Schema.Push(ScriptEvent.Got, record =>
            {
                record.Insert("itemId", item);
                record.Insert("isLate", true);
            }));
        }
        hero.Role.Won = [];
    }

    public static void Give(Hero hero, int item)
    {
        hero.Role.Won = [.. hero.Role.Won.Where(other => other != item)];
        int life = hero.Life;
        if (Fits(hero, item))
            hero.Wear(item);
        else
            hero.Refresh(mRefreshes);
        hero.Hear(hero.World.Schema.Push(ScriptEvent.Got, record =>
        {
            record.Insert("itemId", item);
            record.Insert("life", hero.Life - life);
        }));
    }

    /// <summary>Puts on something in place of what was worn there.</summary>
    public static int[] PutOn(int[] worn, int item) => [.. worn.Where(other => SlotOf(other) != SlotOf(item)), item];

    /// <returns>One of <see cref="MagicType"/>; null for what isn't worn.</returns>
    public static int? SlotOf(int item) => Find(item)?.showType;

    private static bool Fits(Hero hero, int item) => Find(item) is { } row && (row.profession == 0 || row.profession == hero.Role.Prof);

    private static MagicalConfig? Find(int item) => Tables.Find<MagicalConfig>(ResourceDefine.MagicCfg, item);
}
