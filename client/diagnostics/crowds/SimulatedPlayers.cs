using System.Numerics;
using Engine;
using Kestrun.Config;
using Kestrun.Data;
using Kestrun.Entity;

namespace Kestrun.Test;

/// <summary>Creates players and pets that the client simulates.</summary>
internal static class SimulatedPlayers
{
    private const long REVIVED_HEALTH = 100_000;
    private const long NO_TARGET = -1;

    /// <summary>Family names. Some of them have two characters.</summary>
    private static readonly string[] mName2 =
    [
        .. ("欧阳 太史 端木 上官 司马 东方 独孤 南宫 万俟 闻人 夏侯 诸葛 尉迟 公羊 赫连 澹台 皇甫 宗政 濮阳 公冶 太叔 申屠 公孙 慕容 仲孙 " +
            "钟离 长孙 宇文 司徒 鲜于 司空 闾丘 子车 亓官 司寇 巫马 公西 颛孙 壤驷 公良 漆雕 乐正 宰父 谷梁 拓跋 夹谷 轩辕 令狐 段干").Split(' '),
        .. "赵钱孙李周吴郑王冯陈褚卫蒋沈韩杨朱秦尤许何吕施张孔曹严华金魏陶姜戚谢邹喻柏水窦章云苏潘葛奚范彭郎鲁韦昌马苗凤花方俞任袁柳唐罗薛伍余米贝姚孟顾汪"
            .Select(character => character.ToString()),
    ];
    /// <summary>Characters that are common in given names.</summary>
    private const string mName1 =
        "安邦博才昌畅超晨成驰川春达丹德迪东冬栋端恩尔发帆凡芳飞非菲芬风峰锋凤福刚歌格耕庚功冠光广桂国海涵寒航豪昊浩禾合和河荷恒虹鸿华化怀欢辉惠慧吉季济佳嘉坚" +
        "建剑江杰洁捷介金锦瑾京经晶景净静镜炯君俊峻骏凯康可克宽坤昆兰岚朗乐磊蕾黎礼力立丽莉连莲良亮林琳霖灵玲凌柳龙露鹿伦洛满茂梅美萌蒙梦眠苗敏名明鸣铭默木" +
        "沐牧慕楠能宁诺培沛佩朋鹏平萍璞普奇琪启千谦乾强巧勤琴青清晴庆秋泉然仁日荣蓉容如瑞润若森山杉珊尚韶深升生声诗石时实书舒淑树双霜爽水顺思松苏素天亭婷";

    /// <summary>Returns a random family name with a given name of two characters.</summary>
    public static string GenName() => mName2[RandomHelper.RandomInt(mName2.Length)] +
        mName1[RandomHelper.RandomInt(mName1.Length)] + mName1[RandomHelper.RandomInt(mName1.Length)];

    /// <param name="magicalList">
    /// The IDs of the player's clothes and weapons, or null for the standard ones of the profession.
    /// </param>
    /// <returns>Null if the profession doesn't exist.</returns>
    public static PlayerData? CreatePlayer(int profession, Vector3 position, Quaternion rotation, int[]? magicalList)
    {
        BaseCoreData? core = SceneHelper.CreateEntityCoreData(EntityType.Player, profession, isRobot: false, aiName: "");
        if (core is null)
            return null;
        core.nickName = GenName();
        core.rotation = rotation;
        core.magicalList = magicalList;
        return CreateEntity(core, position) as PlayerData;
    }

    /// <summary>Creates a pet in front of its owner, with the name from its table row.</summary>
    /// <returns>Null if the row doesn't exist.</returns>
    public static PetData? CreatePet(int configId, PlayerData owner)
    {
        BaseCoreData? core = SceneHelper.CreateEntityCoreData(EntityType.Pet, configId, isRobot: false, aiName: "");
        if (core is not PetCoreData petCore)
            return null;
        petCore.belongID = owner.id;
        petCore.magicalList = GetRandomPetAppearance();
        return CreateEntity(petCore, owner.coreData.position + new Vector3(0, 0, 2)) as PetData;
    }

    /// <summary>Returns a random appearance, or null if the tables contain none.</summary>
    private static int[]? GetRandomPetAppearance()
    {
        List<MagicalConfig>? appearances = EntityUtil.GetMagicList(MagicType.PET, profession: 0);
        if (appearances is null)
            return null;
        // The first item of the list stands for no appearance, but a pet needs one, because it has no other model.
        int index = RandomHelper.RandomInt(appearances.Count, min: 1);
        return [appearances[index].id];
    }

    public static void SetRandomTitles(PlayerData player)
    {
        player.coreProp.SetProp(PropDefine.titleId, RandomHelper.RandomInt(max: 80, min: 1));
        player.coreProp.SetProp(PropDefine.honourId, RandomHelper.RandomInt(max: 13, min: 1));
    }

    public static void Revive(FightData fighter)
    {
        fighter.propertyData.SetProp(PropDefine.hp, REVIVED_HEALTH);
        fighter.isDead = false;
    }

    /// <returns>True if the skill has started.</returns>
    public static bool UseSkill(FightData fighter, int skill, bool isAutoNext)
    {
        FightEntity? entity = GlobalContext.sceneManager.GetObjectById<FightEntity>(fighter.id);
        return entity is not null && entity.UseSkill(skill, level: 1, NO_TARGET, isAutoNext);
    }

    private static EntityData? CreateEntity(BaseCoreData core, Vector3 position)
    {
        core.distData.bornPos = position;
        core.position = position;
        EntityData? data = GlobalContext.sceneManager.CreateEntityAndData(core);
        // The server doesn't know the entity, so the client must not request its properties there.
        data?.coreProp.SetUseLocal(true);
        return data;
    }
}
