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

    /// <summary>He can wear it, and never has.</summary>
    public static bool IsNewFor(Hero hero, int item) => Fits(hero, item) && !hero.Role.Had.Union(hero.Role.Worn).Contains(item);

    public static void Give(Hero hero, int item)
    {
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
