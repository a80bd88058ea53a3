using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Test;

/// <summary>
/// Gives random clothes to the hero and to the hero's pet. There are four parameters, each 1 to include an item: wings,
/// divine equipment, a trail behind the feet, and an effect at the feet.
/// </summary>
public sealed class TestHeroRandomCase : BaseCase
{
    private bool isShowWing, isShowGod, isShowFootArr, isShowFoot;
    private HeroData? mHeroData;
    /// <summary>True if the hero already existed in the previous frame.</summary>
    private bool mIsReady;
    private bool mIsDone;

    public override void Enter(string[] param)
    {
        isShowWing = ParseInt(param, 0) == 1;
        isShowGod = ParseInt(param, 1) == 1;
        isShowFootArr = ParseInt(param, 2) == 1;
        isShowFoot = ParseInt(param, 3) == 1;
    }

    public override void Exit() { }
    public override bool CanQuit() => mIsDone;

    public override void Update()
    {
        if (mHeroData is null)
        {
            mHeroData = SceneHelper.GetHeroData();
            return;
        }
        // Begin one frame after the hero has appeared.
        if (!mIsReady)
        {
            mIsReady = true;
            return;
        }
        SetRandomClothes(mHeroData);
        SetRandomPetClothes(mHeroData);
        mIsDone = true;
    }

    private void SetRandomClothes(HeroData hero)
    {
        const int ANY_PROFESSION = 0;
        int profession = hero.coreData.prof;
        hero.magicalList =
        [
            GetRandomMagic(MagicType.FASHION, profession), GetRandomMagic(MagicType.WEAPON, profession),
            GetRandomMagic(MagicType.WING, profession, isShowWing), GetRandomMagic(MagicType.FOOT, ANY_PROFESSION, isShowFoot),
            GetRandomMagic(MagicType.GOD, ANY_PROFESSION, isShowGod), GetRandomMagic(MagicType.FOOT_ARR, ANY_PROFESSION, isShowFootArr),
            GetRandomMagic(MagicType.MAGIC, ANY_PROFESSION), GetRandomMagic(MagicType.DEFENSE, ANY_PROFESSION),
            GetRandomMagic(MagicType.RIDE, ANY_PROFESSION),
        ];
    }

    private static void SetRandomPetClothes(HeroData hero)
    {
        foreach (long id in SceneEntities.GetAllIds(hero))
        {
            EntityData? data = SceneHelper.GetEntityData(id);
            if (data is null || !SceneHelper.IsHeroPet(id, data))
                continue;
            data.magicalList = EntityUtil.GetPetRandomMagicList();
            return;
        }
    }

    /// <summary>Returns the ID of a random item of a type, or 0 if <paramref name="isShown"/> is false.</summary>
    private static int GetRandomMagic(int showType, int profession, bool isShown = true) =>
        isShown ? EntityUtil.GetRandomMagic(EntityUtil.GetMagicList(showType, profession)) : 0;
}
