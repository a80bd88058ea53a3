using Engine;

namespace Kestrun.Packer;

/// <summary>
/// Bakes a navigation mesh. Its file says what it is made of and for whom:
/// <code>{ "ground": ["walkable.glb"], "slope": 45, "step": 0.4, "radius": 0.3 }</code>
/// The models lie beside it, and stand in the scene as they do in their files.
/// </summary>
internal static class NavMeshCompiler
{
    public const string EXTENSION = ".navmesh";

    /// <exception cref="AssetException">Says what is wrong and where.</exception>
    public static byte[] Compile(string file)
    {
        Recipe recipe = Read(file);
        var triangles = new List<System.Numerics.Vector3>();
        foreach (string model in recipe.Ground)
            AddTriangles(PathOf(file, model), triangles);
        NavMesh mesh = NavBaker.Bake(triangles, recipe);
        if (mesh.IsEmpty)
            throw new AssetException(file, "", "nobody could stand anywhere on this ground");
        return mesh.Save();
    }

    /// <summary>The files of which the mesh is made.</summary>
    public static IEnumerable<string> FindParts(PackFile file) =>
        Read(file.Path).Ground.Select(model => file.Name[..(file.Name.LastIndexOf('/') + 1)] + model);

    private static Recipe Read(string file)
    {
        var recipe = JsonAsset.Convert<Recipe>(
            file, JsonAsset.Parse(file, File.ReadAllBytes(file)), JsonAsset.PlainMapper);
        if (recipe.Ground.Length == 0)
            throw new AssetException(file, "", "names no ground");
        string? missing = Array.Find(recipe.Ground, model => !File.Exists(PathOf(file, model)));
        return missing is null ? recipe : throw new AssetException(file, "", $"there is no \"{missing}\" beside it");
    }

    private static string PathOf(string file, string model) => Path.Combine(Path.GetDirectoryName(file)!, model);

    private static void AddTriangles(string path, List<System.Numerics.Vector3> into)
    {
        byte[] bytes = File.ReadAllBytes(path);
        AssetReader reader = AssetReader.For(Path.GetExtension(path))
            ?? throw new AssetException(path, "", "nothing reads such files");
        using var nothingElse = new AssetChecker([]);
        var place = new PackFile(path, Path.GetFileName(path), "");
        var model = new CheckedAsset(nothingElse, place, bytes, reader.Prepare(path, bytes));
        reader.Read(model);

        SceneObject root = model.Assets.OfType<Template>().First().Instantiate();
        var renderers = new List<MeshRenderer>();
        root.GetInChildren(renderers, inactive: true);
        foreach (MeshRenderer renderer in renderers)
        {
            if (renderer.Mesh.OrNull() is not { } mesh)
                continue;
            for (int submesh = 0; submesh < mesh.SubmeshCount; submesh++)
                foreach (int corner in mesh.GetTriangles(submesh))
                    into.Add(renderer.Transform.TransformPoint(mesh.Positions[corner]));
        }
        EngineObject.DestroyNow(root);
        foreach (EngineObject asset in model.Assets)
            EngineObject.DestroyNow(asset);
    }

    private sealed record Recipe : NavBakeSettings
    {
        public string[] Ground { get; init; } = [];
    }
}
