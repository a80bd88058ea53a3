using Kestrun.Effect;
using Kestrun.Game;
using Kestrun.UI;
using Lua;

namespace Kestrun;

/// <summary>The client's types that scripts may use, in the order in which they are registered.</summary>
public static class BindCustom
{
    /// <summary>The types and their names in the scripts. Without a name, the full name of the type is used.</summary>
    private static readonly (Type Type, string? Name)[] mTypes =
    [
        (typeof(ShaderOutline), null),
        (typeof(SpriteAsset), null),
        (typeof(KxLinkText), null),
        (typeof(KxLinkText.KxLinkClickEvent), null),
        (typeof(KxSpriteGraphic), null),
        (typeof(Effect.PostEffect), null),
        (typeof(BloomEffect), null),
        (typeof(CatlikeBloomEffect), null),
        (typeof(RapidBlurEffect), null),
        (typeof(KxLuaCore), null),
        (typeof(KxLuaHelper), null),
        (typeof(KxLuaPlatform), null),
        (typeof(KxLuaResource), null),
        (typeof(KxLuaView), null),
        (typeof(KxLuaVoice), null),
        (typeof(KxEngineEvent), null),
        (typeof(UIEventTrigger), null),
        (typeof(KxLuaWrapper), null),
        (typeof(PlayerBrief), "Kestrun.Game.PlayerBrief"),
        (typeof(List<int>), "ListInt"),
        (typeof(List<long>), "ListLong"),
        (typeof(Dictionary<int, string>), "DictIntStr"),
        (typeof(string), "String"),
        (typeof(List<KxKeyValue>), "ListKeyValue"),
    ];

    /// <summary>Returns one action for each type, which registers the type with a Lua machine.</summary>
    public static List<Action<LuaMachine>> GetBindList()
    {
        var actions = new List<Action<LuaMachine>>();
        foreach ((Type type, string? name) in mTypes)
            actions.Add(machine => machine.Export(type, name ?? GetFullName(type)));
        return actions;
    }

    /// <summary>
    /// Returns the full name of a type. If the type is a nested class, there is a dot before its own name instead of
    /// the plus sign of .NET.
    /// </summary>
    private static string GetFullName(Type type) => type.FullName!.Replace('+', '.');
}
