using System.Numerics;
using Engine;

namespace Kestrun.Data;

/// <summary>Reads values that entities need from tables and parameters, and keeps them in memory.</summary>
public static partial class EntityUtil
{
    private const char SEPARATOR = '-';

    private static readonly Dictionary<int, List<string>> entityPropNotiftDic = [];
    private static bool mIsPropNotifyLoaded;
    private static string[]? profDic;
    private static float mReversionDuration;
    private static float mMaxDodgePro;
    private static float mMaxCritPro;

    /// <summary>Returns the seconds between two ticks of a fighter's regeneration.</summary>
    public static float GetReversionDuration() => GetFloat(ref mReversionDuration, "reversionDuration");
    [Given] public static float GetMaxDodgePro() => GetFloat(ref mMaxDodgePro, "maxDodgePro");
    [Given] public static float GetMaxCritPro() => GetFloat(ref mMaxCritPro, "maxCritPro");

    /// <summary>
    /// Returns the properties whose changes are sent to the scripts for a type of entity, or null if there are none.
    /// </summary>
    public static List<string>? GetPropNotifyDic(int entityType)
    {
        if (!mIsPropNotifyLoaded)
            LoadPropNotifyData();
        return entityPropNotiftDic.GetValueOrDefault(entityType);
    }

    /// <summary>
    /// Reads which properties are sent to the scripts. The parameter "entityPropNotify" has the name of another
    /// parameter for each type of entity, and that one lists the properties.
    /// </summary>
    public static void LoadPropNotifyData()
    {
        mIsPropNotifyLoaded = true;
        entityPropNotiftDic.Clear();
        // Each value is the name of another parameter, which lists the properties for one type of entity.
        string[] listNames = GetParameterValues("entityPropNotify");
        for (int i = 0; i < listNames.Length; i++)
        {
            int entityType = i + 1;
            bool hasProperties = listNames[i] is not ("" or "0");
            if (hasProperties)
                entityPropNotiftDic.Add(entityType, [.. GetParameterValues(listNames[i])]);
        }
    }

    /// <summary>Returns the abbreviation of a profession in the names of motion files. Empty if it has none.</summary>
    public static string GetProfShortName(int profession)
    {
        profDic ??= GetParameterValues("profMark");
        return profession > 0 && profession <= profDic.Length ? profDic[profession - 1] : "";
    }

    /// <summary>Returns the part of a rotation that turns around the vertical axis.</summary>
    [Given] public static Quaternion ConvertOnlyY(Quaternion rotation) =>
        Angles.ToRotation(new(0, Angles.FromRotation(rotation).Y, 0));

    public static Vector3 GetPositionIgnoreY(Transform transform) => GetPositionIgnoreY(transform.Position);
    public static Vector3 GetPositionIgnoreY(Vector3 position) => position with { Y = 0 };

    /// <summary>
    /// Clears the stored values, because the tables may be loaded again. The abbreviations of professions are kept, and
    /// so are hits that wait to be compared.
    /// </summary>
    public static void ClearAll()
    {
        mReversionDuration = mMaxDodgePro = mMaxCritPro = 0;
        mIsPropNotifyLoaded = false;
        entityPropNotiftDic.Clear();
        ClearLookCaches();
        ClearSkillCaches();
        ClearMotionCaches();
        ClearKeyFrameCaches();
    }

    /// <summary>Reads a parameter and keeps it in the cache. A value of 0 isn't kept, so it is read again every time.</summary>
    private static float GetFloat(ref float cache, string parameter)
    {
        if (cache == 0)
            cache = ConfigHelper.GetParamConfig()?.GetFloat(parameter) ?? 0;
        return cache;
    }

    /// <summary>Returns the values of a parameter that contains a list.</summary>
    private static string[] GetParameterValues(string parameter) =>
        ConfigHelper.GetParamConfig()?.GetValue(parameter).Split(SEPARATOR) ?? [];
}
