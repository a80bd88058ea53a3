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
    private bool mIsReady, mIsDone;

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

    private static void SetRandomPetClothes(HeroData hero)
    {
        foreach (long id in SceneEntities.GetAllIds(hero))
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
