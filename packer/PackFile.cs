namespace Kestrun.Packer;

/// <summary>A file of the content and the place that it gets in the game.</summary>
/// <param name="Path">Where it lies on the disk.</param>
/// <param name="Name">The asset's full name.</param>
/// <param name="Bundle">The bundle that holds it.</param>
/// <param name="IsTable">Whether it is compiled on the way.</param>
public sealed record PackFile(string Path, string Name, string Bundle, bool IsTable = false)
{
    public bool IsNavMesh => Name.EndsWith(NavMeshCompiler.EXTENSION, StringComparison.OrdinalIgnoreCase);

    /// <summary>As it goes into the bundle.</summary>
    /// <exception cref="Engine.AssetException">
    /// What is compiled on the way is malformed; says what and where.
    /// </exception>
    public byte[] Load() =>
        IsTable ? TableCompiler.Compile(Path) : IsNavMesh ? NavMeshCompiler.Compile(Path) : File.ReadAllBytes(Path);
}
