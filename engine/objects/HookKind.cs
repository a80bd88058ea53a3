using System.Reflection;

namespace Engine;

/// <summary>
/// The hooks that a behaviour can override. The engine calls each hook only on the behaviours that override it.
/// </summary>
[Flags]
internal enum HookKind
{
    None = 0,
    Start = 1,
    Fixed = 2,
    Frame = 4,
    Late = 8,
    AppPause = 16,
    AppQuit = 32,
    Gui = 64,
    BeforeRender = 128,
    AfterScene = 256,
    AfterRender = 512,
    Image = 1024,
}

internal static class HookKinds
{
    private static readonly (HookKind Kind, string Method)[] mMethods =
    [
        (HookKind.Start, nameof(Behaviour.OnStart)),
        (HookKind.Fixed, nameof(Behaviour.OnFixedStep)),
        (HookKind.Frame, nameof(Behaviour.OnFrame)),
        (HookKind.Late, nameof(Behaviour.OnLate)),
        (HookKind.AppPause, nameof(Behaviour.OnAppPause)),
        (HookKind.AppQuit, nameof(Behaviour.OnAppQuit)),
        (HookKind.Gui, nameof(Behaviour.OnGui)),
        (HookKind.BeforeRender, nameof(Behaviour.OnBeforeRender)),
        (HookKind.AfterScene, nameof(Behaviour.OnAfterScene)),
        (HookKind.AfterRender, nameof(Behaviour.OnAfterRender)),
        (HookKind.Image, nameof(Behaviour.OnImage)),
    ];

    private static readonly Dictionary<Type, HookKind> mByType = [];

    /// <summary>
    /// Returns the hooks that a class overrides. Finds them by reflection at the first call, and remembers them for
    /// later calls.
    /// </summary>
    public static HookKind FindOverridden(Type type)
    {
        if (mByType.TryGetValue(type, out HookKind known))
            return known;
        HookKind overridden = HookKind.None;
        const BindingFlags ALL = BindingFlags.Instance | BindingFlags.Public | BindingFlags.NonPublic;
        foreach (MethodInfo method in type.GetMethods(ALL))
        {
            if (!method.IsVirtual || method.DeclaringType == typeof(Behaviour))
                continue;
            if (method.GetBaseDefinition().DeclaringType != typeof(Behaviour))
                continue;
            foreach ((HookKind kind, string name) in mMethods)
                if (method.Name == name)
                    overridden |= kind;
        }
        mByType[type] = overridden;
        return overridden;
    }
}
