using System.Globalization;
using Kestrun.Config;

namespace Kestrun.Data;

/// <content>
/// Finds random items for entities that wear none, and default models in place of models that can't be loaded.
/// </content>
public static partial class EntityUtil
{
    /// <summary>The types of items that a player can wear. Some items are made for one profession, others fit all.</summary>
    private static readonly (int ShowType, bool IsForProfession)[] mPlayerLooks =
    [
        (MagicType.FASHION, true), (MagicType.WEAPON, true), (MagicType.WING, true), (MagicType.FOOT, false),
        (MagicType.GOD, false), (MagicType.FOOT_ARR, false), (MagicType.MAGIC, false), (MagicType.DEFENSE, false),
        (MagicType.RIDE, false), (MagicType.GUARD, false),
    ];

    /// <summary>
    /// Words in the path of a model, and the default model for each word. The first word that the path contains
    /// decides.
    /// </summary>
    private static readonly (string Word, Func<int> GetModel)[] mDefaultModelsByPathWord =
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

    public static int GetDefaultMagicID() => GetModelParameter(ref mDefaultMagicID, "defaultMagicID");
    public static int GetDefaultMountID() => GetModelParameter(ref mDefaultMountID, "defaultMountID");
    public static int GetDefaultBossID() => GetModelParameter(ref mDefaultBossID, "defaultBossID");

    /// <summary>Returns the default model for a type of entity.</summary>
    /// <returns>The ID of the model, or 0 if there is none.</returns>
    public static int GetDefaultModelID(int entityType)
    {
        mDefalutModelDic ??= ReadDefaultModels();
        return mDefalutModelDic.GetValueOrDefault(entityType);
    }

    public static int GetDefaultModelIDByPath(string path)
    {
        foreach (var (word, getModel) in mDefaultModelsByPathWord)
        {
            if (path.Contains(word, StringComparison.Ordinal))
                return getModel();
        }
        return GetDefaultModelID(EntityType.Outlook);
    }

    /// <summary>Returns all items of a type.</summary>
    /// <param name="showType">One of <see cref="MagicType"/>.</param>
    /// <param name="profession">The profession that the items are made for, or 0 for items that fit every profession.</param>
    /// <returns>The items, and an empty one that stands for wearing nothing. Null if there are no items.</returns>
    public static List<MagicalConfig>? GetMagicList(int showType, int profession)
    {
        mMaigicDic ??= ReadMagic();
        return mMaigicDic.GetValueOrDefault((showType, profession));
    }

    public static int GetRandomMagic(List<MagicalConfig>? list)
    {
        // The tables call all items that an entity can wear "magic". 0 stands for no item.
        return list is null ? 0 : list[RandomHelper.RandomInt(list.Count)].id;
    }

    public static int[] GetPetRandomMagicList() => [GetRandomMagic(GetMagicList(MagicType.PET, 0))];

    public static int[] GetPlayerRandomMagicList(int profession)
    {
        var items = new int[mPlayerLooks.Length];
        for (int i = 0; i < items.Length; i++)
        {
            var (showType, isForProfession) = mPlayerLooks[i];
            items[i] = GetRandomMagic(GetMagicList(showType, isForProfession ? profession : 0));
        }
        return items;
    }

    private static void ClearLookCaches()
    {
        mDefaultMagicID = mDefaultMountID = mDefaultBossID = 0;
        mDefalutModelDic = null;
        mMaigicDic = null;
    }

    /// <summary>Reads a parameter and keeps it in the cache. Returns -1 if there is no such parameter.</summary>
    private static int GetModelParameter(ref int cache, string parameter)
    {
        if (cache == 0)
            cache = ConfigHelper.GetParamConfig()?.GetInt(parameter, -1) ?? -1;
        return cache;
    }

    /// <summary>
    /// Reads the default model for each type of entity. The parameter lists the models in the order of the types' numbers,
    /// from 1.
    /// </summary>
    private static Dictionary<int, int> ReadDefaultModels()
    {
        Dictionary<int, int> models = [];
        string[] values = GetParameterValues("defaultModelIDs");
        for (int i = 0; i < values.Length; i++)
        {
            int entityType = i + 1;
            if (int.TryParse(values[i], CultureInfo.InvariantCulture, out int model))
                models.Add(entityType, model);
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
