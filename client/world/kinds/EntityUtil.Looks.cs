using System.Globalization;
using Kestrun.Config;

namespace Kestrun.Data;

/// <content>What somebody wears whom nobody dressed, and what stands in for a model that can't be loaded.</content>
public static partial class EntityUtil
{
    /// <summary>What a player may wear: first what his calling has for itself, then what fits all.</summary>
    private static readonly (int ShowType, bool IsOwn)[] mPlayerLooks =
    [
        (MagicType.FASHION, true), (MagicType.WEAPON, true), (MagicType.WING, true), (MagicType.FOOT, false),
        (MagicType.GOD, false), (MagicType.FOOT_ARR, false), (MagicType.MAGIC, false), (MagicType.DEFENSE, false),
        (MagicType.RIDE, false), (MagicType.GUARD, false),
    ];

    /// <summary>Words in the path of a model, in the order in which they count.</summary>
    private static readonly (string Word, Func<int> GetModel)[] mPathModels =
    [
        ("boss", GetDefaultBossID),
        ("monster", () => GetDefaultModelID(EntityType.Monster)),
        ("npc", () => GetDefaultModelID(EntityType.Npc)),
        ("magic", GetDefaultMagicID),
        ("doodad", () => GetDefaultModelID(EntityType.Doodad)),
        ("pet", () => GetDefaultModelID(EntityType.Pet)),
        ("mount", GetDefaultMountID),
    ];

    private static Dictionary<(int ShowType, int Profession), List<MagicalConfig>>? mMaigicDic;
    private static Dictionary<int, int>? mDefalutModelDic;
    private static int mDefaultMagicID;
    private static int mDefaultMountID;
    private static int mDefaultBossID;

    public static int GetDefaultMagicID() => GetModel(ref mDefaultMagicID, "defaultMagicID");
    public static int GetDefaultMountID() => GetModel(ref mDefaultMountID, "defaultMountID");
    public static int GetDefaultBossID() => GetModel(ref mDefaultBossID, "defaultBossID");

    /// <returns>0 for a type without a stand-in.</returns>
    public static int GetDefaultModelID(int entityType)
    {
        mDefalutModelDic ??= ReadDefaultModels();
        return mDefalutModelDic.GetValueOrDefault(entityType);
    }

    public static int GetDefaultModelIDByPath(string path)
    {
        foreach (var (word, getModel) in mPathModels)
        {
            if (path.Contains(word, StringComparison.Ordinal))
                return getModel();
        }
        return GetDefaultModelID(EntityType.Outlook);
    }

    /// <param name="showType">One of <see cref="MagicType"/>.</param>
    /// <param name="profession">0 for what fits every calling.</param>
    /// <returns>What there is, with an item 0 for wearing nothing; null when there is nothing.</returns>
    public static List<MagicalConfig>? GetMagicList(int showType, int profession)
    {
        mMaigicDic ??= ReadMagic();
        return mMaigicDic.GetValueOrDefault((showType, profession));
    }

    public static int GetRandomMagic(List<MagicalConfig>? list) =>
        list is null ? 0 : list[RandomHelper.RandomInt(list.Count)].id;

    public static int[] GetPetRandomMagicList() => [GetRandomMagic(GetMagicList(MagicType.PET, 0))];

    public static int[] GetPlayerRandomMagicList(int profession) => Array.ConvertAll(
        mPlayerLooks, look => GetRandomMagic(GetMagicList(look.ShowType, look.IsOwn ? profession : 0)));

    private static void ClearLooks()
    {
        mDefaultMagicID = mDefaultMountID = mDefaultBossID = 0;
        mDefalutModelDic = null;
        mMaigicDic = null;
    }

    private static int GetModel(ref int cache, string parameter) =>
        cache == 0 ? cache = ConfigHelper.GetParamConfig()?.GetInt(parameter, -1) ?? -1 : cache;

    private static Dictionary<int, int> ReadDefaultModels()
    {
        Dictionary<int, int> models = [];
        string[] pieces = GetPieces("defaultModelIDs");
        for (int i = 0; i < pieces.Length; i++)
        {
            if (int.TryParse(pieces[i], CultureInfo.InvariantCulture, out int model))
                models.Add(i + 1, model);
        }
        return models;
    }

    private static Dictionary<(int, int), List<MagicalConfig>> ReadMagic()
    {
        Dictionary<(int, int), List<MagicalConfig>> lists = [];
        foreach (KxConfig row in ConfigHelper.GetConfigs(ResourceDefine.MagicCfg))
        {
            if (row is not MagicalConfig item)
                continue;
            if (!lists.TryGetValue((item.showType, item.profession), out List<MagicalConfig>? list))
            {
                list = [new() { showType = item.showType }];
                lists.Add((item.showType, item.profession), list);
            }
            list.Add(item);
        }
        return lists;
    }
}
