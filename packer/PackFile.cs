using Engine;
using Kestrun.Game;

namespace Kestrun.Packer;

/// <summary>A file of the content and the place that it gets in the game.</summary>
/// <param name="Path">Where it lies on the disk.</param>
/// <param name="Name">The asset's full name.</param>
/// <param name="Bundle">The bundle that holds it.</param>
/// <param name="IsTable">Whether it is compiled on the way.</param>
public sealed record PackFile(string Path, string Name, string Bundle, bool IsTable = false)
{
    private const string SCENE = ".scene";
    private const string CONFIG = Engine.Bundle.RESOURCES_ROOT + "Config/";

    public bool IsScript => Bundle == ResMgr.LUA_AB_NAME;
    /// <summary>One of the game's settings, which are JSON although they are called texts.</summary>
    public bool IsConfig => Name.StartsWith(CONFIG, StringComparison.OrdinalIgnoreCase) && !IsTable;
    public bool IsScene => Name.EndsWith(SCENE, StringComparison.OrdinalIgnoreCase);
    /// <summary>The list of what a scene brings in later.</summary>
    public bool IsScenery => Path.EndsWith(SCENE, StringComparison.OrdinalIgnoreCase) && !IsScene;
    public bool IsTemplate => Name.EndsWith(".prefab", StringComparison.OrdinalIgnoreCase);
    public bool IsNavMesh => Name.EndsWith(NavMeshCompiler.EXTENSION, StringComparison.OrdinalIgnoreCase);

    /// <summary>As it goes into the bundle.</summary>
    /// <exception cref="AssetException">
    /// What is compiled on the way is malformed; says what and where.
    /// </exception>
    public byte[] Load() =>
        IsTable ? TableCompiler.Compile(Path) :
        IsNavMesh ? NavMeshCompiler.Compile(Path) :
        IsScenery ? new Scenery(Path).List() :
        IsScene && Scenery.IsIn(Path) ? new Scenery(Path).Strip() :
        File.ReadAllBytes(Path);
}
