using Kestrun.Config;
using Kestrun.Data;

namespace Kestrun.Test;

/// <summary>
/// Dresses the hero at random, and his pet. Its values are 1 for wings, for something divine, for a trail behind his feet, and
/// for something at his feet.
/// </summary>
public sealed class TestHeroRandomCase : BaseCase
{
    private bool isShowWing, isShowGod, isShowFootArr, isShowFoot;
    private HeroData? mHeroData;
    private bool mIsReady, mIsDone;

    public override void Enter(string[] param)
    {
        isShowWing = ToInt(param, 0) == 1;
        isShowGod = ToInt(param, 1) == 1;
        isShowFootArr = ToInt(param, 2) == 1;
        isShowFoot = ToInt(param, 3) == 1;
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
        if (!mIsReady)
        {
            mIsReady = true;
            return;
        }
        Dress(mHeroData);
        DressPet(mHeroData);
        mIsDone = true;
    }

    private void Dress(HeroData hero)
    {
        int own = hero.coreData.prof;
        hero.magicalList =
        [
            GetRandomMagic(MagicType.FASHION, own, true), GetRandomMagic(MagicType.WEAPON, own, true),
            GetRandomMagic(MagicType.WING, own, isShowWing), GetRandomMagic(MagicType.FOOT, 0, isShowFoot),
            GetRandomMagic(MagicType.GOD, 0, isShowGod), GetRandomMagic(MagicType.FOOT_ARR, 0, isShowFootArr),
            GetRandomMagic(MagicType.MAGIC, 0, true), GetRandomMagic(MagicType.DEFENSE, 0, true),
            GetRandomMagic(MagicType.RIDE, 0, true),
        ];
    }

    private static void DressPet(HeroData hero)
    {
        foreach (long id in Surroundings.Of(hero))
        {
            if (SceneHelper.GetEntityData(id) is not { } pet || !SceneHelper.IsHeroPet(id, pet))
                continue;
            pet.magicalList = EntityUtil.GetPetRandomMagicList();
            return;
        }
    }

    private static int GetRandomMagic(int showType, int profession, bool isShown) =>
        isShown ? EntityUtil.GetRandomMagic(EntityUtil.GetMagicList(showType, profession)) : 0;
}
