using System.Numerics;
using Engine;

namespace Kestrun.Data;

/// <summary>What entities need of tables and parameters, read once.</summary>
public static partial class EntityUtil
{
    private const char SEPARATOR = '-';

    private static readonly Dictionary<int, List<string>> entityPropNotiftDic = [];
    private static bool mIsPropNotifyLoaded;
    private static string[]? profDic;
    private static float mReversionDuration;
    private static float mMaxDodgePro;
    private static float mMaxCritPro;

    /// <summary>Seconds between two ticks of a fighter's regeneration.</summary>
    public static float GetReversionDuration() => GetFloat(ref mReversionDuration, "reversionDuration");
    [Given] public static float GetMaxDodgePro() => GetFloat(ref mMaxDodgePro, "maxDodgePro");
    [Given] public static float GetMaxCritPro() => GetFloat(ref mMaxCritPro, "maxCritPro");

    /// <summary>The properties whose changes the scripts get from entities of a type; null for none.</summary>
    public static List<string>? GetPropNotifyDic(int entityType)
    {
        if (!mIsPropNotifyLoaded)
            LoadPropNotifyData();
        return entityPropNotiftDic.GetValueOrDefault(entityType);
    }

    /// <summary>The parameter names a further one for each type, with the list that the type has.</summary>
    public static void LoadPropNotifyData()
    {
        mIsPropNotifyLoaded = true;
        entityPropNotiftDic.Clear();
        string[] lists = GetPieces("entityPropNotify");
        for (int i = 0; i < lists.Length; i++)
        {
            if (lists[i] is not ("" or "0"))
                entityPropNotiftDic.Add(i + 1, [.. GetPieces(lists[i])]);
        }
    }

    /// <summary>By this a calling's own motions are found; empty for one that has none.</summary>
    public static string GetProfShortName(int profession)
    {
        profDic ??= GetPieces("profMark");
        return profession > 0 && profession <= profDic.Length ? profDic[profession - 1] : "";
    }

    /// <summary>The part of a rotation that turns about the vertical axis.</summary>
    [Given] public static Quaternion ConvertOnlyY(Quaternion rotation) =>
        Angles.ToRotation(new(0, Angles.FromRotation(rotation).Y, 0));

    public static Vector3 GetPositionIgnoreY(Transform transform) => GetPositionIgnoreY(transform.Position);
    public static Vector3 GetPositionIgnoreY(Vector3 position) => position with { Y = 0 };

    /// <summary>
    /// Forgets what was read, for other tables may come. Only the callings' short names and the blows that wait to be
    /// compared stay.
    /// </summary>
    public static void ClearAll()
    {
        mReversionDuration = mMaxDodgePro = mMaxCritPro = 0;
        mIsPropNotifyLoaded = false;
        entityPropNotiftDic.Clear();
        ClearLooks();
        ClearSkills();
        ClearMotions();
        ClearFrames();
    }

    /// <summary>A 0 is read again every time.</summary>
    private static float GetFloat(ref float cache, string parameter) =>
        cache == 0 ? cache = ConfigHelper.GetParamConfig()?.GetFloat(parameter) ?? 0 : cache;

    /// <summary>What a parameter says for the numbers 1, 2, 3 and so on.</summary>
    private static string[] GetPieces(string parameter) =>
        ConfigHelper.GetParamConfig()?.GetValue(parameter).Split(SEPARATOR) ?? [];
}
