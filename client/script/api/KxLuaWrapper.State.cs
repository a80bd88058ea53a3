namespace Kestrun;

/// <content>What the client keeps of an entity's state.</content>
public static partial class KxLuaWrapper
{
    public static void UpdateEntityProp(long eid, string prop, int value) =>
        SceneHelper.GetEntityData(eid)?.coreProp.SetProp(prop, value);
}
