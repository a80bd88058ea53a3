using Kestrun.Config;

namespace Kestrun.Data;

/// <summary>What entities need of tables and parameters, read once.</summary>
public static partial class EntityUtil
{
    public static float GetReversionDuration() => throw new NotImplementedException();
    public static List<string>? GetPropNotifyDic(int entityType) => throw new NotImplementedException();
    public static void AddGestSkill(int replacedId, int replacingId) => throw new NotImplementedException();
    public static void ParseMonsterProp(MonsterConfig? config, FightData? data, bool isForce, bool isBuffMonster) =>
        throw new NotImplementedException();
    public static int[] GetPlayerRandomMagicList(int profession) => throw new NotImplementedException();
    public static int[] GetPetRandomMagicList() => throw new NotImplementedException();
    public static List<HitBoxStruct> GetHitBoxList(int step, int exprId, int bulletId, int modelId) =>
        throw new NotImplementedException();
    public static void LogDamage(TestDamageInfo info) => throw new NotImplementedException();
    public static void LogSkill(string head, AoiSkillData skill) => throw new NotImplementedException();
    public static void ClearAll() => throw new NotImplementedException();
}
